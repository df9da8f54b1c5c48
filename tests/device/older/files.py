"""Recorded files, read over the connection that opened them. There is one: what the cameras show, see live.py."""
import io
import pathlib
import struct

from older.live import PICTURE
from older.settings import NOT_FOUND, Refused
from older.wire import Command

NOT_OPEN = -503


def open_named(device, request):
    open_clip(device, request, device.unpack(request).get('Name') == pathlib.Path(device.options.clip).name)


def open_recorded(device, request):
    """Which time is asked for makes no difference here."""
    open_clip(device, request, int(device.unpack(request)[0].get('CameraId')) <= device.options.cameras)


def open_clip(device, request, is_there):
    if not device.options.clip or not is_there:
        raise Refused(NOT_FOUND)
    request.link.file = io.BytesIO(pathlib.Path(device.options.clip).read_bytes())


def file_of(request):
    if request.link.file is None:
        raise Refused(NOT_OPEN)
    return request.link.file


def close(device, request):
    file_of(request)
    request.link.file = None
    return False


def read(device, request):
    """The last piece comes along with the end."""
    data = file_of(request).read(int(device.unpack(request).get('Value')))
    is_end = file_of(request).tell() == len(file_of(request).getbuffer())
    return Command(655, struct.pack('>BI', is_end, len(data)) + data, device.id)


def read_stream(device, request):
    """The bytes follow bare, behind the head that pictures have."""
    data = file_of(request).read(int(device.unpack(request).get('Value')))
    head = PICTURE.pack(0, 0, 1, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, len(data), b'')
    request.link.writer.write(head + data)
    return False


def seek(device, request):
    record = device.unpack(request)
    offset, origin = int(record.get('Offset')), int(record.get('Origin'))
    file_of(request).seek(offset if origin == 0 else struct.unpack('i', struct.pack('I', offset))[0], origin)


def tell_length(device, request):
    device.records['659'].set('Value', str(len(file_of(request).getbuffer())))
    return device.tell('659')


def tell_position(device, request):
    device.records['666'].set('Value', str(file_of(request).tell()))
    return device.tell('666')


def locate(device, request):
    """The clip has no times: every place is its begin."""
    device.unpack(request)
    file_of(request).seek(0)


OPERATIONS = {'651': open_named, '652': close, '653': read, '656': seek, '658': tell_length, '660': locate,
              '665': tell_position, '667': read_stream, '719': open_recorded, '724': locate, '725': locate}
