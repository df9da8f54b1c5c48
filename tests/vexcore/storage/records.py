#!/usr/bin/env python3
"""Reads, checks and makes trees of recordings, written from the format alone and not from the library's code.

records.py check ROOT        prints what is wrong below ROOT/record; the result tells whether anything is
records.py list ROOT         prints each recorded file: name, begin, end, bytes, items, locked items
records.py pictures ROOT     prints each picture below ROOT/snapshot: its name, its bytes and whether they are a picture
records.py make ROOT         writes a tree for each version of the index, 0 to 3, below ROOT
"""
import datetime
import pathlib
import re
import struct
import sys

PACKET = 188
START, END = b'\0\0\0\1', b'\0\0\0\2'
EPOCH = datetime.datetime(1970, 1, 1)


def crc(data):
    value = 0xFFFFFFFF
    for byte in data:
        value ^= byte << 24
        for _ in range(8):
            value = ((value << 1) ^ 0x04C11DB7 if value & 0x80000000 else value << 1) & 0xFFFFFFFF
    return 0xEE000000 | value & 0xFFFFFF if value >> 24 == 0xFF else value


def check_record(data):
    return struct.pack('<BBHI', 0xF1, 0xE0, len(data), crc(data))


def escape(payload):
    return re.sub(rb'\0\0\0([\1-\3])', lambda found: b'\0\0\0\3' + found[1], payload)


def unescape(frame):
    return frame.replace(b'\0\0\0\3', b'\0\0\0')


def is_check(data, at, covered):
    return data[at:at + 8] == check_record(covered)


class Entry:
    """One file's record in the index of a day."""

    def __init__(self, data, begin):
        self.errors = []
        end = data.index(END, begin + 4) + 4
        payload = unescape(data[begin + 4:end - 4])
        self.name = payload[:-21].decode()
        if payload[-21:-20] != b',':
            self.errors.append('no comma behind the name')
        (self.zone, self.begin, self.width, self.height, self.encoder, self.version) = struct.unpack(
            '<BqHHBB', payload[-20:-5])
        self.items = []
        at = end
        if self.version >= 2 and data[at:at + 1] == b'\xF1':
            if not is_check(data, at, data[begin:end]):
                self.errors.append('the checksum of the head is wrong')
            at += 8
        block = at
        time = 0
        short = 3 if self.version == 0 else 4
        while at < len(data) and data[at] != 0xFF and data[at:at + 4] != START:
            if self.version >= 2 and data[at] == 0xF1:
                if not is_check(data, at, data[block:at]):
                    self.errors.append(f'the checksum at {at} is wrong')
                at += 8
                block = at
                continue
            if data[at] == 0xF0:
                time = int.from_bytes(data[at + 1:at + 4], 'little')
                at += 4
            else:
                time += data[at] >> 4
            flags = data[at]
            kinds = data[at + 1] if self.version == 3 else 0
            packets = int.from_bytes(data[at + short - 2:at + short], 'little')
            at += short
            masks = []
            for bit in range(2, 8):
                if kinds >> bit & 1:
                    if data[at] != 0xF2:
                        self.errors.append(f'no alarms at {at}')
                    masks.append(int.from_bytes(data[at + 1:at + 4], 'little'))
                    at += 4
            self.items.append((time, flags & 3, bool(flags & 4), bool(flags & 8), packets, kinds, masks))
        self.open = at != block
        self.end = at

    @property
    def bytes(self):
        return sum(item[4] for item in self.items) * PACKET

    @property
    def last(self):
        return self.begin + (self.items[-1][0] + self.items[-1][1] if self.items else 0)

    @property
    def locked(self):
        return sum(item[3] for item in self.items)


def entries(data):
    at = data.find(START)
    while at >= 0:
        entry = Entry(data, at)
        yield entry
        at = data.find(START, entry.end)


def text(time):
    return (EPOCH + datetime.timedelta(seconds=time)).strftime('%Y%m%d%H%M%S')


def days(root):
    for device in sorted((root / 'record').iterdir()):
        if device.name.count('_') >= 2 and device.name.rsplit('_', 1)[1].isdigit():
            yield from sorted(day for day in device.iterdir() if day.is_dir())


def indexes(day):
    name = f'{day.parent.name}_{day.name}'
    return [path for path in (day / f'{name}.index', day / f'{name}.bakindex') if path.exists()]


def check_file(day, entry):
    path = day / entry.name
    if not path.exists():
        return ['is missing']
    wrong = list(entry.errors)
    name = re.escape(f'{day.parent.name}_{text(entry.begin)}.ts')
    if not re.fullmatch(r'(\d{5}-)?' + name + r'\d*', entry.name):
        wrong.append('has the name of another camera or time')
    if text(entry.begin)[:8] != day.name.replace('-', ''):
        wrong.append('lies in the folder of another day')
    with path.open('rb') as file:
        data = file.read(entry.bytes)
    if len(data) != entry.bytes:
        wrong.append('is shorter than its index says')
    if data[::PACKET].strip(b'\x47'):
        wrong.append('holds something else than packets')
    place = 0
    for time, _, key, _, packets, _, _ in entry.items:
        # A stretch that begins with a key picture has a random access point in its first packets.
        head = data[place:place + 8 * PACKET]
        flags = [head[i + 5] for i in range(0, len(head), PACKET) if head[i + 3] & 0x20 and head[i + 4]]
        if key and packets and not any(flag & 0x40 for flag in flags):
            wrong.append(f'has no key picture at second {time}')
        place += packets * PACKET
    return wrong


def check(root):
    wrong = []
    for day in days(root):
        known = {}
        for index in indexes(day):
            for entry in entries(index.read_bytes()):
                if entry.name in known:
                    wrong.append(f'{day / entry.name} stands twice in the index')
                known[entry.name] = entry
                wrong += [f'{day / entry.name} {fault}' for fault in check_file(day, entry)]
        stray = {path.name for path in day.iterdir() if '.ts' in path.name} - set(known)
        wrong += [f'{day / name} stands in no index' for name in sorted(stray)]
        locked = any(entry.locked for entry in known.values())
        if locked and not (day / 'record.lock').exists():
            wrong.append(f'{day} has no record.lock')
    return wrong


def pictures(root):
    """A segment of an index is a head and nine bytes for each picture of one file."""
    for index in sorted((root / 'snapshot').glob('*_*/*/*.index')):
        data = index.read_bytes()
        device = index.parent.parent.name
        at = data.find(START)
        while at >= 0:
            end = data.index(END, at + 4) + 4
            payload = unescape(data[at + 4:end - 4])
            name = payload[:-19].decode()
            begin = struct.unpack('<xQ10x', payload[-19:])[0]
            file = (index.parent / name).read_bytes()
            offset = 0
            while end + 9 <= len(data) and data[end] in (0xF0, 0xF1):
                state, time, kind, low, high = struct.unpack('<BiBHB', data[end:end + 9])
                size = low | high << 16
                picture = file[offset:offset + size]
                good = picture[:2] == b'\xFF\xD8' and picture[-2:] == b'\xFF\xD9' and name.startswith(device)
                if state == 0xF0:
                    time += begin * 1000
                    name_of_picture = f'{device}_{text(time // 1000)}{time % 1000:03}_{kind & 15}.jpg'
                    print(name_of_picture, size, 'good' if good else 'broken')
                offset += size
                end += 9
            at = data.find(START, end)


def make(root, version):
    """A file with four stretches, 3, 2, 20 and 1 seconds apart, the third one locked."""
    begin = 1704086880
    device = 'old_10.0.0.5_1'
    day = root / 'record' / device / '2024-01-01'
    day.mkdir(parents=True)
    name = f'{device}_{text(begin)}.ts'
    packet = b'\x47\x00\x64\x30\x07\x40' + bytes(182)
    head = START + escape(name.encode() + b',' + struct.pack('<BqHHBB', 0x80, begin, 704, 576, 2, version) + bytes(5)) + END
    extra = b'' if version == 0 else b'\1'
    items = b''.join([
        b'\x07' + extra + struct.pack('<H', 10),
        b'\x36' + extra + struct.pack('<H', 20),
        b'\xF0' + (23).to_bytes(3, 'little') + b'\xEE' + extra + struct.pack('<H', 30),
        b'\x15' + extra + struct.pack('<H', 40)])
    checks = version >= 2
    data = head + (check_record(head) if checks else b'') + items + (check_record(items) if checks else b'')
    (day / f'{device}_2024-01-01.index').write_bytes(data.ljust(512 << 10, b'\xFF'))
    (day / name).write_bytes(packet * 100)
    (day / 'record.lock').touch()


def main(command, root):
    root = pathlib.Path(root)
    if command == 'check':
        wrong = check(root)
        print('\n'.join(wrong))
        return bool(wrong)
    if command == 'pictures':
        pictures(root)
    elif command == 'make':
        for version in range(4):
            make(root / str(version), version)
    elif command == 'list':
        for day in days(root):
            for index in indexes(day):
                for e in entries(index.read_bytes()):
                    print(e.name, text(e.begin), text(e.last), e.bytes, len(e.items), e.locked)
    else:
        sys.exit(__doc__)
    return 0


if __name__ == '__main__':
    sys.exit(main(*sys.argv[1:]) if len(sys.argv) > 2 else __doc__)
