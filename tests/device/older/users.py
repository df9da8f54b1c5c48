"""Users, groups and their rights, all in command 1020: a head of its own names the subject and what is to be done."""
import copy
import re

from older.settings import INVALID, NOT_FOUND, Refused
from older.wire import BAD_BODY, BAD_HEAD, Command, Malformed, read_xml

WRONG_PASSWORD = -508
USERS, GROUPS, RIGHTS = '1020/2', '1020/3', '1020/4'
ADD, DELETE, UPDATE, READ_ALL, LOCK, UNLOCK, READ_OWN = range(1, 8)


def find_user(device, name):
    return next((user for user in device.records[USERS] if user.get('UserName') == name), None)


def name_body(command):
    """Its head names the subject."""
    subject = re.search(rb' SubCommandID="(\d+)"', command.body.partition(b'\0')[0])
    return f'{command.number}/{subject[1].decode()}' if subject else str(command.number)


def write_answer(request, body):
    """Behind the head of the question."""
    return request.command.body.partition(b'\0')[0] + b'\0' + body


def manage(device, request):
    head, end, body = request.command.body.partition(b'\0')
    order, name = read_xml(head, 'SecurityCommand', BAD_HEAD), name_body(request.command)
    action = order.get('OperatorType', '')
    if not end or name not in device.bodies or not action.isdigit():
        raise Malformed(BAD_HEAD, f'users are managed by {head!r}')
    record = device.bodies[name].unpack(body)
    answer = SUBJECTS[name](device, int(action), record, device.sessions[request.session].user)
    device.done[f'{name}/{action}'] += 1
    return answer and Command(1020, write_answer(request, device.bodies[name].pack(answer)), device.id)


def change_list(device, action, sent, name, identity):
    """Adds, deletes or replaces items that one attribute tells apart."""
    kept = device.records[name]
    for item in sent:
        old = next((each for each in kept if each.get(identity) == item.get(identity)), None)
        if (old is None) != (action == ADD):
            raise Refused(INVALID if action == ADD else NOT_FOUND)
        if action == ADD:
            kept.append(item)
        elif action == DELETE:
            kept.remove(old)
        elif action == UPDATE:
            old.attrib.update(item.attrib)
        else:
            old.set('LockFlag', str(action == LOCK).lower())


def pick(device, name, attribute, value):
    """The list with the one item only."""
    answer = copy.deepcopy(device.records[name])
    answer[:] = [item for item in answer if item.get(attribute) == value]
    return answer


def manage_users(device, action, sent, own):
    if action in (READ_ALL, READ_OWN):
        return device.records[USERS] if action == READ_ALL else pick(device, USERS, 'UserName', own)
    if action not in (ADD, DELETE, UPDATE, LOCK, UNLOCK):
        raise Malformed(BAD_BODY, f'nothing is done to users by {action}')
    return change_list(device, action, sent, USERS, 'UserName')


def manage_groups(device, action, sent, own):
    if action in (4, 5):  # all groups, one's own
        group = find_user(device, own).get('GroupI')
        return device.records[GROUPS] if action == 4 else pick(device, GROUPS, 'GroupId', group)
    if action not in (ADD, DELETE, UPDATE):
        raise Malformed(BAD_BODY, f'nothing is done to groups by {action}')
    return change_list(device, action, sent, GROUPS, 'GroupId')


def manage_rights(device, action, sent, _):
    """The rights of one group at a time."""
    kept = f'{RIGHTS} of {sent.get("GroupId")}'
    if action == 2:
        example = copy.deepcopy(device.records[RIGHTS])
        example.set('GroupId', sent.get('GroupId'))
        return device.records.get(kept, example)
    if action != 1:
        raise Malformed(BAD_BODY, f'nothing is done to rights by {action}')
    device.records[kept] = sent
    return None


def change_password(device, action, sent, own):
    """The own password, or that of the system's user, who is named."""
    if action:
        raise Malformed(BAD_BODY, f'nothing is done to passwords by {action}')
    user = find_user(device, sent.get('UserName', own))
    if user is None or user.get('Password') != sent.get('OldPassword', sent.get('Password')):
        raise Refused(WRONG_PASSWORD)
    user.set('Password', sent.get('NewPassword'))


def read_users(device, request):
    """The same users as a setting."""
    device.settings.execute(request.setting)
    return device.hand_back(request, device.records[USERS])


SUBJECTS = {'1020/1': change_password, USERS: manage_users, GROUPS: manage_groups, RIGHTS: manage_rights,
            '1020/5': change_password}
OPERATIONS = {'1020': manage, '401/52': read_users}
