"""The headquarters' skins, and the heaps that the gold store sells."""
from math import cos, pi, sin

from .buildings import block, dish, flag, pad, tree
from .materials import CONCRETE, FURNACE, GLOW, GRASS, HAZARD, RUST, STEEL, WHITE, paint
from .things import GOLD, bars, chest, coins, treasure


def keep(s):
    """Black armour and furnace light."""
    iron, plates = paint('#3a3f45', 'slabs'), paint('#2b2f34', 'slabs', size=1.6)
    pad(s, paint('#55565a', 'slabs'), 18, 18, 0.6)
    s.box(-1, -1, 0.6, 12, 12, 4.6, iron, top=0.86)
    s.box(-1, -1, 5.2, 10.8, 10.8, 0.5, HAZARD)
    s.box(-1.6, -1.6, 5.7, 7.6, 7.6, 4.2, plates, top=0.86)
    s.box(-1.6, -1.6, 9.9, 6.0, 6.0, 0.7, FURNACE)
    s.box(-1.6, -1.6, 10.6, 7.2, 7.2, 1.2, iron)
    s.drum(-1.6, -1.6, 11.8, 2.2, 1.3, plates, top=0.8)
    for side in -0.6, 0.6:
        s.rod((-1.6 + side, -1.6 - side, 12.6), (2.0 + side, 2.0 - side, 14.2), 0.3, STEEL)
    for along in -4, -1, 2:
        s.box(along, 4.6, 2.4, 1.4, 0.5, 0.5, FURNACE)
        s.box(4.6, along, 2.4, 0.5, 1.4, 0.5, FURNACE)
    for x, y in (7.2, 7.2), (-7.2, 7.2), (7.2, -7.2):
        s.drum(x, y, 0.6, 1.4, 4.4, plates, top=0.85, sides=8)
        s.drum(x, y, 5.0, 1.6, 0.5, RUST, sides=8)
        s.drum(x, y, 5.5, 1.3, 2.2, iron, top=0.05, sides=8)
    for along in -4.1, 4.1:
        s.box(along, 7.4, 0.6, 4.0, 0.9, 2.4, iron)
        s.box(7.4, along, 0.6, 0.9, 4.0, 2.4, iron)
    flag(s, -4.4, 1.2, 11.8, '#e0a82c', h=4.5)


def oasis(s):
    """A garden under glass."""
    glass = paint('#6fc2c9', 'glass', size=1.1, dirt=0.05)
    pad(s, CONCRETE, 18, 18, 0.6)
    s.box(0, 0, 0.6, 16.6, 16.6, 0.15, GRASS)
    block(s, -1.4, -1.4, 0.7, 11, 11, 3.8, paint('#e4e0d2', 'windows', dirt=0.1), GRASS)
    s.drum(-1.8, -1.8, 4.6, 4.3, 2.4, paint('#e4e0d2', 'windows', dirt=0.1, seed=2), sides=24)
    s.drum(-1.8, -1.8, 7.0, 4.6, 0.4, GOLD, sides=24)
    s.ball(-1.8, -1.8, 7.2, 4.2, glass, rz=4.8, above=0.0)
    s.drum(-1.8, -1.8, 11.8, 0.7, 1.0, WHITE)
    s.drum(-1.8, -1.8, 12.8, 0.1, 3.0, STEEL, sides=8)
    s.ball(-1.8, -1.8, 15.9, 0.35, GLOW)
    s.drum(6.0, 6.0, 0.7, 2.0, 0.5, WHITE, sides=24)
    s.drum(6.0, 6.0, 1.2, 1.7, 0.05, paint('#4aa6d8', dirt=0, glow=0.3), sides=24)
    for x, y in (6.8, 1.4), (6.8, -2.6), (6.8, -6.6), (1.4, 6.8), (-2.6, 6.8), (-6.6, 6.8):
        tree(s, x, y, 0.7, 1.3)
    tree(s, 3.0, 3.0, 4.6, 0.9)
    dish(s, 3.0, -5.4, 4.6, 1.0)


def bars_and_coins(s):
    with s.at(-1.0, -0.8):
        bars(s)
    with s.at(1.2, 1.2, scale=0.7):
        coins(s)


def pyramid(s):
    for level in range(4):
        for i in range(4 - level):
            s.box((i - (3 - level) / 2) * 1.22, 0, level * 0.72, 1.15, 2.7, 0.7, GOLD, top=0.74)


def hoard(s):
    """Two chests, and bars around them."""
    with s.at(-1.6, -2.2):
        chest(s, True, wood='#8f2f28')
    with s.at(0.8, 0.8):
        treasure(s)
    for turn in 0.1, 0.95:
        with s.at(3.9 * cos(turn * pi - 0.9), 3.9 * sin(turn * pi - 0.9), scale=0.7):
            bars(s)
