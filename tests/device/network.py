"""Cameras on the network: a TCP port for sessions, the same UDP port for probes, and the multicast group."""
import asyncio
import contextlib
import socket
import struct
import sys

import behaviour
import commands
import wire
from camera import REFUSED, Request

GROUP_PORT, REPLY_PORT = 31001, 31002
GROUPS = {socket.AF_INET: '234.5.6.7', socket.AF_INET6: 'ff12::1'}
LARGEST_BODY = 64 << 20
IP_PKTINFO, IP_MULTICAST_ALL, IPV6_MULTICAST_ALL = 8, 49, 29  # Linux's numbers; Python 3.11 has no names for them


class Station:
    """One camera and the ports at which it is reached. It answers; the rules may spoil the answer."""

    def __init__(self, number, camera, rules, log, neighbours=()):
        self.number, self.camera, self.rules, self.log, self.neighbours = number, camera, rules, log, neighbours
        self.groups = []
        self.wanted = self.home = self.server = self.probes = None

    async def answer(self, execute, data, answers, send, via, link=None):
        """Answers one request through send; tells what becomes of the connection."""
        head, length = wire.Head.unpack(data)
        body = data[wire.HEAD_SIZE:]
        self.log(data[:wire.HEAD_SIZE], body, device=self.camera.id, via=via, command=head.command,
                 session=head.session, sequence=head.sequence)
        rule = self.rules.find(str(head.command), self.number)
        if 'silent' in rule or length != len(body):
            return behaviour.OPEN
        if rule.is_scripted():
            answer = rule['result'] if 'result' in rule else 0, rule.records
        else:
            answer = self.ask(execute, head, body, link)
        if answer is None:
            return behaviour.OPEN
        moved = await self.follow()
        reply = wire.Head(answers.get(head.command, commands.GENERAL_ANSWER), head.sequence, head.session, head.kind)
        end = await behaviour.play(rule, behaviour.compose(rule, reply, *answer), send)
        if moved:
            self.announce()
        return end

    def ask(self, execute, head, body, link):
        try:
            records = wire.read_body(head, body)
        except wire.Unreadable as fault:
            print(f'{self.camera.id}: command {head.command}: {fault}', file=sys.stderr)
            return (REFUSED, []) if link else None
        return execute(Request(head.command, head.session, {record.tag: record for record in reversed(records)}, link))

    def announce(self):
        """A search answer that nobody asked for."""
        for group in self.groups:
            group.announce(self.camera.summary())

    # --- the port -----------------------------------------------------------------------------------------------------

    async def follow(self):
        """Moves to where the camera is now; true when that is new. A neighbour may wait for the address it leaves."""
        if self.wanted == (self.camera.address, self.camera.port):
            return False
        await self.settle()
        for other in self.neighbours:
            if other.home != other.wanted:
                await other.settle()
        return True

    async def settle(self):
        """Opens the camera's address and port. When this machine hasn't got them free, the old ones stay open."""
        address, port = self.camera.address, self.camera.port
        for _ in range(1 if port else 20):  # a port that is free for TCP may be taken for UDP
            with contextlib.suppress(OSError):
                await self.listen(address, port)
                break
        self.wanted = address, self.camera.port

    async def listen(self, address, port):
        server = await asyncio.start_server(self.serve, [address, *self.camera.other_addresses], port)
        port = server.sockets[0].getsockname()[1]
        try:
            probes, _ = await asyncio.get_running_loop().create_datagram_endpoint(lambda: Probes(self), (address, port))
        except OSError:
            server.close()
            raise
        if self.server:
            self.server.close()
            self.probes.close()
        self.server, self.probes, self.home = server, probes, (address, port)
        self.camera.set_port(port)

    async def serve(self, reader, writer):
        """A connection: one request after another."""
        link = self.make_link(writer)
        try:
            end = await self.greet(writer)
            while end == behaviour.OPEN:
                end = await self.answer_next(reader, writer, link)
            while end == behaviour.STUCK and await reader.read(1 << 16):
                pass
        except wire.Unreadable as fault:
            print(f'{self.camera.id}: {fault}', file=sys.stderr)
        except (asyncio.IncompleteReadError, asyncio.CancelledError, ConnectionError):
            pass
        finally:
            self.camera.forget_link(link)
            writer.close()

    def make_link(self, _):
        """What a connection has of its own."""
        return object()

    async def answer_next(self, reader, writer, link):
        head = await reader.readexactly(wire.HEAD_SIZE)
        length = wire.Head.unpack(head)[1]
        if length > LARGEST_BODY:
            return behaviour.CLOSED
        return await self.answer(self.camera.execute, head + await reader.readexactly(length), commands.ANSWERS,
                                 writer.write, 'tcp', link)

    async def answer_probe(self, data, send):
        """A datagram at the device's port: anybody may ask here who the device is."""
        with contextlib.suppress(wire.Unreadable):
            if wire.Head.unpack(data)[0].command == 30541:
                await self.answer(self.camera.read_summary, data, commands.ANSWERS, send, 'udp')

    async def greet(self, writer):
        """What a rule for new connections wants: a foreign or silent peer never comes to the first request."""
        rule = self.rules.find('connect', self.number)
        foreign = 'banner' in rule or 'garbage' in rule
        frames = behaviour.compose(rule, wire.Head(0), 0, []) if foreign else [b'']
        end = await behaviour.play(rule, frames, writer.write)
        return behaviour.STUCK if end == behaviour.OPEN and (foreign or 'silent' in rule) else end


class Probes(asyncio.DatagramProtocol):
    """The device port for datagrams."""

    def __init__(self, station):
        self.station = station

    def connection_made(self, transport):
        self.transport = transport

    def datagram_received(self, data, sender):
        start(self.station.answer_probe(data, lambda answer: self.transport.sendto(answer, sender)))


class Group:
    """The multicast group of one IP family, joined on some adapters; what it hears goes to every station."""

    def __init__(self, family, adapters, ttl, stations):
        self.family, self.stations, self.address = family, stations, GROUPS[family]
        self.socket = socket.socket(family, socket.SOCK_DGRAM)
        self.socket.setblocking(False)
        self.socket.setsockopt(socket.SOL_SOCKET, socket.SO_REUSEADDR, 1)
        if family == socket.AF_INET:
            self.socket.setsockopt(socket.IPPROTO_IP, IP_PKTINFO, 1)
            self.socket.setsockopt(socket.IPPROTO_IP, IP_MULTICAST_ALL, 0)
            self.socket.setsockopt(socket.IPPROTO_IP, socket.IP_MULTICAST_TTL, ttl)
        else:
            self.socket.setsockopt(socket.IPPROTO_IPV6, socket.IPV6_V6ONLY, 1)
            self.socket.setsockopt(socket.IPPROTO_IPV6, socket.IPV6_RECVPKTINFO, 1)
            self.socket.setsockopt(socket.IPPROTO_IPV6, IPV6_MULTICAST_ALL, 0)
            self.socket.setsockopt(socket.IPPROTO_IPV6, socket.IPV6_MULTICAST_HOPS, ttl)
        self.socket.bind(('' if family == socket.AF_INET6 else self.address, GROUP_PORT))
        self.adapters = [adapter for adapter in adapters if self.join(adapter)]
        asyncio.get_running_loop().add_reader(self.socket, self.hear)
        for station in stations:
            station.groups.append(self)

    def join(self, adapter):
        address = socket.inet_pton(self.family, self.address)
        try:
            if self.family == socket.AF_INET:
                self.socket.setsockopt(socket.IPPROTO_IP, socket.IP_ADD_MEMBERSHIP,
                                       struct.pack('=4s4si', address, bytes(4), adapter))
            else:
                self.socket.setsockopt(socket.IPPROTO_IPV6, socket.IPV6_JOIN_GROUP,
                                       struct.pack('=16si', address, adapter))
        except OSError:
            return False
        return True

    def hear(self):
        with contextlib.suppress(OSError, wire.Unreadable):
            data, notes, _, sender = self.socket.recvmsg(65536, 256)
            adapter = self.adapter_of(notes)
            if wire.Head.unpack(data)[0].command in commands.GROUP_ANSWERS:
                for station in self.stations:
                    start(self.respond(station, data, adapter, sender[0].partition('%')[0]))

    def adapter_of(self, notes):
        """The adapter through which a datagram came: the first number of IPv4's note, the last of IPv6's."""
        return struct.unpack_from('=i', notes[0][2], 0 if self.family == socket.AF_INET else 16)[0]

    async def respond(self, station, data, adapter, sender):
        await asyncio.sleep(station.number / 1000)  # all at once, many devices would flood the asker
        target = sender if station.camera.settings.unicast else self.address
        await station.answer(station.camera.execute_for_group, data, commands.GROUP_ANSWERS,
                             lambda answer: self.tell(answer, target, adapter), 'group')

    def announce(self, summary):
        head = wire.Head(commands.GROUP_ANSWERS[30539])
        for adapter in self.adapters:
            self.tell(wire.frame(head, wire.write_body(head, 0, [summary])), self.address, adapter)

    def tell(self, data, address, adapter):
        if self.family == socket.AF_INET:
            note = (socket.IPPROTO_IP, IP_PKTINFO, struct.pack('=i4s4s', adapter, bytes(4), bytes(4)))
            target = (address, REPLY_PORT)
        else:
            note = (socket.IPPROTO_IPV6, socket.IPV6_PKTINFO, struct.pack('=16si', bytes(16), adapter))
            target = (address, REPLY_PORT, 0, adapter)
        with contextlib.suppress(OSError):
            self.socket.sendmsg([data], [note], 0, target)


tasks = set()  # asyncio itself keeps no hold on running tasks


def start(work):
    task = asyncio.ensure_future(work)
    tasks.add(task)
    task.add_done_callback(tasks.discard)
    return task
