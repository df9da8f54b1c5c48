#!/usr/bin/env python3
"""Writes the headers that an application gets: public-headers.py TARGET FOLDER...

These are FOLDER/vexcore/*.h and what they include of this repository. All of it lands below TARGET/vexcore and is
included from there, so that an application may have a platform/ or base/ of its own.
"""
import os
import pathlib
import re
import sys
import tempfile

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


def write(target, headers):
    """Touches nothing that is right already: somebody else may be installing it."""
    for path in target.rglob('*.h'):
        if str(path.relative_to(target)) not in headers:
            path.unlink()
    for name, text in headers.items():
        path = target / name
        if path.exists() and path.read_text(encoding='utf-8') == text:
            continue
        path.parent.mkdir(parents=True, exist_ok=True)
        # Whole or not at all, and from a place that nobody installs.
        with tempfile.NamedTemporaryFile('w', dir=target.parent, encoding='utf-8', delete=False) as new:
            new.write(text)
        os.chmod(new.name, 0o644)
        os.replace(new.name, path)


if __name__ == '__main__':
    write(pathlib.Path(sys.argv[1]), public_headers(sys.argv[2:]))
