"""What a device was asked, in the words of tests/vexcore/operations.txt, so that a test can compare one line."""
import collections
from xml.etree import ElementTree
from xml.etree.ElementTree import Element

from older.settings import READ, READ_REQUEST
from older.wire import NUMBERS, VALUES, Malformed, read_xml

QUIET = ('2', '3', '5', '17', '415')  # logins and acknowledgements go with other requests
DEVICE_TYPE = 1


class Heard:
    """The requests since the last comparison."""

    def __init__(self, bodies):
        self.bodies, self.requests = bodies, collections.deque(maxlen=100)

    def add(self, request):
        if request.name not in QUIET:
            self.requests.append(request)

    def compare(self, expected):
        """Nothing, or how the requests differ from the expected ones."""
        heard = [describe(request, self.bodies) for request in self.requests]
        wanted = [each for each in expected.split(' + ') if each.strip()]
        self.requests.clear()
        if len(heard) == len(wanted) and all(map(fits, heard, wanted)):
            return ''
        return f'came: {" + ".join(map(write, heard)) or "nothing"}; expected: {expected}'


def describe(request, bodies):
    """The words, the body as an element or None, and whether that is the example."""
    command, setting, content = request.command, request.setting, request.command.body
    name, words = request.name, []
    if setting:
        content, where = setting.body, setting.where
        words = [str(setting.action)] + ['xml'] * setting.as_xml + ['nameless'] * (not where['DeviceId'])
        words += [f'{field}={where[field]}' for field in ('RequestDeviceId', *NUMBERS, *VALUES) if where.get(field)
                  and (field, where[field]) != ('DeviceType', DEVICE_TYPE)]
    elif name == '1020':
        head, _, content = content.partition(b'\0')
        order = read_xml(head, 'SecurityCommand')
        name, words = f'{name}/{order.get("SubCommandID")}', [order.get('OperatorType')]
    words += ['v2'] * (command.version == 2) + ['unaddressed'] * (not command.device_id)
    body = bodies.get(name)
    if body is None or (setting and setting.action == READ and content == READ_REQUEST):
        return [name, *words], None, False
    try:
        record = read_xml(content.removesuffix(b'\0'), '') if 'document' in body.words else body.unpack(content)
    except Malformed as fault:
        return [name, *words], Element('Malformed', reason=str(fault)), False
    if body.example is None or [child.tag for child in record] == ['CommandID']:
        return [name, *words], None, False
    return [name, *words], record, write_body(record) == write_body(body.example)


def write_body(element):
    return ElementTree.canonicalize(ElementTree.tostring(element, 'unicode'), strip_text=True)


def write(request):
    words, body, is_example = request
    return ' '.join(words + (['example'] if is_example else [] if body is None else [write_body(body)]))


def fits(request, expected):
    """Whether a request is the expected one. An expected element names what must be there."""
    words, body, is_example = request
    text, bracket, content = expected.partition('<')
    wanted = set(text.split())
    if bracket:
        return set(words) == wanted and body is not None and holds(body, ElementTree.fromstring(bracket + content))
    if 'any' in wanted:
        return {*words, 'any'} == wanted
    return {*words, 'example'} == wanted if is_example else set(words) == wanted and body is None


def holds(element, expected):
    if element.tag != expected.tag or not expected.attrib.items() <= element.attrib.items():
        return False
    if expected.tag.endswith('List') and not len(expected):
        return not len(element)
    return all(any(holds(child, wanted) for child in element) for wanted in expected)
