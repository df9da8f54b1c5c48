"""What pictures and sound travel in: a packet's head, a frame's head, and the frames that a clip gives.

A clip is an H.264 or H.265 file in which an access unit delimiter stands before each picture, see live.py.
"""
import functools
import pathlib
import re
import struct
from dataclasses import dataclass

PACKET_HEAD = struct.Struct('>BBHIBI2xBI')
FRAME_HEAD = struct.Struct('>IqBBHHBBBHBBBBIx10s8x')
ELEMENTARY, TRANSPORT = 1, 2
VIDEO, SOUND = 1, 2
KEY_FRAME, OTHER_FRAME = 1, 2
H264, MJPEG, H265, G711A = 1, 2, 7, 102
TIME_ZONE = 8
TRANSPORT_PIECE = 50 * 188
DELIMITERS = {H264: b'\0\0\0\1\x09', H265: b'\0\0\0\1\x46'}
KEY_PICTURES = {H264: b'\0\0\1[\x25\x45\x65]', H265: b'\0\0\1[\x20-\x2b]'}  # how the parts of one begin


@dataclass
class Frame:
    """The time is in microseconds. Pieces of a transport stream mostly travel without a head of their own."""
    number: int
    time: int
    data: bytes
    kind: int = 0
    encoder: int = 0
    frame_type: int = 0
    format: int = ELEMENTARY
    has_head: bool = True
    height: int = 0
    width: int = 0
    rate: int = 0
    bit_rate: int = 0
    stream: int = 1
    device: str = ''
    channel: int = 0

    def pack_heads(self):
        """The packet's head and, if it has one, the frame's. The length that the first one tells counts the second."""
        head = b''
        if self.has_head:
            head = FRAME_HEAD.pack(self.number, self.time, 1, self.stream, self.height, self.width, self.format,
                              self.kind, self.encoder, min(self.bit_rate, 0xFFFF), self.rate, self.frame_type,
                              TIME_ZONE, 0, len(self.data), self.device.encode()[:10])
        length = len(head) + len(self.data)
        return PACKET_HEAD.pack(0xFF, 1, 0, self.number, self.channel, 0, self.format, length) + head


def find_encoder(data):
    """How a clip is coded, as the heads of frames say it; None when it is none."""
    return next((encoder for encoder, delimiter in DELIMITERS.items() if data.startswith(delimiter)), None)


@functools.lru_cache(4)
def read_pictures(path):
    """Each picture's bytes, and whether it is a key frame; None for pieces of a transport stream."""
    data = pathlib.Path(path).read_bytes()
    if data[:1] == b'G':
        return [(data[at:at + TRANSPORT_PIECE], None) for at in range(0, len(data), TRANSPORT_PIECE)]
    encoder = find_encoder(data)
    delimiter = DELIMITERS[encoder]
    return [(delimiter + picture, re.search(KEY_PICTURES[encoder], picture) is not None)
            for picture in data.split(delimiter)[1:]]
