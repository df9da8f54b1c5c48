"""Sound both ways, and windows that show what they are sent, each over a data channel, see live.py. Microphones and
loudspeakers leave the TLS of theirs before the first media byte; the windows of decoders stay in it.

Microphones send frames of their own, or with --sound transport pieces of a transport stream. What a loudspeaker or a
window has received, "look played" tells: for each frame its number, kind and bytes in hex.
"""
import asyncio

from older.packets import ELEMENTARY, FRAME_HEAD, PACKET_HEAD
from older.settings import INVALID, Refused
from older.stream import Connection, Sounds
from older.live import LIVE_VIDEO, stop_stream
from older.wire import BAD_BODY, Malformed

SECONDS_TO_LEAVE = 5


class BareConnection(Connection):
    """A connection that was secured, and isn't when the first frame goes out."""

    async def send(self, frame):
        if self.link.secured:
            try:
                await asyncio.wait_for(self.link.secured.is_left.wait(), SECONDS_TO_LEAVE)
            except asyncio.TimeoutError:
                self.link.device.faults.append('the connection of a microphone is still secured')
                raise ConnectionError from None
        await super().send(frame)


class Player:
    """What takes frames."""
    camera, carrier = 0, None

    def __init__(self, device, link, is_window):
        self.device, self.link, self.is_window = device, link, is_window
        link.take_frame = self.take_frame

    def take_frame(self, data):
        """The heads are numbered from the same row, the packet's first."""
        if self.link.secured and not self.link.secured.is_left.is_set() and not self.is_window:
            raise Malformed(BAD_BODY, 'the connection of a loudspeaker is still secured')
        head = PACKET_HEAD.unpack_from(data)
        told = FRAME_HEAD.unpack(data[PACKET_HEAD.size:PACKET_HEAD.size + FRAME_HEAD.size])
        frame = data[PACKET_HEAD.size + FRAME_HEAD.size:]
        if head[:2] != (0xFF, 1) or head[6] != ELEMENTARY or told[6] != ELEMENTARY or told[14] != len(frame):
            raise Malformed(BAD_BODY, f'what came over a data channel is no frame: {data[:70].hex()}')
        if not self.is_window and told[0] != head[3] + 1:
            raise Malformed(BAD_BODY, f'the heads have the numbers {head[3]} and {told[0]}')
        self.device.played.append(f'{head[3]} {told[7]} {frame.hex()}')

    def close(self):
        self.link.take_frame = lambda data: None


def take_channel(device, request, record, kind):
    link, actual = device.channels.get(int(record.get('DataChannelId')), (None, None))
    if link in (None, request.link) or actual != kind:
        raise Refused(INVALID)
    return link


def start_microphone(device, request):
    record = device.unpack(request)
    link = take_channel(device, request, record, 0)
    if not 1 <= int(record.get('CameraId')) <= device.options.cameras:
        raise Refused(INVALID)
    stream = Sounds(device, int(record.get('CameraId')), int(record.get('EncodeType')))
    stream.start(BareConnection(link))
    device.records['331'].set('ConsumerId', str(device.keep_stream(stream)))
    return device.tell('331')


def play(device, request):
    is_window = request.name == '274'
    link = take_channel(device, request, device.unpack(request), LIVE_VIDEO if is_window else 0)
    answer = '276' if is_window else '334'
    device.records[answer].set('ConsumerId', str(device.keep_stream(Player(device, link, is_window))))
    return device.tell(answer)


OPERATIONS = {'274': play, '275': stop_stream, '330': start_microphone, '332': stop_stream, '333': play,
              '335': stop_stream}
