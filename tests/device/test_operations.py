"""python3 -m unittest discover -s tests/device -p test_operations.py"""
import copy
import pathlib
import re
import unittest
from xml.etree import ElementTree

from older.wire import Command, Setting, write_xml
from test_device import Devices
from test_older import BODIES, Client, read_general

TABLE = pathlib.Path(__file__).parent.parent / 'vexcore/operations.txt'


def read_table():
    """The request and the answer of every row."""
    for line in TABLE.read_text(encoding='utf-8').splitlines():
        if line.startswith('    '):
            _, request, *answer = re.split(r'  +| -> ', line.strip())
            yield request, answer[0] if answer else ''


def make_request(text):
    """A request as an application sends it, made from the table's words alone."""
    words, bracket, body = text.partition('<')
    name, *words = words.split()
    number, _, part = name.partition('/')
    layout = BODIES[name]
    record = ElementTree.fromstring(bracket + body) if bracket else layout.example
    if bracket and 'document' not in layout.words:
        record = complete(record, layout.example)
    content = b'' if record is None else layout.pack(copy.deepcopy(record))
    head = {} if 'unaddressed' in words else {'device_id': 'SIM-0001'}
    if number == '1020':
        content = f'<SecurityCommand SubCommandID="{part}" OperatorType="{words[0]}"/>'.encode() + b'\0' + content
    elif part:
        where = {field: value if field == 'RequestDeviceId' else int(value)
                 for field, _, value in (word.partition('=') for word in words) if value}
        where |= {} if 'nameless' in words else {'DeviceId': 'SIM-0001', 'DeviceType': 1}
        if not bracket and 'example' not in words:
            content = bytes(40) if 'document' not in layout.words else write_question(layout)
        content = Setting(int(part), int(words[0]), where, content, 'xml' in words).pack()
    return Command(int(number), content, version=2 if 'v2' in words else 1, **head)


def write_question(layout):
    question = copy.deepcopy(layout.example)
    question[:] = question.findall('CommandID')
    return write_xml(question) + b'\0'


def complete(record, example):
    """Fills up what a table leaves open; empty lists stay so."""
    record.attrib.update({name: value for name, value in example.items() if name not in record.attrib})
    for child in example if len(record) or not record.tag.endswith('List') else ():
        found = record.findall(child.tag)
        for each in found:
            complete(each, child)
        if not found:
            record.append(copy.deepcopy(child))
    return record


class OperationsTest(unittest.TestCase):
    def test_device_understands_the_table(self):
        with Devices('--older') as devices, Client(devices.list[0]) as client:
            devices.tell('expect')
            for request, told in read_table():
                for form in ('', 'xml') if '{form}' in request else ('',):
                    with self.subTest(request + form):
                        text = request.replace('{form}', form)
                        answers = [client.exchange(make_request(each))[1] for each in text.split(' + ')]
                        self.assertEqual(devices.tell('expect ' + text), {'expect': ''})
                        if told:
                            self.assertNotEqual(answers[-1].number, 5, answers[-1])
                        else:
                            self.assertEqual(read_general(answers[-1])[1:], (0, 0))
            self.assertEqual(devices.tell('look faults'), {'look': []})

    def test_differences_are_told(self):
        request = '401/14 1 IPProtoVer=1 example'
        with Devices('--older') as devices, Client(devices.list[0]) as client:
            for expected in ('', '401/14 1 example', '401/14 2 IPProtoVer=1 example', '401/14 1 IPProtoVer=1',
                             '401/14 1 xml IPProtoVer=1 example', '401/14 1 IPProtoVer=1 v2 example',
                             '401/15 1 IPProtoVer=1 example', '401/14 1 IPProtoVer=1 <NTPParam NTPPort="1"/>', f'{request} + {request}'):
                with self.subTest(expected):
                    client.exchange(make_request(request))
                    self.assertIn(f'came: {request};', devices.tell('expect ' + expected)['expect'])
            self.assertEqual(devices.tell('expect'), {'expect': ''})


if __name__ == '__main__':
    unittest.main()
