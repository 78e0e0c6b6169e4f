#!/usr/bin/python3
"""An edit of the art kit repaints the frames that it can change, and no others."""
import shutil
import sys
import tempfile
import unittest
from pathlib import Path

ART = Path(__file__).resolve().parents[2] / 'data/art'
sys.path.insert(0, str(ART))
from uses import Kit                                        # noqa: E402

KIT = {
    'painters': 'from . import houses\nfrom .solids import draw\nGROWTH = "tree",\n'
                'def building(name): return draw(getattr(houses, name))\n'
                'def land(): return [getattr(houses, name) for name in GROWTH]\n'
                'def disc(): return houses.RED\n',
    'solids': 'def draw(model): return 1\n',
    'houses': 'RED = 2\ndef roof(): return RED\ndef farm(): return roof()\ndef tree(): return 3\n'
              'def _make(n): return lambda: n\nbarn = _make(4)\n',
    'mail': 'def letter(): return 5\n',
}
FRAMES = 'building farm', 'building barn', 'building mail.letter', 'land', 'disc'


def keys(sources):
    folder = Path(tempfile.mkdtemp())
    for module, text in sources.items():
        (folder / f'{module}.py').write_text(text)
    kit = Kit(folder)
    shutil.rmtree(folder)
    return {frame: kit.key([('painters', frame.split()[0])], frame.split()) for frame in FRAMES}


class Repainting(unittest.TestCase):
    def test_edits(self):
        for module, old, new, repainted in [
            ('houses', 'return RED', 'return -RED', {'building farm'}),
            ('houses', 'RED = 2', 'RED = 7', {'building farm', 'disc'}),
            ('houses', '_make(4)', '_make(8)', {'building barn'}),
            ('houses', 'return 3', 'return 9', {'land'}),
            ('mail', '5', '6', {'building mail.letter'}),
            ('solids', '1', '0', {'building farm', 'building barn', 'building mail.letter'}),
            ('houses', 'def farm():', '# a remark\ndef mill(): return 0\ndef farm():', set()),
            ('mail', 'def letter', 'def farm(): return 0\ndef letter', set()),
        ]:
            with self.subTest(new):
                before, after = keys(KIT), keys(KIT | {module: KIT[module].replace(old, new)})
                self.assertEqual({frame for frame in FRAMES if before[frame] != after[frame]}, repainted)


unittest.main()
