"""What the generator refuses, and where it says so. Each case is one entry that can't be right."""
import pathlib
import sys
import tempfile
import unittest

sys.path.insert(0, str(pathlib.Path(__file__).resolve().parents[2] / 'dictionary' / 'generate'))

import check  # noqa: E402
import entries  # noqa: E402

# The entry's lines, the number of the wrong one, and a part of the message.
REFUSED = [
    ('struct A 1\n set i32 X', 2, 'only texts'),
    ('struct A 1\n csv bool X', 2, 'only numbers'),
    ('struct A 1\n bool X absent=true', 2, 'when it is absent'),
    ('struct A 1\n i32 8 X', 2, 'only texts have'),
    ('struct A 1\n i32 X\n i32 Y xml=X', 3, 'stands where X does'),
    ('struct A 1\n i32 X\n i32 X xml=Y', 3, 'a second X'),
    ('struct A 1\n i32 X\nstruct B 2 : A\n text X', 4, 'a second X'),
    ('struct A 1\n i32 X xml=Y = 5', 2, 'right behind the name'),
    ('struct A 1\n i32 X bright', 2, 'unknown word "bright"'),
    ('struct A 1\n text 5 X cut', 2, 'only the older generation'),
    ('struct A 1\n B X', 2, 'unknown type B'),
    ('struct A 1\n i32 X\nstruct B 1', 3, 'the number 1 belongs to A'),
    ('struct A\n text X\n body', 2, 'no binary form'),
    ('struct A\n f32 X\n body', 2, 'no binary form'),
    ('struct A\n i32 X\nstruct B\n A X\n body', 4, 'no binary form'),
    ('struct A\n i32 X\n body Y', 1, "doesn't have"),
    ('struct A\n i32 X\n body X X', 1, 'twice'),
    ('struct A\n bytes X', 2, 'number of its bytes'),
    ('struct A\n B X\nstruct B\n A X', 1, 'holds itself'),
    ('struct A ordered\n B X\nstruct B', 2, "A is ordered, but B isn't"),
]


def read(text):
    with tempfile.TemporaryDirectory() as folder:
        path = pathlib.Path(folder, 'case.dict')
        path.write_text(text, encoding='utf-8')
        return check.check(entries.read(path))


class Generator(unittest.TestCase):
    def test_refuses_what_cannot_be_right(self):
        for text, line, why in REFUSED:
            with self.subTest(text), self.assertRaises(entries.Mistake) as refused:
                read(text)
            self.assertRegex(str(refused.exception), f'case.dict:{line}: .*{why}')

    def test_takes_two_places_of_one_name(self):
        known = read('struct A 1\n i32 X\n A2 X2 xml=X\n i32 Y xml=X/Y\nstruct A2 2\n')
        self.assertEqual([field.name for field in known['A'].fields], ['X', 'X2', 'Y'])


if __name__ == '__main__':
    unittest.main()
