"""Builds the README's programs with its CMakeLists.txt, and runs them against simulated devices.

readme_programs.py FOLDER PREFIX
"""
import json
import pathlib
import re
import subprocess
import sys
import tempfile

ROOT = pathlib.Path(__file__).parents[3]
FOLDER, PREFIX = map(pathlib.Path, sys.argv[1:])
FFMPEG = ['ffmpeg', '-nostdin', '-v', 'error']


def build():
    """The first three blocks of C++ are whole programs."""
    readme = (ROOT / 'README.md').read_text(encoding='utf-8')
    project = re.search(r'```cmake\n(.*?)```', readme, re.S)[1]
    for name, program in zip(['first', 'second', 'third'], re.findall(r'```cpp\n(.*?)```', readme, re.S)):
        folder = FOLDER / name
        folder.mkdir(parents=True)
        (folder / 'CMakeLists.txt').write_text(project, encoding='utf-8')
        (folder / 'program.cpp').write_text(program, encoding='utf-8')
        subprocess.run(['cmake', '-B', 'build', '-D', f'CMAKE_PREFIX_PATH={PREFIX}'], cwd=folder, check=True)
        subprocess.run(['cmake', '--build', 'build'], cwd=folder, check=True)


def run(program, *words, options=(), last):
    """What the device says to a last line, after the program has ended well."""
    with subprocess.Popen([sys.executable, ROOT / 'tests/device/device.py', '--older', *options],
                          stdin=subprocess.PIPE, stdout=subprocess.PIPE, text=True) as device:
        port = json.loads(device.stdout.readline())['port']
        result = subprocess.run(['build/program', '127.0.0.1', str(port), 'admin', 'secret', *words],
                                cwd=FOLDER / program, timeout=60, check=False)
        print(last, file=device.stdin, flush=True)
        answer = device.stdout.readline()
        device.stdin.close()
    if result.returncode != 0:
        sys.exit(f'The {program} program ended with {result.returncode}')
    return answer


def check_film(film, least):
    played = subprocess.run([*FFMPEG, '-i', film, '-f', 'framemd5', '-'], stdout=subprocess.PIPE, text=True, check=True)
    pictures = [line for line in played.stdout.splitlines() if not line.startswith('#')]
    if len(pictures) < least:
        sys.exit(f'{film} has {len(pictures)} pictures')


build()
setting = run('first', last='look 401/14')
if 'NTPIp=\\"192.0.2.1\\"' not in setting:
    sys.exit(f'The device has {setting}')

with tempfile.TemporaryDirectory() as recordings:
    clip = f'{recordings}/clip.h264'
    subprocess.run([*FFMPEG, '-f', 'lavfi', '-i', 'testsrc2=size=320x180:rate=25', '-t', '20', '-c:v', 'libx264',
                    '-x264-params', 'aud=1', '-bf', '0', '-g', '25', clip], check=True)
    run('second', options=['--clip', clip], last='look done')
    check_film(FOLDER / 'second/camera.ts', 400)
    run('third', 'SIM-0001', recordings, '4', options=['--clip', clip], last='look done')
    check_film(f'{recordings}/minute.ts', 400)
