"""Figures and things of the battles over the city and of the siege."""
from math import cos, pi, sin

from .buildings import gate
from .figures import FIRE, FLASH, SMOKE, blast, person
from .materials import DARK, HAZARD, RED, RUST, STEEL, paint
from .parts import barrel, crate, sandbags

WHITE_HOT = paint('#fff3c8', glow=1.0, dirt=0)
CONCRETE = paint('#97958a', 'slabs')
RUBBLE = paint('#7d7a70', 'rubble')


def _posed(action):
    """Who climbs moves his limbs as if he walked."""
    return 'move' if action == 'climb' else action


def tamed(s, action='move', phase=0.0):
    """A zombie of the city: in its blue, with a helmet, an amber collar and a lamp on the back."""
    person(s, action, phase, zombie=True, skin='#a3b98a', cloth='#35597c', helmet='#d08f35', fat=1.15)
    if action != 'die':
        s.drum(0.3, 0, 1.5, 0.25, 0.12, paint('#ffd76a', glow=0.5, dirt=0), sides=12)
        s.box(-0.12, 0, 1.08, 0.22, 0.4, 0.42, STEEL)
        s.rod((-0.14, 0, 1.5), (-0.2, 0, 2.15), 0.03, DARK, sides=6)
        s.ball(-0.2, 0, 2.18, 0.08, paint('#62d4ff', glow=0.9, dirt=0))


def boss(s, action='move', phase=0.0):
    with s.at(scale=1.25):
        person(s, _posed(action), phase, zombie=True, rags=True, weapon='kept', skin='#a8cc6a', cloth='#54365e', helmet=None, bald=True, fat=1.2)


def crawler(s, action='move', phase=0.0):
    with s.at(0.5 * phase if action == 'climb' else 0, 0, 0.9 * sin(phase * pi) if action == 'climb' else 0):
        person(s, _posed(action), phase, zombie=True, rags=True, skin='#a6c878', cloth='#47505e', helmet=None, fat=0.85)


def fireman(s, action='move', phase=0.0):
    person(s, action, phase, weapon='none', helmet='#c8352a', cloth='#3a3630', armour='#d9a62e')


def townsman(s, action='move', phase=0.0, look=1):
    cloth, coat = {1: ('#6a5a48', '#8a4a38'), 2: ('#3f4a62', '#d9d6cc'), 3: ('#55483c', '#4f8a7c')}[int(look)]
    person(s, action, phase, weapon='none', helmet=None, cloth=cloth, armour=coat, pack=int(look) == 1)


def raider(s, action='move', phase=0.0):
    person(s, action, phase, cloth='#5a4434', armour='#7a2f27', helmet='#3a3630')


def muzzle(s, action='', phase=0.0):
    """A flame towards +x, and its smoke."""
    flare = (1, 0.55, 0.0, 0.8, 0.35, 0.0)[round(phase * 6) % 6]
    if flare:
        s.rod((-0.2, 0, 0), (0.2 + flare, 0, 0), 0.26 * flare, FLASH, end=0.1, sides=8)
        s.ball(-0.15, 0, 0, 0.24 * flare, WHITE_HOT)
    else:
        s.ball(0.3, 0, 0.1, 0.1, SMOKE)


def blow(s, action='', phase=0.0):
    """Sparks that fly on from a hit."""
    for i in range(5):
        a, reach = (i - 2) * 0.55, 0.15 + phase * 0.9
        s.rod((reach * 0.6 * cos(a), reach * 0.6 * sin(a), 0.3 * (i % 2) * reach), (reach * cos(a), reach * sin(a), 0.5 * (i % 2) * reach),
              0.08 * (1.1 - phase), WHITE_HOT, end=0.2, sides=6)


def remains(s, action='', phase=0.0):
    """What is left of somebody: it bursts from the height of his chest, and falls into a pool."""
    gore, rag = paint('#6a2a20', dirt=0.3), paint('#4d4a40', dirt=0.4)
    s.drum(0, 0, 0, 0.25 + 0.5 * phase, 0.02, gore, sides=9)
    for i in range(9):
        reach, high = (0.15 + 0.8 * phase) * (0.5 + i % 3 * 0.3), max(0.08, (1.1 + i % 4 * 0.15) * (1 + phase - 3.1 * phase * phase))
        s.ball(reach * cos(i * 2.4), reach * sin(i * 2.4), high, (0.24 - 0.1 * phase) * (1 - i % 2 * 0.3), gore if i % 3 else rag)


def fire(s, action='', phase=0.0):
    """A burning heap of tyres."""
    for x, y in (0.5, 0), (-0.4, 0.4), (-0.2, -0.5):
        s.drum(x, y, 0, 0.55, 0.3, DARK, sides=12)
    for i in range(7):
        rise = (phase + i / 7) % 1
        s.ball(0.35 * cos(i * 2.4) * (1 - rise), 0.35 * sin(i * 2.4) * (1 - rise), 0.4 + 2 * rise, 0.5 * (1.15 - rise),
               FLASH if rise < 0.3 else FIRE if rise < 0.7 else SMOKE)


def barricade(s):
    """A stretch of it, from south-west to north-east."""
    sandbags(s, 0, -3.3, 0, 1.2, z=0, rows=3)
    s.box(0, 2.2, 0, 0.5, 2.0, 0.95, CONCRETE, top=0.6)
    s.box(0.22, 2.2, 0.45, 0.08, 1.7, 0.25, HAZARD)
    for y in (-2.2, 0.2, 2.4):
        s.beam((0.7, y - 0.45, 0), (1.2, y + 0.45, 0.9), 0.1, 0.1, RUST)
        s.beam((0.7, y + 0.45, 0), (1.2, y - 0.45, 0.9), 0.1, 0.1, RUST)


def missile(s, action='', phase=0.0):
    with s.at(tilt=35):
        s.rod((-1.2, 0, 0), (0.9, 0, 0), 0.25, paint('#5c6440'), sides=10)
        s.rod((0.9, 0, 0), (1.5, 0, 0), 0.25, RED, end=0.1, sides=10)
        s.ball(-1.5, 0, 0, 0.35, FLASH)


def rampart(s):
    """A stretch of the besieged wall, which looks to the south-east."""
    s.box(0, 0, 0, 2.2, 8, 3.8, CONCRETE, top=0.97)
    s.box(1.08, 0, 3.1, 0.1, 8, 0.4, HAZARD)
    for y in (-3, -1, 1, 3):
        s.box(0.85, y, 3.8, 0.4, 1.2, 0.6, CONCRETE)
    barrel(s, 1.8, 2.5, 0)
    crate(s, 1.8, -1.5, 0)


def siege_gate(s, action='', phase=0):
    """Whole; or, by phases 1 to 4, on its way to a breach."""
    broken = int(phase)
    with s.at(turn=-90):
        if broken < 2:
            gate(s)
        else:
            for x, high in (-3.7, 5.4 - 0.35 * broken), (3.7, 5.4 - 0.7 * broken):
                s.box(x, 0, 0, 2.4, 4.0, high, CONCRETE, top=0.85)
                s.beam((x, 0.5, high), (x - 0.4, 0.8, high + 1.1), 0.1, 0.1, RUST)
            for x in (-1.25, 1.25):
                s.beam((x, 1.0, 0.3), (x * 1.2, 1.0 + broken * 0.9, 3.9 - broken * 0.9), 2.3, 0.25, paint('#5f6c70', 'boards', size=1.2))
            for i in range(broken * 5):
                s.ball(4 * cos(i * 2.4), 1 + 2.4 * sin(i * 1.7), 0.2, 0.35 + i % 3 * 0.2, RUBBLE)
        if 0 < broken < 4:
            blast(s, 0, 2, 2, 1.2 + broken * 0.5, (broken - 1) / 3)
