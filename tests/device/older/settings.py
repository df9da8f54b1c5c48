"""What a device keeps: each setting as a record that starts as the example in bodies.txt and is then what was written.

Commands say where a value belongs by the numbers in their head: a camera, a port, a stream, -1 for all of them.
"""
import copy
import re

from older.wire import BAD_BODY, Malformed, read_xml

READ = 2                   # the operator type of a reading command; mostly 1 changes and 4 deletes
DELETE = 4
READ_REQUEST = bytes(40)   # what stands in the place of a value when one is read
INVALID, NOT_FOUND = -8, -16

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
        self.bodies = {int(name[4:]): body for name, body in bodies.items() if name.startswith('401/')}
        self.values, self.cameras = {}, cameras

    def get(self, number, where=None):
        """The record itself, to look at or to change."""
        body = self.bodies[number]
        variant = {name: int((where or {}).get(name, 0)) or 1 for name in body.word('per')}
        key = (number, *variant.values())
        if key not in self.values:
            record = self.for_each_camera(copy.deepcopy(body.example), body.word('key'))
            for name, value in variant.items():
                for element in record.iter():
                    if name in element.attrib:
                        element.set(name, str(value))
            self.values[key] = record
        return self.values[key]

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
        if request.action == READ and 'document' in body.words:
            return self.read_document(body, request)
        if request.action == READ and (request.body == READ_REQUEST or 'typed' in body.words):
            return self.read(body, request)
        sent = body.unpack(request.body)
        if 'read' in body.words or request.action not in (int(''.join(body.word('set')) or 1), DELETE):
            raise Malformed(BAD_BODY, f'{body.name} is no subject of operator type {request.action}')
        self.write(body, request, sent)
        return None

    def read(self, body, request):
        record, keys = copy.deepcopy(self.get(request.number, request.where)), body.word('key')
        if keys:
            record[:] = [item for item in record if matches(item, keys, request.where)]
        return record

    def read_document(self, body, request):
        """The question is a document without the record; for some it names a stream."""
        asked = read_xml(request.body.removesuffix(b'\0'), body.example.tag)
        check_document(asked, body.example)
        if {child.tag for child in asked} - {'CommandID', 'StreamlInfo'}:
            raise Malformed(BAD_BODY, 'a reading document holds a record')
        return self.get(request.number, dict(item for child in asked for item in child.items()))

    def write(self, body, request, sent):
        where = request.where
        if 'document' in body.words:
            check_document(sent, body.example)
            where = dict(item for child in sent for item in child.items())
        keys, kept = body.word('key'), self.get(request.number, where)
        if not keys:
            kept[:], kept.text = list(sent), None
            kept.attrib.clear()
            kept.attrib.update(sent.attrib)
            return
        if any(not matches(item, keys, where) for item in sent):
            raise Refused(INVALID)
        identities = [identity(item, keys) for item in sent]
        one_by_one = 'grows' in body.words or request.action == DELETE
        rest = [item for item in kept if (identity(item, keys) not in identities if one_by_one
                                          else not matches(item, keys, where))]
        if request.action != DELETE:
            rest += sent
        elif len(rest) == len(kept):
            raise Refused(NOT_FOUND)
        kept[:] = sorted(rest, key=lambda item: identity(item, keys))


def check_document(document, example):
    """A document names the command that brings it."""
    command, expected = document.find('CommandID'), example.find('CommandID')
    if command is None or command.attrib != expected.attrib:
        raise Malformed(BAD_BODY, 'a document lacks its own "CommandID"')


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
