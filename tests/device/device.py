#!/usr/bin/env python3
"""Simulated cameras: they answer searches, logins and every command, keep what is set, and misbehave when told to.

    python3 tests/device/device.py --key 0123456789abcdefghijklmnopqrstuvwxyz

prints one line as soon as everything is open, and runs until its standard input (a pipe) closes or SIGTERM comes:

    {"port": 40123, "devices": [{"id": "SIM-0001", "ip": "127.0.0.1", "port": 40123}]}

It keeps what is written to it, and hands back what it has; any other command gets result 0 and no records. The words
of Settings in camera.py are options: --user guard --password x --ip 127.0.0.5 --refusal -508 --session-seconds 30 ...

Many at once: --count 200 (a free port each; with --port 30001 they share the port and count up the address instead,
or with --ip 10.1.0.10,10.2.0.10 both in turn), or --config FILE, a JSON list with an object for each device, of the
same words as Settings has them (see demo.json).

A device that changes its address moves there when this machine has the address, and otherwise stays reachable where
it was. 127.0.0.0/8 is always there; in a network namespace, this gives it a whole range (in which nobody else may
live):
    ip route add local 192.168.64.0/18 dev lo
Of several devices with one address the first is reached, the next when it has moved away; the group reaches all.

Multicast: --adapter NAME (again for more; "all") joins the search group there. With --ttl 0 no answer leaves this
machine. Without --adapter the program neither hears nor sends multicast.

Requests: --log FILE ("-": standard output) gets one JSON line for each, in the order of their arrival:
    {"device": "SIM-0001", "via": "tcp", "command": 11007, "session": 7, "sequence": 3, "head": "afaf..", "body": "..."}
"via" is tcp, udp or group; "head" has the 24 bytes in hex, as has "body" when it is no text.

Rules change how a device answers. One line is one rule: a command number, "*" for all commands, or "connect" for a
new connection; then words; then the records of the answer. They come from --rule (again for more), from --script
FILE, where indented lines continue the one before and "#" starts a comment, and while the program runs as lines on
its standard input, each answered by {"rule": ...} or {"error": ...}. "@3" in front binds a rule to the fourth device.
The newest rule that fits decides alone; "30521" with nothing behind it is an ordinary device again. Where a rule
gives records, a result or a raw body, the device itself isn't asked: no login is checked and nothing changes.

    30521 <DeviceId Id="B7"/>            these records, with result 0
    31048 <DiskParamList/>               an empty list
    30507 result=-505                    a result of its own; "bare" leaves the result out
    30521 raw <Parameters><DeviceId      the body as it stands here
    31041 <DataBuffer Size="3000000"/>   a picture of that size (or Hex="ffd8..."); 15019: <FileDataPack Flag="1" .../>
    11007 silent                         no answer; "times=2": only for the next two, then as if there were no rule
    *     delay=300                      milliseconds
    32504 split=10 pause=50              pieces of 10 bytes with 50 ms between them
    32504 cut                            half of the answer ("cut=30": 30 bytes), then nothing more on this connection
    32504 close=30                       the same, but the connection closes; "close" alone closes without an answer
    30521 stale=3                        three answers with older sequence numbers, then the right one
    30521 number=30508                   a wrong answer number; "session=9": another session's id
    30521 length                         a header that tells of 4 GB ("length=1000": 1,000 bytes), then the usual body
    30521 deep                           XML nested 100,000 deep ("deep=300")
    30521 garbage                        64 arbitrary bytes ("garbage=5000")
    connect banner                       another protocol's greeting (banner="220 ready\\r\\n"), then silence

The "connect" rules take silent, delay, banner, garbage and close.

The older protocol: --older, with --cameras 4 and, for a device that wants TLS, --tls FILE with its key and
certificate. older/bodies.txt has every command's body and what a fresh device holds. Settings are read and written by
one command, 401; rules call them 401/14, and one for 401 is for all of them. The log has "setting" too. Further words
of rules:

    401/14 <NTPParam NTPIp="192.0.2.1" .../>   the value as a record, binary bodies too; hex=0102.. gives bare bytes
    401/14 result=-505                   refused; "answers=402": as if another command had been asked; result=0: done
    401/14 setting=15                    an answer about another setting; "number=7": another command
    1020/2 <PrivilegeUserList/>          users, groups and rights are the subjects 1020/1 to 1020/5 of one command
    401/14 stale=2                       two refusals with earlier sequence numbers, code -9001, then the right answer
    401/14 stale endless                 refusals with earlier sequence numbers until the connection closes
    401/14 foreign=2                     two refusals of another device, code -9002, then the right one
    401/14 sender=OTHER                  the answer names another device; sender="" names none
    401/14 plain                         sequence numbers as of a device that doesn't echo them
    401/14 length=0x7fffffff             a frame that announces 2 GiB; "inner": the command head in it does
    401/14 packed                        the frame says that the body is packed
    401/14 halt=12 pause=800             12 bytes, a pause, the rest
    402 <LogInfoList/>                   records for an answer in pieces

Not every device is alike: see --numbers, --one-login and --full. Its answers name its own --id, whatever id the
question has.

Live media of the older protocol: --clip FILE is what its cameras show and have recorded. They serve every way that a
client may ask for, over TCP, RTP and multicast; older/live.py, ports.py, rtp.py, sound.py, files.py and snapshot.py
tell of their options. "media" rules are for each frame of a live stream: media delay=40, split, pause, silent, cut,
close, and over RTP lose=10 swap=7 double=5. "101 silent" keeps a hole command from being answered.

Older devices and the network: with --adapter they announce themselves in the search groups, answer questions there
and take new addresses; --interval, --form, --replies and --broadcast say how, see older/group.py. --center
192.0.2.1:30002 is where they register and send heartbeats. "vanish @10-59" takes the power of these devices (without
"@" of all), "return @10-59" gives it back. "alarms @0-49 200" raises 200 alarms of each, numbered from 1 on, see
older/alarms.py; "look @3 alarms" and "look @3 center" tell what became of them and of the registration.

Lines on standard input: "look" tells what the device knows, "look 401/14", "look faults", "look played" or "look
ports" (what went out over RTP, and what the other side reports) one thing of it; "begin" ends --hold; "restart" ends
its connections and logins, as a power failure does, and "break" the connections alone; "expect" and a request as
../vexcore/operations.txt writes it compares that with what came since the last time: {"expect": ""}, or how they
differ. "body 401/14" gives a body with the values in older/bodies.txt, in hex; "told 401/14 HEX" compares one with what
the device tells. "look @1 faults" and "restart @1" mean the second device.

The line "announce" makes all devices announce themselves, as they do at the start and after a change of address.
"""
import argparse
import asyncio
import dataclasses
import ipaddress
import json
import os
import resource
import signal
import socket
import stat
import sys

import network
from behaviour import Rules
from camera import Camera, Settings
from older.alarms import LIST, SINGLE
from older.device import Device
from older.group import OlderGroup
from older.station import OlderStation
from wire import Cipher


def read_arguments(words=None):
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument('--key', help='36 characters that cipher names and passwords; without it no login succeeds, '
                                      'but with --older')
    parser.add_argument('--count', type=int, default=1)
    parser.add_argument('--config', help='JSON list of devices')
    parser.add_argument('--adapter', action='append', default=[])
    parser.add_argument('--ttl', type=int, default=1)
    parser.add_argument('--log')
    parser.add_argument('--script')
    parser.add_argument('--rule', action='append', default=[])
    settings = parser.add_argument_group('each device')
    for field in dataclasses.fields(Settings):
        if field.type is bool:
            settings.add_argument('--' + field.name.replace('_', '-'), action='store_true')
        elif field.type is not list:
            settings.add_argument('--' + field.name.replace('_', '-'), type=field.type, default=field.default)
    return parser.parse_args(words)


def list_settings(arguments):
    """The settings of every device: the command line's, changed by the configuration file or counted up."""
    names = [field.name for field in dataclasses.fields(Settings) if field.type is not list]
    common = Settings(**{name: getattr(arguments, name) for name in names})
    if arguments.config:
        with open(arguments.config, encoding='utf-8') as file:
            return [dataclasses.replace(common, **device) for device in json.load(file)]
    return [number_settings(common, number) for number in range(arguments.count)]


def number_settings(common, number):
    start = common.id.rstrip('0123456789')
    digits = common.id[len(start):]
    starts = common.ip.split(',')
    address = ipaddress.ip_address(starts[number % len(starts)]) + (number // len(starts) if common.port else 0)
    mac = int(common.mac.replace(':', ''), 16) + number
    return dataclasses.replace(common, ip=str(address), mac=mac.to_bytes(6, 'big').hex(':'),
                               id=start + str(int(digits or 0) + number).zfill(len(digits)) if number else common.id)


class Log:
    """One JSON line for each request, to a file, to standard output or to nowhere."""

    def __init__(self, target):
        self.file = sys.stdout if target == '-' else open(target, 'w', encoding='utf-8') if target else None

    def __call__(self, head, body, **known):
        if self.file:
            text = body.decode('utf-8', 'replace') if body.startswith(b'<') else body.hex()
            print(json.dumps(known | dict(head=head.hex(), body=text)), file=self.file, flush=True)


def listen_to_input(stations, rules, stop):
    """Takes rules from standard input and ends with it; only a pipe or socket counts, for a program in the background
    may have none."""
    if not (stat.S_ISFIFO(os.fstat(0).st_mode) or stat.S_ISSOCK(os.fstat(0).st_mode)):
        return
    rest = b''

    def read():
        nonlocal rest
        data = os.read(0, 1 << 16)
        if not data:
            asyncio.get_running_loop().remove_reader(0)
            stop.set()
        *lines, rest = (rest + data).split(b'\n')
        for line in lines:
            obey(line.decode(), stations, rules)

    asyncio.get_running_loop().add_reader(0, read)


def obey(line, stations, rules):
    try:
        order, _, words = line.strip().partition(' ')
        answer = {'rule': line}
        if order in ('look', 'expect', 'restart', 'break', 'body', 'told'):
            number, _, words = words[1:].partition(' ') if words.startswith('@') else ('0', '', words)
            station = stations[int(number)]
            if not isinstance(station, OlderStation):
                raise ValueError('only devices of the older protocol know this')
            camera = station.camera
            orders = {'look': camera.look, 'expect': camera.heard.compare, 'body': camera.write_example,
                      'told': camera.compare_told, 'restart': lambda _: station.restart(),
                      'break': lambda _: station.end_connections()}
            answer = {order: orders[order](words)}
        elif order == 'begin':
            for station in stations:
                station.camera.begin.set()
            answer = {order: None}
        elif order in ('vanish', 'return', 'alarms'):
            for station in select_stations(stations, words):
                if order == 'vanish':
                    station.vanish()
                elif order == 'return':
                    network.start(station.come_back())
                else:
                    count, *form = [word for word in words.split() if word[0] != '@']
                    station.camera.alarms.raise_some(int(count), LIST if form == ['list'] else SINGLE)
            answer = {order: None}
        elif order == 'announce':
            for station in stations:
                station.announce()
        else:
            rules.add(line)
    except (ValueError, LookupError) as fault:
        answer = {'error': f'{fault}: {line}'}
    asyncio.get_running_loop().call_soon(write_line, answer)  # connections that were to end have ended by then


def write_line(answer):
    print(json.dumps(answer), flush=True)


def select_stations(stations, words):
    """All of them, or those of a word such as @10-59."""
    chosen = next((word[1:] for word in words.split() if word[0] == '@'), f'0-{len(stations) - 1}')
    first, _, last = chosen.partition('-')
    return stations[int(first):int(last or first) + 1]


async def run(arguments):
    limit = resource.getrlimit(resource.RLIMIT_NOFILE)[1]
    resource.setrlimit(resource.RLIMIT_NOFILE, (limit, limit))  # each device has two sockets and its clients'
    cipher = Cipher(arguments.key) if arguments.key else None
    rules, log, stop = Rules(), Log(arguments.log), asyncio.Event()
    stations = []
    for number, settings in enumerate(list_settings(arguments)):
        rules.read('\n'.join(settings.script), number)
        stations.append(OlderStation(number, Device(settings), rules, log, stations) if settings.older
                        else network.Station(number, Camera(settings, cipher), rules, log, stations))
        await stations[-1].settle()
        if not stations[-1].home:
            print(f'{settings.id}: {settings.ip}:{settings.port} is not free here; only the group reaches this device',
                  file=sys.stderr)
    if arguments.script:
        with open(arguments.script, encoding='utf-8') as file:
            rules.read(file.read())
    for line in arguments.rule:
        rules.add(line)
    adapters = [index for index, name in socket.if_nameindex() if {name, 'all'} & set(arguments.adapter)]
    older = [station for station in stations if isinstance(station, OlderStation)]
    newer = [station for station in stations if station not in older]
    if adapters:
        for family, group in network.GROUPS.items():
            for kind, members in ((network.Group, newer), (OlderGroup, older)):
                try:
                    if members:
                        kind(family, adapters, arguments.ttl, members)
                except OSError as fault:
                    print(f'{group} is not joined: {fault}', file=sys.stderr)
    for name in (signal.SIGTERM, signal.SIGINT):
        asyncio.get_running_loop().add_signal_handler(name, stop.set)
    listen_to_input(stations, rules, stop)
    devices = [dict(id=station.camera.id, ip=station.camera.address, port=station.camera.port) for station in stations]
    print(json.dumps({'port': devices[0]['port'], 'devices': devices}), flush=True)
    for station in newer:
        station.announce()
    for station in older:
        await station.begin()
    await stop.wait()


if __name__ == '__main__':
    try:
        asyncio.run(run(read_arguments()))
    except ValueError as wrong_option:
        sys.exit(f'device.py: {wrong_option}')
