"""Older devices and their multicast groups: they announce themselves, answer questions and let their address be
changed.

Each device speaks from its own address, through the adapter that has it. Without --form its number decides how: which
of the commands 16, 20 and 23 it announces itself with, whether it does so at port 31001 or 31002 of the group, and
whether a frame stands around the command. --interval 10 are the seconds between announcements, --replies where
answers go: to the "group", to the "asker", or to the "host", which is the port 31002 of who asked. --broadcast 30003
sends command 16 to everybody's port too."""
import asyncio
import contextlib
import ipaddress
import socket

import network
from older.adapters import find_adapter
from older.wire import FRAME, Command, Frame

FORMS = (16, 20, 23)
QUESTIONS = (21, 401)
CHANGED = '401/12'


class OlderGroup(network.Group):
    def __init__(self, family, adapters, ttl, stations):
        self.ttl = ttl
        self.version = 4 if family == socket.AF_INET else 6
        own = [station for station in stations if ipaddress.ip_address(station.camera.address).version == self.version]
        super().__init__(family, adapters, ttl, own)

    def hear(self):
        """Other devices' announcements come here too, and the newer protocol's searches."""
        with contextlib.suppress(OSError):
            data, notes, _, sender = self.socket.recvmsg(65536, 256)
            begin, adapter = FRAME.size if data[:1] == b'\xff' else 0, self.adapter_of(notes)
            if int.from_bytes(data[begin:begin + 4], 'big') not in QUESTIONS:
                return
            for station in self.stations:
                if station.probes and find_adapter(station.camera.address) in (0, adapter):
                    network.start(self.respond(station, data, None, sender))

    async def respond(self, station, data, _, sender):
        await asyncio.sleep(station.number / 1000)
        target = {'asker': sender[:2], 'host': (sender[0], network.REPLY_PORT)}.get(
            station.camera.options.replies, (self.address, network.REPLY_PORT))
        await station.answer_probe(data, lambda answer: self.send_from(station, answer, target), is_group=True)

    def announce(self, station):
        number, options = station.number, station.camera.options
        form = options.form or FORMS[number % 3]
        command = introduce(station.camera, form).pack()
        data = Frame(command).pack() if number // 6 % 2 else command
        self.send_from(station, data, (self.address, network.GROUP_PORT + number // 3 % 2))
        if options.broadcast and self.version == 4:
            target = '127.255.255.255' if station.camera.address.startswith('127.') else '255.255.255.255'
            self.send_from(station, introduce(station.camera, 16).pack(), (target, options.broadcast))

    def send_from(self, station, data, target):
        """From the device's own port, so that its address is the sender's."""
        if not station.probes:
            return
        own, address = station.probes.get_extra_info('socket'), station.home[0]
        with contextlib.suppress(OSError):
            if self.version == 4:
                own.setsockopt(socket.IPPROTO_IP, socket.IP_MULTICAST_IF, socket.inet_aton(address))
                own.setsockopt(socket.IPPROTO_IP, socket.IP_MULTICAST_TTL, self.ttl)
                own.setsockopt(socket.SOL_SOCKET, socket.SO_BROADCAST, 1)
            else:
                own.setsockopt(socket.IPPROTO_IPV6, socket.IPV6_MULTICAST_IF, find_adapter(address))
                own.setsockopt(socket.IPPROTO_IPV6, socket.IPV6_MULTICAST_HOPS, self.ttl)
                target = (*target, 0, find_adapter(address) if ipaddress.ip_address(target[0]).is_link_local
                          or target[0] == self.address else 0)
            station.probes.sendto(data, target)


def introduce(device, form):
    """What a device tells of itself; its password never."""
    settings = get_network(device)
    record = device.records[str(form)]
    known = {'DeviceId': device.id, 'DeviceID': device.id, 'LocalIp': device.address, 'DeviceIP': device.address,
             'ControlPort': str(device.port), 'DevicePort': str(device.port), 'Password': '',
             'IPProtoVer': settings.get('IPProtoVer'),
             'DeviceName': device.settings.get(35).get('Name'), 'DeviceType': str(device.options.type),
             'MACAddress': device.options.mac, 'SubnetMask': settings.get('LocalSubnetMask'),
             'Gateway': settings.get('Gateway'), 'PreferredDNSIP': settings.get('PrimaryDNSIp')}
    record.attrib.update({name: value for name, value in known.items() if name in record.attrib})
    return device.tell(str(form))


def get_network(device):
    """The settings for the kind of address that it has."""
    version = ipaddress.ip_address(device.address).version
    return device.settings.get(12, {'IPProtoVer': 1 if version == 4 else 2})


def answer_query(device, request):
    device.unpack(request)
    return introduce(device, 20)


def is_meant(device, request):
    """A change over the group is for the device that all its heads and its record name."""
    named = {request.command.device_id, request.setting.where['DeviceId'],
             device.bodies[CHANGED].unpack(request.setting.body).get('DeviceId')}
    return request.setting.action == 1 and named == {device.id}


OPERATIONS = {'21': answer_query}
