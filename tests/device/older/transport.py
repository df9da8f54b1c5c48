"""MPEG-2 transport streams as devices write them: one program, its tables before each key frame, a PES packet for each
frame, and bytes of the recorder's own in the adaptation field of key frames."""
import itertools

from older.packets import VIDEO
from older.wire import BAD_BODY, Malformed

SIZE = 188
TABLES, PROGRAM, FIRST_VIDEO, FIRST_SOUND = 0x1000, 4096, 0x1011, 0x1021
STREAM_TYPES = {0: 0x10, 1: 0x1B, 2: 0xE0, 3: 0xE1, 7: 0x24} | {101 + number: 0xF0 + number for number in range(8)}


class Packer:
    def __init__(self):
        self.counters = {}

    def pack(self, kind, encoder, data, ticks, is_key, private=b''):
        """The packets of one frame; the time is in 90 kHz ticks."""
        pid, stream = (FIRST_VIDEO, 0xE0) if kind == VIDEO else (FIRST_SOUND, 0xC0)
        length = len(data) + 13 if len(data) + 13 <= 65520 else 0
        head = (b'\0\0\1' + bytes([stream]) + length.to_bytes(2, 'big') + bytes([0x83 | is_key << 3, 0xC0, 10])
                + pack_time(3, ticks) + pack_time(1, ticks))
        clock = (ticks << 15 | 0x7E00).to_bytes(6, 'big')
        field = (bytes([is_key << 6 | is_key << 5 | 0x10 | bool(private) << 1]) + clock
                 + (bytes([len(private)]) + private if private else b''))
        tables = self.write_tables(pid, encoder) if is_key else b''
        return tables + b''.join(self.cut(pid, head + data, field, is_key))

    def write_tables(self, pid, encoder):
        programs = (256).to_bytes(2, 'big') + b'\xc3\0\0' + PROGRAM.to_bytes(2, 'big') + TABLES.to_bytes(2, 'big')
        name, info = b'TS stream', b'stream'
        streams = (PROGRAM.to_bytes(2, 'big') + b'\xc3\0\0' + (0x2000 | pid).to_bytes(2, 'big')
                   + (0x1000 | len(name)).to_bytes(2, 'big') + name + bytes([STREAM_TYPES.get(encoder, 0)])
                   + pid.to_bytes(2, 'big') + len(info).to_bytes(2, 'big') + info)
        packets = b''
        for place, number, content in ((0, 0, programs), (TABLES, 2, streams)):
            section = bytes([number]) + (0xB000 | len(content) + 4).to_bytes(2, 'big') + content
            section += checksum(section).to_bytes(4, 'big')
            packets += self.write_head(place, True, True, 1) + (b'\0' + section).ljust(SIZE - 4, b'\xff')
        return packets

    def write_head(self, pid, begins, is_key, control):
        counter = self.counters.setdefault(pid, itertools.count())
        return (bytes([0x47]) + (begins << 14 | is_key << 13 | pid).to_bytes(2, 'big')
                + bytes([control << 4 | next(counter) % 16]))

    def cut(self, pid, data, field, is_key):
        """Packets; what doesn't fill the last one is made up for in its adaptation field."""
        begins = True
        while data:
            has_field = bool(field) or len(data) < SIZE - 4
            missing = SIZE - 4 - has_field - len(field) - len(data)
            if missing > 0:
                field = (field or b'\0').ljust(len(field) + missing, b'\xff')
            room = SIZE - 4 - has_field - len(field)
            yield (self.write_head(pid, begins, is_key, 3 if has_field else 1)
                   + (bytes([len(field)]) + field if has_field else b'') + data[:room])
            begins, field, data = False, b'', data[room:]


def pack_time(mark, ticks):
    return bytes([mark << 4 | ticks >> 29 & 0xE | 1, ticks >> 22 & 0xFF, ticks >> 14 & 0xFE | 1, ticks >> 7 & 0xFF,
                  ticks << 1 & 0xFE | 1])


def checksum(data):
    value = 0xFFFFFFFF
    for byte in data:
        value ^= byte << 24
        for _ in range(8):
            value = (value << 1 ^ (0x04C11DB7 if value & 0x80000000 else 0)) & 0xFFFFFFFF
    return value


# --- reading ----------------------------------------------------------------------------------------------------------

def read_packets(data):
    """Of each packet: where it stands, its PID, whether a unit begins, its adaptation field and its payload."""
    if len(data) % SIZE:
        raise Malformed(BAD_BODY, f'{len(data)} bytes are no whole packets of a transport stream')
    for at in range(0, len(data), SIZE):
        packet = data[at:at + SIZE]
        field = packet[5:5 + packet[4]] if packet[3] & 0x20 else b''
        if packet[0] != 0x47 or not packet[3] & 0x30 or (packet[3] & 0x20 and packet[4] > 183):
            raise Malformed(BAD_BODY, 'no packet of a transport stream: ' + packet[:8].hex())
        payload = packet[5 + packet[4] if packet[3] & 0x20 else 4:] if packet[3] & 0x10 else b''
        yield at, int.from_bytes(packet[1:3], 'big') & 0x1FFF, bool(packet[1] & 0x40), field, payload


def read_frames(data):
    """The bytes of each whole frame. Nobody needs tables for that: they only come before key frames."""
    units = {}
    for _, pid, begins, _, payload in read_packets(data):
        if pid in (0, TABLES):
            continue
        if begins:
            units[len(units)] = [pid, b'']
        if not units or units[len(units) - 1][0] != pid:
            raise Malformed(BAD_BODY, f'a packet of {pid:#x} belongs to no frame')
        units[len(units) - 1][1] += payload
    for _, unit in units.values():
        length = int.from_bytes(unit[4:6], 'big')
        if unit[:3] != b'\0\0\1' or length not in (0, len(unit) - 6):
            raise Malformed(BAD_BODY, f'a frame of {len(unit)} bytes begins with {unit[:9].hex()}')
        yield unit[9 + unit[8]:]


def find_key_frames(data):
    """Where each key frame begins, with the tables before it, and its time in 90 kHz ticks."""
    tables = None
    for at, pid, begins, field, _ in read_packets(data):
        if pid == 0 and begins:
            tables = at
        elif begins and field[:1] and field[0] & 0x50 == 0x50:
            yield at if tables is None else tables, int.from_bytes(field[1:7], 'big') >> 15
            tables = None
