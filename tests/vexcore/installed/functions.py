"""Compares the functions that the public headers declare with those that the library offers.

functions.py FOLDER-OF-HEADERS LIBRARY
"""
import collections
import pathlib
import re
import subprocess
import sys

SCOPE = re.compile(r'(namespace|class|struct|union)\s+((?:[\w:]+\s+)*?)([\w:]+)\s*(?:final\s*)?(?::[^:].*)?$', re.S)
FUNCTION = re.compile(r'(operator\s*\(\)|operator\s*[^\s\w(]+|~?\w+)\s*\((?!\*)(.*)\)', re.S)


def statements(text):
    """What ends with a semicolon, behind the names of the namespaces and classes around it; bodies are left out."""
    text = re.sub(r'//.*|^#.*|\bpublic:|VEXCORE_API|__attribute__\(\(.*?\)\)\)', '', text, flags=re.M)
    scopes, begin, at = [], 0, 0
    while found := re.compile('[{};]').search(text, at):
        statement, at = text[begin:found.start()].strip(), found.end()
        if found[0] == '{' and (scope := SCOPE.search(statement)) and '(' not in statement:
            scopes.append(scope[3])
            begin = at
        elif found[0] == '{':  # a function or a list of values
            depth = 1
            while depth:
                found = re.compile('[{}]').search(text, at)
                depth, at = depth + (1 if found[0] == '{' else -1), found.end()
            begin = at
        elif found[0] == '}':
            scopes.pop()
            begin = at
        else:
            yield '::'.join(scopes), statement
            begin = at


def count_parameters(text):
    while text != (text := re.sub(r'<[^<>]*>|\([^()]*\)', '_', text)):
        pass
    return text.count(',') + (text.strip() not in ('', 'void'))


def declared(folder):
    functions = collections.Counter()
    for path in sorted(pathlib.Path(folder).rglob('*.h')):
        text = re.sub(r'\b(private|protected):.*?(?=\n\};|\n\s*public:)', '', path.read_text(encoding='utf-8'), flags=re.S)
        for scope, statement in statements(text):
            function = FUNCTION.search(statement)
            if function and not re.search(r'= *(0|default|delete)$|^(using|template|friend)\b', statement):
                functions[f'{scope}::{function[1].replace(" ", "")}', count_parameters(function[2])] += 1
    return functions


def offered(library):
    symbols = subprocess.run(['nm', '-DC', '--defined-only', '--format=posix', library], check=True, text=True,
                             stdout=subprocess.PIPE).stdout
    names = set(re.findall(r'^(.*\))(?: const)? [TW] ', re.sub(r'\[abi:\w+\]', '', symbols), re.M))
    functions = collections.Counter()
    for name in names:
        function = FUNCTION.search(name)
        functions[name[:function.start()] + function[1], count_parameters(function[2])] += 1
    return functions


missing = declared(sys.argv[1]) - offered(sys.argv[2])
if missing:
    sys.exit('Declared, but not in the library: ' + ', '.join(f'{name} with {count}' for name, count in missing))
