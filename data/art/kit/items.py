"""The headquarters' skins, and the heaps that the gold store sells."""
from math import cos, pi, sin

from .parts import block, dish, flag, pad, tree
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


def winter(s):
    """Snow on every roof, and light in every window."""
    snow, walls = paint('#eef4f8', dirt=0.02), paint('#8a6a4c', 'windows', dirt=0.1)
    pad(s, snow, 18, 18, 0.6)
    block(s, -1, -1, 0.6, 12, 12, 4.2, walls, snow)
    block(s, -1.6, -1.6, 5.2, 8, 8, 3.8, walls, snow)
    s.drum(-1.6, -1.6, 9.4, 3.2, 3.4, walls, sides=8)
    s.drum(-1.6, -1.6, 12.8, 3.8, 3.4, snow, top=0.04, sides=8)
    for x, y in (6.6, 6.6), (-6.8, 6.6), (6.6, -6.8):
        s.drum(x, y, 0.6, 1.5, 4.6, paint('#6f5540', 'planks'), sides=8)
        s.drum(x, y, 5.2, 2.0, 2.6, snow, top=0.04, sides=8)
        s.ball(x, y, 8.0, 0.35, GLOW)
    for x, y, size in (7.0, 1.0, 1.3), (1.0, 7.2, 1.1), (-3.4, 7.0, 1.3), (7.2, -3.0, 1.0):
        s.drum(x, y, 0.7, 1.2 * size, 1.7 * size, paint('#3c6650', dirt=0.05), top=0.3, sides=8)
        s.drum(x, y, 0.7 + 1.5 * size, 0.9 * size, 1.7 * size, snow, top=0.05, sides=8)


def palace(s):
    """White stone under gold."""
    stone = paint('#efe8d6', 'windows', dirt=0.05)
    pad(s, paint('#cfc4a6', 'slabs', dirt=0.05), 18, 18, 0.8)
    block(s, -1, -1, 0.8, 12.6, 12.6, 4.0, stone, GOLD)
    block(s, -1.4, -1.4, 5.2, 8.2, 8.2, 2.4, stone, GOLD)
    s.drum(-1.4, -1.4, 7.8, 3.6, 2.0, stone, sides=24)
    s.ball(-1.4, -1.4, 9.8, 3.7, GOLD, rz=4.4, above=0.0)
    s.drum(-1.4, -1.4, 13.8, 0.5, 1.6, GOLD, top=0.1, sides=12)
    for x, y in (6.9, 6.9), (-7.2, 6.9), (6.9, -7.2):
        s.drum(x, y, 0.8, 1.1, 6.2, stone, sides=16)
        s.ball(x, y, 7.0, 1.4, GOLD, rz=1.9, above=0.0)
        s.ball(x, y, 9.2, 0.25, GLOW)
    for along in -4.2, -1.2, 1.8:
        s.drum(along, 6.0, 0.8, 0.4, 3.6, WHITE, sides=12)
        s.drum(6.0, along, 0.8, 0.4, 3.6, WHITE, sides=12)


def circus(s):
    """A big top, and lamps on every rope."""
    red, white = paint('#c8413a', dirt=0.05), paint('#f4ead6', dirt=0.05)
    pad(s, paint('#a8804f', dirt=0.1), 18, 18, 0.6)
    for step in range(8):
        s.drum(-0.8, -0.8, 0.6 + step * 0.5, 6.6, 0.5, white if step % 2 else red, sides=24)
    for step in range(6):
        s.drum(-0.8, -0.8, 4.6 + step * 1.1, 7.2 - step * 1.2, 1.1, red if step % 2 else white, top=0.8, sides=24)
    flag(s, -0.8, -0.8, 11.0, '#ffd24a', h=4.2)
    for x, y in (7.0, 7.0), (-7.2, 7.0), (7.0, -7.2):
        s.drum(x, y, 0.6, 1.7, 2.0, red, sides=12)
        s.drum(x, y, 2.6, 2.0, 2.2, white, top=0.05, sides=12)
        s.ball(x, y, 5.1, 0.4, GLOW)
    for along in -4, 0, 4:
        s.ball(along, 7.4, 2.2, 0.3, GLOW)
        s.ball(7.4, along, 2.2, 0.3, GLOW)
