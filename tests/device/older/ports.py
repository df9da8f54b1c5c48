"""Two ports next to one another, for media over RTP and for reports. The other side makes itself known at each of
them by a hole command, a device's answer and its acknowledgement; then packets go to where these came from. Or to a
group.

Rules for "media" fit whole frames here: delay, silent, close (the device says goodbye). Rules for 101 and 102 spoil
the answers to hole commands: silent, answers=102, result=-1, foreign (one from another address first, with code
-9002).

"look ports" tells for each pair what was sent, and what the other side reports.
"""
import asyncio
import contextlib
import ipaddress
import socket
import struct

from older import rtp
from older.adapters import find_adapter
from older.pace import Pace
from older.rtp import DESCRIPTION, GOODBYE, RECEIVER_REPORT, SENDER_REPORT
from older.wire import BAD_BODY, BAD_HEAD, RESPONSE, Command, Malformed, read_command

HOLES = (101, 102)
FRAME_SECONDS = 0.01  # between frames, for nothing tells how fast the other side takes them
FOREIGN = -9002


class Ports:
    """Two sockets; what comes to the first one is media, to the second reports, and to both hole commands."""

    def __init__(self, device, find_rule, on_open=None, on_packet=None, rate=rtp.VIDEO_RATE):
        self.device, self.find_rule, self.on_open, self.on_packet = device, find_rule, on_open, on_packet
        self.version = ipaddress.ip_address(device.address.partition('%')[0]).version
        self.sockets = open_pair(device.address, self.version)
        self.port = self.sockets[0].getsockname()[1]
        self.peers, self.acknowledged = [None, None], set()
        source = 0x5EED0000 | self.port
        self.sender = rtp.Sender(device, source, self.version, rate, self.transmit)
        self.pace = Pace()
        self.told = {'reports': 0, 'lost': None, 'highest': None, 'goodbye': False}
        device.ports.append(self)
        for place, each in enumerate(self.sockets):
            asyncio.get_running_loop().add_reader(each, self.hear, place)

    def close(self, says_goodbye=True):
        if self.sender.count and says_goodbye:
            self.sender.report(goodbye=True)
        for each in self.sockets:
            asyncio.get_running_loop().remove_reader(each)
            each.close()
        self.sockets = ()

    def hear(self, place):
        with contextlib.suppress(OSError):
            data, sender = self.sockets[place].recvfrom(1 << 16)
            try:
                if data[:1] < b'\x80':
                    self.take_command(place, read_command(data), sender)
                elif place:
                    self.take_reports(data)
                elif self.on_packet:
                    self.on_packet(*rtp.read_packet(data))
                else:
                    raise Malformed(BAD_BODY, 'media came to a port that only sends')
            except Malformed as fault:
                self.device.faults.append(f'port {self.port + place}: {fault}')

    def take_command(self, place, command, sender):
        if command.number == HOLES[place] and not command.body:
            self.peers[place] = sender
            self.device.done[str(command.number)] += 1
            self.answer(place, sender)
        elif command.number == RESPONSE and command.body == struct.pack('>Iii', RESPONSE, 0, 0):
            if self.peers[place] != sender:
                raise Malformed(BAD_BODY, f'{sender} acknowledges and made no hole')
            self.acknowledged.add(place)
            if len(self.acknowledged) == 2:
                self.on_open(self)
        else:
            raise Malformed(BAD_HEAD, f'command {command.number} with {command.body.hex()} came')

    def answer(self, place, sender):
        rule = self.find_rule(str(HOLES[place]))
        if 'silent' in rule:
            return
        if 'foreign' in rule:
            with socket.socket(self.sockets[0].family, socket.SOCK_DGRAM) as other:
                other.bind(('127.0.0.99', 0))
                other.sendto(Command(RESPONSE, struct.pack('>Iii', HOLES[place], -1, FOREIGN)).pack(), sender)
        code = rule['result'] if 'result' in rule else 0
        body = struct.pack('>Iii', rule.words.get('answers', HOLES[place]), -1 if code else 0, code)
        self.sockets[place].sendto(Command(RESPONSE, body, self.device.id).pack(), sender)

    # --- media --------------------------------------------------------------------------------------------------------

    async def send(self, frame):
        rule = self.find_rule('media')
        if 'delay' in rule:
            await self.pace.wait(frame.time, rule['delay'] / 1000)
        else:
            await asyncio.sleep(FRAME_SECONDS)
        if 'close' in rule:
            self.close()
        if not self.sockets:
            raise ConnectionError
        if 'silent' not in rule:
            await self.sender.send(frame, rule)

    async def finish(self):
        """Nothing more is to be shown. Reports go on."""
        while self.sockets:
            self.sender.finish()
            await asyncio.sleep(rtp.REPORT_SECONDS)

    def look(self):
        last = self.device.options.sequence + self.sender.count - 1
        return {'port': self.port, 'packets': self.sender.count, 'last': last} | self.told

    def transmit(self, data, place=0):
        if self.sockets and self.peers[place]:
            with contextlib.suppress(OSError):
                self.sockets[place].sendto(data, self.peers[place])

    # --- reports ------------------------------------------------------------------------------------------------------

    def take_reports(self, data):
        """A compound packet: a report, then who its sender is, then perhaps his goodbye."""
        kinds = []
        for kind, count, body in rtp.read_reports(data):
            kinds.append(kind)
            blocks = body[{SENDER_REPORT: 24, RECEIVER_REPORT: 4}.get(kind, len(body)):]
            if len(blocks) < 24 * count and kind < DESCRIPTION:
                raise Malformed(BAD_BODY, f'{count} reports in {len(body)} bytes')
            for at in range(0, 24 * count if kind < DESCRIPTION else 0, 24):
                source, lost, highest = struct.unpack_from('>III', blocks, at)
                if source == self.sender.source:
                    self.told |= {'lost': lost & 0xFFFFFF, 'highest': highest}
            self.told['goodbye'] |= kind == GOODBYE
        if kinds[0] not in (SENDER_REPORT, RECEIVER_REPORT) or DESCRIPTION not in kinds:
            raise Malformed(BAD_BODY, f'reports of the kinds {kinds}')
        self.told['reports'] += 1


class Group(Ports):
    """A multicast group: that of the option --group, or one for each stream at a port for each device, so that many can
    run side by side. Packets tell the camera."""

    def __init__(self, device, find_rule, camera, stream):
        super().__init__(device, find_rule)
        self.camera = camera
        address = f'239.255.{camera}.{stream}' if self.version == 4 else f'ff12::{camera}:{stream}'
        address, _, port = (device.options.group or f'{address}:{device.data_port & ~1}').rpartition(':')
        for each in self.sockets:
            if self.version == 4:
                each.setsockopt(socket.IPPROTO_IP, socket.IP_MULTICAST_IF, socket.inet_aton(device.address))
            else:
                each.setsockopt(socket.IPPROTO_IPV6, socket.IPV6_MULTICAST_IF, find_adapter(device.address))
        self.peers = [(address, int(port)), (address, int(port) + 1)]

    async def send(self, frame):
        frame.channel = self.camera
        await super().send(frame)


def open_pair(address, version):
    """An even port and the next one."""
    family = socket.AF_INET6 if version == 6 else socket.AF_INET
    for _ in range(1000):
        pair = [socket.socket(family, socket.SOCK_DGRAM) for _ in range(2)]
        with contextlib.suppress(OSError, OverflowError):
            pair[0].bind(socket.getaddrinfo(address, 0)[0][4])
            port = pair[0].getsockname()[1]
            if port % 2 == 0:
                pair[1].bind(socket.getaddrinfo(address, port + 1)[0][4])
                for each in pair:
                    each.setblocking(False)
                pair[0].setsockopt(socket.SOL_SOCKET, socket.SO_SNDBUF, 1 << 20)
                return pair
        for each in pair:
            each.close()
    raise OSError('no two ports are free next to one another')
