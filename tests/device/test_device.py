"""python3 -m unittest tests/device/test_device.py"""
import json
import os
import pathlib
import shlex
import socket
import struct
import subprocess
import sys
import tempfile
import time
import unittest
from xml.etree import ElementTree
from xml.etree.ElementTree import Element

FOLDER = pathlib.Path(__file__).resolve().parent
sys.path.insert(0, str(FOLDER))
import commands  # noqa: E402
import wire      # noqa: E402

KEY = '0123456789abcdefghijklmnopqrstuvwxyz'
CIPHER = wire.Cipher(KEY)
NAMESPACE = 'DEVICE_TEST_NAMESPACE'


def login(password='secret', record='UserParam', user='admin'):
    return Element(record, UserName=CIPHER.encode(user), Password=CIPHER.encode(password))


class Devices:
    """The program under test, started with some options."""

    def __init__(self, *options):
        self.program = subprocess.Popen([sys.executable, FOLDER / 'device.py', '--key', KEY, *options],
                                        stdin=subprocess.PIPE, stdout=subprocess.PIPE, text=True)
        self.list = json.loads(self.program.stdout.readline())['devices']

    def __enter__(self):
        return self

    def __exit__(self, *_):
        self.program.stdin.close()
        self.program.wait(5)
        self.program.stdout.close()

    def tell(self, line):
        print(line, file=self.program.stdin, flush=True)
        return json.loads(self.program.stdout.readline())


class Client:
    """A connection to a device; numbers its requests from 100."""

    def __init__(self, device, password='secret'):
        self.socket = socket.create_connection((device['ip'], device['port']), 5)
        self.file = self.socket.makefile('rb')
        self.session, self.sequence = 0, 99
        if password:
            self.session = int(self.ask(11001, login(password)).find('SessionId').get('SessionId'))

    def __enter__(self):
        return self

    def __exit__(self, *_):
        self.file.close()
        self.socket.close()

    def send(self, command, *records):
        self.sequence += 1
        self.socket.sendall(wire.frame(wire.Head(command, self.sequence, self.session), wire.write_xml(records)))

    def receive(self):
        head, length = wire.Head.unpack(self.file.read(wire.HEAD_SIZE))
        return head, self.file.read(length)

    def ask(self, command, *records):
        self.send(command, *records)
        head, body = self.receive()
        assert (head.command, head.sequence, head.session) == (commands.ANSWERS.get(command, 10000), self.sequence,
                                                               self.session), head
        return ElementTree.fromstring(body)

    def code(self, command, *records):
        return int(self.ask(command, *records).find('Result').get('Code'))


class WireTest(unittest.TestCase):
    def test_header(self):
        data = wire.Head(11007, 0x0102, 0xA0B0C0D0).pack(0x0305)
        self.assertEqual(data.hex(' ', 4), 'afaf0001 01020000 00002aff a0b0c0d0 00000305 0000d123')
        self.assertEqual(wire.Head.unpack(data), (wire.Head(11007, 0x0102, 0xA0B0C0D0), 0x0305))
        for spoilt in (data[:23], b'\xae' + data[1:], data[:23] + b'$', data[:5] + b'\x03' + data[6:]):
            with self.assertRaises(wire.Unreadable):
                wire.Head.unpack(spoilt)

    def test_bodies(self):
        head = b'<?xml version="1.0" encoding="UTF-8"?>\r\n<Parameters Version="1"'
        picture, ptz = Element('DataBuffer', Hex='ffd8'), Element('PTZOperation', CameraId='3', PTZOperation='Up')
        for command, code, records, body in (
                (10000, None, [], head + b' />\n'),
                (10000, -5, [], head + b'>\n\t<Result Code="-5" />\n</Parameters>\n'),
                (31026, 5, [picture], bytes.fromhex('00000002 00000005 ffd8')),
                (15020, 5, [Element('FileDataPack', Hex='ffd8', Flag='1')], bytes.fromhex('00000002 01 00000005 ffd8')),
                (14006, 0, [ptz], bytes.fromhex('00000000 00000003 00000002 5570 00000000 00000001'))):
            with self.subTest(command, code=code):
                self.assertEqual(wire.write_body(wire.Head(command), code, records), body)
        binary = wire.write_body(wire.Head(10000, kind=wire.BINARY), -2, [picture])
        self.assertEqual(binary, bytes.fromhex('fffffffe ffd8'))
        serial = wire.read_body(wire.Head(33019), bytes.fromhex('00000001 41 00000007 fffffffe'))[0]
        self.assertEqual(serial.attrib, {'Hex': '41', 'First': '7', 'Second': '-2'})

    def test_cipher(self):
        stream = wire.rc4(b'Key')  # a published test vector
        self.assertEqual(bytes(byte ^ next(stream) for byte in b'Plaintext').hex(), 'bbf316e8d940af0ad3')
        self.assertEqual([len(CIPHER.encode('a' * length)) for length in (0, 1, 2, 3)], [0, 4, 4, 8])
        self.assertEqual(CIPHER.decode(wire.Cipher(KEY).encode('pässword')), 'pässword')

    def test_command_table(self):
        self.assertEqual([commands.ANSWERS[n] for n in (11001, 11007, 32506, 35033, 35034, 14006)],
                         [11002, 10000, 10000, 35035, 35035, 14006])


class DeviceTest(unittest.TestCase):
    def test_session(self):
        with Devices('--session-seconds', '1') as devices:
            device = devices.list[0]
            with Client(device, None) as client:
                self.assertEqual(client.code(30521), -512)
                self.assertEqual(client.code(11001, login('wrong')), -502)
            with Client(device) as client:
                heartbeat = Element('SessionId', SessionId=str(client.session))
                self.assertEqual(client.code(11007, heartbeat), 0)
                self.assertEqual(client.ask(30521).find('DeviceId').get('Id'), 'SIM-0001')
                self.assertEqual(client.code(99), -506)
                self.assertEqual(client.code(11003, login()), 0)
                self.assertEqual(client.code(11007, heartbeat), -512)
            with Client(device) as client:
                time.sleep(1.2)
                self.assertEqual(client.code(30521), -512)

    def test_keeps_what_is_set(self):
        with Devices() as devices, Client(devices.list[0]) as client:
            self.assertEqual(client.code(32514, Element('MTUParam', MTUValue='1400')), 0)
            self.assertEqual(client.ask(32512).find('MTUParam').get('MTUValue'), '1400')
            new_user = Element('PrivilegeUserList')
            new_user.append(login('other', 'PrivilegeUser', 'guard'))
            self.assertEqual(client.code(33503, Element('OperatorType', OperatorType='1'), new_user), 0)
            self.assertEqual(client.code(11001, login('other', user='guard')), 0)

    def test_neighbour_takes_over_an_address(self):
        with tempfile.NamedTemporaryFile('w', suffix='.json') as file:
            json.dump([{'id': name, 'ip': '127.3.1.1', 'port': 30001} for name in ('A', 'B')], file)
            file.flush()
            with Devices('--config', file.name) as devices:
                for name in ('A', 'B'):
                    with Client(devices.list[0]) as client:
                        self.assertEqual(client.ask(30521).find('DeviceId').get('Id'), name)
                        networks = client.ask(32504).find('HostNetworkList')
                        networks[0].set('LocalIp', '127.3.1.' + str(ord(name)))
                        self.assertEqual(client.code(32506, networks), 0)

    def test_moves_to_its_new_address(self):
        with Devices('--ip', '127.3.0.1') as devices:
            device = devices.list[0]
            with Client(device) as client:
                networks = client.ask(32504, Element('NetId', Id='-1')).find('HostNetworkList')
                self.assertEqual(networks[0].get('LocalIp'), device['ip'])
                networks[0].set('LocalIp', 'nowhere')
                self.assertEqual(client.code(32506, networks), -8)
                networks[0].set('LocalIp', '127.3.0.2')
                self.assertEqual(client.code(32506, networks), 0)
            device['ip'] = '127.3.0.2'
            with Client(device) as client, socket.socket(socket.AF_INET, socket.SOCK_DGRAM) as probe:
                self.assertEqual(client.ask(30541).find('DeviceSummaryInfo').get('DeviceIP'), device['ip'])
                probe.settimeout(5)
                probe.sendto(wire.frame(wire.Head(30541), wire.write_xml([])), (device['ip'], device['port']))
                data, sender = probe.recvfrom(5600)
                self.assertEqual(sender, (device['ip'], device['port']))
                self.assertEqual(wire.Head.unpack(data)[0].command, 30542)

    def test_rules(self):
        normal = b'Id="SIM-0001"'
        for rule, answers in {  # answers: command number, sequence number after the request's, what the body holds
            '30521 <DeviceId Id="B7"/>': [(30522, 0, b'Id="B7"')],
            '30521 result=-505': [(30522, 0, b'Code="-505"')],
            '30521 raw <Param': [(30522, 0, b'<Param')],
            '30521 stale=2': [(30522, -2, normal), (30522, -1, normal), (30522, 0, normal)],
            '30521 number=5': [(5, 0, normal)],
            '30521 deep=300': [(30522, 0, b'<a>' * 300 + b'</a>')],
            '30521 split=9 pause=1': [(30522, 0, normal)],
            '@1 30521 silent': [(30522, 0, normal)],
            '30521': [(30522, 0, normal)],
        }.items():
            with self.subTest(rule), Client(self.devices.list[0]) as client:
                self.assertEqual(self.devices.tell(rule), {'rule': rule})
                client.send(30521)
                for number, later, content in answers:
                    head, body = client.receive()
                    self.assertEqual((head.command, head.sequence), (number, client.sequence + later))
                    self.assertIn(content, body)

    def test_rules_that_break_a_connection(self):
        for rule, length, closes in (('30521 silent', 0, False), ('30521 cut=30', 30, False), ('30521 close', 0, True),
                                     ('30521 close=30', 30, True), ('30521 garbage=7', 7, False)):
            with self.subTest(rule), Client(self.devices.list[0]) as client:
                self.devices.tell(rule)
                client.socket.settimeout(0.2)
                client.send(30521)
                received = b''
                try:
                    while data := client.socket.recv(4096):
                        received += data
                    closed = True
                except TimeoutError:
                    closed = False
                self.assertEqual((len(received), closed), (length, closes))
        self.devices.tell('connect times=1 banner')
        with Client(self.devices.list[0], None) as client:
            self.assertEqual(client.file.read(4), b'SSH-')
        self.assertIn('error', self.devices.tell('30521 slient'))

    @classmethod
    def setUpClass(cls):
        cls.devices = Devices('--count', '2').__enter__()
        cls.addClassCleanup(cls.devices.__exit__)


class GroupTest(unittest.TestCase):
    """Searches and changes over the group, on two adapters of a network namespace of its own."""

    def test_in_a_namespace(self):
        if os.environ.get(NAMESPACE):
            self.skipTest('runs already in one')
        setup = ['ip link set lo up']
        for n in (0, 1):
            setup += [f'ip link add lan{n} type veth peer name far{n}', f'ip link set lan{n} up',
                      f'ip link set far{n} up', f'ip addr add 10.7.{n}.1/24 dev lan{n}',
                      f'ip addr add fd07:{n}::1/64 nodad dev lan{n}']
        setup.append(f'exec {sys.executable} {shlex.quote(__file__)} GroupTest.check_group')
        inside = subprocess.run(['unshare', '-rnm', 'sh', '-ec', '\n'.join(setup)], env=os.environ | {NAMESPACE: '1'},
                                capture_output=True, text=True, check=False)
        self.assertEqual(inside.returncode, 0, inside.stderr)

    def check_group(self):
        for options in ((), ('--unicast',)):
            with Devices('--adapter', 'lan0', '--adapter', 'lan1', '--count', '2', '--ip', '127.0.0.5', '--port',
                         '30001', *options) as devices:
                for family, group, own in ((socket.AF_INET, '234.5.6.7', ''), (socket.AF_INET6, 'ff12::1', '::')):
                    for adapter in map(socket.if_nametoindex, ('lan0', 'lan1')):
                        with self.subTest(group, adapter=adapter, options=options), \
                                socket.socket(family, socket.SOCK_DGRAM) as asker:
                            use_adapter(asker, family, group, adapter, member=not options)
                            asker.bind((own, 31002))
                            asker.settimeout(5)
                            self.search_and_change(asker, (group, 31001), devices.list[0], f'10.9.{family}.{adapter}')

    def search_and_change(self, asker, group, device, new_address):
        def ask(command, *records):
            asker.sendto(wire.frame(wire.Head(command, 7), wire.write_xml(records)), group)

        def answer(command):
            while True:
                head, _ = wire.Head.unpack(data := asker.recv(5600))
                if (head.command, head.sequence) == (command, 7):
                    return ElementTree.fromstring(data[wire.HEAD_SIZE:])

        ask(30539)
        found = {answer(30540).find('DeviceSummaryInfo').get('DeviceId') for _ in range(2)}
        self.assertEqual(found, {'SIM-0001', 'SIM-0002'})
        network = Element('HostNetwork', NetId='1', DHCP='false', LocalIp=new_address, IPProtoVer='1')
        chosen = Element('DeviceId', Id=device['id'])
        for password, code in (('wrong', '-502'), ('secret', '0')):
            ask(32506, login(password, 'User'), chosen, network)
            self.assertEqual(answer(32505).find('Result').get('Code'), code)
        ask(30539)
        addresses = {answer(30540).find('DeviceSummaryInfo').get('DeviceIP') for _ in range(2)}
        self.assertEqual(addresses, {new_address, '127.0.0.6'})


def use_adapter(asker, family, group, adapter, member):
    """Sends through one adapter, and joins the group on it."""
    asker.setsockopt(socket.SOL_SOCKET, socket.SO_REUSEADDR, 1)
    if family == socket.AF_INET:
        level, join, send = socket.IPPROTO_IP, socket.IP_ADD_MEMBERSHIP, socket.IP_MULTICAST_IF
        membership = interface = struct.pack('=4s4si', socket.inet_aton(group), bytes(4), adapter)
    else:
        level, join, send = socket.IPPROTO_IPV6, socket.IPV6_JOIN_GROUP, socket.IPV6_MULTICAST_IF
        membership, interface = struct.pack('=16si', socket.inet_pton(family, group), adapter), adapter
    asker.setsockopt(level, send, interface)
    if member:
        asker.setsockopt(level, join, membership)


if __name__ == '__main__':
    unittest.main()
