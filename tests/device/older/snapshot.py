"""Single pictures, bare behind the answer if there is one: the file of the option --picture, or else the clip's first
key frame. Rules for "media" spoil them."""
import pathlib

import behaviour
from older.live import check_camera
from older.packets import ELEMENTARY, KEY_FRAME, MJPEG, VIDEO, Frame, find_encoder, read_pictures
from older.settings import NOT_FOUND, Refused
from older.stream import BEGIN

ANSWERED = '902'


def take_picture(device, request):
    record, options = device.unpack(request), device.options
    if options.picture:
        data = pathlib.Path(options.picture).read_bytes()
    else:
        check_camera(device, record.get('CameraID'))
        data = read_pictures(options.clip)[0][0]
    if not 1 <= int(record.get('CameraID')) <= options.cameras:
        raise Refused(NOT_FOUND)
    settings = device.records['222'].find('AVStreamParamList')[0]
    frame = Frame(1, BEGIN, data, VIDEO, find_encoder(data) or MJPEG, KEY_FRAME, ELEMENTARY,
                  height=int(settings.get('VideoHeight')), width=int(settings.get('VideoWidth')), device=device.id)
    send, rule = request.link.writer.write, request.link.find_rule('media')
    request.link.follow = lambda: behaviour.play(rule, [frame.pack_heads() + data], send)
    return None if request.name == ANSWERED else False


OPERATIONS = {'812': take_picture, '901': take_picture, '902': take_picture}
