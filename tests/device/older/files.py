"""Recorded files, read over the connection that opened them. There is one: by its name, or one that the list of files
has, it has the bytes of the option --clip, and as a recording of a camera what recording.py makes of them, whatever
time is asked for.

Places are those of key frames: the last one until a time, or the one before or behind the next byte to be read. In a
file without any every place is its begin. Rules for "media" spoil what 667 reads."""
import calendar
import io
import pathlib
import struct

import behaviour
from older.packets import FRAME_HEAD, TRANSPORT
from older.recording import read_recording
from older.settings import INVALID, NOT_FOUND, Refused
from older.wire import Command

NOT_OPEN = -503
FROM_BEGIN, FROM_END = 0, 2


class File(io.BytesIO):
    def __init__(self, data, places):
        super().__init__(data)
        self.length, self.places = len(data), places

    def locate(self, fits, choose):
        found = [place for place, time in self.places if fits(place, time)]
        if self.places and not found:
            raise Refused(NOT_FOUND)
        self.seek(choose(found) if found else 0)


def open_named(device, request):
    name, listed = device.unpack(request).get('Name'), {file.get('RecordFileName') for file in device.records['711']}
    if not device.options.clip or name not in listed | {pathlib.Path(device.options.clip).name}:
        raise Refused(NOT_FOUND)
    data = pathlib.Path(device.options.clip).read_bytes()
    request.link.file = File(data, read_recording(device.options.clip)[1] if data[:1] == b'G' else [])


def open_recorded(device, request):
    if not device.options.clip or int(device.unpack(request)[0].get('CameraId')) > device.options.cameras:
        raise Refused(NOT_FOUND)
    request.link.file = File(*read_recording(device.options.clip))


def file_of(request):
    if request.link.file is None:
        raise Refused(NOT_OPEN)
    return request.link.file


def close(device, request):
    device.unpack(request)
    request.link.file = None
    return False


def read(device, request):
    """The last piece comes along with the end."""
    file = file_of(request)
    data = file.read(int(device.unpack(request).get('Value')))
    return Command(655, struct.pack('>BI', file.tell() == file.length, len(data)) + data, device.id)


def write(device, request):
    """At the present place; the file grows."""
    file = file_of(request)
    device.unpack(request)
    file.write(request.command.body[4:])
    file.length = len(file.getbuffer())


def read_stream(device, request):
    """The bytes follow bare, behind the head that frames have."""
    data = file_of(request).read(int(device.unpack(request).get('Value')))
    head = FRAME_HEAD.pack(0, 0, 1, 1, 0, 0, TRANSPORT, 0, 0, 0, 0, 0, 0, 0, len(data), device.id.encode()[:10])
    send, rule = request.link.writer.write, request.link.find_rule('media')
    request.link.follow = lambda: behaviour.play(rule, [head + data], send)
    return False


def seek(device, request):
    """From the begin the offset has no sign; otherwise it has one."""
    record, file = device.unpack(request), file_of(request)
    offset, origin = int(record.get('Offset')), int(record.get('Origin'))
    if not FROM_BEGIN <= origin <= FROM_END:
        raise Refused(INVALID)
    if origin != FROM_BEGIN:
        offset = struct.unpack('i', struct.pack('I', offset))[0] + (file.length if origin == FROM_END else file.tell())
    if not 0 <= offset <= file.length:
        raise Refused(INVALID)
    file.seek(offset)


def tell_length(device, request):
    device.records['659'].set('Value', str(file_of(request).length))
    return device.tell('659')


def tell_position(device, request):
    device.records['666'].set('Value', str(file_of(request).tell()))
    return device.tell('666')


def locate_time(device, request):
    record = device.unpack(request)
    names = ('Year', 'Month', 'Day', 'Hour', 'Minute', 'Second')
    wanted = calendar.timegm(tuple(int(record.get(name)) for name in names))
    file_of(request).locate(lambda _, time: time <= wanted, max)


def locate_next(device, request):
    device.unpack(request)
    file = file_of(request)
    file.locate(lambda place, _: place > file.tell(), min)


def locate_previous(device, request):
    file, wanted = file_of(request), int(device.unpack(request).get('Value'))
    file.locate(lambda place, time: time <= wanted if wanted else place < file.tell(), max)


OPERATIONS = {'651': open_named, '652': close, '653': read, '654': write, '656': seek, '658': tell_length,
              '660': locate_time, '665': tell_position, '667': read_stream, '707': read, '719': open_recorded,
              '724': locate_next, '725': locate_previous}
