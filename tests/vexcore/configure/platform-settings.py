"""The user names and passwords in a device's "ThirdProtocolConfigure.xml" as the device itself has them.

Takes four texts with tabs in between, and prints the file that has them; or a file in one line, and prints the texts.
"""
import base64
import sys
from xml.etree import ElementTree

KEY = b'pqmvxz%!*%)+*)+<>)#!~!ZRTWZRNWT##QMM'
MARKER = '~[V!a@-n#t$[r%^e&*)('
NAMES = 'ACSUserName', 'ACSPassword', 'CPEUserName', 'CPEPassword'


def rc4(data):
    table, j = list(range(256)), 0
    for i in range(256):
        j = (j + table[i] + KEY[i % len(KEY)]) % 256
        table[i], table[j] = table[j], table[i]
    result, j = bytearray(), 0
    for n, byte in enumerate(data, 1):
        i = n % 256
        j = (j + table[i]) % 256
        table[i], table[j] = table[j], table[i]
        result.append(byte ^ table[(table[i] + table[j]) % 256])
    return bytes(result)


def encode(text):
    data = rc4(text.encode())
    if data[-1:] == b'\0':
        data += MARKER.encode()
    return MARKER + base64.b64encode(data).decode()


def decode(text):
    if not text.startswith(MARKER):
        return 'in the clear: ' + text
    data = base64.b64decode(text[len(MARKER):], validate=True)
    return rc4(data.removesuffix(MARKER.encode())).decode()


for line in sys.stdin:
    if line.startswith('<'):
        param = ElementTree.fromstring(line).find('CWMPParam')
        print('\t'.join(decode(param.get(name)) for name in NAMES), flush=True)
    else:
        root, texts = ElementTree.Element('ThirdProtocolConfigure'), line.rstrip('\n').split('\t')
        ElementTree.SubElement(root, 'CWMPParam', {name: encode(text) for name, text in zip(NAMES, texts)})
        print(ElementTree.tostring(root, 'unicode'), flush=True)
