#!/usr/bin/env python3
"""Turns the entries of the dictionary into C++.

generate.py GENERATION OUTPUT-FOLDER ENTRY-FILE...

Writes a header for each struct and a source file for each entry file, only where their text changes, removes what no
entry stands for any more, and prints the source files as a CMake list.
"""
import pathlib
import sys

import check
import entries
import newer
import older


GENERATIONS = {'pelorus': newer, 'vexcore': older}


def write(path, text):
    path.parent.mkdir(parents=True, exist_ok=True)
    if not path.exists() or path.read_text(encoding='utf-8') != text:
        path.write_text(text, encoding='utf-8')


def main(generation, folder, *files):
    structs = [struct for file in sorted(files) for struct in entries.read(pathlib.Path(file))]
    by_name = check.check(structs)
    produced = GENERATIONS[generation].produce(structs, by_name)
    folder = pathlib.Path(folder)
    for old in folder.rglob('*.*'):
        if str(old.relative_to(folder)) not in produced:
            old.unlink()
    for name, text in produced.items():
        write(folder / name, text)
    print(';'.join(str(folder / name) for name in produced if name.endswith('.cpp')))


if __name__ == '__main__':
    if len(sys.argv) < 4:
        sys.exit(__doc__)
    try:
        main(*sys.argv[1:])
    except entries.Mistake as mistake:
        sys.exit(f'{mistake}')
