"""Alarms. They go out over each connection that became an alarm channel, and wait while there is none.

The line "alarms 200" on standard input raises 200 of them, "alarms 200 list" in lists of ten. Those of a device are
numbered from 1 on: single ones in "AlarmCode", in lists in "Description". "look alarms" tells how many there were,
and how many were acknowledged; alarms of lists never are."""
import collections
import contextlib
import itertools

import network
from older.settings import INVALID, Refused
from older.wire import BAD_BODY, Frame, Malformed

SINGLE, LIST = '551', '554'
LIST_LENGTH = 10


class Alarms:
    def __init__(self, device):
        self.device, self.numbers = device, itertools.count(1)
        self.links, self.waiting, self.sequence = {}, collections.deque(), itertools.count(1)
        self.is_sending, self.sent, self.acknowledged = False, 0, 0

    def look(self):
        return {'channels': len(self.links), 'sent': self.sent, 'waiting': len(self.waiting),
                'acknowledged': self.acknowledged}

    def forget_link(self, link):
        self.links = {consumer: each for consumer, each in self.links.items() if each[1] is not link}

    def raise_some(self, count, form=SINGLE):
        numbers = list(itertools.islice(self.numbers, count))
        size = LIST_LENGTH if form == LIST else 1
        self.waiting += [(form, numbers[at:at + size]) for at in range(0, count, size)]
        self.send()

    def send(self):
        if self.waiting and self.links and not self.is_sending:
            self.is_sending = True
            network.start(self.send_all())

    async def send_all(self):
        while self.waiting and self.links:
            form, numbers = self.waiting.popleft()
            data = self.pack(form, numbers)
            self.sent += len(numbers)
            for session, link in list(self.links.values()):
                link.writer.write(Frame(data, session, next(self.sequence)).pack())
                with contextlib.suppress(ConnectionError):
                    await link.writer.drain()
        self.is_sending = False

    def pack(self, form, numbers):
        device, record = self.device, self.device.records[form]
        known = {'DeviceId': device.id, 'DeviceIp': device.address, 'DeviceType': str(device.options.type)}
        if form == SINGLE:
            record.attrib.update(known, AlarmCode=str(numbers[0]))
        else:
            item = record[0]
            record[:] = [type(item)(item.tag, item.attrib | known | {'Description': str(number)}) for number in numbers]
            for each in record:
                each.extend(item)
        return device.tell(form).pack()


def open_channel(device, request):
    """Alarms may go out before the answer does."""
    link, kind = device.channels.get(int(device.unpack(request).get('DataChannelId')), (None, None))
    if link in (None, request.link) or kind != 0:
        raise Refused(INVALID)
    consumer = next(device.consumers)
    device.alarms.links[consumer] = request.session, link
    device.alarms.send()
    device.records['559'].set('ConsumerId', str(consumer))
    return device.tell('559')


def close_channel(device, request):
    device.alarms.links.pop(int(device.unpack(request).get('ConsumerId')), None)
    return False


def acknowledge(device, request):
    """Names the address at which the device is reached over this connection."""
    record, own = device.unpack(request), request.link.writer.transport.get_extra_info('sockname')
    if (record.get('IP'), record.get('Port'), record.get('SequenceId')) != (own[0], str(own[1]), '0'):
        raise Malformed(BAD_BODY, f'an alarm of {own} is acknowledged with {record.attrib}')
    device.alarms.acknowledged += 1
    return False


OPERATIONS = {'555': acknowledge, '558': open_channel, '560': close_channel}
