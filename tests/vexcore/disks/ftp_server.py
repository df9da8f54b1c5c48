"""An FTP server on loopback: FOLDER [PORT]. Prints its port. It disappears when its standard input ends, also in the
middle of a transfer."""
import logging
import os
import sys
import threading

from pyftpdlib.authorizers import DummyAuthorizer
from pyftpdlib.handlers import FTPHandler
from pyftpdlib.servers import FTPServer


def leave():
    sys.stdin.read()
    os._exit(0)


logging.disable()
FTPHandler.authorizer = DummyAuthorizer()
FTPHandler.authorizer.add_user('me', 'p@ss(', sys.argv[1], perm='elradfmw')
server = FTPServer(('127.0.0.1', int(sys.argv[2]) if len(sys.argv) > 2 else 0), FTPHandler)
print(server.socket.getsockname()[1], flush=True)
threading.Thread(target=leave, daemon=True).start()
server.serve_forever()
