"""Reads the entries of the dictionary. README.md beside this folder tells their language."""
import dataclasses
import re

NUMBERS = {
    'bool': 'bool', 'i8': 'std::int8_t', 'u8': 'std::uint8_t', 'i16': 'std::int16_t', 'u16': 'std::uint16_t',
    'i32': 'std::int32_t', 'u32': 'std::uint32_t', 'i64': 'std::int64_t', 'u64': 'std::uint64_t',
    'f32': 'float', 'f64': 'double',
}


class Mistake(Exception):
    """An entry that can't be right, with its file and line."""


@dataclasses.dataclass
class Field:
    name: str
    kind: str                 # a number's word, text, record, records, values, valueSet or csv
    type: str                 # the number's word, 'text' or a struct's name; of a list, that of its items
    place: str                # file and line, for messages
    width: int = 0
    default: str = ''
    xml: str = ''
    words: dict = dataclasses.field(default_factory=dict)
    comment: str = ''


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

    @property
    def wire_name(self):
        return self.words.get('as') or re.sub(r'^Et(?=[A-Z0-9])', '', self.name)

    @property
    def list_name(self):
        return self.words.get('list') or self.wire_name + 'List'


STRUCT = re.compile(r'struct (\w+)(?: (\d+))?((?: [\w-]+(?:=\w+)?)*?)(?: : (\w+)(?:\((.*)\))?)?$')
FIELD = re.compile(r'(?:(list|set|csv) +)?(\w+)(?: +(\d+))? +(\w+)((?: +=? *(?:"[^"]*"|[^\s"]+))*)$')
STRUCT_WORDS = {'as', 'nested', 'by-number', 'by-hand', 'list', 'item', 'inner'}
FIELD_WORDS = {'xml', 'absent', 'required', 'secret', 'noxml', 'cut', 'nocase', 'get', 'set'}


def words_of(text, allowed, place):
    """'as Name nested item=X' as {'as': 'Name', 'nested': True, 'item': 'X'}."""
    words, parts = {}, text.split()
    while parts:
        word, _, value = parts.pop(0).partition('=')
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
    scalar = type_ in NUMBERS or type_ == 'text'
    kind = {'list': 'values' if scalar else 'records', 'set': 'valueSet', 'csv': 'csv'}.get(many)
    kind = kind or (type_ if scalar else 'record')
    words = words_of(rest, FIELD_WORDS, place)
    return Field(name, kind, type_, place, int(width or 0), default, words.get('xml', name), words, comment)


def read(path):
    """The structs of one file, in its order."""
    structs, remarks = [], []
    for number, line in enumerate(path.read_text(encoding='utf-8').splitlines(), 1):
        place = f'{path}:{number}'
        text, _, comment = (part.strip() for part in line.partition('#'))
        if not text:
            remarks = remarks + [comment] if comment else []
        elif text.startswith('struct '):
            structs.append(read_struct(text, place, path.stem, ' '.join(remarks) or comment))
            remarks = []
        elif not structs:
            raise Mistake(f'{place}: a field without a struct')
        elif text.startswith('method '):
            structs[-1].methods.append((text.removeprefix('method '), comment))
        else:
            structs[-1].fields.append(read_field(text, place, comment or ' '.join(remarks)))
            remarks = []
    return structs


def check(structs):
    """Refuses what can't be right; gives the structs by name."""
    by_name, by_number, by_wire_name = {}, {}, {}
    for struct in structs:
        keys = [(by_name, struct.name, 'name')]
        if struct.number and 'nested' not in struct.words:
            keys.append((by_number, struct.number, 'number'))
            if 'by-number' not in struct.words:
                keys.append((by_wire_name, struct.wire_name, 'name on the wire'))
        for table, key, what in keys:
            if key in table:
                raise Mistake(f'{struct.place}: the {what} {key} belongs to {table[key].name} at {table[key].place}')
            table[key] = struct
    for struct in structs:
        if struct.base and struct.base not in by_name:
            raise Mistake(f'{struct.place}: unknown base {struct.base}')
        if struct.base and by_name[struct.base].base:
            raise Mistake(f'{struct.place}: the base {struct.base} has a base itself')
        names = set()
        for field in struct.fields:
            if field.kind in ('record', 'records') and field.type not in by_name:
                raise Mistake(f'{field.place}: unknown type {field.type}')
            if field.name in names:
                raise Mistake(f'{field.place}: a second {field.name}')
            names.add(field.name)
    find_cycles(by_name)
    return by_name


def uses(struct):
    """The structs that must be known before this one."""
    return ([struct.base] if struct.base else []) + [f.type for f in struct.fields if f.kind in ('record', 'records')]


def find_cycles(by_name):
    done = set()

    def visit(name, above):
        if name in above:
            raise Mistake(f'{by_name[name].place}: {name} holds itself: {" > ".join(above + [name])}')
        if name not in done:
            for used in uses(by_name[name]):
                visit(used, above + [name])
            done.add(name)

    for name in by_name:
        visit(name, [])
