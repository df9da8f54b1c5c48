"""Settings whose operator types mean more than reading and changing, and what follows from some values."""
import copy

from older.settings import INVALID, NOT_FOUND, READ, READ_REQUEST, Refused
from older.wire import BAD_BODY, Malformed

ADD, DELETE, DELETE_ALL, CHANGE, READ_ALL, READ_ONE, GO_TO = range(1, 8)


def use_blind_areas(device, request):
    """Blind areas that have ids: each operation has a number, and 2 deletes."""
    setting, kept = request.setting, device.settings.get(160, request.setting.where)
    sent = device.unpack(request)
    ids = [area.get('AreaId') for area in sent]
    found = [area for area in kept if area.get('AreaId') in ids]
    if setting.action in (READ_ALL, READ_ONE):
        answer = copy.copy(kept)
        answer[:] = list(kept) if setting.action == READ_ALL else found
        return device.hand_back(request, answer)
    if setting.action == ADD and found:
        raise Refused(INVALID)
    if setting.action in (DELETE, CHANGE, GO_TO) and len(found) != len(ids):
        raise Refused(NOT_FOUND)
    if not ADD <= setting.action <= GO_TO:
        raise Malformed(BAD_BODY, f'nothing is done to blind areas by {setting.action}')
    if setting.action != GO_TO:
        rest = [] if setting.action == DELETE_ALL else [area for area in kept if area not in found]
        kept[:] = rest + (list(sent) if setting.action in (ADD, CHANGE) else [])
    return None


def use_parameters(device, request):
    """An application's own parameters: 1 adds, 2 tells and 4 deletes those that fit one of the filters."""
    kept, sent, action = device.settings.get(51), device.unpack(request), request.setting.action
    if action == 1:
        kept.extend(sent)
        return None
    if action not in (READ, 4):
        raise Malformed(BAD_BODY, f'nothing is done to parameters by {action}')
    found = [parameter for parameter in kept if not len(sent) or any(fits(parameter, wanted) for wanted in sent)]
    if action == READ:
        answer = copy.copy(kept)
        answer[:] = found
        return device.hand_back(request, answer)
    kept[:] = [parameter for parameter in kept if parameter not in found]
    return None


def fits(parameter, wanted):
    kind = wanted.get('UserDefineParamType')
    items = [item.attrib for item in parameter.iter('UserDefineParamItem')]
    return kind in ('', parameter.get('UserDefineParamType')) and all(
        item.attrib in items for item in wanted.iter('UserDefineParamItem'))


def use_alarm_out(device, request):
    """Three numbers: which output, of which type, and its state, which a question may leave out."""
    kept, setting = device.records.setdefault('alarm outputs', {}), request.setting
    if setting.action == READ and setting.body == READ_REQUEST:
        raise Malformed(BAD_BODY, 'the question names no alarm output')
    sent = device.unpack(request)
    output = sent.get('AlarmOutId'), sent.get('Type')
    if setting.action != READ:
        kept[output] = sent.get('State')
        return None
    sent.set('State', kept.get(output, device.bodies['401/45'].example.get('State')))
    return device.hand_back(request, sent)


def register_alarm_server(device, request):
    """Adds the address or takes it away, as a number in the head says."""
    sent, add = device.unpack(request).attrib, request.setting.where['ReserveValue1']
    kept = device.records.setdefault('alarm servers', [])
    if request.setting.action != 3 or add not in (0, 1):
        raise Malformed(BAD_BODY, f'alarm servers are not registered by {request.setting.action}, {add}')
    if add:
        kept.append(sent)
    elif sent in kept:
        kept.remove(sent)
    else:
        raise Refused(NOT_FOUND)


def use_time_zone(device, request):
    """Who asks with the number of a zone wants its defaults; -1 is the zone that is set."""
    zone = request.setting.where['ReserveValue1']
    record = device.settings.execute(request.setting)
    if record is not None and zone not in (-1, 0):
        record = copy.deepcopy(device.bodies['401/87'].example)
        record.set('WebServerPort', str(zone))
    return None if record is None else device.hand_back(request, record)


def test_ddns(device, request):
    device.unpack(request)
    return device.tell('418')


def tell_summary(device, request):
    """Who the device is, in either form, with the name and id that were set."""
    record = device.settings.execute(request.setting)
    for attribute in ('DeviceId', 'DeviceID'):
        if attribute in record.attrib:
            record.set(attribute, device.id)
    record.set('DeviceName', device.settings.get(35).get('Name'))
    return device.hand_back(request, record)


OPERATIONS = {'401/10': tell_summary, '401/45': use_alarm_out, '401/51': use_parameters,
              '401/56': register_alarm_server, '401/87': use_time_zone, '401/106': tell_summary,
              '401/160': use_blind_areas, '401/417': test_ddns}
