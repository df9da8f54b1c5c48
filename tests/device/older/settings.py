"""What a device keeps: each setting as a record that starts as the example in bodies.txt and is then what was written.

Commands say where a value belongs by the numbers in their head: a camera, a port, a stream, -1 for all of them.
"""
import copy
import re

from older.wire import BAD_BODY, Malformed

SET, READ, ACT, DELETE = 1, 2, 3, 4
READ_REQUEST = bytes(40)  # what stands in the place of a value when one is read
INVALID, REFUSED = -8, -502

# The field of a setting's head that means the same as an item's attribute.
PLACES = {'StreamId': 'ReserveValue1', 'StreamID': 'ReserveValue1', 'SourceStreamID': 'ReserveValue1',
          'NetId': 'ReserveValue2', 'CameraID': 'CameraId'}
UNSET_MEANS_ALL = ('ReserveValue1', 'ReserveValue2', 'ImageFormatId', 'IPProtoVer')


class Refused(Exception):
    def __init__(self, code):
        super().__init__(code)
        self.code = code


class Settings:
    def __init__(self, bodies, cameras=1):
        self.bodies = {int(number[4:]): body for number, body in bodies.items() if number.startswith('401/')}
        self.values = {}
        self.cameras = cameras

    def get(self, number, where=None):
        """The record itself, to look at or to change."""
        body, where = self.bodies[number], where or {}
        variant = tuple(where.get(name, 0) or 1 for name in body.word('per'))
        if (number, *variant) not in self.values:
            record = copy.deepcopy(body.example)
            for name, value in zip(body.word('per'), variant):
                if name in record.attrib:
                    record.set(name, str(value))
            self.values[(number, *variant)] = self.for_each_camera(record, body.word('key'))
        return self.values[(number, *variant)]

    def for_each_camera(self, record, keys):
        """Lists with an item for each camera get as many as the device has."""
        for name in keys:
            if PLACES.get(name, name) == 'CameraId' and len(record) == 1:
                items = [copy.deepcopy(record[0]) for _ in range(self.cameras)]
                for camera, item in enumerate(items, 1):
                    item.set(name, str(camera))
                record[:] = items
        return record

    def execute(self, request):
        """Reads or changes a setting: the answer's record, or None when there is nothing to tell but success."""
        body = self.bodies[request.number]
        self.check_head(body, request)
        if request.action == READ and request.body == READ_REQUEST:
            return self.read(body, request)
        sent = body.unpack(request.body)
        if 'read' in body.words or request.action not in (SET, DELETE):
            raise Malformed(BAD_BODY, f'{body.name} is no subject of operator type {request.action}')
        self.write(body, request, sent)
        return None

    def check_head(self, body, request):
        if 'any' not in body.words and request.as_xml != ('xml' in body.words):
            raise Malformed(BAD_BODY, f'the head of {body.name} came in the other form')

    def read(self, body, request):
        record, keys = copy.deepcopy(self.get(request.number, request.where)), body.word('key')
        if keys:
            record[:] = [item for item in record if matches(item, keys, request.where)]
        return record

    def write(self, body, request, sent):
        keys, kept = body.word('key'), self.get(request.number, request.where)
        if not keys:
            kept[:], kept.text = list(sent), None
            kept.attrib.clear()
            kept.attrib.update(sent.attrib)
            return
        if any(not matches(item, keys, request.where) for item in sent):
            raise Refused(INVALID)
        identities = [identity(item, keys) for item in sent]
        if len(set(identities)) != len(identities):
            raise Refused(INVALID)
        one_by_one = 'grows' in body.words or request.action == DELETE
        rest = [item for item in kept if (identity(item, keys) not in identities if one_by_one
                                          else not matches(item, keys, request.where))]
        kept[:] = sorted(rest + (list(sent) if request.action == SET else []), key=lambda item: identity(item, keys))


def matches(item, keys, where):
    """Whether an item is one of those that a head means."""
    for name in keys:
        place = PLACES.get(name, name)
        wanted = where.get(place, -1)
        if wanted != -1 and not (wanted == 0 and place in UNSET_MEANS_ALL) and str(wanted) != item.get(name):
            return False
    return True


def identity(item, keys):
    return tuple(int(item.get(name)) if re.fullmatch(r'-?\d+', item.get(name, '')) else 0 for name in keys)
