"""Live media of cameras that know only one stream. One answer serves both ways to carry it: who acknowledges the answer
gets the stream over that connection, who makes holes at the ports that it names gets it there."""
import ipaddress

from older.ports import Ports
from older.records import take_acknowledgement
from older.rtp import VIDEO_RATE
from older.stream import Connection
from older.wire import BAD_BODY, Malformed


def check(device, request, record):
    """Both ways name the same protocol; the other number has no use."""
    if (record.get('RequestWord'), record.get('TransferProtocol')) != ('0', '2'):
        raise Malformed(BAD_BODY, f'a stream is asked for with {record.attrib}')
    if record.get('DeviceId') not in ('', request.command.device_id or device.id):
        raise Malformed(BAD_BODY, f'a stream of "{record.get("DeviceId")}" is asked for')


def offer(device, request, name, stream, rate=VIDEO_RATE, **told):
    ports = Ports(device, request.link.find_rule, stream.start, getattr(stream, 'take_packet', None), rate)

    def use_connection():
        ports.close()
        stream.start(Connection(request.link))

    request.link.waiting[name] = use_connection
    device.records[name].attrib.update(IPProtoVer='1' if ports.version == 4 else '2', IP=device.address,
                                       Port=str(ports.port), ConsumerId=str(device.keep_stream(stream)), **told)
    return device.tell(name)


def acknowledge(device, request):
    """What waited for this goes out; long answers come here too."""
    record = device.unpack(request)
    begin = request.link.waiting.pop(record.get('Command'), None)
    if begin is None:
        return take_acknowledgement(device, request)
    if record.get('State') != '-1':
        begin()
    return False


OPERATIONS = {'5': acknowledge}
