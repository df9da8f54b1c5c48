"""Live cameras: a connection becomes a data channel, and a stream that is asked for over another one goes out over it. In
the first generation it goes out over the connection that asks, once the answer is acknowledged.

The pictures are those of the option --clip, an H.264 file in which an access unit delimiter stands before each picture:
    ffmpeg -i ANY -c:v libx264 -x264-params aud=1 clip.h264
Of a transport stream, pieces of 50 packets go out instead. They go out once, as fast as the other side takes them; "media delay=40" gives 25 a second.
"""
import asyncio
import contextlib
import itertools
import pathlib
import re
import struct

import behaviour
import network
from older.records import take_acknowledgement
from older.settings import INVALID, NOT_FOUND, Refused

PACKET = struct.Struct('>BBHIBI2xBI')
PICTURE = struct.Struct('>IqBBHHBBBHBBBBIx10s8x')
VIDEO, SOUND, KEY_FRAME, OTHER_FRAME = 1, 2, 1, 2
ELEMENTARY, TRANSPORT, H264, G711A = 1, 2, 1, 102
PIECE = 50 * 188
LIVE_VIDEO = 1                     # the kind of channel that cameras use
KEEP_ALIVE, PAUSE, RESUME, ONLY_KEY_FRAMES, ALL_FRAMES = 1, 2, 3, 4, 5
SOUND_OF_A_PICTURE = bytes(range(256)) + bytes(64)  # 40 ms, 8,000 samples a second


def read_pictures(path):
    """Each picture's bytes, and whether it is a key frame."""
    delimiter = b'\0\0\0\1\x09'
    data = pathlib.Path(path).read_bytes()
    if data[:1] == b'G':
        yield from ((data[at:at + PIECE], None) for at in range(0, len(data), PIECE))
    for picture in data.split(delimiter)[1:]:
        yield delimiter + picture, re.search(b'\0\0\1[\x25\x45\x65]', picture) is not None


class Stream:
    """What one consumer gets."""

    def __init__(self, device, link, camera, number, is_first=False):
        self.device, self.link, self.camera, self.number, self.is_first = device, link, camera, number, is_first
        self.runs, self.has_sound, self.only_key_frames = asyncio.Event(), False, False
        self.runs.set()
        self.sent = itertools.count(1)

    async def run(self):
        with contextlib.suppress(ConnectionError):
            await self.show()

    async def show(self):
        for count, (picture, is_key) in enumerate(read_pictures(self.device.options.clip)):
            await self.runs.wait()
            if is_key is None and self.is_first:
                await self.transmit(TRANSPORT, next(self.sent), picture)
            elif is_key is None:
                await self.send(picture, count, 0, 0, 0, TRANSPORT)
            elif is_key or not self.only_key_frames:
                await self.send(picture, count, VIDEO, H264, KEY_FRAME if is_key else OTHER_FRAME)
            if self.has_sound:
                await self.send(SOUND_OF_A_PICTURE, count, SOUND, G711A, 0)

    async def send(self, data, count, kind, encoder, frame_type, stream_format=ELEMENTARY):
        told = self.device.records['222'].find('AVStreamParamList')[0]
        height, width, rate = (int(told.get(name)) for name in ('VideoHeight', 'VideoWidth', 'FrameRate'))
        sequence, time = next(self.sent), 1_715_904_000_000_000 + count * 1_000_000 // rate
        head = PICTURE.pack(sequence, time, 1, self.number, height, width, stream_format, kind, encoder,
                            int(told.get('BitRate')), rate, frame_type, 8, 0, len(data), self.device.id.encode()[:10])
        await self.transmit(stream_format, sequence, head + data)

    async def transmit(self, stream_format, sequence, body):
        packet = PACKET.pack(0xFF, 1, 0, sequence, 0, 0, stream_format, len(body)) + body
        if self.link.writer.is_closing():
            raise ConnectionError
        end = await behaviour.play(self.link.find_rule('media'), [packet], self.link.writer.write)
        if end == behaviour.CLOSED:
            self.link.writer.close()
        elif end == behaviour.STUCK:
            self.runs.clear()
        await self.link.writer.drain()


def open_channel(device, request):
    """The connection that this comes over carries data from now on."""
    record = device.unpack(request)
    if record.get('TransferProtocol') != '2':
        raise Refused(INVALID)
    number = next(number for number in itertools.count(1) if number not in device.channels)
    device.channels[number] = request.link, int(record.get('ChannelType'))
    device.records['19'].set('DataChannelId', str(number))
    return device.tell('19')


def start_video(device, request):
    record = device.unpack(request)
    link, kind = device.channels.get(int(record.get('DataChannelId')), (None, None))
    if link in (None, request.link) or kind != LIVE_VIDEO or record.get('StreamFormat') != '0':
        raise Refused(INVALID)
    if not device.options.clip or not 1 <= int(record.get('CameraId')) <= device.options.cameras:
        raise Refused(NOT_FOUND)
    consumer = device.done['221'] + 1
    device.streams[consumer] = Stream(device, link, int(record.get('CameraId')), int(record.get('StreamId')))
    network.start(device.streams[consumer].run())
    device.records['222'].set('ConsumerId', str(consumer))
    return device.tell('222')


def start_first_generation(device, request):
    record = device.unpack(request)
    if not device.options.clip or not 1 <= int(record.get('CameraId')) <= device.options.cameras:
        raise Refused(NOT_FOUND)
    consumer = device.done['201'] + 1001
    device.streams[consumer] = Stream(device, request.link, int(record.get('CameraId')), 1, is_first=True)
    device.records['202'].set('ConsumerId', str(consumer))
    return device.tell('202')


def acknowledge(device, request):
    """What waited for this goes out; long answers come here too."""
    if device.unpack(request).get('Command') != '202':
        return take_acknowledgement(device, request)
    for stream in device.streams.values():
        if stream.link is request.link:
            network.start(stream.run())
    return False


def change_encoding(device, request):
    """Operator type 3 is for a running stream; the answer tells its settings."""
    if request.setting.action != 3:
        record = device.settings.execute(request.setting)
        return None if record is None else device.hand_back(request, record)
    record = device.bodies['401/1'].unpack(request.setting.body)
    if int(record.get('Trailer')) not in device.streams:
        raise Refused(NOT_FOUND)
    told = device.records['202']
    for name in ('ImageFormatId', 'Quality', 'IFrameInterval', 'BitRate', 'BitRateType', 'Quant'):
        told.set(name, record[0].get(name))
    return device.tell('202')


def start_first_sound(device, request):
    record = device.unpack(request)
    device.streams[int(record.get('VideoConsumerId'))].has_sound = True
    return device.tell('302')


def find_stream(device, record):
    """Some commands spell the consumer's name in another way."""
    stream = device.streams.get(int(record.get('ConsumerId') or record.get('ComsumerId')))
    if stream is None or stream.camera != int(record.get('CameraId')):
        raise Refused(NOT_FOUND)
    return stream


def stop_video(device, request):
    record = device.unpack(request)
    find_stream(device, record).runs.clear()
    del device.streams[int(record.get('ConsumerId'))]
    return False


def steer(device, request):
    """Comes over the data channel and names no consumer; nothing answers it."""
    order = int(device.unpack(request).get('CtrlType'))
    for stream in device.streams.values():
        if stream.link is request.link and order in (PAUSE, RESUME):
            (stream.runs.clear if order == PAUSE else stream.runs.set)()
        elif stream.link is request.link and order in (ONLY_KEY_FRAMES, ALL_FRAMES):
            stream.only_key_frames = order == ONLY_KEY_FRAMES
    return False


def change_stream(device, request):
    record = device.unpack(request)
    find_stream(device, record).number = int(record.get('StreamId'))
    device.records['222'].set('ConsumerId', record.get('ComsumerId'))
    return device.tell('222')


def start_sound(device, request):
    find_stream(device, device.unpack(request)).has_sound = True


def stop_sound(device, request):
    find_stream(device, device.unpack(request)).has_sound = False
    return False


def ask_stream(device, request):
    """Key frames come with the clip, and there is nothing to analyse: the stream only has to be there."""
    record = device.unpack(request)
    find_stream(device, record)
    return False if record.get('Type') == '2' else None


def take_picture(device, request):
    """The first key frame, bare behind the answer if there is one."""
    if not 1 <= int(device.unpack(request).get('CameraID')) <= device.options.cameras:
        raise Refused(NOT_FOUND)
    data = next(picture for picture, _ in read_pictures(device.options.clip))
    head = PICTURE.pack(1, 0, 1, 1, 720, 1280, ELEMENTARY, VIDEO, 2, 0, 0, KEY_FRAME, 0, 0, len(data),
                        device.id.encode()[:10])
    packet = PACKET.pack(0xFF, 1, 0, 1, 0, 0, ELEMENTARY, len(head) + len(data)) + head + data
    network.start(behaviour.play(request.link.find_rule('media'), [packet], request.link.writer.write))
    return False if request.name == '901' else None


def forget_link(device, link):
    device.channels = {number: channel for number, channel in device.channels.items() if channel[0] is not link}
    device.streams = {number: stream for number, stream in device.streams.items() if stream.link is not link}


OPERATIONS = {'5': acknowledge, '401/1': change_encoding, '201': start_first_generation, '203': stop_video,
              '301': start_first_sound, '303': stop_sound, '18': open_channel, '221': start_video, '223': stop_video, '224': steer, '240': change_stream,
              '241': ask_stream, '321': start_sound, '322': stop_sound, '375': ask_stream, '901': take_picture, '902': take_picture}
