"""python3 -m unittest tests/device/test_media.py"""
import asyncio
import contextlib
import pathlib
import socket
import struct
import subprocess
import sys
import tempfile
import time
import unittest
import unittest.mock

FOLDER = pathlib.Path(__file__).resolve().parent
sys.path.insert(0, str(FOLDER))
from older import pace, transport                                 # noqa: E402
from older.packets import FRAME_HEAD, PACKET_HEAD, read_pictures  # noqa: E402
from older.wire import Command, read_command                      # noqa: E402
from test_device import Devices                                   # noqa: E402
from test_older import BODIES, Client, read_general               # noqa: E402


def ffmpeg(*words):
    return subprocess.run(['ffmpeg', '-nostdin', '-v', 'error', *words], check=True, capture_output=True).stdout


def ask(client, name, **told):
    """Sends the example with some values changed; the answer as a record."""
    record = BODIES[name].unpack(BODIES[name].pack(BODIES[name].example))
    record.attrib.update({key: str(value) for key, value in told.items()})
    answer = client.ask(int(name), BODIES[name].pack(record))
    return read_general(answer) if answer.number == 5 else BODIES[str(answer.number)].unpack(answer.body)


def send(client, name, **told):
    record = BODIES[name].unpack(BODIES[name].pack(BODIES[name].example))
    record.attrib.update({key: str(value) for key, value in told.items()})
    client.send(Command(int(name), BODIES[name].pack(record)))


def acknowledge(client, number):
    client.send(Command(5, struct.pack('>Iii', number, 0, 0)))


def read_frame(file):
    """The two heads and the data; of a bare transport stream there is only the first head."""
    packet = PACKET_HEAD.unpack(file.read(20))
    body = file.read(packet[7])
    if packet[6] == 2:
        return packet, None, body
    frame = FRAME_HEAD.unpack(body[:50])
    assert frame[14] == len(body) - 50, (packet, frame)
    return packet, frame, body[50:]


class Holes:
    """Two ports that have made themselves known to a device's."""

    def __init__(self, told):
        self.sockets = [socket.socket(socket.AF_INET, socket.SOCK_DGRAM) for _ in range(2)]
        for place, each in enumerate(self.sockets):
            each.setsockopt(socket.SOL_SOCKET, socket.SO_RCVBUF, 1 << 20)
            each.settimeout(5)
            each.connect((told.get('IP'), int(told.get('Port')) + place))
            each.send(Command(101 + place).pack())
            answer = read_command(each.recv(1000))
            assert read_general(answer) == (101 + place, 0, 0), answer
            each.send(Command(5, struct.pack('>Iii', 5, 0, 0)).pack())

    def __enter__(self):
        return self.sockets

    def __exit__(self, *_):
        for each in self.sockets:
            each.close()


def join(packets, in_payload=False):
    """The frames that packets bring: their data by the clock, in the order of the numbers."""
    frames = {}
    for packet in sorted(packets, key=lambda data: (int.from_bytes(data[2:4], 'big') - 65500) % 65536):
        flags, kind, _, clock, _ = struct.unpack('>BBHII', packet[:12])
        assert kind & 0x7F == 100, packet[:12]
        start = 12
        if flags & 0x10:
            assert packet[12:16] == bytes([0, 100, 0, 18]), packet[:16]
            start = 16 + 72
        frames.setdefault(clock, b'')
        frames[clock] += packet[start:]
    return [data[70 * in_payload:] for data in frames.values()]


class MediaTest(unittest.TestCase):
    @classmethod
    def setUpClass(cls):
        cls.folder = tempfile.TemporaryDirectory()
        cls.addClassCleanup(cls.folder.cleanup)
        cls.clip = cls.folder.name + '/clip.h264'
        ffmpeg('-f', 'lavfi', '-i', 'testsrc2=size=320x180:rate=25', '-frames:v', '30', '-c:v', 'libx264', '-preset',
               'ultrafast', '-bf', '0', '-x264-params', 'aud=1:scenecut=0', '-g', '10', cls.clip)
        cls.pictures = [picture for picture, _ in read_pictures(cls.clip)]

    @contextlib.contextmanager
    def device(self, *options):
        with Devices('--older', '--clip', self.clip, *options) as devices, Client(devices.list[0]) as client:
            yield devices, client
            self.assertEqual(devices.tell('look faults'), {'look': []})

    def connect_data(self, devices, client):
        """Another connection, to where data goes."""
        port = int(ask(client, '12').get('Port'))
        data = self.enterContext(Client(devices.list[0] | {'port': port}, False))
        data.session = client.session
        return data

    def await_look(self, devices, name, fits):
        """What a device knows changes a little after it was sent."""
        for _ in range(500):
            seen = devices.tell('look ' + name)['look']
            if fits(seen):
                return seen
            time.sleep(0.01)
        return self.fail(f'{name}: {seen}')

    def test_numbered_streams(self):
        with self.device() as (devices, client):
            data = self.connect_data(devices, client)
            channel = ask(data, '18').get('DataChannelId')
            told = ask(client, '221', StreamId=2, DataChannelId=channel)
            self.assertEqual(told.find('AVStreamParamList')[0].get('StreamId'), '2')
            frames = [read_frame(data.file) for _ in self.pictures]
            self.assertEqual([frame[2] for frame in frames], self.pictures)
            self.assertEqual([frame[1][11] for frame in frames[:11]], [1] + [2] * 9 + [1])
            self.assertEqual(frames[0][1][3], 2)
            send(client, '223', ConsumerId=told.get('ConsumerId'))
            self.assertEqual(ask(client, '241', ComsumerId=told.get('ConsumerId')), (241, -1, -16))

    def test_only_stream_over_tcp(self):
        with self.device() as (devices, client):
            data = self.connect_data(devices, client)
            told = ask(data, '201')
            acknowledge(data, 202)
            self.assertEqual([read_frame(data.file)[2] for _ in self.pictures], self.pictures)
            send(client, '203', ConsumerId=told.get('ConsumerId'))

    def test_rtp(self):
        for options, rule in ((['--packet', '65535'], ''), (['--heads', 'first'], 'swap=3 double=4'),
                              (['--heads', 'payload'], '')):
            with self.subTest(options), self.device(*options) as (devices, client):
                self.assertIn('rule', devices.tell('media ' + rule))
                told = ask(client, '201')
                with Holes(told) as (media, reports):
                    packets = set()
                    while join(packets, 'payload' in options) != self.pictures:
                        packets.add(media.recv(65536))
                    self.assertEqual(reports.recv(1000)[:2], b'\x80\xc8')
                    source = int.from_bytes(packets.pop()[8:12], 'big')
                    reports.send(struct.pack('>BBHI', 0x81, 201, 7, 7)
                                 + struct.pack('>IIIIII', source, 3, 70000, 0, 0, 0)
                                 + struct.pack('>BBHIBB2s', 0x81, 202, 2, 7, 1, 1, b'a\0'))
                    seen = self.await_look(devices, 'ports', lambda seen: seen[0]['reports'])
                    self.assertEqual((seen[0]['packets'], seen[0]['lost'], seen[0]['highest']),
                                     (len(packets) + 1, 3, 70000))
                    send(client, '203', ConsumerId=told.get('ConsumerId'))

    def test_lost_packets(self):
        with self.device() as (devices, client):
            self.assertIn('rule', devices.tell('media lose=10'))
            with Holes(ask(client, '201')) as (media, _):
                numbers = [int.from_bytes(media.recv(65536)[2:4], 'big') for _ in range(60)]
                self.assertEqual([(number - 65500) % 65536 for number in numbers],
                                 [number for number in range(66) if number % 10 != 9])

    def test_multicast_while_somebody_speaks(self):
        with self.device('--hold') as (devices, client):
            channel = ask(self.connect_data(devices, client), '18', ChannelType=0).get('DataChannelId')
            ask(client, '333', DataChannelId=channel)
            address = ask(client, '221', StreamFormat=-2, DataChannelId=-1)[0]
            with socket.socket(socket.AF_INET, socket.SOCK_DGRAM) as media:
                media.settimeout(5)
                media.setsockopt(socket.SOL_SOCKET, socket.SO_RCVBUF, 1 << 20)
                media.bind((address.get('IP'), int(address.get('Port'))))
                media.setsockopt(socket.IPPROTO_IP, socket.IP_ADD_MEMBERSHIP,
                                 socket.inet_aton(address.get('IP')) + socket.inet_aton('127.0.0.1'))
                devices.tell('begin')
                packets = set()
                while join(packets) != self.pictures:
                    packets.add(media.recv(65536))
            packet = next(iter(packets))
            head = FRAME_HEAD.unpack(packet[36:86])
            self.assertEqual((packet[24], head[3], head[15]), (1, 1, b'SIM-0001\0\0'))

    def test_sound_beside_an_only_stream(self):
        for options in ([], ['--sound', 'transport']):
            with self.subTest(options), self.device(*options) as (devices, client):
                data = self.connect_data(devices, client)
                self.assertEqual(ask(data, '304').get('SamplesPerSec'), '8000')
                acknowledge(data, 305)
                pieces = [read_frame(data.file)[2] for _ in range(10)]
                with Holes(ask(self.connect_data(devices, client), '304')) as (media, _):
                    self.assertEqual([media.recv(65536)[88:] for _ in range(10)], pieces)
                heard = list(transport.read_frames(pieces[3])) if options else [pieces[3]]
                self.assertEqual(heard, [bytes(range(256)) + bytes(64)])

    def test_loudspeaker_beside_an_only_stream(self):
        with self.device() as (devices, client):
            packer, data = transport.Packer(), self.connect_data(devices, client)
            told = ask(data, '307')
            acknowledge(data, 308)
            packets = [packer.pack(2, 102, b'hello' * 99, count * 3600, False) for count in range(2)]
            heads = [PACKET_HEAD.pack(0xFF, 1, 0, count, 0, 0, 2, len(packet)) for count, packet in enumerate(packets)]
            data.socket.sendall(heads[0] + packets[0] + heads[1] + packets[1])
            expected = [f'{count} 2 {(b"hello" * 99).hex()}' for count in range(2)]
            self.await_look(devices, 'played', lambda seen: seen == expected)
            send(client, '309', ConsumerId=told.get('ConsumerId'))
            with Holes(ask(self.connect_data(devices, client), '307')) as (media, _):
                media.send(struct.pack('>BBHIIHH', 0x90, 0xE4, 0, 0, 1, 100, 18) + heads[0].ljust(72, b'\0')
                           + packets[0])
                self.await_look(devices, 'played', lambda seen: seen == expected + expected[:1])

    def test_recording(self):
        with self.device() as (devices, client):
            file = self.connect_data(devices, client)
            self.assertEqual(ask(file, '719'), (719, 0, 0))
            length = int(ask(file, '658').get('Value'))
            send(file, '667', Value=length)
            data = file.file.read(50 + length)[50:]
            path = self.folder.name + '/recording.ts'
            pathlib.Path(path).write_bytes(data)
            self.assertEqual(ffmpeg('-i', path, '-map', '0:v', '-f', 'framemd5', '-').split()[-1],
                             ffmpeg('-i', self.clip, '-map', '0:v', '-f', 'framemd5', '-').split()[-1])
            self.assertEqual(list(transport.read_frames(data)), self.pictures)
            places = []
            for name, second in (('725', 0), ('725', 0), ('725', 0), ('724', 0), ('660', 30), ('660', 31)):
                answer = ask(file, name, Second=second)
                places.append(answer[2] or int(ask(file, '665').get('Value')))
            keys = [place for place, _ in transport.find_key_frames(data)]
            self.assertEqual((len(keys), places), (3, [keys[2], keys[1], keys[0], keys[1], keys[0], keys[2]]))
            self.assertEqual(ask(file, '656', Offset=length + 1), (656, -1, -8))

    def test_snapshots(self):
        with self.device() as (_, client):
            for name in ('812', '901', '902'):
                send(client, name)
                if name == '902':
                    self.assertEqual(read_general(client.receive()[1]), (902, 0, 0))
                self.assertEqual(read_frame(client.file)[2], self.pictures[0])

    def test_microphone_leaves_tls(self):
        pem = self.folder.name + '/device.pem'
        subprocess.run(['openssl', 'req', '-x509', '-newkey', 'ec', '-pkeyopt', 'ec_paramgen_curve:P-256', '-nodes',
                        '-subj', '/CN=SIM-0001', '-keyout', pem, '-out', pem + '.crt'], check=True, capture_output=True)
        with open(pem, 'a', encoding='ascii') as file:
            file.write(pathlib.Path(pem + '.crt').read_text(encoding='ascii'))
        with Devices('--older', '--tls', pem) as devices:
            with contextlib.ExitStack() as stack:
                login, command, data = (stack.enter_context(Client(devices.list[0], False)) for _ in range(3))
                for client in (login, command, data):
                    client.ask(415)
                    client.secure()
                answer, *_ = login.exchange(Command(2, BODIES['2'].pack(BODIES['2'].example)))
                command.session = data.session = answer.session
                channel = ask(data, '18', ChannelType=0).get('DataChannelId')
                data.file.close()
                bare = data.socket.unwrap()  # sends the closing alert and reads the device's
                ask(command, '330', DataChannelId=channel)
                with bare, bare.makefile('rb') as file:
                    self.assertEqual([len(read_frame(file)[2]) for _ in range(10)], [320] * 10)
            self.assertEqual(devices.tell('look faults'), {'look': []})


class PaceTest(unittest.TestCase):
    def send(self, works):
        """When each picture of a camera with 25 a second goes out, if the work for them takes so long."""
        sent, now = [], 100.0

        async def sleep(seconds):
            nonlocal now
            now += seconds

        async def send_all():
            nonlocal now
            camera = pace.Pace()
            for count, work in enumerate(works):
                for _ in ('picture', 'sound'):
                    await camera.wait(count, 0.04)
                sent.append(round(now - 100, 3))
                now += work

        with unittest.mock.patch('time.monotonic', lambda: now), unittest.mock.patch('asyncio.sleep', sleep):
            asyncio.run(send_all())
        return sent

    def test_frames_go_out_when_they_are_due(self):
        due = [round(0.04 * (count + 1), 3) for count in range(3000)]
        self.assertEqual(self.send([0.002] * 3000), due)
        late = self.send([0.002] * 10 + [1] + [0.002] * 2989)
        self.assertEqual(late[:11] + late[100:], due[:11] + due[100:])
        self.assertGreaterEqual(min(b - a for a, b in zip(late, late[1:])), 0.02, 'not all that are late at once')
        self.assertEqual(self.send([60, 0, 0]), [0.04, 60.08, 60.12])


if __name__ == '__main__':
    unittest.main()
