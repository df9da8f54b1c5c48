"""The bodies of commands as bodies.txt writes them down: binary fields or XML, each with an example's values.

A body becomes an XML element either way, its fields attributes and the items of its lists child elements, so that
everything else sees one kind of record.
"""
import copy
import functools
import pathlib
import re
import struct
from dataclasses import dataclass, field
from xml.etree import ElementTree
from xml.etree.ElementTree import Element

from older.wire import BAD_BODY, SETTINGS, Malformed, read_text, read_xml, write_xml

NUMBERS = {'i32': 'i', 'u32': 'I', 'u16': 'H', 'u8': 'B', 'flag': 'B'}
# What a careful sender may leave out: lists of items without an element around them, and what only some records have.
OPTIONAL = {'AlarmInId', 'CommandID', 'Data', 'DataLength', 'ExtendField', 'PTZTimerTimeSegment', 'PrivilegeString',
            'RebootTime', 'RS485Device'}
KINDS = ('true|false', r'-?\d+', r'-?\d+(\.\d*)?')  # what an example's value says of others in its place


@dataclass
class Field:
    kind: str
    name: str = ''
    value: str = ''
    items: list = field(default_factory=list)  # the fields of a list's item


@dataclass
class Body:
    """What a command carries: binary fields, an XML text or nothing."""
    name: str
    words: list
    fields: list = field(default_factory=list)
    example: Element = None

    def word(self, name):
        """The value of a word such as key=A,B, as a list."""
        return next((text.partition('=')[2].split(',') for text in self.words if text.startswith(name + '=')), [])

    # --- writing ------------------------------------------------------------------------------------------------------

    def pack(self, element):
        if self.example is None:
            return b''
        if self.fields:
            return b''.join(pack_field(each, element) for each in self.fields)
        for counter in self.word('count'):
            for item in element:
                item.set(counter, str(len(element)))
        zeros, behind = self.count_zeros(), b''
        if zeros > 1:
            element = copy.deepcopy(element)
            behind = element.attrib.pop('Behind', '').encode()
        texts = [write_xml(each) for each in (element if 'rootless' in self.words else [element])]
        return b''.join(texts) + bytes(zeros > 0) + behind + bytes(max(zeros - 1, 0))

    def count_zeros(self):
        """How many zero bytes stand in and behind the text."""
        return 0 if 'bare' in self.words else 2 if 'name' in self.words else 3 if 'name0' in self.words else 1

    # --- reading ------------------------------------------------------------------------------------------------------

    def unpack(self, data):
        """The record in a body; Malformed for anything that a careful sender wouldn't write."""
        if self.example is None:
            if data:
                raise Malformed(BAD_BODY, f'{self.name} has no body, and {len(data)} bytes came')
            return Element(self.name)
        if self.fields:
            reader, element = Reader(data), Element(self.name)
            for each in self.fields:
                unpack_field(each, reader, element)
            if reader.at != len(data):
                raise Malformed(BAD_BODY, f'{len(data) - reader.at} bytes follow {self.name}')
            return element
        texts, zeros = data.split(b'\0'), self.count_zeros()
        if len(texts) != zeros + 1 or texts[-1] and zeros:
            raise Malformed(BAD_BODY, f'the text of {self.name} ends wrongly: {data[-20:]!r}')
        if 'rootless' in self.words:
            element = read_xml(b'<%s>%s</%s>' % (self.name.encode(), texts[0], self.name.encode()), self.name)
        else:
            element = read_xml(texts[0], self.example.tag)
        if zeros > 1:
            element.set('Behind', texts[1].decode(errors='replace'))
        if 'loose' not in self.words:
            compare(element, self.example)
        for counter in self.word('count'):
            if any(item.get(counter) != str(len(element)) for item in element):
                raise Malformed(BAD_BODY, f'{counter} is not the number of items')
        return element


def compare(element, example):
    """Refuses what an example hasn't got, has more or writes in another way. Lists may have any length."""
    wrong = (set(element.attrib) ^ set(example.attrib)) - (set(example.attrib) & OPTIONAL)
    if wrong:
        raise Malformed(BAD_BODY, f'"{element.tag}" has too much or lacks: ' + ' '.join(sorted(wrong)))
    for name, value in element.items():
        kind = next((kind for kind in KINDS if re.fullmatch(kind, example.get(name))), '')
        if kind and not re.fullmatch(kind, value):
            raise Malformed(BAD_BODY, f'{name} of "{element.tag}" is "{value}", as an example "{example.get(name)}"')
    known = {child.tag: child for child in example}
    found = {child.tag for child in element}
    is_list = len(known) == 1 and (not example.attrib or example.tag.endswith('List'))
    if found - set(known) or (not is_list and set(known) - found - OPTIONAL):
        raise Malformed(BAD_BODY, f'"{element.tag}" has the children {sorted(found)}, not {sorted(known)}')
    for child in element:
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


# --- binary fields ----------------------------------------------------------------------------------------------------

def pack_field(each, element):
    if each.kind == 'list':
        items = element.findall(each.name)
        return struct.pack('>I', len(items)) + b''.join(pack_field(part, item) for item in items for part in each.items)
    value = element.get(each.name, '')
    if each.kind in NUMBERS:
        return struct.pack('>' + NUMBERS[each.kind], int(value or 0))
    if each.kind.startswith('bytes'):
        return bytes.fromhex(value).ljust(int(each.kind[5:]), b'\0')
    data = value.encode(errors='surrogateescape')
    if each.kind == 'rest':
        return data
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
    elif each.kind.startswith('bytes'):
        value = reader.take(int(each.kind[5:])).hex()
    elif each.kind.startswith('text'):
        value = read_text(reader.take(int(each.kind[4:])))
    else:
        value = reader.take(len(reader.data) - reader.at if each.kind == 'rest' else reader.number())
        if each.kind == 'string0' and value[-1:] != b'\0':
            raise Malformed(BAD_BODY, f'{each.name} has no zero byte at its end')
        value = value.removesuffix(b'\0').decode(errors='surrogateescape')
    element.set(each.name, value)


# --- bodies.txt -------------------------------------------------------------------------------------------------------

@functools.cache
def read_bodies():
    """Every body by the number of its command, settings by "401/14"."""
    text = pathlib.Path(__file__).with_name('bodies.txt').read_text(encoding='utf-8')
    lines = [line for line in text.splitlines() if line.strip() and line[0] != '#']
    starts = [at for at, line in enumerate(lines) if line[0] != ' '] + [len(lines)]
    blocks = {lines[start]: lines[start + 1:end] for start, end in zip(starts, starts[1:])}
    return {heading.split()[0]: read_body(heading, expand(content, blocks))
            for heading, content in blocks.items() if heading[0] != '{'}


def expand(lines, blocks):
    """Puts the block that a line such as {Schedule} names into its place."""
    result = []
    for line in lines:
        if line.strip() in blocks:
            indent = line[:line.index('{')]
            result += [indent + inner[4:] for inner in expand(blocks[line.strip()], blocks)]
        else:
            result.append(line)
    return result


def read_body(heading, lines):
    number, name, *words = heading.split()
    body = Body(name, words)
    if lines and lines[0].strip().startswith('<'):
        text = ''.join(line.strip() for line in lines)
        body.example = ElementTree.fromstring(f'<{name}>{text}</{name}>' if 'rootless' in words else text)
        if 'document' in words:
            body.example.insert(0, Element('CommandID', PrimaryCommandID=str(SETTINGS),
                                           SubCommandID=number.partition('/')[2]))
    elif lines:
        body.fields = read_fields(lines)
        body.example = make_example(name, body.fields)
        body.example = body.unpack(body.pack(body.example))  # with every byte of its fields
    return body


def read_fields(lines):
    """Fields with the same indent; those of a list's item stand further in."""
    fields, outer = [], indent_of(lines[0])
    while lines:
        kind, name, *value = lines.pop(0).split(None, 2)
        fields.append(Field(kind, name, ''.join(value).strip('"')))
        inner = next((at for at, line in enumerate(lines) if indent_of(line) <= outer), len(lines))
        if inner:
            fields[-1].items = read_fields(lines[:inner])
            del lines[:inner]
    return fields


def indent_of(line):
    return len(line) - len(line.lstrip())


def make_example(name, fields):
    """The element with the values that stand beside the fields; each list has one item."""
    element = Element(name, {each.name: each.value for each in fields if each.kind != 'list'})
    element.extend(make_example(each.name, each.items) for each in fields if each.kind == 'list')
    return element
