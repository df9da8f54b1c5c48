#!/usr/bin/env python3
"""Writes the headers that an application gets: public-headers.py TARGET FOLDER...

These are FOLDER/vexcore/*.h and what they include of this repository. All of it lands below TARGET/vexcore and is
included from there, so that an application may have a platform/ or base/ of its own.
"""
import pathlib
import re
import shutil
import sys

ROOT = pathlib.Path(__file__).resolve().parent.parent


def public_headers(folders):
    """The text of each header by its place below the target."""
    headers = {}
    waiting = [path for folder in folders for path in sorted(pathlib.Path(folder).glob('vexcore/*.h'))]
    names = {path: f'vexcore/{path.name}' for path in waiting}

    def include(found):
        path = ROOT / found[1]
        if found[1].startswith('vexcore/') or not path.exists():
            return found[0]
        if path not in names:
            names[path] = f'vexcore/{found[1]}'
            waiting.append(path)
        return f'#include "{names[path]}"'

    while waiting:
        path = waiting.pop()
        headers[names[path]] = re.sub(r'^#include "(.+)"', include, path.read_text(encoding='utf-8'), flags=re.M)
    return headers


if __name__ == '__main__':
    target = pathlib.Path(sys.argv[1])
    shutil.rmtree(target, ignore_errors=True)
    for name, text in public_headers(sys.argv[2:]).items():
        (target / name).parent.mkdir(parents=True, exist_ok=True)
        (target / name).write_text(text, encoding='utf-8')
