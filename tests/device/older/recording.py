"""What a device has recorded: its clip as recorders write it, a transport stream whose key frames carry a head of 28
bytes with their time. It begins at the time that bodies.txt tells of recordings. Of a file that is no clip, its own
bytes."""
import functools
import pathlib
import struct

from older.packets import VIDEO, find_encoder, read_pictures
from older.transport import SIZE, Packer, find_key_frames

BEGIN = 1_715_953_530  # seconds
KEY_HEAD = struct.Struct('<2xIBHHBH4xq2x')
HEIGHT, WIDTH, RATE, BIT_RATE, IMAGE_FORMAT = 720, 1280, 25, 4096, 8


@functools.lru_cache(4)
def read_recording(path):
    """Its bytes, and for each key frame its place and its time in seconds."""
    data = pathlib.Path(path).read_bytes()
    if find_encoder(data):
        packer = Packer()
        data = b''.join(pack_picture(packer, count, *picture) for count, picture in enumerate(read_pictures(path)))
    if len(data) % SIZE or data[:1] != b'G' or data[SIZE:SIZE + 1] not in (b'G', b''):
        return data, []
    frames = list(find_key_frames(data))
    return data, [(place, BEGIN + (ticks - frames[0][1]) / 90_000) for place, ticks in frames]


def pack_picture(packer, count, picture, is_key):
    time = BEGIN * 1_000_000 + count * 1_000_000 // RATE
    private = KEY_HEAD.pack(count + 1, IMAGE_FORMAT, HEIGHT, WIDTH, RATE, BIT_RATE, time) if is_key else b''
    return packer.pack(VIDEO, find_encoder(picture), picture, time // 100 * 9 % 2**33, is_key, private)
