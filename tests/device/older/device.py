"""One simulated device of the older protocol: who may log in, and how each command is answered."""
import collections
import copy
import itertools
import struct
import time
from dataclasses import dataclass
from xml.etree import ElementTree

from older import layout
from older.settings import READ, REFUSED, Refused, Settings
from older.wire import (BAD_BODY, BAD_HEAD, RESPONSE, SETTINGS, UNKNOWN_COMMAND, Command, Malformed, Setting,
                        read_command, read_setting)

NO_PRIVILEGE, WRONG_NAME, WRONG_PASSWORD, LOCKED = -512, -507, -508, -515
PROBES = ('401/10',)  # what anybody may ask in a datagram
WITHOUT_LOGIN = ('415', '2', '401/10', '401/106')
FIRST_WORD = 0x5101


@dataclass
class Session:
    user: str
    last_used: float


@dataclass
class Request:
    """A command, and what it came with."""
    command: Command
    word: int
    link: object  # what belongs to its connection; None for datagrams
    setting: Setting = None

    @property
    def name(self):
        """As rules and the log call it."""
        return f'{SETTINGS}/{self.setting.number}' if self.setting else str(self.command.number)


class Device:
    def __init__(self, options):
        self.options = options
        self.address, self.port = options.ip, options.port
        self.bodies = layout.read_bodies()
        self.settings = Settings(self.bodies, options.cameras)
        self.settings.get(36).set('Id', options.id)
        self.settings.get(35).set('Name', options.name)
        self.records = {name: copy.deepcopy(body.example) for name, body in self.bodies.items() if '401/' not in name}
        self.users = {options.user: options.password}
        self.sessions = {}
        self.words = itertools.count(FIRST_WORD)
        self.done = collections.Counter()  # how often each command was carried out
        self.faults = []                   # what was malformed, and why

    @property
    def id(self):
        return self.settings.get(36).get('Id')

    def set_port(self, port):
        self.port = port
        self.settings.get(47).set('ControlPort', str(port))

    # --- requests -----------------------------------------------------------------------------------------------------

    def read(self, frame, link):
        request = Request(read_command(frame.body), frame.word, link)
        if request.command.number == SETTINGS:
            request.setting = read_setting(request.command.body)
        return request

    def execute(self, request):
        """The answer; the frame around it carries the request's session word, which a login changes."""
        try:
            self.check(request)
            operation = self.OPERATIONS.get(request.name)
            if operation is None:
                operation = Device.use_setting if request.setting else Device.use_record
            answer = operation(self, request)
            self.done[request.name] += 1
            return answer or self.respond(request)
        except Malformed as fault:
            self.faults.append(f'{request.name}: {fault}')
            return self.respond(request, fault.code)
        except Refused as refusal:
            return self.respond(request, refusal.code)

    def respond(self, request, code=0):
        """The general answer: done, or refused with a code."""
        return Command(RESPONSE, struct.pack('>Iii', request.command.number, -1 if code else 0, code), self.id)

    def check(self, request):
        if request.name not in WITHOUT_LOGIN and not self.is_logged_in(request.word):
            raise Refused(NO_PRIVILEGE)
        body = self.bodies.get(request.name)
        if body is None or 'told' in body.words:
            raise Malformed(UNKNOWN_COMMAND, 'there is no such command')
        versions = {1}
        if 'v2' in body.words and request.setting and request.setting.action != READ:
            versions = {2}
        elif 'v1or2' in body.words:
            versions = {1, 2}
        if request.command.version not in versions:
            raise Malformed(BAD_HEAD, f'the command head says version {request.command.version}')
        ids = {request.command.device_id, request.setting.where['DeviceId'] if request.setting else ''} - {''}
        if len(ids) > 1:
            raise Malformed(BAD_HEAD, 'the heads name different devices: ' + ' '.join(sorted(ids)))

    def use_setting(self, request):
        record = self.settings.execute(request.setting)
        return None if record is None else self.hand_back(request, record)

    def hand_back(self, request, record):
        """The answer to a reading command; its head has the form of the request's."""
        body = self.bodies[request.name]
        told = Setting(request.setting.number, READ, request.setting.where, body.pack(record), request.setting.as_xml)
        return Command(SETTINGS, told.pack(), self.id)

    def use_record(self, request):
        """A command without a setting: it asks for a record, hands one over, or only wants something done."""
        body = self.bodies[request.name]
        record = body.unpack(request.command.body)
        for asked in body.word('asks'):
            return self.tell(asked)
        if body.example is not None:
            self.records[request.name] = record
        return None

    def tell(self, name):
        return Command(int(name), self.bodies[name].pack(self.records[name]), self.id)

    # --- sessions -----------------------------------------------------------------------------------------------------

    def tell_security(self, request):
        self.records['416'].set('CommunicationMode', '1' if self.options.tls else '0')
        return self.use_record(request)

    def login(self, request):
        account = self.bodies['2'].unpack(request.command.body)
        name = account.get('UserName')
        if name not in self.users:
            raise Refused(WRONG_NAME)
        if self.users[name] != account.get('Password'):
            raise Refused(WRONG_PASSWORD)
        request.word = next(self.words) & 0xFFFF
        self.sessions[request.word] = Session(name, time.monotonic())

    def logout(self, request):
        self.bodies['3'].unpack(request.command.body)
        del self.sessions[request.word]

    def keep_session(self, request):
        if int(self.bodies['17'].unpack(request.command.body).get('SessionId')) != request.word:
            raise Malformed(BAD_BODY, 'another session is kept alive than the frame names')

    def is_logged_in(self, word):
        session, now, limit = self.sessions.get(word), time.monotonic(), self.options.session_seconds
        if session and limit and now - session.last_used > limit:
            del self.sessions[word]
            return False
        if session:
            session.last_used = now
        return session is not None

    def forget_link(self, link):
        """A login has no connection of its own and outlives all."""

    # --- for tests ----------------------------------------------------------------------------------------------------

    def look(self, name=''):
        """What a test may want to see: one value by its name, or all there is."""
        seen = {'id': self.id, 'faults': self.faults, 'done': self.done, 'users': self.users,
                'sessions': {word: session.user for word, session in self.sessions.items()}}
        if not name or name in seen:
            return seen if not name else seen[name]
        if name not in self.bodies:
            raise ValueError(f'there is no "{name}"')
        record = self.settings.get(int(name[4:])) if name.startswith('401/') else self.records[name]
        return ElementTree.tostring(record, 'unicode')

    OPERATIONS = {'415': tell_security, '2': login, '3': logout, '17': keep_session}
