"""RTP as devices speak it: packets with the heads of their frame, and reports to go with them.

A device's options say how it looks: --heads extension (in each packet), first (in a frame's first one) or payload
(before its first byte); --packet 1400, the size of the largest packet; --sequence 65500 and --clock 900000, where
numbers begin. Three words of the rules for "media" are for packets, and count them from the stream's beginning:
    media lose=10 swap=7 double=5    every tenth isn't sent, every seventh after the next one, every fifth twice
"""
import asyncio
import struct
import time

from older.wire import BAD_BODY, BAD_HEAD, Malformed

PAYLOAD_TYPE = EXTENSION = 100
EXTENSION_SIZE = 72
SENDER_REPORT, RECEIVER_REPORT, DESCRIPTION, GOODBYE = 200, 201, 202, 203
REPORT_SECONDS = 5
PACKETS_AT_ONCE = 32
LARGEST = {4: 65_507, 6: 65_527}  # that a datagram takes
SINCE_1900 = 2_208_988_800
VIDEO_RATE, SOUND_RATE = 90_000, 8_000


class Sender:
    """Numbers packets and reports them; transmit(data, place) sends them, those of place 1 as reports."""

    def __init__(self, device, source, version, rate, transmit):
        self.options, self.name, self.source = device.options, device.id, source
        self.rate, self.transmit = rate, transmit
        self.heads = self.options.heads if rate == VIDEO_RATE else 'extension'
        self.size = min(self.options.packet, LARGEST[version])
        self.clock = self.options.clock
        self.count = self.bytes = 0
        self.begin = self.late = self.last_report = None

    async def send(self, frame, rule):
        """With short pauses, for the other side has only so much room."""
        self.begin = frame.time if self.begin is None else self.begin
        self.clock = self.options.clock + (frame.time - self.begin) * self.rate // 1_000_000
        if self.last_report is None or time.monotonic() - self.last_report > REPORT_SECONDS:
            self.report()
        for packet in self.cut(frame):
            self.count += 1
            late, self.late = self.late, None
            if late is None and 'swap' in rule and self.count % rule['swap'] == 0:
                self.late = packet
            elif 'lose' not in rule or self.count % rule['lose']:
                self.transmit(packet)
                if 'double' in rule and self.count % rule['double'] == 0:
                    self.transmit(packet)
            if late:
                self.transmit(late)
            if self.count % PACKETS_AT_ONCE == 0:
                await asyncio.sleep(0.001)

    def finish(self):
        """What waited for a next packet, and the last numbers."""
        if self.late:
            self.transmit(self.late)
            self.late = None
        self.report()

    def cut(self, frame):
        heads, data = frame.pack_heads(), frame.data
        if self.heads == 'payload':
            heads, data = b'', heads + data
        while data:
            extension = b''
            if heads:
                extension = struct.pack('>HH', EXTENSION, EXTENSION_SIZE // 4) + heads.ljust(EXTENSION_SIZE, b'\0')
            room = self.size - 12 - len(extension)
            piece, data = data[:room], data[room:]
            number = self.options.sequence + self.count
            self.bytes += len(piece)
            yield struct.pack('>BBHII', 0x80 | bool(extension) << 4, (not data) << 7 | PAYLOAD_TYPE, number & 0xFFFF,
                              self.clock & 0xFFFFFFFF, self.source) + extension + piece
            heads = heads if self.heads == 'extension' else b''

    def report(self, goodbye=False):
        self.last_report = time.monotonic()
        now = time.time() + SINCE_1900
        content = struct.pack('>IIIIII', self.source, int(now), int(now % 1 * 2**32), self.clock & 0xFFFFFFFF,
                              self.count & 0xFFFFFFFF, self.bytes & 0xFFFFFFFF)
        name = self.name.encode()
        chunk = struct.pack('>IBB', self.source, 1, len(name)) + name + b'\0'
        self.transmit(pack_report(SENDER_REPORT, 0, content)
                      + pack_report(DESCRIPTION, 1, chunk.ljust(-(-len(chunk) // 4) * 4, b'\0'))
                      + (pack_report(GOODBYE, 1, struct.pack('>I', self.source)) if goodbye else b''), 1)


def pack_report(kind, count, content):
    return struct.pack('>BBH', 0x80 | count, kind, len(content) // 4) + content


def read_reports(data):
    """Kind, count and body of each packet in a compound one."""
    while data:
        if len(data) < 4 or data[0] >> 6 != 2:
            raise Malformed(BAD_HEAD, 'no report: ' + data[:8].hex())
        size = 4 + 4 * int.from_bytes(data[2:4], 'big')
        if size > len(data):
            raise Malformed(BAD_BODY, f'a report of {size} bytes, and {len(data)} came')
        yield data[1], data[0] & 0x1F, data[4:size]
        data = data[size:]


def read_packet(data):
    """What a packet's extension holds, and its payload."""
    if len(data) < 16 or data[0] & 0xFF != 0x90 or data[1] & 0x7F != PAYLOAD_TYPE:
        raise Malformed(BAD_HEAD, 'no packet with an extension: ' + data[:16].hex())
    number, words = struct.unpack_from('>HH', data, 12)
    if number != EXTENSION or words != EXTENSION_SIZE // 4 or len(data) < 16 + EXTENSION_SIZE:
        raise Malformed(BAD_HEAD, f'extension {number} of {words} words')
    return data[16:16 + EXTENSION_SIZE], data[16 + EXTENSION_SIZE:]
