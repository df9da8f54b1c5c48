"""An FTP server on loopback. Prints its port. It disappears when its standard input ends, also in the middle of a
transfer."""
import argparse
import io
import logging
import os
import resource
import shutil
import sys
import threading

from pyftpdlib.authorizers import AuthenticationFailed, DummyAuthorizer
from pyftpdlib.filesystems import AbstractedFS
from pyftpdlib.handlers import FTPHandler
from pyftpdlib.servers import FTPServer

parser = argparse.ArgumentParser(description=__doc__)
parser.add_argument('folder')
parser.add_argument('port', type=int, nargs='?', default=0)
parser.add_argument('--most', type=int, default=0, help='connections at once; others are refused with the greeting')
parser.add_argument('--most-logins', type=int, default=0, help='the same, but others are told that their login is wrong')
parser.add_argument('--largest', type=int, default=-1, help='bytes that a file may hold; what is beyond is refused')
parser.add_argument('--quota', type=int, default=0, help='bytes in all; beyond, no upload and no folder is taken')
parser.add_argument('--together', type=int, default=1, help='clients that have to wait before they are greeted')
options = parser.parse_args()
if options.largest >= 0:
    resource.setrlimit(resource.RLIMIT_FSIZE, (options.largest, options.largest))


def leave():
    sys.stdin.read()
    os._exit(0)


class Authorizer(DummyAuthorizer):
    def validate_authentication(self, name, password, handler):
        if options.most_logins and len(handlers) >= options.most_logins:
            raise AuthenticationFailed('Too many')
        super().validate_authentication(name, password, handler)


class File(io.FileIO):
    """Tells at once what doesn't fit. With a buffer, pyftpdlib would notice when it closes the file, and say nothing."""

    def write(self, data):
        rest = memoryview(data)
        while rest:
            rest = rest[super().write(rest):]


class Files(AbstractedFS):
    def rmdir(self, path):
        """As some servers do."""
        shutil.rmtree(path)

    def open(self, filename, mode):
        return File(filename, mode)


class Handler(FTPHandler):
    authorizer = Authorizer()
    abstracted_fs = Files
    auth_failed_timeout = 0

    def handle(self):
        self.wait(super().handle)

    def handle_max_cons_per_ip(self):
        super().handle_max_cons_per_ip()
        self.wait(lambda: None)

    def wait(self, greet):
        waiting.append(greet)
        while len(waiting) >= options.together:
            for greet in [waiting.pop(0) for _ in range(options.together)]:
                greet()

    def is_full(self):
        files = [os.path.join(folder, name) for folder, _, names in os.walk(options.folder) for name in names]
        return options.quota and options.quota < sum(os.path.getsize(file) for file in files)

    def ftp_APPE(self, file):
        if self.is_full():
            self.respond('552 Quota exceeded.')
            return None
        return super().ftp_APPE(file)

    def ftp_MKD(self, path):
        if self.is_full():
            self.respond('550 Failed.')
            return None
        return super().ftp_MKD(path)

    def on_login(self, name):
        handlers.add(self)

    def on_disconnect(self):
        handlers.discard(self)


logging.disable()
handlers = set()
waiting = []
Handler.authorizer.add_user('me', 'p@ss(', options.folder, perm='elradfmw')
server = FTPServer(('127.0.0.1', options.port), Handler)
server.max_cons_per_ip = options.most
print(server.socket.getsockname()[1], flush=True)
threading.Thread(target=leave, daemon=True).start()
server.serve_forever()
