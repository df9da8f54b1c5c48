"""Prints what Python's codec makes of code page 936: first every double-byte code in UTF-8, one a line after the code,
then every character of the basic plane in code page 936, likewise ("?" where it has none)."""
import sys


def double_byte_codes():
    for lead in range(0x81, 0xFF):
        for trail in range(0x40, 0xFF):
            code = bytes((lead, trail))
            try:
                yield code, code.decode('gbk').encode()
            except UnicodeDecodeError:
                pass


def basic_plane():
    for number in range(0x80, 0x10000):
        if not 0xD800 <= number < 0xE000:
            yield chr(number).encode(), chr(number).encode('gbk', 'replace')


for name, table in (('decode', double_byte_codes()), ('encode', basic_plane())):
    for source, result in table:
        sys.stdout.write(f'{name} {source.hex()} {result.hex()}\n')
