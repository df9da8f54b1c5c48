"""Runs the README's programs against simulated devices: the first one changes a setting, the third one records.

readme_programs.py FOLDER
"""
import json
import pathlib
import subprocess
import sys
import tempfile

DEVICE = pathlib.Path(__file__).parents[2] / 'device/device.py'


def run(program, *words, options=(), last):
    """What the device says to a last line, after the program has ended well."""
    with subprocess.Popen([sys.executable, DEVICE, '--older', *options], stdin=subprocess.PIPE, stdout=subprocess.PIPE,
                          text=True) as device:
        port = json.loads(device.stdout.readline())['port']
        result = subprocess.run([f'{sys.argv[1]}/{program}', '127.0.0.1', str(port), 'admin', 'secret', *words],
                                timeout=60, check=False)
        print(last, file=device.stdin, flush=True)
        answer = device.stdout.readline()
        device.stdin.close()
    if result.returncode != 0:
        sys.exit(f'The {program} program ended with {result.returncode}')
    return answer


setting = run('first', last='look 401/14')
if 'NTPIp=\\"192.0.2.1\\"' not in setting:
    sys.exit(f'The device has {setting}')

with tempfile.TemporaryDirectory() as folder:
    clip, minute = f'{folder}/clip.h264', f'{folder}/minute.ts'
    ffmpeg = ['ffmpeg', '-nostdin', '-v', 'error']
    subprocess.run([*ffmpeg, '-f', 'lavfi', '-i', 'testsrc2=size=320x180:rate=25', '-t', '20', '-c:v', 'libx264',
                    '-x264-params', 'aud=1', '-bf', '0', '-g', '25', clip], check=True)
    run('third', 'SIM-0001', folder, '4', options=['--clip', clip], last='look done')
    played = subprocess.run([*ffmpeg, '-i', minute, '-f', 'framemd5', '-'], stdout=subprocess.PIPE, text=True, check=True)
    pictures = [line for line in played.stdout.splitlines() if not line.startswith('#')]
    if len(pictures) < 400:
        sys.exit(f'Of 500 pictures, {len(pictures)} were recorded')
