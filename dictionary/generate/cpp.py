"""The C++ of one struct: what both generations have in common."""
import dataclasses

from entries import BY_HAND, NUMBERS, TEXTS


def member_type(field):
    item = NUMBERS.get(field.type) or TEXTS.get(field.type) or field.type
    if field.kind == 'valueSet':
        return f'std::set<{item}>'
    if field.kind == 'bytes':
        return f'quenor::FixedBytes<{field.width}>'
    return f'std::vector<{item}>' if field.kind in ('records', 'values', 'csv') else item


def default_value(field):
    if field.default:
        return ' = ' + field.default
    if field.kind == 'records' and field.width:
        return f' = {member_type(field)}({field.width})'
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
    return ''.join(f'    {"mutable " * ("inplace" in field.words)}{member_type(field)} {field.name}_{default_value(field)};\n'
                   for field in struct.fields)


def kind_of(word):
    return f'Kind::{"boolean" if word == "bool" else word}'


def field_row(field, struct):
    """One row of the table by which the engine reads and writes."""
    older = not struct.number
    *above, name = field.path
    row = [f'.name = "{name}"', f'.offset = offsetof({struct.name}, {field.name}_)', f'.kind = {kind_of(field.kind)}']
    if field.kind in ('values', 'valueSet', 'csv'):
        row.append(f'.item = {kind_of(field.type)}')
    if field.kind in ('record', 'records'):
        row.append(f'.form = &{field.type}::{"as" + field.form if field.form else "form"}')
    if field.kind == 'records':
        row.append(f'.list = &quenor::listAccess<{field.type}>')
    if field.kind in ('records', 'values'):  # what stands behind the list's own name is that of its items
        row += [f'.{key} = "{part}"' for key, part in zip(('itemName', 'itemAttribute'), field.xml.split('/')[1:])]
    if field.kind == 'bytes':
        row.append(f'.bytes = &quenor::bytesAccess<{field.width}>')
    if 'any-name' in field.words:
        row.append('.anyName = true')
    if 'any-attribute' in field.words:
        row.append('.anyAttribute = true')
    if 'inherits' in struct.words and field.kind == 'record':
        row.append(f'.renew = &quenor::renew<{field.type}>')
    if field.width:
        row.append(f'.width = {field.width}')
    if {'cut', 'prose'} & field.words.keys():
        row.append('.cut = true')
    if 'absent' in field.words and field.kind == 'values':
        row += ['.fillsItems = true', f'.absent = {field.words["absent"]}', '.keepsAbsent = true']
    elif 'absent' in field.words:
        row.append(f'.absent = {field.words["absent"]}')
    elif older and 'own' not in field.words:
        row.append('.keepsAbsent = true')
    if 'required' in field.words:
        row.append('.required = true')
    if 'noxml' in field.words:
        row.append('.inXml = false')
    if 'unwritten' in field.words:
        row.append('.isWritten = false')
    if 'times' in field.words:
        row.append(f'.times = {field.words["times"]}')
    if 'counted' in field.words:
        row.append('.counted = true')
    if above:
        row.append(f'.parent = "{"/".join(above)}"')
    if 'optional' in field.words or above and field.kind == 'text' and (not older or above[-1] + 'Unit' == field.name):
        row.append('.optional = true')
    return f'        {{{", ".join(row)}}},\n'


def table(name, rows):
    return f'    static constexpr quenor::Field {name}[] = {{\n{"".join(rows)}    }};\n'


def renamed(part, by_name):
    """A field as another form has it: 'Id' or 'Id=OtherName', in brackets when it is only read."""
    name, _, key = part.strip('[]').partition('=')
    field = by_name[name]
    words = {**field.words, 'unwritten': True} if part.startswith('[') else field.words
    return dataclasses.replace(field, xml=key or field.xml, words=words)


def has_own_body_table(struct):
    return struct.body not in (None, [BY_HAND], [field.name for field in struct.fields])


def tables(struct):
    """The tables of a struct: its fields, those of its binary body when these are others, and those of further forms."""
    by_name = {field.name: field for field in struct.fields}
    rows = [field_row(field, struct) for field in struct.fields]
    if 'inner' in struct.words:  # the struct itself, seen as its base, is a child like any other
        rows.insert(0, f'        {{.name = "{struct.base}", .offset = 0, .kind = Kind::record, '
                       f'.form = &{struct.base}::form, .required = true}},\n')
    text = table('fields', rows) if rows else ''
    if has_own_body_table(struct):
        text += table('body', [field_row(by_name[name], struct) for name in struct.body])
    for form in struct.forms:
        text += table(form.name, [field_row(renamed(part, by_name), struct) for part in form.fields])
    return f'struct __attribute__((visibility("hidden"))) {struct.name}::Table {{\n{text}}};\n' if text else ''


def body_of(struct):
    if struct.body is None:
        return []
    if struct.body == [BY_HAND]:
        return [f'.writeBody = quenor::ByHand::writeBody<{struct.name}>', f'.readBody = quenor::ByHand::readBody<{struct.name}>']
    return [f'.body = Table::{"body" if has_own_body_table(struct) else "fields"}', f'.bodyCount = {len(struct.body)}']


def secret_names(structs):
    """The function that names the attributes which no trace shows."""
    names = {struct.words['secret'] for struct in structs if 'secret' in struct.words}
    for field in (field for struct in structs for field in struct.fields if 'secret' in field.words):
        of_items = field.kind in ('values', 'valueSet') and '/' not in field.xml
        names.add(field.xml.removesuffix('List') if of_items else field.xml.rpartition('/')[2])
    quoted = ', '.join(f'"{name}"' for name in sorted(names))
    return f'''std::span<const std::string_view> secretNames() {{
    static constexpr std::array<std::string_view, {len(names)}> names{{{quoted}}};
    return names;
}}
'''


def form(struct):
    """The tables and the constants that describe a struct to the engine."""
    name, inner, older = struct.name, 'inner' in struct.words, not struct.number
    item = struct.words.get('item', struct.wire_name if older else name)
    text = tables(struct)
    for other in struct.forms:
        text += (f'const quenor::Form {name}::as{other.name}{{.className = "{name}", .name = "{other.name}", '
                 f'.listName = "{other.name}List", .itemName = "{other.name}", .number = 0, .base = nullptr, '
                 f'.fields = Table::{other.name}, .fieldCount = {len(other.fields)}, .namedItems = true}};\n')
    count = len(struct.fields) + inner
    row = [f'.className = "{name}"', f'.name = "{struct.wire_name}"', f'.listName = "{struct.list_name}"',
           f'.itemName = "{item}"', f'.number = {struct.number}',
           f'.base = {f"&{struct.base}::form" if struct.base and not inner else "nullptr"}',
           f'.fields = {"Table::fields" if count else "nullptr"}', f'.fieldCount = {count}']
    if older:
        row.append('.namedItems = true')
    if 'any-name' in struct.words:
        row.append('.anyItemName = true')
    if 'inherits' in struct.words:
        row.append(f'.inherit = &quenor::inherit<{name}>')
    row += [f'.{key} = true' for key, word in (('skipped', 'skipped'), ('anyRoot', 'any-root')) if word in struct.words]
    row += body_of(struct)
    if BY_HAND in struct.words or 'xml-by-hand' in struct.words:
        row += [f'.toXml = quenor::ByHand::toXml<{name}>', f'.fromXml = quenor::ByHand::fromXml<{name}>']
    return text + f'const quenor::Form {name}::form{{{", ".join(row)}}};\n'
