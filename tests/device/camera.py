"""One simulated camera: who it is, what it remembers, who is logged in, and how it answers each command."""
import itertools
import time
from dataclasses import dataclass, field
from datetime import datetime, timedelta
from ipaddress import ip_address, ip_network
from xml.etree.ElementTree import Element

import commands

INVALID, NOT_FOUND, REFUSED, UNKNOWN_COMMAND, NO_PRIVILEGE = -8, -16, -502, -506, -512
NETWORK_FIELDS = ('NetId', 'WorkingType', 'DHCP', 'LocalIp', 'LocalSubnetMask', 'Gateway', 'PrimaryDNSIp', 'SpareDNSIp',
                  'IPProtoVer')
FIRST_SESSION = 0x51A70001


@dataclass
class Settings:
    """What a configuration file may say of a device; the command line has the same words."""
    id: str = 'SIM-0001'
    name: str = 'Simulated camera'
    model: str = 'SIM-200'
    type: int = 1
    ip: str = '127.0.0.1'
    port: int = 0
    mask: str = '255.255.255.0'
    gateway: str = ''          # empty: the first address of the network
    dns: str = '192.0.2.53'
    spare_dns: str = ''
    mac: str = '02:00:00:00:00:01'
    software: str = '1.0.7'
    hardware: str = 'A3'
    user: str = 'admin'
    password: str = 'secret'
    refusal: int = REFUSED     # the code that a wrong login gets
    session_seconds: float = 0  # a session that is quiet for longer has ended; 0: never
    unicast: bool = False      # answers a multicast search to the asker alone instead of the group
    older: bool = False        # speaks the older protocol
    numbers: str = 'echo'      # older protocol: "zero" or "own" for a device that doesn't repeat a question's number
    one_login: bool = False    # older protocol: an account that is logged in can't log in again
    full: int = 0              # older protocol: how many log-ins it refuses with -511 after a break or restart
    tls: str = ''              # older protocol: a PEM file with key and certificate; the device then wants TLS
    cameras: int = 1           # older protocol: how many it has
    clip: str = ''             # older protocol: the film that its cameras show, see older/live.py
    encoder: int = 0           # what it says of their coding; 0: the truth
    repeats: int = 1           # how often they show it
    hold: bool = False         # everything live waits for the line "begin"
    picture: str = ''          # the file that snapshots give, see older/snapshot.py
    sound: str = 'frames'      # or "transport": what microphones send, see older/sound.py
    group: str = ''            # where multicast goes, such as 239.1.2.3:5004; otherwise each stream has its own
    heads: str = 'extension'   # RTP: where the heads of frames stand, see older/rtp.py, as for the next three
    packet: int = 1400
    sequence: int = 65500
    clock: int = 900000
    interval: float = 10       # older protocol: between announcements, see older/group.py; so for the next three
    form: int = 0
    replies: str = 'group'
    broadcast: int = 0
    center: str = ''           # older protocol: where it registers, see older/center.py
    networks: list = field(default_factory=list)  # further HostNetwork records, as attributes
    cards: bool = False        # each network is a card: it is reached by all their addresses, and searches find them in turn
    script: list = field(default_factory=list)    # rules for this device alone


@dataclass
class Request:
    command: int
    session: int
    records: dict
    link: object = None  # the connection, for sessions end with it

    def get(self, record, attribute, default=''):
        found = self.records.get(record)
        return default if found is None else found.get(attribute, default)

    def number(self, record, attribute, default=0):
        try:
            return int(self.get(record, attribute, default))
        except ValueError:
            return default


@dataclass
class Session:
    user: str
    link: object
    last_used: float


class Camera:
    def __init__(self, settings, cipher=None):
        self.settings = settings
        self.cipher = cipher
        self.address = settings.ip
        self.users = {settings.user: settings.password}
        self.sessions = {}
        self.session_ids = itertools.count(FIRST_SESSION)
        self.clock_offset = timedelta()
        version = ip_address(settings.ip).version
        gateway = settings.gateway or (str(ip_network(f'{settings.ip}/{settings.mask}', strict=False)[1])
                                       if version == 4 else '')
        main = dict(NetId=1, LocalIp=settings.ip, LocalSubnetMask=settings.mask, Gateway=gateway, DHCP='false',
                    PrimaryDNSIp=settings.dns, SpareDNSIp=settings.spare_dns, IPProtoVer=1 if version == 4 else 2)
        self.networks = [{name: str(network.get(name, 0 if name in ('NetId', 'WorkingType', 'IPProtoVer') else ''))
                          for name in NETWORK_FIELDS} for network in [main, *settings.networks]]
        self.searches = itertools.count()
        self.records = {'DeviceId': Element('DeviceId', Id=settings.id),
                        'DeviceName': Element('DeviceName', Name=settings.name),
                        'DevicePort': Element('DevicePort', DeviceId=settings.id, ControlPort=str(settings.port)),
                        'LanguageId': Element('LanguageId', Id='1')}

    @property
    def id(self):
        return self.records['DeviceId'].get('Id')

    @property
    def port(self):
        return int(self.records['DevicePort'].get('ControlPort') or 0) & 0xFFFF

    def set_port(self, port):
        self.records['DevicePort'].set('ControlPort', str(port))

    @property
    def other_addresses(self):
        return [network['LocalIp'] for network in self.networks[1:]] if self.settings.cards else []

    def summary(self, address=None):
        own = self.settings
        return Element('DeviceSummaryInfo', DeviceId=self.id, DeviceType=str(own.type),
                       DeviceName=self.records['DeviceName'].get('Name', ''), DeviceIP=address or self.address,
                       DevicePort=str(self.port), MACAddr=own.mac, ManufacturerName='Simulated', ManufacturerId='SIM',
                       ProductModel=own.model, SN=own.id, SoftWareInfo=own.software, HardWareInfo=own.hardware)

    # --- commands: each gives a result code and the records of the answer ---------------------------------------------

    def execute(self, request):
        """A command that came over a connection."""
        if request.command != 11001 and not self.is_logged_in(request.session):
            return NO_PRIVILEGE, []
        if request.command in self.OPERATIONS:
            return self.OPERATIONS[request.command](self, request)
        if request.command not in commands.ANSWERS:
            return UNKNOWN_COMMAND, []
        for name in commands.WRITES.get(request.command, ()):
            if name in request.records:
                self.records[name] = request.records[name]
        return 0, [self.records[name] for name in commands.READS.get(request.command, ()) if name in self.records]

    def execute_for_group(self, request):
        """A command that every device of the group hears; None when it isn't for this one."""
        if request.command == 30539:
            addresses = [self.address, *self.other_addresses]
            return 0, [self.summary(addresses[next(self.searches) % len(addresses)])]
        if request.command == 32506 and request.get('DeviceId', 'Id') == self.id:
            return (self.write_networks(request) if self.login_user(request, 'User') else (self.settings.refusal, []))
        return None

    def login_user(self, request, record):
        """The name of the user whose ciphered name and password a record carries; None when they are wrong."""
        if self.cipher is None:
            return None
        user, password = (self.cipher.decode(request.get(record, name)) for name in ('UserName', 'Password'))
        return user if user in self.users and self.users[user] == password else None

    def login(self, request):
        user = self.login_user(request, 'UserParam')
        if user is None:
            return self.settings.refusal, []
        number = next(self.session_ids)
        self.sessions[number] = Session(user, request.link, time.monotonic())
        return 0, [Element('SessionId', SessionId=str(number))]

    def logout(self, request):
        del self.sessions[request.session]
        return 0, []

    def heartbeat(self, request):
        return (0 if request.number('SessionId', 'SessionId') == request.session else INVALID), []

    def is_logged_in(self, number):
        session, now, limit = self.sessions.get(number), time.monotonic(), self.settings.session_seconds
        if session and limit and now - session.last_used > limit:
            del self.sessions[number]
            return False
        if session:
            session.last_used = now
        return session is not None

    def forget_link(self, link):
        self.sessions = {number: session for number, session in self.sessions.items() if session.link is not link}

    def move_lens(self, request):
        return 0, [request.records['PTZOperation']]

    def take_picture(self, _):
        return 0, [Element('DataBuffer', Hex='ffd8ffd9')]  # a picture's first and last bytes

    def read_summary(self, _):
        return 0, [self.summary()]

    def read_networks(self, request):
        """All networks, or those of one number (-1: any) or one IP version."""
        wanted = {'NetId': request.get('NetId', 'Id', '-1'), 'IPProtoVer': request.get('IPProtoVer', 'IPProtoVer', '0')}
        answer = Element('HostNetworkList')
        for network in self.networks:
            if wanted['NetId'] in ('-1', network['NetId']) and wanted['IPProtoVer'] in ('0', network['IPProtoVer']):
                answer.append(Element('HostNetwork', network))
        return 0, [answer]

    def write_networks(self, request):
        """Changes all the networks that a list or a single record names, or none of them."""
        items = [*request.records.get('HostNetworkList', ())]
        if 'HostNetwork' in request.records:
            items.append(request.records['HostNetwork'])
        changes = []
        for item in items:
            network = next((own for own in self.networks if own['NetId'] == item.get('NetId')
                            and item.get('IPProtoVer', '0') in ('0', own['IPProtoVer'])), None)
            if network is None:
                return NOT_FOUND, []
            change = {name: item.get(name, '') for name in NETWORK_FIELDS[1:-1]}
            if change['DHCP'].lower() == 'true':  # the server gives this device the address that it has
                change = {name: change[name] for name in ('DHCP', 'PrimaryDNSIp', 'SpareDNSIp')}
            elif not is_address(change['LocalIp'], network['IPProtoVer']):
                return INVALID, []
            changes.append((network, change))
        for network, change in changes:
            network.update(change)
        self.address = self.networks[0]['LocalIp']
        return (0 if changes else INVALID), []

    def read_time(self, _):
        now = datetime.now() + self.clock_offset
        return 0, [Element('DeviceTime', {unit: str(getattr(now, unit.lower())) for unit in TIME_UNITS})]

    def write_time(self, request):
        try:
            time_set = datetime(*(request.number('DeviceTime', unit) for unit in TIME_UNITS))
        except ValueError:
            return INVALID, []
        self.clock_offset = time_set - datetime.now()
        return 0, []

    def read_user(self, request):
        return 0, [Element('UserParam', UserName=self.sessions[request.session].user, Password='', Desc='')]

    def change_password(self, request):
        old, new = (self.cipher.decode(request.get('ChangePasswordReq', text))
                    for text in ('OldPassword', 'NewPassword'))
        user = self.sessions[request.session].user
        if self.users.get(user) != old or new is None:
            return self.settings.refusal, []
        self.users[user] = new
        return 0, []

    def manage_users(self, request):
        """One command for all that is done to users; its operator type says what."""
        action = request.number('OperatorType', 'OperatorType')
        if action in (READ_ALL_USERS, READ_OWN_USER):
            names = self.users if action == READ_ALL_USERS else [self.sessions[request.session].user]
            users = [Element('PrivilegeUser', UserName=self.cipher.encode(name),
                             Password=self.cipher.encode(self.users[name]), GroupName='', LockFlag='false',
                             LockTime='0', MultiLoginFlag='true', Desc='') for name in names]
            if action == READ_OWN_USER:
                return 0, users
            answer = Element('PrivilegeUserList')
            answer.extend(users)
            return 0, [answer]
        if action not in (ADD_USER, DELETE_USER, MODIFY_USER):
            return 0, []
        for item in request.records.get('PrivilegeUserList', ()):
            name, password = (self.cipher.decode(item.get(text, '')) for text in ('UserName', 'Password'))
            if not name or (name in self.users) == (action == ADD_USER):
                return INVALID, []
            if action == DELETE_USER:
                del self.users[name]
            else:
                self.users[name] = password
        return 0, []

    OPERATIONS = {11001: login, 11003: logout, 11007: heartbeat, 14006: move_lens, 30507: read_time, 30509: write_time,
                  30541: read_summary, 31025: take_picture, 31041: take_picture, 32504: read_networks,
                  32506: write_networks, 32520: read_networks, 32742: take_picture, 33503: manage_users,
                  33509: change_password, 40001: read_summary, 41269: read_user}


TIME_UNITS = ('Year', 'Month', 'Day', 'Hour', 'Minute', 'Second')
ADD_USER, DELETE_USER, MODIFY_USER, READ_ALL_USERS, READ_OWN_USER = 1, 2, 3, 4, 7


def is_address(text, version):
    try:
        return ip_address(text).version == (6 if version == '2' else 4)
    except ValueError:
        return False
