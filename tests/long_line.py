"""A long line from this computer to itself, for tests in a network namespace of their own.

    long_line.py far 300

What leaves for another address through the adapter whose other end is "far" comes back 300 ms later as if that address
had sent it to us. So whoever listens here is reached there, each packet being as late as over a line of 600 ms there and
back. The line works in the background from the moment that the program returns."""
import collections
import os
import select
import socket
import sys
import time

EVERYTHING, WITH_NOTES = 3, (263, 15)  # of the system's packet sockets
NOTES, ETHERNET = 10, 14               # bytes before each packet; the notes tell which sums the adapter has to fill in
IPV4 = b'\x08\x00'


def turn_round(frame):
    """The same packet with its sender and receiver exchanged, which leaves the sums as they are."""
    notes, head, packet = frame[:NOTES], frame[NOTES:NOTES + ETHERNET], frame[NOTES + ETHERNET:]
    return notes + head[6:12] + head[:6] + head[12:] + packet[:12] + packet[16:20] + packet[12:16] + packet[20:]


def carry(line, delay):
    under_way = collections.deque()
    while True:
        pause = max(under_way[0][0] - time.monotonic(), 0) if under_way else None
        if select.select([line], [], [], pause)[0]:
            frame, (_, _, kind, _, _) = line.recvfrom(1 << 17)
            if kind != socket.PACKET_OUTGOING and frame[NOTES + 12:NOTES + ETHERNET] == IPV4:
                under_way.append((time.monotonic() + delay, turn_round(frame)))
        while under_way and under_way[0][0] <= time.monotonic():
            line.send(under_way.popleft()[1])


def main(adapter, milliseconds):
    line = socket.socket(socket.AF_PACKET, socket.SOCK_RAW, socket.htons(EVERYTHING))
    line.setsockopt(*WITH_NOTES, 1)
    line.bind((adapter, EVERYTHING))
    if os.fork() == 0:
        carry(line, int(milliseconds) / 1000)


if __name__ == '__main__':
    main(*sys.argv[1:])
