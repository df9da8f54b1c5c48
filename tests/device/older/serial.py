"""Serial ports. What is written to one, "look line" tells in hex, and over a data channel it can be read again."""
from older.settings import INVALID, NOT_FOUND, Refused
from older.wire import Command

WRITES, ASKS, DELIVERS = 1, 3, 4


def use_port(device, request):
    if int(device.unpack(request).get('ComId')) != 1:
        raise Refused(NOT_FOUND)


def write(device, request):
    record = device.unpack(request)
    use_port(device, request)
    device.line += record.get('Data').encode(errors='surrogateescape')


def open_port(device, request):
    link, kind = device.channels.get(int(device.unpack(request).get('DataChannelId')), (None, None))
    if link in (None, request.link) or kind != 0:
        raise Refused(INVALID)
    return device.tell('616')


def count_behind(device, request):
    """How many bare bytes follow a command that writes."""
    record = device.unpack(request)
    return int(record.get('DataLen')) if int(record.get('Type')) == WRITES else 0


def exchange(device, request):
    """Some devices put the bytes into the command, some behind it: this one does both in turn."""
    record = device.unpack(request)
    if int(record.get('Type')) == WRITES:
        device.line += request.link.behind
        return False
    data, device.line = device.line[:int(record.get('DataLen'))], device.line[int(record.get('DataLen')):]
    record.attrib.update(DataLen=str(len(data)), Type=str(DELIVERS))
    body = device.bodies['618'].pack(record)
    device.puts_inside = not device.puts_inside
    if device.puts_inside:
        return Command(618, body + data, device.id)
    request.link.behind_answer = data
    return Command(618, body, device.id)


def close_port(device, request):
    device.unpack(request)
    return False


OPERATIONS = {'604': use_port, '605': use_port, '606': write, '615': open_port, '617': close_port, '618': exchange}
