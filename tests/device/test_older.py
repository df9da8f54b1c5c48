"""python3 -m unittest tests/device/test_older.py"""
import copy
import pathlib
import socket
import ssl
import struct
import subprocess
import sys
import tempfile
import unittest
from xml.etree import ElementTree

FOLDER = pathlib.Path(__file__).resolve().parent
sys.path.insert(0, str(FOLDER))
from older import layout                                                                # noqa: E402
from older.device import MEDIA                                                          # noqa: E402
from older.wire import (Command, Frame, Malformed, Setting, read_command, read_frame_head,  # noqa: E402
                        read_setting, write_xml)
from test_device import Devices                                                           # noqa: E402

BODIES = layout.read_bodies()
SET, READ = 1, 2


class Client:
    """A connection to a device; logs in over another one, as applications do."""

    def __init__(self, device, login=True):
        self.socket = socket.create_connection((device['ip'], device['port']), 30)
        self.file = self.socket.makefile('rb')
        self.session, self.sequence = 0, 0
        if login:
            with Client(device, False) as other:
                frame, answer = other.exchange(Command(2, BODIES['2'].pack(BODIES['2'].example)))
                assert read_general(answer) == (2, 0, 0), answer
            self.session = frame.session

    def __enter__(self):
        return self

    def __exit__(self, *_):
        self.file.close()
        self.socket.close()

    def secure(self):
        context = ssl.SSLContext(ssl.PROTOCOL_TLS_CLIENT)
        context.check_hostname, context.verify_mode = False, ssl.CERT_NONE
        self.socket = context.wrap_socket(self.socket)
        self.file = self.socket.makefile('rb')

    def send(self, command):
        self.sequence += 1
        self.socket.sendall(Frame(command.pack(), self.session, self.sequence, 0).pack())

    def receive(self):
        frame, length = read_frame_head(self.file.read(24))
        frame.body = self.file.read(length)
        return frame, read_command(frame.body)

    def exchange(self, command):
        self.send(command)
        return self.receive()

    def ask(self, number, body=b'', **head):
        return self.exchange(Command(number, body, **head))[1]

    def read(self, number, as_xml=False, **where):
        """A setting's record, or the code that the device refused it with."""
        answer = self.ask(401, Setting(number, READ, where, bytes(40), as_xml).pack())
        if answer.number != 401:
            return read_general(answer)
        setting = read_setting(answer.body)
        assert (setting.number, setting.as_xml) == (number, as_xml), setting
        return BODIES[f'401/{number}'].unpack(setting.body)

    def write(self, number, record, as_xml=False, version=1, action=SET, **where):
        body = record if isinstance(record, bytes) else BODIES[f'401/{number}'].pack(record)
        return read_general(self.ask(401, Setting(number, action, where, body, as_xml).pack(), version=version))


def read_general(answer):
    assert answer.number == 5, answer
    return struct.unpack('>Iii', answer.body)


def pack_strings(*texts):
    return b''.join(struct.pack('>I', len(text)) + text.encode() for text in texts)


class BytesTest(unittest.TestCase):
    """What the protocol says in bytes."""

    def test_frame_and_heads(self):
        self.assertEqual(Frame(b'').pack().hex(' ', 1), 'ff 01 00 00 00 01 00 00 00 01' + ' 00' * 14)
        query = Command(401, Setting(14, READ, {'DeviceId': 'A', 'IPProtoVer': 1}, bytes(40)).pack()).pack()
        self.assertEqual((len(query), query[:5].hex(), query[69:76].hex()), (227, '0000019101', '01000000000097'))
        self.assertEqual((query[76:78], query[128:132].hex(), query[184:187].hex()), (b'A\0', '00000001', '02000e'))

    def test_bodies(self):
        for name, length, begin in (('401/14', 59, '01 31 39 32'), ('401/47', 54, '53 49 4d 2d'), ('401/12', 292, ''),
                                    ('401/9', 4 + 56, '00 00 00 01 00 00 00 01 44'), ('401/48', 244 + 128, '01 00 6d'),
                                    ('401/46', 19, '01 75 33 00 00 00 0a'), ('401/10', 480, ''), ('401/41', 183, ''),
                                    ('401/15', 65, ''), ('401/16', 133, ''), ('401/124', 165, ''), ('401/20', 44, ''),
                                    ('401/21', 64, ''), ('401/23', 108, ''), ('401/42', 17, ''), ('2', 134, '')):
            with self.subTest(name):
                data = BODIES[name].pack(BODIES[name].example)
                self.assertEqual((len(data), data.hex(' ')[:len(begin)]), (length, begin))

    def test_every_example_is_well_formed(self):
        for name, body in BODIES.items():
            with self.subTest(name):
                self.assertEqual(body.pack(body.unpack(body.pack(body.example))), body.pack(body.example))

    def test_malformed_bodies(self):
        port, ntp = BODIES['401/47'], BODIES['401/123']
        data, text = port.pack(port.example), ntp.pack(ntp.example)
        for body, spoilt in ((port, data[:-1]), (port, data + b'\0'), (port, b'A\0B' + data[3:]),
                             (BODIES['401/14'], b'\2' + bytes(58)), (BODIES['401/9'], bytes.fromhex('ffffffff')),
                             (BODIES['401/9'], bytes.fromhex('00000002') + bytes(56)), (ntp, text[:-1]),
                             (ntp, text + b'\0'), (ntp, text.replace(b'NTPPort', b'NtpPort')),
                             (ntp, text.replace(b'"true"', b'"1"')), (ntp, text.replace(b'"123"', b'"x"')),
                             (ntp, text.replace(b'NTPParamV2', b'NTPParam'))):
            with self.subTest(spoilt), self.assertRaises(Malformed):
                body.unpack(spoilt)


class DeviceTest(unittest.TestCase):
    @classmethod
    def setUpClass(cls):
        cls.devices = Devices('--older', '--cameras', '3', '--count', '2').__enter__()
        cls.addClassCleanup(cls.devices.__exit__)
        cls.device = cls.devices.list[0]

    def look(self, name):
        return self.devices.tell('look ' + name)['look']

    def test_login(self):
        account = BODIES['2']
        with Client(self.device, False) as client:
            self.assertEqual(client.ask(415).number, 416)
            self.assertEqual(client.read(14), (401, -1, -512))
            for field, wrong, code in (('UserID', 'nobody', -507), ('Password', 'wrong', -508)):
                record = account.unpack(account.pack(account.example))
                record.set(field, wrong)
                self.assertEqual(read_general(client.ask(2, account.pack(record))), (2, -1, code))
        with Client(self.device) as first, Client(self.device) as second:
            self.assertNotEqual(first.session, second.session)
            self.assertEqual(read_general(first.ask(17, struct.pack('>H', first.session))), (17, 0, 0))
            self.assertEqual(read_general(first.ask(3, account.pack(account.example))), (3, 0, 0))
            self.assertEqual(read_general(first.ask(17, struct.pack('>H', first.session))), (17, -1, -512))
            self.assertEqual(second.read(14).tag, 'NTPParam')

    def test_keeps_what_is_set(self):
        with Client(self.device) as client:
            ntp = client.read(14, IPProtoVer=2)
            ntp.set('NTPIp', 'fd00::7')
            self.assertEqual(client.write(14, ntp, IPProtoVer=2), (401, 0, 0))
            self.assertEqual([client.read(14, IPProtoVer=version).get('NTPIp') for version in (1, 2)],
                             ['192.0.2.123', 'fd00::7'])
            self.assertIn('fd00::7', client.read(14, IPProtoVer=2, as_xml=True).get('NTPIp'))

    def test_lists_by_camera(self):
        with Client(self.device) as client:
            second = client.read(23, CameraId=2)
            self.assertEqual([camera.get('CameraId') for camera in second], ['2'])
            second[0].set('CameraName', 'Yard')
            self.assertEqual(client.write(23, second, CameraId=2), (401, -1, -402))  # changes need version 2
            self.assertEqual(client.write(23, second, CameraId=2, version=2), (401, 0, 0))
            self.assertEqual([camera.get('CameraName') for camera in client.read(23, CameraId=-1)],
                             ['Gate', 'Yard', 'Gate'])
            self.assertEqual(client.write(23, second, CameraId=1, version=2), (401, -1, -8))
            self.assertEqual(len(client.read(23, CameraId=9)), 0)

    def test_refuses_what_is_malformed(self):
        with Client(self.device) as client:
            before = len(self.look('faults'))
            for number, body, code in ((14, bytes(58), -404), (123, b'<NTPParamV2/>\0', -404), (9999, b'', -401),
                                       (104, BODIES['401/104'].pack(BODIES['401/104'].example), -404)):
                self.assertEqual(client.write(number, body), (401, -1, code))
            self.assertEqual(client.read(15, as_xml=True), (401, -1, -404))
            self.assertEqual(client.read(66), (401, -1, -404))
            self.assertEqual(read_general(client.ask(12345)), (12345, -1, -401))
            self.assertEqual(len(self.look('faults')), before + 7)

    def test_answers_every_command(self):
        apart = {'2', '3', '5', '17', '663', '401/45', '401/51', '401/56', '401/160', '401/417',
                 *(MEDIA.keys() - {'401/1'})}  # other tests' matter
        with Devices('--older') as devices, Client(devices.list[0]) as client:
            for name, body in BODIES.items():
                if name in apart or 'told' in body.words or '/' in name and not name.startswith('401/'):
                    continue
                with self.subTest(name):
                    if name.startswith('401/'):
                        self.check_setting(client, int(name[4:]), body)
                    else:
                        answer = client.ask(int(name), body.pack(body.example))
                        asked = [int(number.partition('/')[0]) for number in body.word('asks')]
                        self.assertIn(answer.number, asked or [5])
                        self.assertTrue(asked or read_general(answer)[1:] == (0, 0), answer)
            self.assertEqual(devices.tell('look faults'), {'look': []})
            self.assertIn('error', devices.tell('body 401/9999'))  # whoever waits for a line gets one

    def check_setting(self, client, number, body):
        """What is read can be written back, where anything can be written."""
        if 'document' in body.words:
            asked = copy.deepcopy(body.example)
            asked[:] = [child for child in asked if child.tag in ('CommandID', 'StreamlInfo')]
            content = Setting(number, READ, {}, write_xml(asked) + b'\0').pack()
            record = body.unpack(read_setting(client.ask(401, content).body).body)
        else:
            record = client.read(number, 'xml' in body.words, **{name: -1 for name in ('CameraId', 'ComId')})
        self.assertNotIsInstance(record, tuple)
        self.assertEqual(record.tag, body.example.tag)
        if 'read' not in body.words:
            action = int(''.join(body.word('set')) or 1)
            self.assertEqual(client.write(number, record, 'xml' in body.words, 2 if 'v2' in body.words else 1, action,
                                          CameraId=-1, ComId=-1), (401, 0, 0))

    def test_keeps_files(self):
        with Client(self.device) as client:
            for name, text in (('new.xml', '<New/>'), ('ThirdProtocolConfigure.xml', '')):
                self.assertEqual(read_general(client.ask(670, pack_strings(name, text))), (670, 0, 0))
                self.assertEqual(client.ask(668, pack_strings(name)).body, pack_strings(text))
            self.assertEqual(read_general(client.ask(668, pack_strings('other'))), (668, -1, -101))
            recording = BODIES['663'].pack(BODIES['663'].example)
            codes = [read_general(client.ask(number, recording))[2] for number in (664, 663, 664, 663)]
            self.assertEqual(codes, [0, 0, -101, -101])

    def test_logs_come_in_pieces(self):
        for number in (402, 411, 557, 710):
            with self.subTest(number), Client(self.devices.list[1]) as client:
                body = BODIES[str(number)]
                told = body.word('asks')[0]
                answer, parts = client.ask(number, body.pack(body.example)), []
                kind, count = struct.unpack('>ii', answer.body)
                self.assertEqual(kind, 1)
                for piece in range(1, count + 1):
                    answer = client.ask(5, struct.pack('>Iii', answer.number, 0, 0))
                    self.assertEqual(struct.unpack('>iii', answer.body[:12]), (2, piece, len(answer.body) - 12))
                    parts.append(answer.body[12:])
                self.assertEqual(client.ask(5, struct.pack('>Iii', answer.number, 0, 0)).body, b'\0\0\0\3')
                expected = BODIES[told].pack(BODIES[told].example)
                self.assertEqual(b''.join(parts), expected.replace(b'SIM-0001', b'SIM-0002'))
                client.send(Command(5, struct.pack('>Iii', answer.number, 0, 0)))  # the last one has no answer
                self.assertEqual(client.read(115).tag, 'MTUParam')

    def test_rules_write_answers_in_pieces(self):
        with Client(self.device) as client:
            self.devices.tell('402 <LogInfoList/>')
            question = BODIES['402'].pack(BODIES['402'].example)
            self.assertEqual(client.ask(402, question).body, struct.pack('>ii', 1, 1))
            self.assertEqual(client.ask(5, struct.pack('>Iii', 403, 0, 0)).body, struct.pack('>iiii', 2, 1, 4, 0))
            self.devices.tell('402')

    def test_users(self):
        with Devices('--older') as devices, Client(devices.list[0]) as client:
            def manage(subject, action, record=''):
                head = f'<SecurityCommand SubCommandID="{subject}" OperatorType="{action}"/>'.encode()
                body = BODIES[f'1020/{subject}']
                answer = client.ask(1020, head + b'\0' + body.pack(ElementTree.fromstring(record)))
                return (read_general(answer)[2] if answer.number == 5
                        else body.unpack(answer.body.partition(b'\0')[2]))
            guest = (f'<PrivilegeUserList><PrivilegeUser UserId="2" UserName="guest" Password="x" GroupI="2" '
                     'LockFlag="false" MultiLoginFlag="true" Desc="" LockTime="0"/></PrivilegeUserList>')
            self.assertEqual([manage(2, 1, guest), manage(2, 1, guest)], [0, -8])
            self.assertEqual([user.get('UserName') for user in manage(2, 4, '<PrivilegeUserList/>')],
                             ['admin', 'guest'])
            self.assertEqual(manage(2, 5, guest), 0)
            account = BODIES['2'].unpack(BODIES['2'].pack(BODIES['2'].example))
            account.attrib.update(UserID='guest', Password='x')
            self.assertEqual(read_general(client.ask(2, BODIES['2'].pack(account))), (2, -1, -515))
            self.assertEqual([manage(2, 6, guest), manage(2, 2, guest), manage(2, 2, guest)], [0, 0, -16])
            change = '<ChangePassword OldPassword="{}" NewPassword="new"/>'
            self.assertEqual([manage(5, 0, change.format(old)) for old in ('wrong', 'secret')], [-508, 0])
            self.assertEqual(read_general(client.ask(2, BODIES['2'].pack(BODIES['2'].example))), (2, -1, -508))
            devices.tell('1020/2 <PrivilegeUserList/>')
            self.assertEqual(len(manage(2, 4, '<PrivilegeUserList/>')), 0)
            devices.tell('1020/2 result=-512')
            self.assertEqual(manage(2, 4, '<PrivilegeUserList/>'), -512)
            self.assertEqual(len(manage(3, 4, '<PrivilegeGroupList/>')), len(BODIES['1020/3'].example))

    def test_lists_with_operations_of_their_own(self):
        with Client(self.device) as client:
            def change(number, action, record, **where):
                answer = client.ask(401, Setting(number, action, where, BODIES[f'401/{number}'].pack(record)).pack())
                if answer.number == 5:
                    return read_general(answer)[2]
                return BODIES[f'401/{number}'].unpack(read_setting(answer.body).body)
            areas = copy.deepcopy(BODIES['401/160'].example)
            self.assertEqual([change(160, action, areas, CameraId=1) for action in (1, 2, 2, 7, 1, 7, 4)],
                             [-8, 0, -16, -16, 0, 0, 0])
            self.assertEqual([len(change(160, action, areas, CameraId=1)) for action in (5, 6)], [1, 1])
            self.assertEqual(change(160, 3, areas, CameraId=1), 0)
            self.assertEqual(len(change(160, 5, areas, CameraId=1)), 0)
            parameters = copy.deepcopy(BODIES['401/51'].example)
            self.assertEqual(change(51, 1, parameters), 0)
            self.assertEqual(len(change(51, 2, parameters)), 2)
            self.assertEqual(change(51, 4, parameters), 0)
            self.assertEqual(len(change(51, 2, parameters)), 0)
            server = BODIES['401/56'].example
            self.assertEqual([change(56, 3, server, ReserveValue1=add) for add in (0, 1, 0)], [-16, 0, 0])
            state = copy.deepcopy(BODIES['401/45'].example)
            state.set('State', '0')
            self.assertEqual(change(45, 1, state), 0)
            self.assertEqual(change(45, 2, BODIES['401/45'].example).get('State'), '0')

    def test_rules(self):
        for rule, expected in {
            '401/14 <NTPParam NTPIp="x"/>': [(401, b'x\0\0')],
            '401/14 result=-505': [(5, struct.pack('>Iii', 401, -1, -505))],
            '401/14 result=0': [(5, struct.pack('>Iii', 401, 0, 0))],
            '401/14 result=-505 answers=402': [(5, struct.pack('>Iii', 402, -1, -505))],
            '401/14 setting=15': [(401, b'\2\0\x0f\1')],
            '401 number=7': [(7, b'192.0.2.123')],
            '401/14 stale=2': [(5, struct.pack('>i', -9001))] * 2 + [(401, b'192.0.2.123')],
            '401/14 foreign': [(5, struct.pack('>i', -9002)), (401, b'192.0.2.123')],
            '401/14 hex=0102': [(401, b'\2\0\x0e\1\2')],
            '401/14 halt=12 pause=1': [(401, b'192.0.2.123')],
            '@1 401/14 silent': [(401, b'192.0.2.123')],
            '401': [(401, b'192.0.2.123')],
            '401/14': [(401, b'192.0.2.123')],
        }.items():
            with self.subTest(rule), Client(self.device) as client:
                self.assertEqual(self.devices.tell(rule), {'rule': rule})
                client.send(Command(401, Setting(14, READ, {}, bytes(40)).pack()))
                for number, content in expected:
                    answer = client.receive()[1]
                    self.assertEqual(answer.number, number)
                    self.assertIn(content, answer.body)

    def test_restart_forgets_logins_and_connections(self):
        device = self.devices.list[1]
        with Client(device) as client:
            self.assertEqual(self.devices.tell('restart @1'), {'restart': None})
            with self.assertRaises((ConnectionError, Malformed)):
                client.read(14)
            with Client(device, False) as later:
                later.session = client.session
                self.assertEqual(later.read(14), (401, -1, -512))

    def test_keeps_logins_as_its_options_say(self):
        account = BODIES['2'].pack(BODIES['2'].example)
        with Devices('--older', '--one-login', '--full', '1', '--numbers', 'own') as devices:
            def log_in():
                with Client(devices.list[0], False) as client:
                    frame, answer = client.exchange(Command(2, account, device_id='OTHER'))
                self.assertEqual((frame.answered, answer.device_id), (7, 'SIM-0001'))
                return read_general(answer)[2], frame.session
            first = log_in()
            codes = []
            for order in ('', 'break', 'restart'):
                if order:
                    self.assertEqual(devices.tell(order), {order: None})
                codes.append([log_in()[0], log_in()[0]])
            self.assertEqual((first[0], codes), (0, [[-516, -516], [-511, -516], [-511, 0]]))
            self.assertEqual(devices.tell('look sessions'), {'look': {str(first[1]): 'admin'}})

    def test_tls(self):
        with tempfile.TemporaryDirectory() as folder:
            pem = folder + '/device.pem'
            subprocess.run(['openssl', 'req', '-x509', '-newkey', 'ec', '-pkeyopt', 'ec_paramgen_curve:P-256', '-nodes',
                            '-subj', '/CN=SIM-0001', '-keyout', pem, '-out', folder + '/certificate'], check=True,
                           capture_output=True)
            with open(pem, 'a', encoding='ascii') as file, open(folder + '/certificate', encoding='ascii') as more:
                file.write(more.read())
            with Devices('--older', '--tls', pem) as devices:
                with Client(devices.list[0], False) as client:
                    self.assertIn(b'CommunicationMode="1"', client.ask(415).body)
                    client.secure()
                    self.assertEqual(client.read(14), (401, -1, -512))
                with Client(devices.list[0], False) as plain:
                    plain.send(Command(2, BODIES['2'].pack(BODIES['2'].example)))
                    self.assertEqual(plain.file.read(1), b'')


if __name__ == '__main__':
    unittest.main()
