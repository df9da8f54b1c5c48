"""When the frames of a live stream are due."""
import asyncio
import time

LONGEST_LAG = 10  # seconds; whoever was held up for longer goes on from there


class Pace:
    """Frames are due one delay after the other, however long the work in between takes. Those of the same time, as a
    picture and its sound, are due together."""

    def __init__(self):
        self.due = self.last = None

    async def wait(self, moment, delay):
        """Who is late makes up for it with half the delay, as the other side has only so much room."""
        if moment == self.last:
            return
        now = time.monotonic()
        if self.due is None or now - self.due > LONGEST_LAG:
            self.due = now
        self.due, self.last = self.due + delay, moment
        await asyncio.sleep(max(self.due - now, delay / 2))
