"""Live cameras. Who wants one of the numbered streams gives the number of a connection that became a data channel, or
asks for a multicast group; the stream of a camera that knows only one comes over the connection that asks, or over RTP,
see single.py.

The pictures are those of the option --clip, an H.264 or H.265 file in which an access unit delimiter stands before
each picture:
    ffmpeg -i ANY -c:v libx264 -x264-params aud=1 clip.h264
    ffmpeg -i ANY -c:v libx265 -x265-params aud=1 clip.h265
Of a transport stream, pieces of 50 packets go out instead. They go out --repeats times, over TCP as fast as the other
side takes them, over RTP 100 a second; "media delay=40" gives 25 a second. With --hold everything waits for the line
"begin" on standard input, so that nobody misses the first picture of a group."""
import itertools

from older import single
from older.ports import Group
from older.settings import INVALID, NOT_FOUND, Refused
from older.stream import Connection, Pictures

LIVE_VIDEO = 1                     # the kind of channel that cameras use
KEEP_ALIVE, PAUSE, RESUME, ONLY_KEY_FRAMES, ALL_FRAMES = 1, 2, 3, 4, 5
TO_GROUP = ('-2', '-1')            # stream format and data channel of who wants multicast
CHANGE = 3
SAME_NAMES = ('VideoSystem', 'ImageFormatId', 'BitRateType', 'BitRate', 'Quant', 'IFrameInterval', 'Quality',
              'CodingFlag')


def open_channel(device, request):
    """The connection that this comes over carries data from now on."""
    record = device.unpack(request)
    if record.get('TransferProtocol') != '2':
        raise Refused(INVALID)
    number = next(number for number in itertools.count(1) if number not in device.channels)
    device.channels[number] = request.link, int(record.get('ChannelType'))
    device.records['19'].set('DataChannelId', str(number))
    return device.tell('19')


def check_camera(device, number):
    if not device.options.clip or not 1 <= int(number) <= device.options.cameras:
        raise Refused(NOT_FOUND)


def start_video(device, request):
    record, answer = device.unpack(request), device.records['222']
    camera, number = int(record.get('CameraId')), int(record.get('StreamId'))
    link, kind = device.channels.get(int(record.get('DataChannelId')), (None, None))
    wants_group = (record.get('StreamFormat'), record.get('DataChannelId')) == TO_GROUP
    if not wants_group and (link in (None, request.link) or kind != LIVE_VIDEO or record.get('StreamFormat') != '0'):
        raise Refused(INVALID)
    check_camera(device, camera)
    stream = find_group_stream(device, camera, number) if wants_group else None
    if not stream:
        stream = Pictures(device, camera, number, answer.find('AVStreamParamList')[0])
        stream.start(Group(device, request.link.find_rule, camera, number) if wants_group else Connection(link))
    if wants_group:
        address, port = stream.carrier.peers[0]
        answer[0].attrib.update(IP=address, Port=str(port), IPProtoVar='1' if stream.carrier.version == 4 else '2')
    return tell_stream(device, stream, device.keep_stream(stream))


def find_group_stream(device, camera, number):
    """A group gets its stream once, however many watch it."""
    return next((stream for stream in device.streams.values()
                 if isinstance(stream.carrier, Group) and (stream.camera, stream.number) == (camera, number)), None)


def tell_stream(device, stream, consumer):
    device.records['222'].set('ConsumerId', str(consumer))
    device.records['222'].find('AVStreamParamList')[0].attrib.update(CameraId=str(stream.camera),
                                                                     StreamId=str(stream.number))
    return device.tell('222')


def start_only_stream(device, request):
    record = device.unpack(request)
    single.check(device, request, record)
    check_camera(device, record.get('CameraId'))
    stream = Pictures(device, int(record.get('CameraId')), 1, device.records['202'], is_single=True)
    return single.offer(device, request, '202', stream)


def change_encoding(device, request):
    """Operator type 3 is for a running stream; the answer tells its settings."""
    if request.setting.action != CHANGE:
        record = device.settings.execute(request.setting)
        return None if record is None else device.hand_back(request, record)
    record = device.bodies['401/1'].unpack(request.setting.body)
    if int(record.get('Trailer')) not in device.streams or len(record) != 1:
        raise Refused(NOT_FOUND)
    device.records['202'].attrib.update({name: record[0].get(name) for name in SAME_NAMES},
                                        FrameRate=str(int(record[0].get('FrameRate')) // 100),
                                        EncodeType=record[0].get('EncoderType'), ConsumerId=record.get('Trailer'))
    return device.tell('202')


def find_stream(device, record):
    """Some commands spell the consumer's name in another way."""
    names = ('ConsumerId', 'ComsumerId', 'VideoConsumerId')
    stream = device.streams.get(int(next(filter(None, map(record.get, names)))))
    if stream is None or stream.camera != int(record.get('CameraId')):
        raise Refused(NOT_FOUND)
    return stream


def start_first_sound(device, request):
    """Over TCP it waits for the acknowledgement of the answer, as everything does there."""
    record = device.unpack(request)
    single.check(device, request, record)
    stream = find_stream(device, record)

    def begin():
        stream.has_sound = True

    if isinstance(stream.carrier, Connection):
        request.link.waiting['302'] = begin
    else:
        begin()
    return device.tell('302')


def stop_stream(device, request):
    """The connection that carried it may have ended before this came."""
    stream = device.streams.pop(int(device.unpack(request).get('ConsumerId')), None)
    if stream and stream not in device.streams.values():
        stream.close()
    return False


def steer(device, request):
    """Comes over the data channel and names no consumer; of a group, over another connection with all its numbers.
    Nothing answers it."""
    record = device.unpack(request)
    order = int(record.get('CtrlType'))
    streams = [stream for stream in device.streams.values() if stream.link is request.link]
    if record.get('ConsumerId') != '0':
        streams = [find_stream(device, record)]
    for stream in streams:
        if order in (PAUSE, RESUME):
            (stream.runs.clear if order == PAUSE else stream.runs.set)()
        elif order in (ONLY_KEY_FRAMES, ALL_FRAMES):
            stream.only_key_frames = order == ONLY_KEY_FRAMES
    return False


def change_stream(device, request):
    record = device.unpack(request)
    stream = find_stream(device, record)
    stream.number = int(record.get('StreamId'))
    return tell_stream(device, stream, record.get('ComsumerId'))


def start_sound(device, request):
    find_stream(device, device.unpack(request)).has_sound = True


def stop_sound(device, request):
    stream = device.streams.get(int(device.unpack(request).get('ConsumerId')))
    if stream:
        stream.has_sound = False
    return False


def ask_stream(device, request):
    """Key frames come with the clip, and there is nothing to analyse: the stream only has to be there."""
    record = device.unpack(request)
    if record.get('Type') == '2':
        return False
    find_stream(device, record)
    return None


OPERATIONS = {'18': open_channel, '201': start_only_stream, '203': stop_stream, '221': start_video,
              '223': stop_stream, '224': steer, '240': change_stream, '241': ask_stream, '301': start_first_sound,
              '303': stop_sound, '321': start_sound, '322': stop_sound, '375': ask_stream, '401/1': change_encoding}
