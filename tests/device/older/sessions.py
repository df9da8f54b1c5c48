"""Logging in and out, and how a device wants to be talked to."""
import itertools
import time
from dataclasses import dataclass

from older.settings import READ, Refused
from older.users import find_user
from older.wire import BAD_BODY, Malformed

NO_PRIVILEGE, WRONG_NAME, WRONG_PASSWORD, LOCKED, FULL, IN_USE = -512, -507, -508, -515, -511, -516
WITH_PASSWORD = ('2', '3', '1020')
WITHOUT_LOGIN = ('2', '21', '415', '401/10', '401/106')
ADMINISTRATORS = '1'
FIRST_ID, IDS = 0x5101, 40_000


def count_session_ids():
    """Those of one run of the device, from the same one on each time that it has power."""
    return itertools.cycle(range(FIRST_ID, FIRST_ID + IDS))


@dataclass
class Session:
    user: str
    last_used: float


def check(device, request):
    """Who isn't logged in may ask little; who is no administrator changes no setting."""
    if request.name in WITHOUT_LOGIN or request.is_group:
        return
    session, now, limit = device.sessions.get(request.session), time.monotonic(), device.options.session_seconds
    if session and limit and now - session.last_used > limit:
        del device.sessions[request.session]
        session = None
    if session is None:
        raise Refused(NO_PRIVILEGE)
    session.last_used = now
    user = find_user(device, session.user)
    changes = request.setting and request.setting.action != READ
    if user is None or (changes and user.get('GroupI') != ADMINISTRATORS):
        raise Refused(NO_PRIVILEGE)


def login(device, request):
    account = device.unpack(request)
    user = find_user(device, account.get('UserID'))
    if user is None:
        raise Refused(WRONG_NAME)
    if user.get('Password') != account.get('Password'):
        raise Refused(WRONG_PASSWORD)
    if user.get('LockFlag') == 'true':
        raise Refused(LOCKED)
    if device.refuses_logins > 0:
        device.refuses_logins -= 1
        raise Refused(FULL)
    if device.options.one_login and any(session.user == user.get('UserName') for session in device.sessions.values()):
        raise Refused(IN_USE)
    request.session = next(each for each in device.session_ids if each not in device.sessions)
    device.sessions[request.session] = Session(user.get('UserName'), time.monotonic())


def logout(device, request):
    device.unpack(request)
    del device.sessions[request.session]


def keep_session(device, request):
    if int(device.unpack(request).get('Number')) != request.session:
        raise Malformed(BAD_BODY, 'another session is kept alive than the frame names')


def tell_security(device, request):
    device.unpack(request)
    device.records['416'].set('CommunicationMode', '1' if device.wants_tls else '0')
    return device.tell('416')


def tell_address(device, request):
    """Where data connections go. The address is for nobody: behind a router it would be an inner one."""
    device.unpack(request)
    device.records['13'].set('Port', str(device.data_port))
    return device.tell('13')


OPERATIONS = {'2': login, '3': logout, '12': tell_address, '17': keep_session, '415': tell_security}
