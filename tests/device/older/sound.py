"""Sound both ways, and windows that show what they are sent. Each gets a data channel, see live.py.

What a loudspeaker or a window has received, "look played" tells: for each frame its number, kind and bytes in hex.
"""
import contextlib

import network
from older.live import ELEMENTARY, LIVE_VIDEO, PACKET, PICTURE, SOUND, SOUND_OF_A_PICTURE, Stream
from older.settings import INVALID, Refused
from older.wire import BAD_BODY, Malformed

PICTURES = 10


def take_channel(device, request, record, kind):
    link, actual = device.channels.get(int(record.get('DataChannelId')), (None, None))
    if link in (None, request.link) or actual != kind:
        raise Refused(INVALID)
    return link


def start_microphone(device, request):
    record = device.unpack(request)
    link = take_channel(device, request, record, 0)
    stream = Stream(device, link, int(record.get('CameraId')), 1)

    async def speak():
        with contextlib.suppress(ConnectionError):
            for count in range(PICTURES):
                await stream.send(SOUND_OF_A_PICTURE, count, SOUND, int(record.get('EncodeType')), 0)

    network.start(speak())
    return device.tell('331')


def take_frame(device, data):
    """One packet that came over a data channel."""
    head = PACKET.unpack(data[:PACKET.size])
    told = PICTURE.unpack(data[PACKET.size:PACKET.size + PICTURE.size])
    frame = data[PACKET.size + PICTURE.size:]
    if head[0] != 0xFF or head[6] != ELEMENTARY or told[14] != len(frame):
        raise Malformed(BAD_BODY, 'what came over a data channel is no frame')
    device.played.append(f'{head[3]} {told[7]} {frame.hex()}')


def play(device, request):
    link = take_channel(device, request, device.unpack(request), LIVE_VIDEO if request.name == '274' else 0)
    link.take_frame = lambda data: take_frame(device, data)
    return device.tell('276' if request.name == '274' else '334')


def stop(device, request):
    device.unpack(request)
    return False


OPERATIONS = {'274': play, '275': stop, '330': start_microphone, '332': stop, '333': play, '335': stop}
