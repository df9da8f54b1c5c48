"""Sound both ways beside an only stream, over TCP or RTP, see single.py. A microphone sends frames or, with --sound
transport, pieces of a transport stream; a loudspeaker only gets the latter. "look played" tells what it received."""
from older import single
from older.live import stop_stream
from older.packets import PACKET_HEAD, TRANSPORT
from older.rtp import SOUND_RATE
from older.settings import NOT_FOUND, Refused
from older.stream import Connection, Sounds
from older.transport import read_frames
from older.wire import BAD_BODY, Malformed

FORMAT = ('Channels', 'SamplesPerSec', 'BitsPerSample', 'EncodeType')


class Loudspeaker:
    """Plays transport streams, whoever brings them."""
    camera, link, carrier = 0, None, None

    def __init__(self, device):
        self.device = device

    def start(self, carrier):
        self.carrier = carrier
        if isinstance(carrier, Connection):
            self.link = carrier.link
            self.link.take_frame = self.take_frame

    def take_frame(self, data):
        self.take_packet(data[:PACKET_HEAD.size], data[PACKET_HEAD.size:])

    def take_packet(self, heads, data):
        mark, version, _, number, _, _, stream_format, length = PACKET_HEAD.unpack_from(heads)
        if (mark, version, stream_format, length) != (0xFF, 1, TRANSPORT, len(data)):
            raise Malformed(BAD_BODY, f'{len(data)} bytes of sound came with the head {heads[:PACKET_HEAD.size].hex()}')
        self.device.played += [f'{number} 2 {frame.hex()}' for frame in read_frames(data)]

    def close(self):
        if self.link:
            self.link.take_frame = lambda data: None
        elif self.carrier:
            self.carrier.close()


def start_microphone(device, request):
    record = device.unpack(request)
    single.check(device, request, record)
    if not 1 <= int(record.get('CameraId')) <= device.options.cameras:
        raise Refused(NOT_FOUND)
    stream = Sounds(device, int(record.get('CameraId')), int(record.get('EncodeType')))
    return single.offer(device, request, '305', stream, SOUND_RATE, **{name: record.get(name) for name in FORMAT})


def start_loudspeaker(device, request):
    record = device.unpack(request)
    single.check(device, request, record)
    return single.offer(device, request, '308', Loudspeaker(device), SOUND_RATE,
                       **{name: record.get(name) for name in FORMAT})


OPERATIONS = {'304': start_microphone, '306': stop_stream, '307': start_loudspeaker, '309': stop_stream}
