"""Recordings, logs and files on a device. Long answers come in pieces, each after the last one was acknowledged."""
import struct
from xml.etree import ElementTree

from older.settings import Refused
from older.wire import BAD_BODY, Command, Malformed

NO_FILE = -101
PIECE = 100  # bytes; small, so that every answer takes several
BEGIN, DATA, END = 1, 2, 3


def answer_in_pieces(device, request):
    """The whole list, whatever the question's limits are."""
    device.unpack(request)
    return tell_in_pieces(device, request, device.records[device.bodies[request.name].word('asks')[0]])


def tell_in_pieces(device, request, record):
    """The first piece; they are numbered from 1."""
    name = device.bodies[request.name].word('asks')[0]
    body = device.bodies[name].pack(record)
    parts = [body[at:at + PIECE] for at in range(0, len(body), PIECE)]
    pieces = [struct.pack('>ii', BEGIN, len(parts)),
              *(struct.pack('>iii', DATA, number, len(part)) + part for number, part in enumerate(parts, 1)),
              struct.pack('>i', END)]
    request.link.pieces = [Command(int(name.partition('/')[0]), piece, device.id) for piece in pieces]
    return request.link.pieces.pop(0)


def take_acknowledgement(device, request):
    """Sends the next piece; a refusal ends the answer."""
    record, pieces = device.unpack(request), request.link.pieces
    if pieces and pieces[0].number != int(record.get('Command')):
        raise Malformed(BAD_BODY, f'{record.get("Command")} is acknowledged, not {pieces[0].number}')
    if record.get('State') == '-1':
        pieces.clear()
    return pieces.pop(0) if pieces else False


def check_file(device, request):
    wanted = device.unpack(request).get('Name')
    if all(file.get('RecordFileName') != wanted for file in device.records['711']):
        raise Refused(NO_FILE)


def delete_file(device, request):
    check_file(device, request)
    files, wanted = device.records['711'], device.unpack(request).get('Name')
    files[:] = [file for file in files if file.get('RecordFileName') != wanted]


def delete_uploaded_files(device, request):
    names = {file.get('RecordFileName') for file in device.unpack(request)}
    files = device.records['735']
    if not names <= {file.get('RecordFileName') for file in files}:
        raise Refused(NO_FILE)
    files[:] = [file for file in files if file.get('RecordFileName') not in names]


def lock_recording(device, request):
    """Locks or unlocks what lies in the named time of a camera."""
    for wanted in device.unpack(request):
        for result in device.records['713'].iterfind(f'*[@CameraID="{wanted.get("CameraId")}"]'):
            for segment in result.iter('RecordTimeSegment'):
                if (wanted.get('BeginTime') <= segment.get('RecordBeginTime')
                        and segment.get('RecordEndTime') <= wanted.get('EndTime')):
                    segment.set('RecordLock', wanted.get('LockFile'))


def record_by_hand(device, request):
    """Starts or stops, so that the camera's state tells it."""
    record = device.unpack(request)
    camera = (record if request.name == '720' else record[0]).get('CameraId')
    states = device.records['723']
    states[:] = [state for state in states if state.get('CameraId') != camera]
    ElementTree.SubElement(states, 'ManualRecordStatus', CameraId=camera, RecordStatus=str(int(request.name == '720')))


def switch_service(device, request):
    device.unpack(request)
    for element in device.records['741'].iter():
        element.set('State', str(int(request.name == '739')))
    device.records['741'][0].text = device.records['741'].get('State')


def read_text(device, request):
    name = device.unpack(request).get('Name')
    if name not in device.texts:
        raise Refused(NO_FILE)
    device.records['669'].set('Text', device.texts[name])
    return device.tell('669')


def write_text(device, request):
    file = device.unpack(request)
    device.texts[file.get('Name')] = file.get('Text')


def read_layouts(device, request):
    """The layouts that a user keeps for himself."""
    name = device.unpack(request).get('Name')
    return device.tell('952', device.records.get(f'layouts of {name}'))


def write_layouts(device, request):
    layouts = device.unpack(request)
    device.records[f'layouts of {layouts.attrib.pop("Behind")}'] = layouts


OPERATIONS = {'5': take_acknowledgement, '402': answer_in_pieces, '411': answer_in_pieces, '557': answer_in_pieces,
              '663': delete_file, '664': check_file, '668': read_text, '670': write_text, '710': answer_in_pieces,
              '720': record_by_hand, '721': record_by_hand, '736': delete_uploaded_files, '737': lock_recording,
              '739': switch_service, '740': switch_service, '953': read_layouts, '954': write_layouts}
