"""The classes of the newer generation: messages with a type number, made by number and by name."""
import cpp
import check
import entries

HEADER = '''// Produced from dictionary/pelorus/{file}.dict: change the entry there.
#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <utility>
#include <vector>

{includes}
namespace pelorus {{

{note}class {name} : public {base} {{
public:
{constructors}{accessors}{methods}    bool operator==(const {name}&) const = default;

    static const quenor::Form form;
    const quenor::Form& getForm() const override;

private:
{table}{members}}};

using {name}Xml = DomainXml<{name}>;

}}  // namespace pelorus
'''


def include_of(struct):
    folder = 'domain' if 'by-hand' in struct.words else 'messages'
    return f'#include "pelorus/{folder}/{struct.name}.h"\n'


def constructors(struct):
    if struct.presets:
        presets = ' '.join(f'set{name}({value});' for name, value in struct.presets.items())
        return f'    {struct.name}() {{ {presets} }}\n\n'
    if len(struct.fields) == 1 and not struct.base:
        field = struct.fields[0]
        type_ = cpp.member_type(field)
        value = 'value' if field.kind in cpp.NUMBERS else 'std::move(value)'
        return (f'    {struct.name}() = default;\n'
                f'    explicit {struct.name}({type_} value) : {field.name}_({value}) {{}}\n\n')
    return ''


def header(struct, by_name):
    used = [by_name[name] for name in dict.fromkeys(check.uses(struct))]
    includes = ['#include "pelorus/domain/BaseDomain.h"\n'] + [include_of(other) for other in used]
    return HEADER.format(
        file=struct.file, name=struct.name, base=struct.base or 'BaseDomain', includes=''.join(sorted(includes)),
        note=cpp.note(struct.comment), constructors=constructors(struct),
        accessors=''.join(cpp.accessors(field, struct.name) for field in struct.fields),
        methods=''.join(cpp.note(comment, '    ') + f'    {text};\n' for text, comment in struct.methods),
        table='    struct Table;\n' if struct.fields else '', members=cpp.members(struct))


def source(file, structs):
    includes = ''.join(sorted(include_of(struct) for struct in structs))
    forms = ''.join(cpp.form(struct) + f'const quenor::Form& {struct.name}::getForm() const {{ return form; }}\n\n'
                    for struct in structs)
    rows = ''.join(f'        domainType<{struct.name}>({str("by-number" in struct.words).lower()}),\n'
                   for struct in structs if 'nested' not in struct.words)
    return f'''// Produced from dictionary/pelorus/{file}.dict: change the entries there.
#include <cstddef>

#include "dictionary/engine/ByHand.h"
#include "pelorus/domain/DomainTypes.h"
{includes}
namespace pelorus {{

using quenor::Kind;

{forms}std::span<const DomainType> {file}Types() {{
    static constexpr DomainType types[] = {{
{rows}    }};
    return types;
}}

}}  // namespace pelorus
'''


def table(files, structs):
    """One list over all files, and the names of the attributes that a trace must not show."""
    declared = ''.join(f'std::span<const DomainType> {file}Types();\n' for file in files)
    all_of = ', '.join(f'{file}Types()' for file in files)
    return f'''// Produced from all entries in dictionary/pelorus/.
#include <array>

#include "pelorus/domain/DomainTypes.h"

namespace pelorus {{

{declared}
std::vector<std::span<const DomainType>> producedTypes() {{ return {{{all_of}}}; }}

{cpp.secret_names(structs)}
}}  // namespace pelorus
'''


def names_only(structs):
    """For headers that only name messages."""
    classes = ''.join(f'class {name};\n' for name in sorted(struct.name for struct in structs))
    return f'''// The names of all messages. Produced from all entries in dictionary/pelorus/.
#pragma once

namespace pelorus {{

{classes}
}}  // namespace pelorus
'''


def umbrella(structs):
    """One header for code that works with most messages."""
    return '// Every message. Produced from all entries in dictionary/pelorus/.\n#pragma once\n\n' + ''.join(
        sorted(include_of(struct) for struct in structs))


def produce(structs, by_name):
    """The text of every file by its name."""
    produced = {}
    for struct in structs:
        if not struct.number and not {'nested', 'by-hand'} <= struct.words.keys():
            raise entries.Mistake(f'{struct.place}: {struct.name} needs a type number')
        if 'by-hand' not in struct.words:
            produced[struct.name + '.h'] = header(struct, by_name)
    files = {}
    for struct in structs:
        files.setdefault(struct.file, []).append(struct)
    for file, own in files.items():
        produced[f'{file}Messages.cpp'] = source(file, own)
    produced['DomainTypes.cpp'] = table(files, structs)
    produced['MessageNames.h'] = names_only(structs)
    produced['Messages.h'] = umbrella(structs)
    return produced
