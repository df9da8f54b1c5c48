"""Registration at a central service, --center 192.0.2.1:30002, and the heartbeats that it asks for, over datagrams.
Odd devices put a frame around their commands. "look center" tells how it went."""
import asyncio
import struct

from older.layout import Element
from older.wire import BAD_BODY, RESPONSE, Command, Frame, Malformed, read_command, read_frame_head

SECONDS_FOR_ANSWER = 5
REGISTER, REGISTERED, STATE, HEARTBEAT = 8, 9, 10, 11


class Center(asyncio.DatagramProtocol):
    def __init__(self, device, is_framed):
        self.device, self.is_framed = device, is_framed
        self.answers = asyncio.Queue()
        self.told = device.center = {'registered': 0, 'refused': 0, 'heartbeats': 0, 'answered': 0, 'interval': None}

    def datagram_received(self, data, sender):
        try:
            if data[:1] == b'\xff':
                read_frame_head(data)
            if (data[:1] == b'\xff') != self.is_framed:
                raise Malformed(BAD_BODY, 'a central service answers with and without a frame as it was asked')
            self.answers.put_nowait(read_command(data[24 * self.is_framed:]))
        except Malformed as fault:
            self.device.faults.append(f'center: {fault}')

    async def run(self, server):
        transport, _ = await asyncio.get_running_loop().create_datagram_endpoint(
            lambda: self, (self.device.address, 0))
        try:
            while True:
                answer = await self.ask(transport, server, REGISTER, describe(self.device))
                if answer and answer.number == REGISTERED:
                    self.told['registered'] += 1
                    await self.report(transport, self.device.bodies[str(REGISTERED)].unpack(answer.body))
                elif answer:
                    self.told['refused'] = struct.unpack('>Iii', answer.body)[2]
                    await asyncio.sleep(1)
        finally:
            transport.close()

    async def ask(self, transport, server, number, record):
        """The answer, or None; one that comes late belongs to nobody."""
        while not self.answers.empty():
            self.answers.get_nowait()
        command = Command(number, self.device.bodies[str(number)].pack(record), self.device.id).pack()
        transport.sendto(Frame(command).pack() if self.is_framed else command, server)
        try:
            answer = await asyncio.wait_for(self.answers.get(), SECONDS_FOR_ANSWER)
        except asyncio.TimeoutError:
            return None
        if answer.number not in (number + 1, RESPONSE):
            self.device.faults.append(f'center: {number} was answered by {answer.number}')
        return answer

    async def report(self, transport, told):
        """Heartbeats, until too many stay without an answer."""
        if told.get('DeviceId') != self.device.id or told.get('HeartbeatServerIp') in ('', '0.0.0.0', '::'):
            self.device.faults.append(f'center: {told.attrib}')
            return
        server, missed = (told.get('HeartbeatServerIp'), int(told.get('HeartbeatServerPort'))), 0
        interval = self.told['interval'] = int(told.get('HeartbeatInterval'))
        while missed < int(told.get('HeartbeatTimeoutCount')):
            await asyncio.sleep(interval)
            record = Element('DeviceWorkStateReport', self.device.records['405'].attrib, DeviceId=self.device.id,
                             Value=str(self.device.options.type), LinkCode=told.get('LinkCode'))
            record.extend(self.device.records['405'])
            self.told['heartbeats'] += 1
            answer = await self.ask(transport, server, STATE, record)
            missed = 0 if answer else missed + 1
            self.told['answered'] += bool(answer)
            if answer and answer.number == HEARTBEAT:
                self.device.bodies[str(HEARTBEAT)].unpack(answer.body)


def describe(device):
    record = device.records[str(REGISTER)]
    record.attrib.update(DeviceId=device.id, DeviceName=device.settings.get(35).get('Name'), LocalIp=device.address,
                         DeviceType=str(device.options.type), ControlPort=str(device.port))
    return record
