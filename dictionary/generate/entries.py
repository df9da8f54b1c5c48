"""Reads the entries of the dictionary. README.md beside this folder tells their language."""
import dataclasses
import re

WHOLE = {
    'i8': 'std::int8_t', 'u8': 'std::uint8_t', 'i16': 'std::int16_t', 'u16': 'std::uint16_t',
    'i32': 'std::int32_t', 'u32': 'std::uint32_t', 'i64': 'std::int64_t', 'u64': 'std::uint64_t',
}
FRACTIONS = {'f32': 'float', 'f64': 'double'}
NUMBERS = {'bool': 'bool', **WHOLE, **FRACTIONS, 'time': 'std::uint32_t'}
TEXTS = {'text': 'std::string', 'bytes': 'std::string'}


class Mistake(Exception):
    """An entry that can't be right, with its file and line."""


@dataclasses.dataclass
class Field:
    name: str
    kind: str                 # a number's word, text, bytes, record, records, values, valueSet or csv
    type: str                 # the number's word, 'text', 'bytes' or a struct's name; of a list, that of its items
    place: str                # file and line, for messages
    width: int = 0
    default: str = ''
    xml: str = ''
    words: dict = dataclasses.field(default_factory=dict)
    comment: str = ''
    form: str = ''            # another XML form of the type, by its own name

    @property
    def is_child(self):
        """Whether it is a child element of its own, else an attribute."""
        return self.kind in ('record', 'records', 'values', 'valueSet')

    @property
    def path(self):
        """Where it stands in the XML: the names that lead to it, and its own."""
        parts = self.xml.split('/')
        return (parts[:1] if self.kind in ('records', 'values') else parts)


@dataclasses.dataclass
class Form:
    """Another shape in which a struct travels: some of its fields, in that order, with other names on the wire."""
    name: str
    fields: list
    place: str


@dataclasses.dataclass
class Struct:
    name: str
    number: int               # 0 for a plain record, which no factory makes
    place: str
    file: str                 # the entry file's name without its ending
    words: dict
    base: str = ''
    presets: dict = dataclasses.field(default_factory=dict)
    comment: str = ''
    fields: list = dataclasses.field(default_factory=list)
    methods: list = dataclasses.field(default_factory=list)
    body: list = None         # the fields of the binary body in their order; None when there is no such form
    forms: list = dataclasses.field(default_factory=list)

    @property
    def wire_name(self):
        return self.words.get('as') or re.sub(r'^Et(?=[A-Z0-9])', '', self.name)

    @property
    def list_name(self):
        return self.words.get('list') or self.wire_name + 'List'


STRUCT = re.compile(r'struct (\w+)(?: (\d+))?((?: [\w-]+(?:=\w+)?)*?)(?: : (\w+)(?:\((.*)\))?)?$')
FIELD = re.compile(r'(?:(list|set|csv) +)?(\w+)(?: +(\d+))? +(\w+)((?: +=? *(?:"[^"]*"|[^\s"]+))*)$')
STRUCT_WORDS = {'as', 'nested', 'by-number', 'by-hand', 'list', 'item', 'inner', 'internal', 'secret', 'ordered', 'inherits',
                'any-name', 'skipped', 'any-root'}
OLDER_FIELD_WORDS = {'cut', 'prose', 'nocase', 'times', 'counted', 'inplace', 'uncompared', 'returns', 'any-name', 'any-attribute',
                     'own'}
FIELD_WORDS = {'xml', 'optional', 'absent', 'required', 'secret', 'noxml', 'get', 'set', *OLDER_FIELD_WORDS}
BY_HAND = 'by-hand'


def words_of(text, allowed, place):
    """'as Name nested item=X' as {'as': 'Name', 'nested': True, 'item': 'X'}."""
    words, parts = {}, text.split()
    while parts:
        word, _, value = parts.pop(0).partition('=')
        if not word:
            raise Mistake(f'{place}: the value in a fresh message stands right behind the name')
        if word not in allowed:
            raise Mistake(f'{place}: unknown word "{word}"')
        if word == 'as':
            if not parts:
                raise Mistake(f'{place}: "as" needs a name')
            value = parts.pop(0)
        words[word] = value or True
    return words


def read_struct(text, place, file, comment):
    found = STRUCT.match(text)
    if not found:
        raise Mistake(f'{place}: not a struct: {text}')
    name, number, words, base, presets = found.groups()
    presets = dict(re.split(r'\s*=\s*', preset) for preset in re.split(r'\s*,\s*', presets)) if presets else {}
    words = words_of(words, STRUCT_WORDS, place)
    return Struct(name, int(number or 0), place, file, words, base or '', presets, comment)


def read_field(text, place, comment):
    found = FIELD.match(text)
    if not found:
        raise Mistake(f'{place}: not a field: {text}')
    many, type_, width, name, rest = found.groups()
    rest = rest.strip()
    default = ''
    if rest.startswith('='):
        default, _, rest = rest[1:].strip().partition(' ')
    scalar = type_ in NUMBERS or type_ in TEXTS
    kind = {'list': 'values' if scalar else 'records', 'set': 'valueSet', 'csv': 'csv'}.get(many)
    kind = kind or (type_ if scalar else 'record')
    words = words_of(rest, FIELD_WORDS, place)
    return Field(name, kind, type_, place, int(width or 0), default, words.get('xml', name), words, comment)


def read_limits(text, place, comment):
    """'limits 11 MinTime': whether a setting is offered, its lowest and highest value and their unit, on one child."""
    found = re.match(r'limits(?: +(\d+))? +(\w+)$', text)
    if not found:
        raise Mistake(f'{place}: not limits: {text}')
    width, name = found.groups()
    fields = [read_field(line, place, comment) for line in (
        f'bool {name}Enable xml={name}/enable', f'i32 {name}Min xml={name}/min', f'i32 {name}Max xml={name}/max')]
    if width:
        fields.append(read_field(f'text {width} {name}Unit xml={name}/unit', place, comment))
    return fields


def read_body(struct, names, place):
    if not names and struct.body is not None:
        raise Mistake(f'{place}: a second body')
    if not names:
        names = [field.name for field in struct.fields]
    struct.body = (struct.body or []) + names


def read(path):
    """The structs of one file, in its order."""
    structs, remarks = [], []
    for number, line in enumerate(path.read_text(encoding='utf-8').splitlines(), 1):
        place = f'{path}:{number}'
        text, _, comment = (part.strip() for part in line.partition('#'))
        word, *names = text.split() or ['']
        if not text:
            remarks = remarks + [comment] if comment else []
            continue
        if word == 'struct':
            structs.append(read_struct(text, place, path.stem, ' '.join(remarks) or comment))
        elif not structs:
            raise Mistake(f'{place}: a field without a struct')
        elif word == 'method':
            structs[-1].methods.append((text.removeprefix('method '), comment))
        elif text == 'xml by-hand':
            structs[-1].words['xml-by-hand'] = True
        elif word == 'body':
            read_body(structs[-1], names, place)
        elif word == 'form':
            structs[-1].forms.append(Form(names[0], names[1:], place))
        elif word == 'limits':
            structs[-1].fields += read_limits(text, place, comment or ' '.join(remarks))
        else:
            structs[-1].fields.append(read_field(text, place, comment or ' '.join(remarks)))
        remarks = []
    return structs
