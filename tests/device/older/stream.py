"""Streams: the frames that one consumer gets, and the connection that may carry them. rtp.py has the other carrier."""
import asyncio
import contextlib
import functools
import itertools

import behaviour
import network
from older.pace import Pace
from older.packets import (ELEMENTARY, G711A, KEY_FRAME, OTHER_FRAME, SOUND, TRANSPORT, VIDEO, Frame, find_encoder,
                           read_pictures)
from older.transport import Packer

BEGIN = 1_715_904_000_000_000  # the time of the first picture, in microseconds
SOUND_PIECE = bytes(range(256)) + bytes(64)  # 40 ms of 8,000 samples a second
SOUND_TIME = 40_000
SOUND_PIECES = 10  # that a microphone gives


class Connection:
    """Media over TCP: heads and data of one frame after another. Rules for "media" spoil them."""

    def __init__(self, link):
        self.link, self.pace = link, Pace()

    async def send(self, frame):
        if self.link.writer.is_closing():
            raise ConnectionError
        data = frame.pack_heads() + frame.data
        end = await behaviour.play(self.link.find_rule('media'), [data], self.link.writer.write,
                                   functools.partial(self.pace.wait, frame.time))
        if end == behaviour.CLOSED:
            self.link.writer.close()
        elif end == behaviour.STUCK:
            await asyncio.Event().wait()
        await self.link.writer.drain()

    async def finish(self):
        pass

    def close(self):
        pass


class Stream:
    """Begins when it is known how the frames travel, and ends with that, or when it is closed."""

    def __init__(self, device, camera):
        self.device, self.camera = device, camera
        self.numbers = itertools.count(1)
        self.carrier = self.task = None

    @property
    def link(self):
        """The connection that it ends with, if there is one."""
        return getattr(self.carrier, 'link', None)

    def start(self, carrier):
        if self.task is None:
            self.carrier = carrier
            self.task = network.start(self.run())

    async def run(self):
        with contextlib.suppress(ConnectionError):
            await self.device.begin.wait()
            await self.show()
            await self.carrier.finish()

    def close(self):
        if self.task:
            self.task.cancel()
            self.carrier.close()


class Pictures(Stream):
    """What a camera sees, and hears when it was asked for that. An only stream is a bare transport stream."""

    def __init__(self, device, camera, number, settings, is_single=False):
        super().__init__(device, camera)
        self.number, self.settings, self.is_single = number, settings, is_single
        self.runs, self.has_sound, self.only_key_frames = asyncio.Event(), False, False
        self.runs.set()

    async def show(self):
        options = self.device.options
        pictures = read_pictures(options.clip) * options.repeats
        for count, (picture, is_key) in enumerate(pictures):
            await self.runs.wait()
            if is_key is None:
                await self.send(picture, count, format=TRANSPORT, has_head=not self.is_single)
            elif is_key or not self.only_key_frames:
                await self.send(picture, count, kind=VIDEO, encoder=options.encoder or find_encoder(picture),
                                frame_type=KEY_FRAME if is_key else OTHER_FRAME)
            if self.has_sound:
                await self.send(SOUND_PIECE, count, kind=SOUND, encoder=G711A)

    async def send(self, data, count, **words):
        told = self.settings
        height, width = (int(told.get(name) or told.get('Video' + name)) for name in ('Height', 'Width'))
        rate = int(told.get('FrameRate')) or 25
        await self.carrier.send(Frame(next(self.numbers), BEGIN + count * 1_000_000 // rate, data, height=height,
                                      width=width, rate=rate, bit_rate=int(told.get('BitRate')), stream=self.number,
                                      device=self.device.id, **words))


class Sounds(Stream):
    """What a microphone hears."""

    def __init__(self, device, camera, encoder):
        super().__init__(device, camera)
        self.encoder, self.packer = encoder, Packer()

    async def show(self):
        for count in range(SOUND_PIECES):
            frame = Frame(next(self.numbers), BEGIN + count * SOUND_TIME, SOUND_PIECE, SOUND, self.encoder,
                          device=self.device.id)
            if self.device.options.sound == 'transport':
                frame.data = self.packer.pack(SOUND, self.encoder, SOUND_PIECE, count * SOUND_TIME * 9 // 100,
                                              count == 0)
                frame.format, frame.has_head = TRANSPORT, False
            await self.carrier.send(frame)
