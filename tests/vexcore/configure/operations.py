"""Turns tests/vexcore/operations.txt into C++: a test for each class, which walks its operations.

operations.py OUTPUT-FOLDER FOLDER-OF-PUBLIC-HEADERS

Prints the source files as a CMake list.
"""
import pathlib
import re
import sys

TABLE = pathlib.Path(__file__).parent.parent / 'operations.txt'

PART = '''// Produced from tests/vexcore/operations.txt.
#include "tests/vexcore/configure/OperationWalk.h"
{includes}

namespace vexcore {{

void walk{name}{number}(OperationWalk& walk, {name}& object) {{
    [[maybe_unused]] const Example& example = walk.example;
    [[maybe_unused]] const Sample& record = walk.record;
    [[maybe_unused]] Filled& out = walk.out;
    [[maybe_unused]] const std::uint8_t& kind = walk.kind;
{rows}
}}
{test}
}}  // namespace vexcore
'''

TEST = '''
{declarations}

TEST(Operations, {name}) {{
    OperationWalk walk;
    {name} object(walk.getAccount());
    ASSERT_EQ(open(object), 0);
{calls}
}}
'''

ROWS_OF_PART = 50  # a class has up to 200 operations, and one file with them all keeps a processor for over a minute


def read_table():
    """The rows of each class: operation, request and answer."""
    classes, rows = {}, None
    for line in TABLE.read_text(encoding='utf-8').splitlines():
        if line.startswith('    '):
            operation, request, *answer = re.split(r'  +| -> ', line.strip())
            rows.append((operation, request, answer[0] if answer else ''))
        elif line and line[0] != '#':
            rows = classes.setdefault(line, [])
    return classes


def write_call(operation, answer):
    """What the operation fills comes last, but before the kind."""
    if not answer or re.search(r'\bout\b', operation):
        return operation
    name, arguments = operation[:-1].split('(', 1)
    values = [value for value in arguments.split(', ') if value]
    values.insert(len(values) - (values[-1:] == ['kind']), 'out')
    return f'{name}({", ".join(values)})'


def write_row(operation, request, answer):
    return f'    walk.row(R"({operation})", R"({request})", R"({answer})", [&] {{ return object.{write_call(operation, answer)}; }});'


def main(folder, headers):
    folder, headers = pathlib.Path(folder), pathlib.Path(headers)
    folder.mkdir(parents=True, exist_ok=True)
    files = []
    for name, rows in read_table().items():
        declared = (headers / f'{name}.h').read_text(encoding='utf-8')
        used = {name, *re.findall(r'^class (\w+);', declared, re.M)}
        includes = '\n'.join(f'#include "vexcore/{each}.h"' for each in sorted(used))
        numbers = range(0, len(rows), ROWS_OF_PART)
        declarations = '\n'.join(f'void walk{name}{n}(OperationWalk& walk, {name}& object);' for n in numbers[1:])
        calls = '\n'.join(f'    walk{name}{n}(walk, object);' for n in numbers)
        test = TEST.format(name=name, declarations=declarations, calls=calls)
        for n in numbers:
            part = '\n'.join(write_row(*row) for row in rows[n:n + ROWS_OF_PART])
            text = PART.format(name=name, number=n, includes=includes, rows=part, test='' if n else test)
            files.append(folder / f'{name}Operations{n or ""}.cpp')
            if not files[-1].exists() or files[-1].read_text(encoding='utf-8') != text:
                files[-1].write_text(text, encoding='utf-8')
    print(';'.join(map(str, files)))


if __name__ == '__main__':
    main(*sys.argv[1:])
