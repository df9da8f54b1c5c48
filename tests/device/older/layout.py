"""The bodies of commands as bodies.txt writes them down: binary fields or XML, each with an example's values.

A body becomes an XML element either way, its fields attributes and the items of its lists child elements, so that
everything else sees one kind of record.
"""
import pathlib
import re
import struct
from dataclasses import dataclass, field
from xml.etree import ElementTree
from xml.etree.ElementTree import Element

from older.wire import BAD_BODY, Malformed, read_text, read_xml, write_xml

NUMBERS = {'i32': 'i', 'u32': 'I', 'u16': 'H', 'u8': 'B', 'flag': 'B'}


@dataclass
class Field:
    kind: str
    name: str = ''
    value: str = ''
    items: list = field(default_factory=list)  # the fields of a list's item


@dataclass
class Body:
    """What a command carries. Texts are XML or, where there are fields, binary."""
    name: str
    words: list
    fields: list = field(default_factory=list)
    example: Element = None

    def pack(self, element):
        if self.example is None:
            return b''
        if self.fields:
            return b''.join(pack_field(each, element) for each in self.fields)
        return write_xml(element) + (b'' if 'bare' in self.words else b'\0')

    def word(self, name):
        """The value of a word such as key=A,B, as a list."""
        return next((text.partition('=')[2].split(',') for text in self.words if text.startswith(name + '=')), [])

    def unpack(self, data):
        """The record in a body; Malformed for anything that a careful sender wouldn't write."""
        if self.fields:
            reader, element = Reader(data), Element(self.name)
            for each in self.fields:
                unpack_field(each, reader, element)
            if reader.at != len(data):
                raise Malformed(BAD_BODY, f'{len(data) - reader.at} bytes follow {self.name}')
            return element
        if self.example is None:
            if data:
                raise Malformed(BAD_BODY, f'{self.name} has no body, and {len(data)} bytes came')
            return Element(self.name)
        text = data if 'bare' in self.words else data[:-1]
        if b'\0' in text or ('bare' not in self.words and data[-1:] != b'\0'):
            raise Malformed(BAD_BODY, f'the text of {self.name} ends wrongly: {data[-20:]!r}')
        element = read_xml(text, self.example.tag)
        compare(element, self.example)
        return element


KINDS = ('true|false', r'-?\d+', r'-?\d+\.\d*')  # what an example's value says of others in its place


def compare(element, example):
    """Refuses what an example hasn't got, has more or writes in another way. Lists may have any length."""
    if set(element.attrib) != set(example.attrib):
        wrong = sorted(set(element.attrib) ^ set(example.attrib))
        raise Malformed(BAD_BODY, f'"{element.tag}" has too much or lacks: ' + ' '.join(wrong))
    for name, value in element.items():
        kind = next((kind for kind in KINDS if re.fullmatch(kind, example.get(name))), '')
        if kind and not re.fullmatch(kind, value) and not (kind is KINDS[2] and re.fullmatch(KINDS[1], value)):
            raise Malformed(BAD_BODY, f'{name} of "{element.tag}" is "{value}", as an example "{example.get(name)}"')
    known = {child.tag: child for child in example}
    for child in element:
        if child.tag not in known:
            raise Malformed(BAD_BODY, f'"{element.tag}" has no child "{child.tag}"')
        compare(child, known[child.tag])


class Reader:
    def __init__(self, data):
        self.data, self.at = data, 0

    def take(self, length):
        if not 0 <= length <= len(self.data) - self.at:
            raise Malformed(BAD_BODY, f'{length} bytes are needed, {len(self.data) - self.at} are left')
        self.at += length
        return self.data[self.at - length:self.at]

    def number(self, kind='i'):
        return struct.unpack('>' + kind, self.take(struct.calcsize(kind)))[0]


def pack_field(each, element):
    if each.kind == 'list':
        items = element.findall(each.name)
        return struct.pack('>I', len(items)) + b''.join(pack_field(part, item) for item in items for part in each.items)
    value = element.get(each.name, '')
    if each.kind == 'rest':
        return value.encode(errors='surrogateescape')
    if each.kind in NUMBERS:
        return struct.pack('>' + NUMBERS[each.kind], int(value or 0))
    if each.kind.startswith('bytes'):
        return bytes.fromhex(value).ljust(int(each.kind[5:]), b'\0')
    data = value.encode(errors='surrogateescape')
    if each.kind.startswith('text'):
        width = int(each.kind[4:])
        return data[:width].ljust(width, b'\0')
    data += b'\0' if each.kind == 'string0' else b''
    return struct.pack('>I', len(data)) + data


def unpack_field(each, reader, element):
    if each.kind == 'list':
        count = reader.number()
        if count < 0:
            raise Malformed(BAD_BODY, f'{count} items of {each.name}')
        for _ in range(count):
            item = Element(each.name)
            for part in each.items:
                unpack_field(part, reader, item)
            element.append(item)
        return
    if each.kind in NUMBERS:
        value = str(reader.number(NUMBERS[each.kind]))
        if each.kind == 'flag' and value not in '01':
            raise Malformed(BAD_BODY, f'{each.name} is {value} and not 0 or 1')
    elif each.kind == 'rest':
        value = reader.take(len(reader.data) - reader.at).decode(errors='surrogateescape')
    elif each.kind.startswith('bytes'):
        value = reader.take(int(each.kind[5:])).hex()
    elif each.kind.startswith('text'):
        value = read_text(reader.take(int(each.kind[4:])))
    else:
        value = reader.take(reader.number())
        if each.kind == 'string0' and value[-1:] != b'\0':
            raise Malformed(BAD_BODY, f'{each.name} has no zero byte at its end')
        value = value.removesuffix(b'\0').decode(errors='surrogateescape')
    element.set(each.name, value)


# --- bodies.txt -------------------------------------------------------------------------------------------------------

def read_bodies():
    """Every body by the number of its command, settings by "401/14"."""
    bodies, text = {}, pathlib.Path(__file__).with_name('bodies.txt').read_text(encoding='utf-8')
    for block in re.split(r'\n(?=\S)', '\n' + '\n'.join(line for line in text.splitlines() if line[:1] != '#')):
        heading, _, content = block.strip().partition('\n')
        if not heading:
            continue
        number, name, *words = heading.split()
        body = Body(name, words)
        if content.strip().startswith('<'):
            body.example = ElementTree.fromstring(re.sub(r'>\s+<', '><', content.strip()))
        elif content.strip():
            body.fields = read_fields([line for line in content.splitlines() if line.strip()])
            body.example = make_example(body.name, body.fields)
        bodies[number] = body
    return bodies


def read_fields(lines):
    fields = []
    outer = len(lines[0]) - len(lines[0].lstrip())
    while lines:
        kind, name, *value = lines.pop(0).split(None, 2)
        fields.append(Field(kind, name, ''.join(value).strip('"')))
        inner = next((at for at, line in enumerate(lines) if len(line) - len(line.lstrip()) <= outer), len(lines))
        if inner:
            fields[-1].items = read_fields(lines[:inner])
            del lines[:inner]
    return fields


def make_example(name, fields):
    """The element with the values that stand beside the fields; each list has one item."""
    element = Element(name, {each.name: each.value for each in fields if each.kind != 'list'})
    element.extend(make_example(each.name, each.items) for each in fields if each.kind == 'list')
    return element
