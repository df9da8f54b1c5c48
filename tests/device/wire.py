"""The newer command protocol on the wire: header, bodies, and the cipher of secret texts.

Records are XML elements (xml.etree) named as they travel. The few commands whose bodies are no XML are
turned into such elements and back, so that everything else only sees records.
"""
import base64
import functools
import itertools
import operator
import struct
from dataclasses import dataclass
from xml.etree import ElementTree
from xml.etree.ElementTree import Element

HEAD_SIZE = 24
RECORDS, BINARY = 1, 3  # the header's word for what follows: records, or a number and plain bytes
DECLARATION = b'<?xml version="1.0" encoding="UTF-8"?>\r\n'
HEAD = struct.Struct('>HHHBBIIIH')


class Unreadable(ValueError):
    """These bytes are no command."""


@dataclass
class Head:
    command: int
    sequence: int = 0
    session: int = 0
    kind: int = RECORDS

    def pack(self, length):
        data = HEAD.pack(0xAFAF, self.kind, self.sequence & 0xFFFF, 0, 0, self.command & 0xFFFFFFFF,
                         self.session & 0xFFFFFFFF, length & 0xFFFFFFFF, 0)
        return data + bytes([checksum(data), 0x23])

    @staticmethod
    def unpack(data):
        """The header and the length of the body that follows it."""
        if len(data) < HEAD_SIZE or data[:2] != b'\xaf\xaf' or data[23] != 0x23 or data[22] != checksum(data[:22]):
            raise Unreadable('no header: ' + data[:HEAD_SIZE].hex())
        _, kind, sequence, _, _, command, session, length, _ = HEAD.unpack_from(data)
        return Head(command, sequence, session, kind), length


def checksum(data):
    return functools.reduce(operator.xor, data, 0)


def frame(head, body):
    return head.pack(len(body)) + body


# --- bodies -----------------------------------------------------------------------------------------------------------

def write_body(head, code, records):
    """The body of an answer: a result code (None leaves it out) and records."""
    if head.kind == BINARY:
        return struct.pack('>i', code or 0) + b''.join(map(content, records))
    if head.command in FIXED_ANSWERS:
        return FIXED_ANSWERS[head.command](code or 0, records[0] if records else None)
    result = [] if code is None else [Element('Result', Code=str(code))]
    return write_xml(result + list(records))


def read_body(head, data):
    """The records of a request."""
    try:
        if head.kind == BINARY:
            return [Element('Binary', Value=str(struct.unpack_from('>i', data)[0]), Hex=data[4:].hex())]
        if head.command in FIXED_REQUESTS:
            return FIXED_REQUESTS[head.command](Reader(data))
        return list(ElementTree.fromstring(data.split(b'\0')[0]))
    except (ElementTree.ParseError, struct.error, UnicodeDecodeError) as fault:
        raise Unreadable(str(fault)) from None


def write_xml(records):
    root = Element('Parameters', Version='1')
    root.extend(records)
    ElementTree.indent(root, '\t')
    return DECLARATION + ElementTree.tostring(root, 'utf-8') + b'\n'


class Reader:
    """Numbers, texts and bytes one after another; going past the end is a struct.error."""

    def __init__(self, data):
        self.data, self.at = data, 0

    def number(self):
        self.at += 4
        return struct.unpack_from('>i', self.data, self.at - 4)[0]

    def counted(self):
        length = self.number()
        if not 0 <= length <= len(self.data) - self.at:
            raise struct.error(f'a block of {length} bytes passes the end')
        self.at += length
        return self.data[self.at - length:self.at]


def counted(data):
    return struct.pack('>i', len(data)) + data


def content(record):
    """A record's bytes: Hex="ffd8..." as given, or Size="1000000" bytes that count 0, 1 ... 255, 0 ..."""
    if record is None:
        return b''
    size = int(record.get('Size', 0))
    return bytes.fromhex(record.get('Hex', '')) or (bytes(range(256)) * (size // 256 + 1))[:size]


def read_ptz(body):
    code, camera = body.number(), body.number()
    operation, name = body.counted().decode(), body.counted().decode()
    ptz = body.number() if body.at < len(body.data) else 1
    return [Element('PTZOperation', CameraId=str(camera), PTZId=str(ptz), PTZOperation=operation, Name=name),
            Element('Result', Code=str(code))]


def write_ptz(code, record):
    record = Element('PTZOperation') if record is None else record
    return (struct.pack('>ii', code, int(record.get('CameraId', 1))) + counted(record.get('PTZOperation', '').encode())
            + counted(record.get('Name', '').encode()) + struct.pack('>i', int(record.get('PTZId', 1))))


def read_serial_data(body):
    data, first, second = body.counted(), body.number(), body.number()
    return [Element('COMWriteData', Hex=data.hex(), First=str(first), Second=str(second))]


def write_file_data(code, record):
    data, flag = content(record), 0 if record is None else int(record.get('Flag', 0))
    return struct.pack('>iBi', len(data), flag, code) + data


def write_picture(code, record):
    data = content(record)
    return struct.pack('>ii', len(data), code) + data


FIXED_REQUESTS = {14006: read_ptz, 33019: read_serial_data}
FIXED_ANSWERS = {14006: write_ptz, 15020: write_file_data, 31026: write_picture, 32743: write_picture}


# --- secret texts -----------------------------------------------------------------------------------------------------

def rc4(key):
    """The endless key stream."""
    state, j = list(range(256)), 0
    for i in range(256):
        j = (j + state[i] + key[i % len(key)]) % 256
        state[i], state[j] = state[j], state[i]
    i = j = 0
    while True:
        i = (i + 1) % 256
        j = (j + state[i]) % 256
        state[i], state[j] = state[j], state[i]
        yield state[(state[i] + state[j]) % 256]


class Cipher:
    """RC4 in base64; key and text each end in a zero byte. Every text starts the key stream anew, so one serves all."""

    def __init__(self, key):
        if len(key) != 36 or not key.isascii():
            raise ValueError('the cipher key has 36 ASCII characters')
        self.source, self.stream = rc4(key.encode() + b'\0'), bytearray()

    def crypt(self, data):
        self.stream.extend(itertools.islice(self.source, max(0, len(data) - len(self.stream))))
        return bytes(map(operator.xor, data, self.stream))

    def encode(self, text):
        return base64.b64encode(self.crypt(text.encode() + b'\0')).decode() if text else ''

    def decode(self, text):
        """The plain text; None for a text that is not base64."""
        try:
            return self.crypt(base64.b64decode(text, validate=True)).split(b'\0')[0].decode(errors='replace')
        except ValueError:
            return None
