"""The C++ of one struct: what both generations have in common."""
from entries import NUMBERS


def member_type(field):
    item = NUMBERS.get(field.type) or ('std::string' if field.type == 'text' else field.type)
    if field.kind == 'valueSet':
        return f'std::set<{item}>'
    return f'std::vector<{item}>' if field.kind in ('records', 'values', 'csv') else item


def default_value(field):
    if field.default:
        return ' = ' + field.default
    return '{}' if field.kind in NUMBERS else ''


def note(comment, indent=''):
    return f'{indent}/// {comment}\n' if comment else ''


def accessor_names(field):
    return field.words.get('get', 'get' + field.name), field.words.get('set', 'set' + field.name)


def accessors(field, owner):
    getter, setter = accessor_names(field)
    type_, member = member_type(field), field.name + '_'
    text = note(field.comment, '    ')
    if field.kind in NUMBERS:
        text += f'    {type_} {getter}() const {{ return {member}; }}\n'
        text += f'    {owner}& {setter}({type_} value) {{ {member} = value; return *this; }}\n'
        return text
    text += f'    const {type_}& {getter}() const {{ return {member}; }}\n'
    if field.width:  # longer texts are refused
        text += f'    bool {setter}(const {type_}& value) {{ return value.size() < {field.width} && ({member} = value, true); }}\n'
    else:
        text += f'    {owner}& {setter}({type_} value) {{ {member} = std::move(value); return *this; }}\n'
    return text


def members(struct):
    return ''.join(f'    {member_type(field)} {field.name}_{default_value(field)};\n' for field in struct.fields)


def field_row(field, struct):
    """One row of the table by which the engine reads and writes."""
    parent, _, name = field.xml.rpartition('/')
    kind = 'boolean' if field.kind == 'bool' else field.kind
    row = [f'.name = "{name}"', f'.offset = offsetof({struct.name}, {field.name}_)', f'.kind = Kind::{kind}']
    if field.kind in ('values', 'valueSet', 'csv'):
        row.append(f'.item = Kind::{"boolean" if field.type == "bool" else field.type}')
    if field.kind in ('record', 'records'):
        row.append(f'.form = &{field.type}::form')
    if field.kind == 'records':
        row.append(f'.list = &quenor::listAccess<{field.type}>')
    if field.width:
        row.append(f'.width = {field.width}')
    if 'cut' in field.words:
        row.append('.cut = true')
    if 'absent' in field.words:
        row.append(f'.absent = {field.words["absent"]}')
    if 'required' in field.words:
        row.append('.required = true')
    if 'noxml' in field.words:
        row.append('.inXml = false')
    if parent:
        row.append(f'.parent = "{parent}"')
    return f'    {{{", ".join(row)}}},\n'


def form(struct):
    """The table and the constant that describe a struct to the engine."""
    name = struct.name
    text = ''
    inner = 'inner' in struct.words
    if struct.fields:
        rows = ''.join(field_row(field, struct) for field in struct.fields)
        if inner:  # the struct itself, seen as its base, is a child like any other
            rows = (f'    {{.name = "{struct.base}", .offset = 0, .kind = Kind::record, '
                    f'.form = &{struct.base}::form, .required = true}},\n') + rows
        text = (f'struct __attribute__((visibility("hidden"))) {name}::Table {{\n'
                f'    static constexpr quenor::Field fields[] = {{\n{rows}    }};\n}};\n')
    by_hand = 'by-hand' in struct.words
    row = [f'.className = "{name}"', f'.name = "{struct.wire_name}"', f'.listName = "{struct.list_name}"',
           f'.itemName = "{struct.words.get("item", name)}"', f'.number = {struct.number}',
           f'.base = {f"&{struct.base}::form" if struct.base and not inner else "nullptr"}',
           f'.fields = {"Table::fields" if struct.fields else "nullptr"}',
           f'.fieldCount = {len(struct.fields) + inner}']
    if not struct.number:
        row.append('.namedItems = true')
    if by_hand:
        row += [f'.toXml = quenor::toXmlByHand<{name}>', f'.fromXml = quenor::fromXmlByHand<{name}>']
    return text + f'const quenor::Form {name}::form{{{", ".join(row)}}};\n'
