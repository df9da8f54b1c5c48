"""Runs the README's first program against a simulated device, and looks whether that took the new setting.

first_program.py PROGRAM
"""
import json
import pathlib
import subprocess
import sys

DEVICE = pathlib.Path(__file__).parents[2] / 'device/device.py'

with subprocess.Popen([sys.executable, DEVICE, '--older'], stdin=subprocess.PIPE, stdout=subprocess.PIPE,
                      text=True) as device:
    port = json.loads(device.stdout.readline())['port']
    program = subprocess.run([sys.argv[1], '127.0.0.1', str(port), 'admin', 'secret'], timeout=60, check=False)
    print('look 401/14', file=device.stdin, flush=True)
    setting = device.stdout.readline()
    device.stdin.close()
sys.exit(program.returncode or ('' if 'NTPIp=\\"192.0.2.1\\"' in setting else f'The device has {setting}') or 0)
