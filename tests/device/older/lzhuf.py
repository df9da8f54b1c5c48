"""Unpacks what travels packed: the length of the plain bytes, then LZHUF as it was published, but for one limit."""
import struct

SYMBOLS = 256 + 58  # bytes, and the lengths 3 to 60 of repetitions
ROOT = 2 * SYMBOLS - 2
LIMIT = 0xFFFF  # where the counts are halved; published was 0x8000


class Tree:
    """Adaptive Huffman code: nodes are sorted by their counts, and siblings lie side by side."""

    def __init__(self):
        self.count = [1] * SYMBOLS + [0] * (SYMBOLS - 1) + [0x7FFFFFFF]
        self.child = [ROOT + 1 + i for i in range(SYMBOLS)] + [0] * (SYMBOLS - 1)
        self.parent = [0] * (ROOT + 1 + SYMBOLS)
        for node in range(SYMBOLS, ROOT + 1):
            first = 2 * (node - SYMBOLS)
            self.count[node], self.child[node] = self.count[first] + self.count[first + 1], first
        self.link()

    def link(self):
        for node, child in enumerate(self.child):
            self.parent[child] = node
            if child <= ROOT:
                self.parent[child + 1] = node

    def rebuild(self):
        leaves = [((self.count[i] + 1) // 2, self.child[i]) for i in range(ROOT + 1) if self.child[i] > ROOT]
        nodes = list(leaves)
        for first in range(0, ROOT, 2):
            count = nodes[first][0] + nodes[first + 1][0]
            place = len(nodes)
            while count < nodes[place - 1][0]:
                place -= 1
            nodes.insert(place, (count, first))
        self.count[:ROOT + 1] = [count for count, _ in nodes]
        self.child = [child for _, child in nodes]
        self.link()

    def update(self, symbol):
        if self.count[ROOT] == LIMIT:
            self.rebuild()
        node = self.parent[symbol + ROOT + 1]
        while True:
            self.count[node] += 1
            other = node
            while self.count[node] > self.count[other + 1]:
                other += 1
            if other != node:
                for table in (self.count, self.child):
                    table[node], table[other] = table[other], table[node]
                for place in (node, other):
                    child = self.child[place]
                    self.parent[child] = place
                    if child <= ROOT:
                        self.parent[child + 1] = place
                node = other
            node = self.parent[node]
            if node == 0:
                return


def distances():
    """The upper six bits of a distance by the eight bits that begin with their code, and the code's length."""
    table, upper = [], 0
    for length, codes in ((3, 1), (4, 3), (5, 8), (6, 12), (7, 24), (8, 16)):
        for upper in range(upper, upper + codes):
            table += [(upper, length)] * (1 << 8 - length)
        upper += 1
    return table


def unpack(packed):
    if len(packed) < 5:
        raise ValueError(f'{len(packed)} packed bytes')
    size, = struct.unpack_from('<I', packed)
    data = packed[4:] + bytes(2)  # a code may be looked up beyond the last bit
    at = 0

    def take(count):
        nonlocal at
        value = 0
        for at in range(at, at + count):
            if at // 8 >= len(data):
                raise ValueError('the packed bytes end too early')
            value = value << 1 | data[at // 8] >> 7 - at % 8 & 1
        at += 1
        return value

    tree, upper = Tree(), distances()
    plain = bytearray(b' ' * 60)
    while len(plain) < size + 60:
        node = tree.child[ROOT]
        while node <= ROOT:
            node = tree.child[node + take(1)]
        symbol = node - ROOT - 1
        tree.update(symbol)
        if symbol < 256:
            plain.append(symbol)
            continue
        high, length = upper[take(8)]
        at -= 8 - length
        distance = (high << 6 | take(6)) + 1
        for _ in range(symbol - 253):
            plain.append(plain[-distance] if distance <= len(plain) else ord(' '))
    return bytes(plain[60:60 + size])
