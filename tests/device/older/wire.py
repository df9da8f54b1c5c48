"""The older command protocol on the wire: a frame of 24 bytes, in it a command with a head of 76, and in the commands
that carry settings a second head that says which setting is meant."""
import copy
import struct
from dataclasses import dataclass, field
from xml.etree import ElementTree
from xml.etree.ElementTree import Element

from older import lzhuf

FRAME = struct.Struct('>BBIIBIH3sI')
COMMAND = struct.Struct('>IB32s32sB2sI')
TARGET = struct.Struct('>32s7i' + 'i8s' * 3 + '3iBH')
LARGEST_BODY = 0xA00000 - FRAME.size
PACKED = 1  # the flag of a packed body

RESPONSE, SETTINGS = 5, 401  # the general answer, and the command that reads and writes settings
UNKNOWN_COMMAND, BAD_HEAD, BAD_BODY = -401, -402, -404

NUMBERS = ('DeviceType', 'CameraId', 'ComId', 'AlarmInId', 'AlarmOutId', 'IPProtoVer', 'ImageFormatId')
BUFFERS = ('ReserveBuf1', 'ReserveBuf2', 'ReserveBuf3')
VALUES = ('ReserveValue1', 'ReserveValue2', 'ReserveValue3')


class Malformed(ValueError):
    """What a device refuses, and the code that it says so with."""

    def __init__(self, code, reason):
        super().__init__(reason)
        self.code = code


@dataclass
class Frame:
    """The session id is what a login gave; numbers are the sender's sequence and the one that it answers."""
    body: bytes
    session: int = 0
    sequence: int = 1
    answered: int = 1
    is_packed: bool = False

    def take(self, data):
        """What followed the head."""
        try:
            self.body = lzhuf.unpack(data) if self.is_packed else data
        except ValueError as fault:
            raise Malformed(BAD_BODY, str(fault)) from fault

    def pack(self, length=None):
        return FRAME.pack(0xFF, 1, self.sequence & 0xFFFFFFFF, self.answered & 0xFFFFFFFF, 0, 0, self.session, bytes(3),
                          len(self.body) if length is None else length) + self.body


def read_frame_head(data):
    """The frame without its body, and the body's length."""
    if len(data) < FRAME.size:
        raise Malformed(BAD_HEAD, f'a frame of {len(data)} bytes')
    mark, version, sequence, answered, flags, extra, session, reserved, length = FRAME.unpack_from(data)
    if (mark, version, extra, reserved) != (0xFF, 1, 0, bytes(3)) or flags & ~(0b1100 | PACKED):
        raise Malformed(BAD_HEAD, 'no frame: ' + data[:FRAME.size].hex())
    if not COMMAND.size <= length < LARGEST_BODY:
        raise Malformed(BAD_HEAD, f'a frame that announces {length} bytes')
    return Frame(b'', session, sequence, answered, bool(flags & PACKED)), length


@dataclass
class Command:
    number: int
    body: bytes = b''
    device_id: str = ''
    version: int = 1
    charset: int = 1

    def pack(self):
        return COMMAND.pack(self.number, self.version, b'', self.device_id.encode(), self.charset, b'',
                            len(self.body)) + self.body


def read_command(data):
    if len(data) < COMMAND.size:
        raise Malformed(BAD_HEAD, f'a command of {len(data)} bytes')
    number, version, unused, device_id, charset, reserved, length = COMMAND.unpack_from(data)
    command = Command(number, data[COMMAND.size:], read_text(device_id), version, charset)
    if unused.strip(b'\0') or reserved != bytes(2) or version not in (1, 2):
        raise Malformed(BAD_HEAD, 'the command head is ' + data[:COMMAND.size].hex())
    if length != len(command.body):
        raise Malformed(BAD_BODY, f'{length} bytes are announced and {len(command.body)} came')
    return command


@dataclass
class Setting:
    """What a command of settings says: what to do, with which setting, of which camera or port, and its value."""
    number: int
    action: int = 2
    where: dict = field(default_factory=dict)
    body: bytes = b''
    as_xml: bool = False  # the head's form; an answer has the same

    def pack(self):
        return self.head() + self.body

    def head(self):
        if self.as_xml:
            root = Element('ConfigureCommand', OperatorType=str(self.action), ConfigType=str(self.number))
            names = {'DeviceId': '', 'RequestDeviceId': ''} | dict.fromkeys(NUMBERS, 0)
            for name in BUFFERS:
                names |= {name: '', name + 'Len': len(self.where.get(name, ''))}
            names |= dict.fromkeys(VALUES, 0)
            root.append(Element('DeviceParam', {name: str(self.where.get(name, value))
                                                for name, value in names.items()}))
            return write_xml(root) + b'\0'
        where = self.where
        texts = [where.get(name, '').encode('latin-1') for name in BUFFERS]
        buffers = [item for text in texts for item in (len(text), text)]
        return TARGET.pack(where.get('DeviceId', '').encode(), *(int(where.get(name, 0)) for name in NUMBERS), *buffers,
                           *(int(where.get(name, 0)) for name in VALUES), self.action, self.number)


def read_setting(data):
    return read_xml_head(data) if data.startswith(b'<') else read_binary_head(data)


def read_binary_head(data):
    if len(data) < TARGET.size:
        raise Malformed(BAD_HEAD, f'a setting of {len(data)} bytes')
    device_id, *rest = TARGET.unpack_from(data)
    action, number = rest[-2:]
    where = {'DeviceId': read_text(device_id)} | dict(zip(NUMBERS, rest)) | dict(zip(VALUES, rest[-5:]))
    for name, length, content in zip(BUFFERS, rest[7:13:2], rest[8:13:2]):
        if not 0 <= length <= 8 or content[length:].strip(b'\0'):
            raise Malformed(BAD_BODY, f'{name} has {length} bytes: {content.hex()}')
        where[name] = content[:length].decode('latin-1')
    return Setting(number, action, where, data[TARGET.size:])


def read_xml_head(data):
    text, end, body = data.partition(b'\0')
    root = read_xml(text, 'ConfigureCommand', BAD_HEAD)
    target = root.find('DeviceParam')
    names = {'DeviceId', 'RequestDeviceId', *NUMBERS, *BUFFERS, *(name + 'Len' for name in BUFFERS), *VALUES}
    if not end or target is None or set(target.attrib) != names or set(root.attrib) != {'OperatorType', 'ConfigType'}:
        raise Malformed(BAD_HEAD, 'the head of a setting is ' + text.decode(errors='replace'))
    try:
        where = {name: int(value) if name in NUMBERS + VALUES else value for name, value in target.items()}
        return Setting(int(root.get('ConfigType')), int(root.get('OperatorType')), where, body, True)
    except ValueError as fault:
        raise Malformed(BAD_HEAD, str(fault)) from None


def read_xml(text, name, code=BAD_BODY):
    try:
        root = ElementTree.fromstring(text)
    except ElementTree.ParseError as fault:
        raise Malformed(code, f'no XML, {fault}: {text[:200]!r}') from None
    if name and root.tag != name:
        raise Malformed(code, f'"{root.tag}" came in place of "{name}"')
    return root


def write_xml(root):
    root = copy.deepcopy(root)
    root.tail = None
    ElementTree.indent(root, '\t')
    return ElementTree.tostring(root, 'utf-8') + b'\n'


def read_text(field_bytes):
    """A text of fixed width: nothing but zeros may follow its end."""
    text, _, rest = field_bytes.partition(b'\0')
    if rest.strip(b'\0'):
        raise Malformed(BAD_BODY, 'behind the end of a text stands ' + rest.hex())
    return text.decode(errors='surrogateescape')  # another character set's bytes are kept as they came
