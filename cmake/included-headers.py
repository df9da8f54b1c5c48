#!/usr/bin/env python3
"""Lists the headers of this repository that the given ones include, directly or through others, as a CMake list."""
import pathlib
import re
import sys

root = pathlib.Path(__file__).resolve().parent.parent
found, waiting = set(), [pathlib.Path(path) for path in sys.argv[1:]]
while waiting:
    for name in re.findall(r'^#include "(.+)"', waiting.pop().read_text(encoding='utf-8'), re.M):
        path = root / name
        if path.exists() and path not in found:
            found.add(path)
            waiting.append(path)
print(';'.join(str(path) for path in sorted(found)))
