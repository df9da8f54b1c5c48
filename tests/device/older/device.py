"""One simulated device of the older protocol: what it knows, and how it answers each command.

Most commands need no code: bodies.txt says what they carry and what answers them. The others are functions by
subject, in files of their own. Whoever adds one puts its OPERATIONS into the table below."""
import asyncio
import collections
import copy
import itertools
import struct
from dataclasses import dataclass
from xml.etree import ElementTree

from older import (alarms, files, group, layout, lists, live, records, serial, sessions, single, snapshot, sound, users,
                   voice)
from older.heard import Heard, write_body
from older.settings import READ, Refused, Settings
from older.wire import (BAD_BODY, BAD_HEAD, RESPONSE, SETTINGS, UNKNOWN_COMMAND, Command, Malformed, Setting,
                        read_command, read_setting)

MEDIA = (live.OPERATIONS | single.OPERATIONS | sound.OPERATIONS | voice.OPERATIONS | snapshot.OPERATIONS
         | files.OPERATIONS | serial.OPERATIONS | alarms.OPERATIONS)
OPERATIONS = (sessions.OPERATIONS | users.OPERATIONS | lists.OPERATIONS | records.OPERATIONS | group.OPERATIONS
              | MEDIA)
EXAMPLE = 'SIM-0001'  # the device's id in bodies.txt
PROBES = ('21', '401/10', '401/106')  # what anybody may ask in a datagram


@dataclass
class Request:
    """A command, and what it came with."""
    command: Command
    session: int
    link: object  # what belongs to its connection; None for datagrams
    setting: Setting = None
    is_group: bool = False  # came to all devices

    @property
    def name(self):
        """As operations and the log call it."""
        return f'{SETTINGS}/{self.setting.number}' if self.setting else str(self.command.number)

    @property
    def body_name(self):
        """As rules and bodies.txt call it."""
        return users.name_body(self.command) if self.name in users.OPERATIONS and not self.setting else self.name


class Device:
    other_addresses = ()

    def __init__(self, options):
        self.options = options
        self.address, self.port = options.ip, options.port
        self.bodies = layout.read_bodies()
        self.settings = Settings(self.bodies, options.cameras)
        self.records = {name: copy.deepcopy(body.example) for name, body in self.bodies.items() if '401/' not in name}
        self.records['1020/2'][0].attrib.update(UserName=options.user, Password=options.password)
        self.settings.get(36).set('Id', options.id)
        self.settings.get(35).set('Name', options.name)
        for record in (*self.records.values(), *map(self.settings.get, self.settings.bodies)):
            tell_of_itself(record, options)
        self.texts = {self.records['670'].get('Name'): self.records['670'].get('Text')}  # text files by name
        self.sessions, self.session_ids, self.refuses_logins = {}, sessions.count_session_ids(), 0
        self.data_port = 0                 # where data channels go
        self.channels, self.streams, self.ports = {}, {}, []
        self.consumers, self.begin = itertools.count(1), asyncio.Event()
        if not options.hold:
            self.begin.set()
        self.played, self.line, self.puts_inside = [], b'', False
        self.done = collections.Counter()  # how often each command was carried out
        self.refused = collections.Counter()
        self.faults = []                   # what was malformed, and why
        self.heard = Heard(self.bodies)
        self.alarms, self.center = alarms.Alarms(self), None

    @property
    def id(self):
        return self.settings.get(36).get('Id')

    @property
    def wants_tls(self):
        """One that knows it, as long as its own setting says so."""
        return self.options.tls and self.settings.get(118)[0].get('CommunicationEncryptFlag') == 'true'

    def set_port(self, port):
        self.port = port
        self.settings.get(47).set('ControlPort', str(port))

    def forget_link(self, link):
        """Streams end with their connection. A login has none of its own and outlives all."""
        self.channels = {number: channel for number, channel in self.channels.items() if channel[0] is not link}
        for consumer in [consumer for consumer, stream in self.streams.items() if stream.link is link]:
            self.streams.pop(consumer).close()
        self.alarms.forget_link(link)

    def keep_stream(self, stream):
        """The number by which a consumer is called from now on."""
        consumer = next(self.consumers)
        self.streams[consumer] = stream
        return consumer

    def restart(self):
        """Power fails: logins and streams are forgotten, settings stay."""
        self.sessions.clear()
        self.session_ids = sessions.count_session_ids()
        self.consumers = itertools.count(1)
        for ports in self.ports:
            ports.close(says_goodbye=False)
        for stream in self.streams.values():
            stream.close()
        self.streams.clear()

    # --- requests -----------------------------------------------------------------------------------------------------

    def read(self, frame, link):
        request = Request(read_command(frame.body), frame.session, link)
        if request.command.number == SETTINGS:
            request.setting = read_setting(request.command.body)
        return request

    def execute(self, request):
        """The answer, or None; the frame around it carries the request's session id, which a login changes."""
        try:
            self.check(request)
            usual = use_setting if request.setting else use_record
            answer = OPERATIONS.get(request.name, usual)(self, request)
            self.done[request.name] += 1
            return self.respond(request) if answer is None else answer or None
        except Malformed as fault:
            self.faults.append(f'{request.name}: {fault}')
            return self.respond(request, fault.code)
        except Refused as refusal:
            self.refused[request.name] += 1
            return self.respond(request, refusal.code)

    def check(self, request):
        sessions.check(self, request)
        body, setting = self.bodies.get(request.name), request.setting
        if (body is None or 'told' in body.words) and request.name not in OPERATIONS:
            raise Malformed(UNKNOWN_COMMAND, 'there is no such command')
        words = body.words if body else ()
        versions = {1, 2} if 'v1or2' in words else {2 if 'v2' in words and setting.action != READ else 1}
        if request.command.version not in versions:
            raise Malformed(BAD_HEAD, f'the command head says version {request.command.version}')
        if setting and 'any' not in words and setting.as_xml != ('xml' in words):
            raise Malformed(BAD_BODY, f'the head of {body.name} came in the other form')
        ids = {request.command.device_id, setting.where['DeviceId'] if setting else ''} - {''}
        if len(ids) > 1:
            raise Malformed(BAD_HEAD, 'the heads name different devices: ' + ' '.join(sorted(ids)))

    def unpack(self, request):
        """The record that a request brings."""
        return self.bodies[request.name].unpack(request.setting.body if request.setting else request.command.body)

    # --- answers ------------------------------------------------------------------------------------------------------

    def respond(self, request, code=0):
        """The general answer: done, or refused with a code."""
        return Command(RESPONSE, struct.pack('>Iii', request.command.number, -1 if code else 0, code), self.id)

    def tell(self, name, record=None):
        """An answer that is a command of its own, with what the device has for it."""
        return Command(int(name), self.bodies[name].pack(self.records[name] if record is None else record), self.id)

    def hand_back(self, request, record):
        """The value of a setting, its head in the form of the question's."""
        body = self.bodies[request.name].pack(record)
        told = Setting(request.setting.number, READ, request.setting.where, body, request.setting.as_xml)
        return Command(SETTINGS, told.pack(), self.id)

    # --- for tests ----------------------------------------------------------------------------------------------------

    def look(self, name=''):
        """What a test may want to see: one thing by its name, or an overview."""
        seen = {'id': self.id, 'faults': self.faults, 'done': self.done, 'refused': self.refused,
                'played': self.played, 'line': self.line.hex(), 'center': self.center, 'alarms': self.alarms.look(),
                'ports': [ports.look() for ports in self.ports],
                'sessions': {number: session.user for number, session in self.sessions.items()}}
        if not name or name in seen:
            return seen[name] if name else seen
        if name not in self.bodies:
            raise ValueError(f'there is no "{name}"')
        record = self.settings.get(int(name[4:])) if name.startswith('401/') else self.records[name]
        return '' if record is None else ElementTree.tostring(record, 'unicode')

    def write_example(self, name):
        """A body with the values in bodies.txt, in hex."""
        return self.bodies[name].pack(copy.deepcopy(self.bodies[name].example)).hex()

    def compare_told(self, words):
        """Nothing, or how a body in hex differs from what the device tells."""
        name, _, content = words.partition(' ')
        body = self.bodies[name]
        expected = self.settings.get(int(name[4:])) if '401/' in name else self.records[name]
        behind = b''
        if 'Behind' in expected.attrib:
            behind = expected.get('Behind').encode() + bytes(body.count_zeros() - 1)
        try:
            told = write_body(body.unpack(bytes.fromhex(content) + behind))
        except Malformed as fault:
            return str(fault)
        return '' if told == write_body(expected) else f'{told} instead of {write_body(expected)}'


def tell_of_itself(record, options):
    """What bodies.txt says of its one device with its one camera, this one says of itself."""
    for element in () if record is None else record.iter():
        own = [name for name, value in element.items() if value == EXAMPLE]
        element.attrib.update(dict.fromkeys(own, options.id))
        if 'CameraNum' in element.attrib and (own or 'DeviceID' not in element.attrib):
            element.set('CameraNum', str(options.cameras))


def use_setting(device, request):
    """Reads a setting or changes it."""
    record = device.settings.execute(request.setting)
    return None if record is None else device.hand_back(request, record)


def use_record(device, request):
    """A command without a setting: it asks for something, hands something over, or wants something done."""
    record = device.unpack(request)
    for asked in device.bodies[request.name].word('asks'):
        return device.tell(asked)
    device.records[request.name] = record
    return None
