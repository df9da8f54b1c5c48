"""The classes of the older generation: plain records, copied by value, that an application meets."""
import re

import check
import compare
import cpp
import entries

HEADER = '''// Produced from dictionary/vexcore/{file}.dict: change the entry there.
#pragma once

{includes}
namespace quenor {{
{engine}}}

namespace vexcore {{

{note}class {api}{name}{base} {{
public:
{accessors}{methods}
{forms}
private:
{by_hand}    struct Table;
{members}}};

}}  // namespace vexcore
'''

XML_BY_HAND = [('void toXml(quenor::XmlWriter& out) const', ''), ('bool fromXml(quenor::XmlElement element)', '')]
BODY_BY_HAND = [('bool writeBody(quenor::ByteWriter& out) const', ''), ('bool readBody(quenor::ByteReader& in)', '')]


def header_of(struct):
    """Records of commands alone are no part of the library's face."""
    return f'messages/{struct.name}.h' if 'internal' in struct.words else f'{struct.name}.h'


def include_of(struct):
    return f'#include "vexcore/{header_of(struct)}"\n'


def text_accessors(field):
    """A text of any length is a std::string for applications too."""
    getter, name = cpp.accessor_names(field)
    member = field.name + '_'
    if field.width:
        text = f'    const char* {getter}() const {{ return {member}.c_str(); }}\n'
        return text + (f'    bool {name}(const char* value);\n' if 'cut' in field.words else '    ' + setter(field))
    return (f'    const std::string& {getter}() const {{ return {member}; }}\n'
            f'    bool {name}(const std::string& value) {{ {member} = value; return true; }}\n    ' + setter(field))


def setter(field, owner=''):
    """A text's setter, inline or, with an owner, out of line. It tells whether it took the whole text."""
    _, name = cpp.accessor_names(field)
    member = field.name + '_'
    if 'cut' in field.words:
        taken = f'({member} = quenor::cutText(value, {field.width - 1}), std::string_view(value).size() < {field.width})'
    elif field.width:
        taken = f'std::string_view(value).size() < {field.width} && ({member} = value, true)'
    else:
        taken = f'({member} = value, true)'
    return f'bool {owner}{name}(const char* value) {{ return value && {taken}; }}\n'


def accessors(struct):
    methods_of_entry = ' '.join(text for text, _ in struct.methods)
    return ''.join(accessors_of(field, methods_of_entry) for field in struct.fields)


def accessors_of(field, methods_of_entry):
    """Setters tell whether they took the value. One that the entry declares itself is written by hand."""
    getter, setter_name = cpp.accessor_names(field)
    type_, member = cpp.member_type(field), field.name + '_'
    text = cpp.note(field.comment, '    ')
    if field.kind == 'bytes':
        return text + (f'    const char* {getter}() const {{ return {member}.bytes; }}\n'
                       f'    int {getter}Len() const {{ return {member}.length; }}\n'
                       f'    /// The first {field.width} bytes; none leave it as it was.\n'
                       f'    bool {setter_name}(const char* bytes, int length) {{\n'
                       f'        if (bytes && length > 0) {member}.assign(bytes, length);\n'
                       f'        return bytes != nullptr;\n    }}\n')
    if field.kind == 'text':
        return text + text_accessors(field)
    given = type_ if field.kind in cpp.NUMBERS else f'const {type_}&'
    if 'inplace' in field.words:
        text += f'    {type_}* {getter}() const {{ return &{member}; }}\n'
    else:
        text += f'    {given} {getter}() const {{ return {member}; }}\n'
    if f' {setter_name}(' in methods_of_entry:
        return text
    taken = f'{member} = value;' + f' {member}.resize({field.width});' * (field.kind == 'records' and field.width > 0)
    type_, result = ('int', field.words['returns']) if 'returns' in field.words else ('bool', 'true')
    return text + f'    {type_} {setter_name}({given} value) {{ {taken} return {result}; }}\n'


def methods(struct):
    """Those of the entry, and a comparison of all fields unless the entry has its own."""
    own = struct.methods
    constructors = [text for text, _ in own if text.startswith(struct.name + '(')]
    if constructors and f'{struct.name}()' not in constructors:
        own = [(f'{struct.name}() = default', '')] + own
    if not compare.has_own(struct):
        own = own + [(f'bool operator==(const {struct.name}& other) const', '')]
    if 'ordered' in struct.words:
        own = own + [(f'bool operator<(const {struct.name}& other) const', '')]
    return ''.join(cpp.note(comment, '    ') + f'    {text};\n' for text, comment in own)


def by_hand(struct):
    """What the engine calls of a struct that travels in a form of its own."""
    own = XML_BY_HAND * ('xml-by-hand' in struct.words) + BODY_BY_HAND * (struct.body == [entries.BY_HAND])
    friends = ''.join(f'    friend struct quenor::ByHand;\n' for _ in own[:1])
    return friends + ''.join(f'    {text};\n' for text, _ in own)


def header(struct, by_name):
    named = re.findall(r'\w+', ' '.join(text for text, _ in struct.methods))
    used = sorted(name for name in {*check.uses(struct), *named} if name in by_name and name != struct.name)
    text = accessors(struct) + methods(struct) + cpp.members(struct)
    standard = {'cstddef': 'std::size_t', 'cstdint': r'std::u?int\d', 'map': 'std::map<', 'set': 'std::set<',
                'string': r'std::string\b', 'string_view': 'std::string_view', 'vector': 'std::vector<'}
    includes = ''.join(f'#include <{name}>\n' for name, sign in standard.items() if re.search(sign, text))
    own = by_hand(struct)
    internal = 'internal' in struct.words
    includes += '\n' * bool(includes) + ''.join(sorted(
        [include_of(by_name[name]) for name in used] + ['#include "platform/Export.h"\n'] * (not internal)
        + ['#include "dictionary/engine/FixedBytes.h"\n'] * any(field.kind == 'bytes' for field in struct.fields)))
    engine = [word for word in ('ByteReader', 'ByteWriter', 'XmlElement', 'XmlWriter') if word in own]
    return HEADER.format(
        file=struct.file, name=struct.name, api='' if internal else 'VEXCORE_API ', includes=includes,
        engine='struct ByHand;\n' * bool(own) + 'struct Form;\n' + ''.join(f'class {word};\n' for word in engine),
        note=cpp.note(struct.comment), base=f' : public {struct.base}' if struct.base else '',
        accessors=accessors(struct), methods=methods(struct), by_hand=own,
        forms=''.join(f'    static const quenor::Form {name};\n' for name in ['form'] + ['as' + f.name for f in struct.forms]),
        members=cpp.members(struct))


def definitions(struct):
    cutting = ''.join(setter(field, struct.name + '::') for field in struct.fields if 'cut' in field.words)
    return cpp.form(struct) + cutting + compare.equality(struct) + compare.order(struct) + '\n'


def source(file, structs):
    return f'''// Produced from dictionary/vexcore/{file}.dict: change the entries there.
#include <cstddef>

#include "base/text/Encoding.h"
#include "base/text/Strings.h"
#include "dictionary/engine/ByHand.h"
#include "dictionary/engine/Order.h"
{''.join(sorted(map(include_of, structs)))}
namespace vexcore {{

using quenor::Kind;

{''.join(map(definitions, structs))}}}  // namespace vexcore
'''


def secrets(structs):
    return f'''// Produced from all entries in dictionary/vexcore/.
#include <array>

#include "vexcore/domain/SecretNames.h"

namespace vexcore {{

{cpp.secret_names(structs)}
}}  // namespace vexcore
'''


def types(file, structs):
    """What tests need to walk over the records of a file."""
    rows = ''.join(f'    recordType<{struct.name}>(),\n' for struct in structs)
    return f'''// Produced from dictionary/vexcore/{file}.dict. Only tests link it.
#include "tests/dictionary/older/RecordTypes.h"
{''.join(sorted(map(include_of, structs)))}
namespace vexcore {{

static const RecordTypes types{{
{rows}}};

}}  // namespace vexcore
'''


def produce(structs, by_name):
    """The text of every file by its name."""
    produced, files = {}, {}
    for struct in structs:
        if struct.number:
            raise entries.Mistake(f'{struct.place}: {struct.name} has a type number, which only newer messages have')
        if entries.BY_HAND not in struct.words:
            produced[header_of(struct)] = header(struct, by_name)
        files.setdefault(struct.file, []).append(struct)
    for file, own in files.items():
        produced[f'{file}Records.cpp'] = source(file, own)
        produced[f'tests/{file}Types.cpp'] = types(file, own)
    produced['SecretNames.cpp'] = secrets(structs)
    return produced
