"""python3 -m unittest tests/device/test_central.py"""
import os
import pathlib
import select
import shlex
import socket
import subprocess
import sys
import unittest

FOLDER = pathlib.Path(__file__).resolve().parent
sys.path.insert(0, str(FOLDER))
from older.wire import Command, Frame, Setting, read_command, read_setting  # noqa: E402
from test_device import NAMESPACE, Devices, use_adapter                     # noqa: E402
from test_media import ask, send                                            # noqa: E402
from test_older import BODIES, Client, read_general                         # noqa: E402

COUNT = 24


def unpack(data):
    """The command in a datagram, with a frame or without one."""
    command = read_command(data[24:] if data[:1] == b'\xff' else data)
    name = str(command.number)
    return command, None if name == '401' else BODIES[name].unpack(command.body)


class AlarmTest(unittest.TestCase):
    def test_alarms(self):
        with Devices('--older') as devices, Client(devices.list[0]) as client:
            port = int(ask(client, '12').get('Port'))
            with Client(devices.list[0] | {'port': port}, False) as data:
                data.session = client.session
                channel = ask(data, '18', ChannelType=0).get('DataChannelId')
                devices.tell('alarms 300')
                devices.tell('558 delay=100')
                send(client, '558', DataChannelId=channel)
                codes = [int(unpack(Frame(data.receive()[1].pack()).pack())[1].get('AlarmCode')) for _ in range(300)]
                self.assertEqual(codes, list(range(1, 301)))
                consumer = BODIES['559'].unpack(client.receive()[1].body).get('ConsumerId')
                devices.tell('alarms 25 list')
                lists = [BODIES['554'].unpack(data.receive()[1].body) for _ in range(3)]
                self.assertEqual([alarm.get('Description') for each in lists for alarm in each],
                                 [str(number) for number in range(301, 326)])
                own = data.socket.getpeername()
                send(data, '555', IP=own[0], Port=own[1])
                self.assertEqual(ask(data, '552'), (552, 0, 0))
                send(client, '560', ConsumerId=consumer)
                ask(client, '241')
                self.assertEqual(devices.tell('look alarms')['look'],
                                 {'channels': 0, 'sent': 325, 'waiting': 0, 'acknowledged': 1})
            self.assertEqual(devices.tell('look faults'), {'look': []})


class CenterTest(unittest.TestCase):
    def test_registers_and_reports(self):
        with socket.socket(socket.AF_INET, socket.SOCK_DGRAM) as center:
            center.bind(('127.0.0.1', 0))
            center.settimeout(10)
            host, port = center.getsockname()
            with Devices('--older', '--count', '2', '--center', f'{host}:{port}') as devices:
                states = set()
                while len(states) < 2:
                    data, sender = center.recvfrom(5600)
                    command, record = unpack(data)
                    if command.number == 8:
                        told = BODIES['9'].example
                        told.attrib.update(DeviceId=record.get('DeviceId'), HeartbeatServerIp=host,
                                           HeartbeatServerPort=str(port), HeartbeatInterval='1')
                        answer = Command(9, BODIES['9'].pack(told)).pack()
                    else:
                        states.add((record.get('DeviceId'), len(record), data[0]))
                        answer = Command(11, BODIES['11'].pack(BODIES['11'].example)).pack()
                    center.sendto(Frame(answer).pack() if data[0] == 0xFF else answer, sender)
                self.assertEqual(states, {('SIM-0001', 4, 0), ('SIM-0002', 4, 0xFF)})
                self.assertEqual(devices.tell('look @1 faults'), {'look': []})


class OlderGroupTest(unittest.TestCase):
    """Two adapters of a network namespace of its own."""

    def test_in_a_namespace(self):
        if os.environ.get(NAMESPACE):
            self.skipTest('runs already in one')
        setup = ['ip link set lo up']
        for n in (0, 1):
            setup += [f'ip link add lan{n} type veth peer name far{n}', f'ip link set lan{n} up',
                      f'ip link set far{n} up']
            setup += [f'ip addr add 10.7.{n}.{host}/24 dev lan{n}' for host in range(10, 10 + COUNT)]
            setup += [f'ip addr add fd07:{n}::{host}/64 nodad dev lan{n}' for host in (10, 11)]
        setup.append(f'exec {sys.executable} {shlex.quote(__file__)} OlderGroupTest.check_groups')
        inside = subprocess.run(['unshare', '-rnm', 'sh', '-ec', '\n'.join(setup)], env=os.environ | {NAMESPACE: '1'},
                                capture_output=True, text=True, check=False)
        self.assertEqual(inside.returncode, 0, inside.stderr)

    def check_groups(self):
        for family, group, own, ip, count in ((socket.AF_INET, '234.5.6.7', '', '10.7.0.10,10.7.1.10', COUNT),
                                              (socket.AF_INET6, 'ff12::1', '::', 'fd07:0::10,fd07:1::10', 2)):
            with self.subTest(group), socket.socket(family, socket.SOCK_DGRAM) as asker, \
                    socket.socket(family, socket.SOCK_DGRAM) as other:
                for place, each in enumerate((asker, other)):
                    for adapter in ('lan0', 'lan1'):
                        use_adapter(each, family, group, socket.if_nametoindex(adapter), member=True)
                    each.bind((own, 31002 - place))
                    each.settimeout(5)
                with Devices('--older', '--adapter', 'all', '--count', str(count), '--ip', ip, '--port', '30001',
                             '--interval', '0.2') as devices:
                    self.check_announcements(asker, other, devices, count)
                    self.check_questions(asker, (group, 31001), devices, count)

    def check_announcements(self, asker, other, devices, count):
        found = {}
        while len(found) < count:
            ready = select.select([asker, other], [], [], 5)[0]
            data, sender = ready[len(found) % len(ready)].recvfrom(5600)
            command, record = unpack(data)
            found[record.get('DeviceId') or record.get('DeviceID')] = sender[0], command.number, data[0]
            self.assertEqual(record.get('LocalIp') or record.get('DeviceIP'), sender[0])
        self.assertEqual({name: told[0] for name, told in found.items()},
                         {device['id']: device['ip'] for device in devices.list})

    def check_questions(self, asker, group, devices, count):
        """Those on the adapter through which it went answer, then one of them moves, vanishes and returns."""
        def wait_for(fits):
            while True:
                data, sender = asker.recvfrom(5600)
                if fits(*unpack(data), sender[0]):
                    return

        asker.sendto(Command(21).pack(), group)
        last = devices.list[-1]
        wait_for(lambda command, record, sender: command.number == 20 and sender == last['ip'])
        asker.sendto(Command(401, Setting(10, 2, {}, bytes(40)).pack()).pack(), group)
        wait_for(lambda command, record, sender: command.number == 401 and sender == last['ip']
                 and read_setting(command.body).number == 10)
        if ':' in last['ip']:
            return
        settings = BODIES['401/12'].example
        settings.attrib.update(DeviceId=last['id'], LocalIp='10.7.1.33', ControlPort='30001')
        change = Setting(12, 1, {'DeviceId': last['id']}, BODIES['401/12'].pack(settings)).pack()
        asker.sendto(Command(401, change, last['id']).pack(), group)
        wait_for(lambda command, record, sender: command.number == 5 and read_general(command) == (401, 0, 0)
                 and command.device_id == last['id'])
        wait_for(lambda command, record, sender: sender == '10.7.1.33')
        devices.tell(f'vanish @{count - 1}')
        with self.assertRaises(ConnectionRefusedError):
            socket.create_connection(('10.7.1.33', 30001), 5)
        devices.tell(f'return @{count - 1}')
        wait_for(lambda command, record, sender: sender == '10.7.1.33')
        socket.create_connection(('10.7.1.33', 30001), 5).close()


if __name__ == '__main__':
    unittest.main()
