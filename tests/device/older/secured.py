"""TLS that a connection can leave: after the other side's closing alert, and the device's own, it goes on in the
clear."""
import asyncio
import ssl


class Secured:
    """Has the reader's and the writer's operations that a device uses."""

    def __init__(self, reader, writer, certificate):
        context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
        context.load_cert_chain(certificate)
        self.reader, self.writer = reader, writer
        self.incoming, self.outgoing = ssl.MemoryBIO(), ssl.MemoryBIO()
        self.tls = context.wrap_bio(self.incoming, self.outgoing, server_side=True)
        self.plain, self.is_left = b'', asyncio.Event()
        self.transport, self.is_closing, self.close = writer.transport, writer.is_closing, writer.close
        self.drain = writer.drain

    async def begin(self):
        while True:
            try:
                self.tls.do_handshake()
                return self.flush()
            except ssl.SSLWantReadError:
                await self.feed()
            except ssl.SSLError as fault:
                self.flush()
                raise ConnectionError(str(fault)) from None

    async def feed(self):
        self.flush()
        data = await self.reader.read(1 << 16)
        if not data:
            raise asyncio.IncompleteReadError(self.plain, None)
        self.incoming.write(data)

    def flush(self):
        if self.outgoing.pending:
            self.writer.write(self.outgoing.read())

    async def readexactly(self, count):
        while len(self.plain) < count:
            if self.is_left.is_set():
                self.plain += await self.reader.readexactly(count - len(self.plain))
            else:
                await self.read_secured()
        data, self.plain = self.plain[:count], self.plain[count:]
        return data

    async def read_secured(self):
        try:
            data = self.tls.read(1 << 16)
            if data:
                self.plain += data
            else:
                self.leave()
        except ssl.SSLWantReadError:
            await self.feed()
        except ssl.SSLZeroReturnError:
            self.leave()
        except ssl.SSLError as fault:
            raise ConnectionError(str(fault)) from None

    def leave(self):
        """What came behind the alert is in the clear already."""
        self.tls.unwrap()
        self.flush()
        self.plain += self.incoming.read()
        self.is_left.set()

    def write(self, data):
        if self.is_left.is_set():
            self.writer.write(data)
        elif data:
            self.tls.write(data)
            self.flush()
