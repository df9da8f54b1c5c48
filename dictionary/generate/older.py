"""The classes of the older generation: plain records, copied by value, that an application meets."""
import re

import cpp
import entries

HEADER = '''// Produced from dictionary/vexcore/{file}.dict: change the entry there.
#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "platform/Export.h"
{includes}
namespace quenor {{
struct Form;
}}

namespace vexcore {{

{note}class VEXCORE_API {name} {{
public:
{accessors}{methods}
    static const quenor::Form form;

private:
    struct Table;
{members}}};

}}  // namespace vexcore
'''


def include_of(name):
    return f'#include "vexcore/{name}.h"\n'


def accessors(field):
    """Setters tell whether they took the value."""
    getter, setter = cpp.accessor_names(field)
    type_, member = cpp.member_type(field), field.name + '_'
    text = cpp.note(field.comment, '    ')
    if field.kind != 'text':
        given = type_ if field.kind in cpp.NUMBERS else f'const {type_}&'
        text += f'    {given} {getter}() const {{ return {member}; }}\n'
        return text + f'    bool {setter}({given} value) {{ {member} = value; return true; }}\n'
    taken = f'({member} = value, true)'
    if 'cut' in field.words:
        taken = f'({member} = std::string_view(value).substr(0, {field.width - 1}), true)'
    elif field.width:
        taken = f'std::string_view(value).size() < {field.width} && {taken}'
    text += f'    const char* {getter}() const {{ return {member}.c_str(); }}\n'
    return text + f'    bool {setter}(const char* value) {{ return value && {taken}; }}\n'


def methods(struct):
    """Those of the entry, and a comparison of all fields unless the entry has its own."""
    own = struct.methods
    if not has_own_comparison(struct):
        own = own + [(f'bool operator==(const {struct.name}& other) const', '')]
    return ''.join(cpp.note(comment, '    ') + f'    {text};\n' for text, comment in own)


def has_own_comparison(struct):
    return any('operator==' in text for text, _ in struct.methods)


def comparison(struct):
    if has_own_comparison(struct):
        return ''
    same = ' &&\n           '.join(
        f'quenor::equalsIgnoreCase({field.name}_, other.{field.name}_)' if 'nocase' in field.words else
        f'{field.name}_ == other.{field.name}_' for field in struct.fields)
    return f'bool {struct.name}::operator==(const {struct.name}& other) const {{\n    return {same};\n}}\n'


def header(struct, by_name):
    named = re.findall(r'\w+', ' '.join(text for text, _ in struct.methods))
    used = sorted(name for name in {*entries.uses(struct), *named} if name in by_name and name != struct.name)
    return HEADER.format(
        file=struct.file, name=struct.name, includes=''.join(map(include_of, used)), note=cpp.note(struct.comment),
        accessors=''.join(map(accessors, struct.fields)), methods=methods(struct), members=cpp.members(struct))


def source(file, structs):
    return f'''// Produced from dictionary/vexcore/{file}.dict: change the entries there.
#include <cstddef>

#include "base/text/Strings.h"
#include "dictionary/engine/ByHand.h"
{''.join(sorted(include_of(struct.name) for struct in structs))}
namespace vexcore {{

using quenor::Kind;

{''.join(cpp.form(struct) + comparison(struct) for struct in structs)}
}}  // namespace vexcore
'''


def produce(structs, by_name):
    """The text of every file by its name."""
    produced, files = {}, {}
    for struct in structs:
        if struct.base:
            raise entries.Mistake(f'{struct.place}: a plain record has no base')
        produced[struct.name + '.h'] = header(struct, by_name)
        files.setdefault(struct.file, []).append(struct)
    for file, own in files.items():
        produced[f'{file}Records.cpp'] = source(file, own)
    return produced
