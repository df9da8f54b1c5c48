"""A device of the older protocol at its port. It answers; the rules may spoil the answer."""
import asyncio
import itertools
import struct
import weakref

import behaviour
from network import Station, start
from older.center import Center
from older.device import PROBES
from older.group import CHANGED, get_network, is_meant
from older.records import tell_in_pieces
from older import users
from older.secured import Secured
from older.serial import count_behind
from older.sessions import WITH_PASSWORD
from older.wire import (BAD_BODY, COMMAND, FRAME, PACKED, RESPONSE, SETTINGS, Command, Frame, Malformed, Setting,
                        read_frame_head)


PACKET_HEAD = 20  # of media; its last four bytes tell the length
LARGEST_FRAME = 16 << 20
FIRST_NUMBER = 7


class Link:
    """What a connection has of its own."""

    def __init__(self, device, writer, find_rule):
        self.device, self.writer, self.find_rule = device, writer, find_rule
        self.wants_tls = device.wants_tls
        self.secured = None  # what it reads and writes through, with TLS
        self.file = None     # that it has opened
        self.behind = self.behind_answer = b''  # bare bytes that belong to a command
        self.follow = None   # what is to be sent behind the answer
        self.take_frame = None  # once it carries media to the device
        self.waiting = {}    # what the acknowledgement of an answer begins
        self.pieces = []     # of a long answer, those that wait for an acknowledgement
        self.numbers = itertools.count(FIRST_NUMBER)  # of its answers, for a device that counts by itself


class OlderStation(Station):
    def __init__(self, *arguments):
        super().__init__(*arguments)
        self.links = weakref.WeakSet()
        self.data = None
        self.tasks = []

    async def listen(self, address, port):
        """Data channels have a port of their own."""
        await super().listen(address, port)
        if self.data:
            self.data.close()
        self.data = await asyncio.start_server(self.serve, address, 0)
        self.camera.data_port = self.data.sockets[0].getsockname()[1]

    def make_link(self, writer):
        link = Link(self.camera, writer, lambda event: self.rules.find(event, self.number))
        self.links.add(link)
        return link

    async def begin(self):
        """What a device does by itself from the moment that it has power."""
        options = self.camera.options
        if self.groups:
            get_network(self.camera).attrib.update(DeviceId=self.camera.id, LocalIp=self.camera.address,
                                                   ControlPort=str(self.camera.port))
        if self.groups and options.interval:
            self.tasks.append(start(self.announce_often(options.interval)))
        if options.center:
            host, _, port = options.center.rpartition(':')
            self.tasks.append(start(Center(self.camera, self.number % 2 == 1).run((host.strip('[]'), int(port)))))

    async def announce_often(self, interval):
        while True:
            self.announce()
            await asyncio.sleep(interval)

    def announce(self):
        for group in self.groups:
            group.announce(self)

    def vanish(self):
        """No power, until it returns."""
        if self.server:
            self.restart()
            for each in (self.server, self.data, self.probes, *self.tasks):
                getattr(each, 'cancel', getattr(each, 'close', None))()
            self.server = self.probes = self.data = None
            self.tasks.clear()

    async def come_back(self):
        if not self.server:
            await self.listen(*self.home)
            await self.begin()

    def restart(self):
        """Power fails: connections break, logins are forgotten, settings stay."""
        self.end_connections()
        self.camera.restart()

    def end_connections(self):
        """The network was gone for a moment. Who was logged in still is."""
        for link in self.links:
            link.writer.transport.abort()
        self.camera.refuses_logins = self.camera.options.full

    async def answer_next(self, reader, writer, link):
        device, reader = self.camera, link.secured or reader
        head = await reader.readexactly(PACKET_HEAD)
        try:
            if link.take_frame:
                length = int.from_bytes(head[-4:], 'big')
                if length > LARGEST_FRAME:
                    raise Malformed(BAD_BODY, f'a frame that announces {length} bytes')
                link.take_frame(head + await reader.readexactly(length))
                return behaviour.OPEN
            frame, length = read_frame_head(head + await reader.readexactly(FRAME.size - PACKET_HEAD))
            frame.take(await reader.readexactly(length))
            device.done['packed'] += frame.is_packed
            request = device.read(frame, link)
            if request.name == '618':
                link.behind = await reader.readexactly(count_behind(device, request))
        except Malformed as fault:  # nobody could say what this was meant to be
            device.faults.append(str(fault))
            return behaviour.CLOSED
        is_secured = link.secured and not link.secured.is_left.is_set()
        wants_tls = link.wants_tls and not is_secured
        is_leak = device.wants_tls and not link.secured and request.name in WITH_PASSWORD
        if is_leak or (wants_tls and request.name != '415'):
            device.faults.append(f'{request.name} came without TLS')
            return behaviour.CLOSED
        end = await self.answer(request, frame, link.writer.write, 'tcp')
        link.writer.write(link.behind_answer)
        link.behind_answer = b''
        if link.follow:
            follow, link.follow = link.follow, None
            start(follow())
        if wants_tls and end == behaviour.OPEN:
            link.secured = link.writer = Secured(reader, writer, device.options.tls)
            await link.secured.begin()
        return end

    async def answer_probe(self, data, send, is_group=False):
        """A datagram, with a frame around the command or without one. Over the group an address may be changed too."""
        try:
            framed = data[:1] == b'\xff'
            frame = read_frame_head(data)[0] if framed else Frame(b'')
            frame.take(data[FRAME.size:] if framed else data)
            request = self.camera.read(frame, None)
            request.is_group = is_group
            is_change = is_group and request.name == CHANGED and is_meant(self.camera, request)
        except Malformed as fault:
            self.camera.faults.append(str(fault))
            return
        if request.name in PROBES or is_change:
            await self.answer(request, frame, send if framed else lambda answer: send(answer[FRAME.size:]),
                              'group' if is_group else 'udp')

    async def answer(self, request, frame, send, via):
        self.write_log(request, frame, via)
        self.camera.heard.add(request)
        rule = self.rules.find(request.body_name, self.number)
        if 'silent' in rule:
            return behaviour.OPEN
        answer = script(rule, self.camera, request) if rule.is_scripted() else self.camera.execute(request)
        if answer is None:
            return behaviour.OPEN
        frames = compose(rule, self.camera, request, frame, answer)
        while 'endless' in rule:
            send(frames[0] * 1000)
            await request.link.writer.drain()
        end = await behaviour.play(rule, frames, send)
        if self.groups and request.name == CHANGED:
            await self.move()
        return end

    async def move(self):
        """To the address that it was given."""
        given = get_network(self.camera)
        self.camera.address, self.camera.port = given.get('LocalIp'), int(given.get('ControlPort'))
        if await self.follow():
            self.announce()

    def write_log(self, request, frame, via):
        head, body = frame.body[:COMMAND.size], request.command.body
        if request.setting:
            head, body = frame.body[:-len(request.setting.body) or None], request.setting.body
        self.log(frame.pack()[:FRAME.size] + head, body, device=self.camera.id, via=via, command=request.command.number,
                 setting=request.setting.number if request.setting else 0, session=frame.session,
                 sequence=frame.sequence)


def script(rule, device, request):
    """The answer that a rule has written down."""
    if 'result' in rule:
        device.refused[request.name] += rule['result'] != 0
        return device.respond(request, rule['result'])
    if rule.body is None and 'pieces' in device.bodies[request.body_name].words:
        return tell_in_pieces(device, request, rule.records[0])
    name = next(iter(device.bodies[request.body_name].word('asks')), request.body_name)
    body = rule.body if rule.body is not None else device.bodies[name].pack(rule.records[0])
    if request.setting:
        setting = Setting(request.setting.number, 2, request.setting.where, body, request.setting.as_xml)
        return Command(SETTINGS, setting.pack(), device.id)
    if request.name != request.body_name:
        return Command(request.command.number, users.write_answer(request, body), device.id)
    return Command(int(name), body, device.id)


def compose(rule, device, request, frame, answer):
    """The frames of an answer: refusals that answer older requests or come from another device, then the right one."""
    if 'setting' in rule and answer.number == SETTINGS:
        answer.body = renumber(answer.body, request.setting, rule['setting'])
    answer.device_id = rule['sender'] if 'sender' in rule else answer.device_id
    if 'answers' in rule and answer.number == RESPONSE:
        answer.body = struct.pack('>I', rule['answers']) + answer.body[4:]
    answer.number = rule.words.get('number', answer.number)
    data = bytearray(answer.pack())
    if 'inner' in rule:
        struct.pack_into('>I', data, COMMAND.size - 4, rule['inner'])
    numbers = (1, 1) if 'plain' in rule else number_answer(device, request, frame)
    session = rule.words.get('session', request.session)
    right = bytearray(Frame(bytes(data), session, *numbers).pack(rule['length'] if 'length' in rule else None))
    right[10] = PACKED if 'packed' in rule else 0
    late, foreign = device.respond(request, LATE), device.respond(request, FOREIGN)
    foreign.device_id = 'ANOTHER-DEVICE'
    wrong = [Frame(late.pack(), session, frame.sequence - back, frame.sequence - back)
             for back in range(rule['stale'] if 'stale' in rule else 0, 0, -1)]
    wrong += [Frame(foreign.pack(), session, *numbers)] * (rule['foreign'] if 'foreign' in rule else 0)
    return [*(each.pack() for each in wrong), bytes(right)]


def number_answer(device, request, frame):
    """Most devices repeat the question's number."""
    if device.options.numbers == 'echo' or request.link is None:
        return frame.sequence, frame.sequence
    return (next(request.link.numbers),) * 2 if device.options.numbers == 'own' else (0, 0)


LATE, FOREIGN = -9001, -9002  # codes by which a test sees that the wrong answer was taken


def renumber(content, setting, number):
    """The same answer about another setting."""
    if setting.as_xml:
        return content.replace(b'ConfigType="%d"' % setting.number, b'ConfigType="%d"' % number, 1)
    at = len(setting.pack()) - len(setting.body) - 2
    return content[:at] + struct.pack('>H', number) + content[at + 2:]
