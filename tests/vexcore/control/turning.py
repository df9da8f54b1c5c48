"""The simulated device of tests/device/ with a camera that turns. The numbers of its four commands are made up. What the
camera was told, "look played" tells; it answers only questions. Options as device.py has them."""
import asyncio
import pathlib
import struct
import sys
from xml.etree import ElementTree

sys.path.insert(0, str(pathlib.Path(__file__).parents[2] / 'device'))

import device  # noqa: E402
import older.device  # noqa: E402
from older.settings import INVALID, Refused  # noqa: E402
from older.wire import Command  # noqa: E402

REQUEST, ANSWER, CLOSE, OPERATION = 9001, 9002, 9003, 9004
ANSWERS = {'(47)': '(47,10,20,30,40)', '(62)': '(62,1,2,3,4,5)'}


def grant(device, request):
    asked = read_xml(request, 'PTZChannelRequestCommand')
    link, kind = device.channels.get(int(asked['DataChannelId']), (None, None))
    if link in (None, request.link) or kind != 0 or asked['CameraId'] != '1':
        raise Refused(INVALID)
    return Command(ANSWER, b'<PTZChannelResponseCommand ConsumerId="7"/>\0', device.id)


def close(device, request):
    device.played.append(read_xml(request, 'PTZChannelCloseCommand'))
    return False


def operate(device, request):
    """A result, the camera, the operation, a name, and which unit of the camera."""
    result, camera, length = struct.unpack_from('>iii', request.command.body)
    text = request.command.body[12:12 + length].decode()
    if (result, camera, request.command.body[12 + length:]) != (0, 1, struct.pack('>ii', 0, 1)):
        raise Refused(INVALID)
    if text not in ANSWERS:
        device.played.append(text)
        return False
    answer = ANSWERS[text].encode()
    return Command(OPERATION, struct.pack('>iii', 0, 1, len(answer)) + answer + struct.pack('>ii', 0, 1), device.id)


def read_xml(request, name):
    element = ElementTree.fromstring(request.command.body.rstrip(b'\0'))
    if element.tag != name:
        raise Refused(INVALID)
    return element.attrib


older.device.OPERATIONS |= {str(REQUEST): grant, str(CLOSE): close, str(OPERATION): operate}
asyncio.run(device.run(device.read_arguments()))
