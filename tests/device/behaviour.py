"""Rules that make a device answer as a test wants: scripted, late or damaged. device.py says how to write them."""
import asyncio
import random
import shlex
from xml.etree import ElementTree

import wire

OPEN, STUCK, CLOSED = 'open', 'stuck', 'closed'  # what becomes of a connection after an answer
BANNER = 'SSH-2.0-OpenSSH_9.2p1 Debian-2\\r\\n'
# Every word of a rule, and its value when none is written.
WORDS = {'silent': 1, 'delay': None, 'split': 1, 'pause': 20, 'stale': 1, 'session': None, 'number': None,
         'result': None, 'bare': 1, 'length': 0xFFFFFFFF, 'deep': 100_000, 'garbage': 64, 'banner': BANNER, 'cut': -1,
         'close': 0, 'times': 1, 'raw': 1, 'halt': 12, 'hex': None, 'setting': None, 'answers': None, 'sender': None,
         'foreign': 1, 'plain': 1, 'inner': 0x7FFFFFFF, 'packed': 1, 'endless': 1,
         'lose': None, 'swap': None, 'double': None}
TEXTS = ('banner', 'hex', 'sender')


class Rule:
    def __init__(self, line=''):
        words, bracket, records = line.partition('<')
        words = shlex.split(words)
        self.device = int(words.pop(0)[1:]) if words and words[0].startswith('@') else None
        self.event = words.pop(0) if words else ''
        if not (self.event.replace('/', '', 1).isdigit() or self.event in ('', '*', 'connect', 'media')):
            raise ValueError(f'"{self.event}" is no command number, "*", "connect" or "media"')
        self.words = dict(map(read_word, words))
        self.body, self.records = None, []
        if 'raw' in self.words:
            self.body = (bracket + records).encode()
        elif 'hex' in self.words:
            self.body = bytes.fromhex(self.words['hex'])
        elif bracket:
            try:
                self.records = list(ElementTree.fromstring(f'<_>{bracket}{records}</_>'))
            except ElementTree.ParseError as fault:
                raise ValueError(f'the records are no XML, {fault}') from None

    def __contains__(self, word):
        return word in self.words

    def __getitem__(self, word):
        return self.words.get(word, WORDS[word])

    def is_scripted(self):
        """Whether the answer is written here, so that the device itself isn't asked."""
        return bool(self.records) or 'result' in self or self.body is not None


def read_word(text):
    word, _, value = text.partition('=')
    if word not in WORDS or (not value and WORDS[word] is None):
        raise ValueError(f'"{text}" is no word of a rule; these are: ' + ' '.join(WORDS))
    return word, (WORDS[word] if not value else value if word in TEXTS else int(value, 0))


class Rules:
    """The newest rule that fits a command decides alone."""

    def __init__(self):
        self.rules = []

    def add(self, line, device=None):
        rule = Rule(line)
        rule.device = device if rule.device is None else rule.device
        if rule.event:
            self.rules = [old for old in self.rules if (old.device, old.event) != (rule.device, rule.event)] + [rule]

    def read(self, text, device=None):
        """A whole script: a rule a line; indented lines continue the line before."""
        rules = []
        for line in text.splitlines():
            if line[:1] in (' ', '\t', '<') and rules:
                rules[-1] += '\n' + line
            elif line.strip() and not line.startswith('#'):
                rules.append(line)
        for line in rules:
            self.add(line, device)

    def find(self, event, device):
        """The rule for "30521", "connect" or, in the older protocol, "401/14", which rules for "401" fit too."""
        events = {event, event.partition('/')[0], event if event in ('connect', 'media') else '*'}
        for rule in reversed(self.rules):
            if rule.device in (None, device) and rule.event in events:
                if 'times' in rule:
                    rule.words['times'] -= 1
                    if rule.words['times'] <= 0:
                        self.rules.remove(rule)
                return rule
        return NO_RULE


NO_RULE = Rule()


def compose(rule, head, code, records):
    """The frames of an answer: those that belong to older requests, then the one that was asked for."""
    if 'banner' in rule:
        return [rule['banner'].encode('latin-1').decode('unicode_escape').encode('latin-1')]
    if 'garbage' in rule:
        return [random.Random(0).randbytes(rule['garbage'])]
    if 'deep' in rule:
        body = wire.DECLARATION + b'<Parameters>' + b'<a>' * rule['deep'] + b'</a>' * rule['deep'] + b'</Parameters>'
    else:
        body = wire.write_body(head, None if 'bare' in rule else code, records) if rule.body is None else rule.body
    answer = wire.Head(rule.words.get('number', head.command), head.sequence, rule.words.get('session', head.session),
                       head.kind)
    stale = [wire.frame(wire.Head(head.command, head.sequence - back, head.session, head.kind),
                        wire.write_body(head, code, records))
             for back in range(rule['stale'] if 'stale' in rule else 0, 0, -1)]
    return [*stale, answer.pack(rule['length'] if 'length' in rule else len(body)) + body]


async def play(rule, frames, send, wait=asyncio.sleep):
    """Sends the frames as the rule says, and tells what becomes of the connection."""
    if 'silent' in rule:
        return OPEN
    if 'delay' in rule:
        await wait(rule['delay'] / 1000)
    end = OPEN
    for word, state in (('cut', STUCK), ('close', CLOSED)):
        if word in rule:
            end = state
            frames[-1] = frames[-1][:len(frames[-1]) // 2 if rule[word] < 0 else rule[word]]
    for data in frames:
        for at, piece in enumerate(cut_up(rule, data)):
            if at:
                await asyncio.sleep(rule['pause'] / 1000)
            send(piece)
    return end


def cut_up(rule, data):
    if 'halt' in rule:
        return [data[:rule['halt']], data[rule['halt']:]]
    step = rule['split'] if 'split' in rule else len(data) or 1
    return [data[at:at + step] for at in range(0, len(data), step)]
