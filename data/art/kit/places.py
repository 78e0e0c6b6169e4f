"""Small places in and around the city, and the scaffolds of those that are being built."""
from math import cos, pi, sin

from .figures import truck, van, worker
from .materials import (CONCRETE, ASPHALT, DIRT, GRASS, STEEL, DARK, RUST, WOOD, CRATE, SAND, HAZARD, RED, WHITE,
                        LEAF, PINE, TRUNK, GLOW, paint)
from .parts import pad, lamp, barrel, crate, sandbags, tree, board, door, stair


def scaffold(s, reach=4.7, high=5.2, poles=4):
    """What stands around a building while people work on it: layers back and front."""
    plank = paint('#b58a52', 'planks', size=0.8)
    for layer, side in (('back', -1), ('front', 1)):
        s.layer = layer
        for i in range(poles):
            t = -reach + 2 * reach * i / (poles - 1)
            for x, y in ((t, side * reach), (side * reach, t)):
                s.drum(x, y, 0.1, 0.1, high, STEEL, sides=8)
        for z in (high * 0.42, high * 0.86):
            s.box(0, side * reach, z, reach * 2 + 0.7, 0.85, 0.14, plank)
            s.box(side * reach, 0, z, 0.85, reach * 2 + 0.7, 0.14, plank)
            s.beam((-reach, side * (reach + 0.4), z + 0.7), (reach, side * (reach + 0.4), z + 0.7), 0.07, 0.07, STEEL)
            s.beam((side * (reach + 0.4), -reach, z + 0.7), (side * (reach + 0.4), reach, z + 0.7), 0.07, 0.07, STEEL)
        step = 2 * reach / (poles - 1)
        s.beam((-reach, side * reach, 0.2), (-reach + step, side * reach, high * 0.42), 0.08, 0.08, RUST)
        s.beam((side * reach, reach - step, high * 0.42), (side * reach, reach, high * 0.86), 0.08, 0.08, RUST)
    s.box(-reach + step * 0.5, reach + 0.45, high * 0.42, step * 0.9, 0.06, 0.75, HAZARD)
    s.box(reach + 0.45, -reach + step * 1.5, high * 0.42, 0.06, step * 0.9, 0.75, HAZARD)
    crate(s, reach - 0.2, reach + 1.0, 0.05, 0.9, 20)
    barrel(s, reach - 1.4, reach + 1.2, 0.05, '#3f6f8a')
    s.layer = ''


def scaffold_large(s):
    scaffold(s, 8.6, 9.5, 6)


def helipad(s):
    s.box(0, 0, 0, 10, 10, 0.3, CONCRETE)
    s.drum(0, 0, 0.3, 4.3, 0.08, ASPHALT, sides=32)
    s.drum(0, 0, 0.38, 3.9, 0.03, paint('#e0a82c', dirt=0.2), sides=32)
    s.drum(0, 0, 0.41, 3.5, 0.03, ASPHALT, sides=32)
    for dx in (-1.1, 1.1):
        s.box(dx, 0, 0.44, 0.55, 3.2, 0.03, WHITE)
    s.box(0, 0, 0.44, 2.2, 0.55, 0.03, WHITE)
    for x, y in ((-4.5, -4.5), (4.5, -4.5), (-4.5, 4.5), (4.5, 4.5)):
        s.drum(x, y, 0.3, 0.22, 0.3, HAZARD, sides=10)
        s.ball(x, y, 0.7, 0.2, GLOW)
    s.drum(-4.2, -3.4, 0.3, 0.07, 4.0, STEEL, sides=6)
    s.rod((-4.2, -3.4, 4.1), (-2.6, -3.2, 3.8), 0.42, paint('#d8602e', 'stripes', second='#e9e2d0'), end=0.5)


def trader(s):
    """A travelling merchant: his truck, a striped roof, goods."""
    pad(s, DIRT, h=0.2)
    with s.at(-1.2, -1.9, 0.2, turn=0, scale=1.75):
        van(s, '#8a5a3a')
    for x, y in ((-3.4, 0.6), (1.6, 0.6), (-3.4, 3.4), (1.6, 3.4)):
        s.box(x, y, 0.2, 0.16, 0.16, 2.5, WOOD)
    s.wedge(-0.9, 2.0, 2.6, 5.8, 3.6, 0.9, paint('#2f7f86', 'stripes', size=1.0, second='#efe6d0'))
    s.box(-0.9, 2.6, 0.2, 4.2, 1.2, 1.0, CRATE)
    for i, colour in enumerate(('#c8452f', '#d9a230', '#7f9a3a', '#5b8fb0', '#c9c2a0', '#b86a35')):
        s.ball(-2.6 + i * 0.68, 2.6, 1.35, 0.3, paint(colour))
    board(s, 'trade', 3.9, 3.7, 1.0, 1.7, ground='#5a4a22')
    s.box(3.9, 3.6, 0.2, 0.2, 0.2, 1.0, WOOD)
    crate(s, 3.2, 0.8, 0.2, 1.3, 12)
    crate(s, 3.9, -0.8, 0.2, 1.0, 40)
    barrel(s, 3.6, -2.6, 0.2, '#c98c2a')
    lamp(s, -4.2, 4.2, 0.2)


def supply_truck(s):
    """It made it to the city, and is being unloaded."""
    pad(s, GRASS, h=0.2)
    with s.at(-0.5, -1.3, 0.2, turn=14, scale=1.62):
        truck(s, load='')
        for x, y, size in ((-1.75, -0.3, 0.9), (-0.75, 0.25, 1.0), (-0.1, -0.45, 0.7)):
            crate(s, x, y, 1.36, size, 8)
            s.box(x, y, 1.36, size * 1.03, size * 0.14, size * 0.93, RED)
        s.box(-0.75, 0.25, 2.28, 0.7, 0.3, 0.4, paint('#3f7d8f', dirt=0.1))         # its radio
        for x in (-0.92, -0.58):
            s.rod((x, 0.40, 2.48), (x, 0.43, 2.48), 0.13, DARK)
    for x, y, z, size, turn in ((-2.2, 2.6, 0.2, 1.7, 12), (-2.0, 2.6, 1.73, 1.2, 40), (0.1, 3.3, 0.2, 1.4, -20)):
        crate(s, x, y, z, size, turn)
        with s.at(x, y, z, turn=turn):
            s.box(0, 0, 0, size * 1.03, size * 0.14, size * 0.93, RED)
    barrel(s, 3.0, 2.6, 0.2)
    barrel(s, 2.2, 3.5, 0.2, '#c98c2a')


def lucky_wheel(s):
    """The house of the lucky draw, with its wheel on the roof."""
    pad(s, CONCRETE)
    s.box(-0.4, -1.2, 0.35, 6.8, 5.0, 2.6, paint('#7a3350', 'boards'))
    s.box(-0.4, -1.2, 2.95, 7.4, 5.6, 0.3, paint('#d8a53a', dirt=0.2))
    s.wedge(-0.4, 2.1, 2.1, 6.4, 1.5, 0.7, paint('#c23b30', 'stripes', size=0.8, second='#efe6d0'))
    door(s, -0.4, 1.34, 0.35, 1.5, 1.8, skin=GLOW)
    for x in (-2.6, 1.8):
        s.box(x, 1.34, 1.0, 1.2, 0.1, 0.9, GLOW)
    for x in (-1.2, 0.4):
        s.beam((x, -0.6, 3.2), (-0.4, -0.6, 5.9), 0.25, 0.25, DARK)
    s.rod((-0.4, -0.5, 5.9), (-0.4, -0.1, 5.9), 2.3, paint('#d8a53a', dirt=0.1), sides=28)
    for i in range(8):
        a = i * pi / 4 + pi / 8
        colour = ('#c23b30', '#efe6d0', '#2f7f86', '#efe6d0')[i % 4]
        s.rod((-0.4 + 1.25 * cos(a), -0.08, 5.9 + 1.25 * sin(a)), (-0.4 + 1.25 * cos(a), 0.06, 5.9 + 1.25 * sin(a)),
              0.62, paint(colour, dirt=0.05), sides=16)
        s.ball(-0.4 + 2.12 * cos(a), 0.0, 5.9 + 2.12 * sin(a), 0.15, GLOW)
    s.rod((-0.4, 0.0, 5.9), (-0.4, 0.3, 5.9), 0.42, GLOW, sides=14)
    lamp(s, 4.2, 4.2)
    lamp(s, -4.3, 4.2)
    barrel(s, 4.0, -1.4, colour='#7b5a35')


def last_line(s):
    """A road block: here the tower battles begin."""
    pad(s, ASPHALT, h=0.25)
    wall = paint('#8f9188', 'slabs')
    for x in (-3.3, 3.3):
        s.box(x, -1.0, 0.25, 2.3, 3.2, 3.3, wall, top=0.9)
        s.box(x, -1.0, 3.55, 2.5, 3.2, 0.3, HAZARD)
        s.drum(x, -1.0, 3.85, 0.95, 0.5, paint('#6f7448'), sides=14)
        s.ball(x, -1.0, 4.4, 0.85, paint('#7d8252'), rz=0.6)
        for dx in (-0.25, 0.25):
            s.rod((x + dx, -0.6, 4.5), (x + dx, 1.5, 4.75), 0.13, DARK)
    s.box(0, -1.0, 3.0, 4.6, 0.7, 0.7, HAZARD)
    board(s, 'death-skull', 0, -0.55, 2.6, 1.5, ground='#7c2f26', glow=0.5)
    s.beam((-2.0, 1.2, 1.4), (2.2, 1.2, 1.4), 0.22, 0.26, paint('#c23b30', 'stripes', size=0.9, second='#efe6d0'))
    for x in (-2.1, 2.2):
        s.box(x, 1.2, 0.25, 0.4, 0.4, 1.4, DARK)
    sandbags(s, -4.6, 2.6, -1.4, 2.6, 0.25, 3)
    sandbags(s, 1.4, 2.6, 4.6, 2.6, 0.25, 3)
    sandbags(s, 4.4, 0.6, 4.4, 2.2, 0.25, 3)
    barrel(s, -4.2, 3.9, 0.25, '#c98c2a')
    lamp(s, 4.4, 4.3, 0.25)


def building_site(s):
    """Closed ground: something is going to stand here."""
    s.box(0, 0, 0, 10, 10, 0.3, DIRT)
    s.box(-0.6, -0.6, 0.1, 5.4, 5.4, 0.35, CONCRETE)
    for x, y in ((-3, -3), (1.8, -3), (-3, 1.8), (1.8, 1.8)):
        s.box(x, y, 0.4, 0.5, 0.5, 1.9, CONCRETE)
        s.drum(x, y, 2.3, 0.08, 0.6, RUST, sides=6)
    for x0, y0, x1, y1 in ((-4.7, 4.7, 4.7, 4.7), (4.7, -4.7, 4.7, 4.7)):
        for i in range(4):
            x, y = x0 + (x1 - x0) * (i + 0.5) / 4, y0 + (y1 - y0) * (i + 0.5) / 4
            s.box(x, y, 0.7, 2.0 if y0 == y1 else 0.12, 0.12 if y0 == y1 else 2.0, 0.55, HAZARD)
            s.box(x, y, 0.2, 0.14, 0.14, 0.6, DARK)
    board(s, 'hammer-nails', 2.4, 4.9, 1.2, 1.7, ground='#8a5a1e')
    s.drum(3.2, -3.2, 0.3, 1.3, 0.8, SAND, top=0.1, sides=12)
    crate(s, 3.4, 0.6, 0.3, 1.1, 15)


def flag_post(s):
    """Where the army gathers under its flag."""
    s.drum(0, 0, 0, 2.0, 0.35, CONCRETE, sides=24)
    s.drum(0, 0, 0.35, 1.4, 0.3, paint('#a9a18c', 'brick'), sides=24)
    s.drum(0, 0, 0.6, 0.13, 9.4, STEEL, sides=8)
    s.ball(0, 0, 10.1, 0.28, paint('#f2b632', dirt=0.1, glow=0.1))
    for i in range(4):
        a, b = 0.12 + i * 1.05, 0.12 + (i + 1) * 1.05
        low, high = 0.16 * sin(i * 1.5), 0.16 * sin((i + 1) * 1.5)
        s.beam((a, low, 8.6 - i * 0.05), (b + 0.05, high, 8.55 - i * 0.05), 0.07, 2.3, paint('#b5382b', dirt=0.15))
    for i in range(6):
        a = i * pi / 3 + 0.3
        s.ball(2.3 * cos(a), 2.3 * sin(a), 0.25, 0.45, SAND, rz=0.24)


def help_desk(s):
    """A small office: its clerk has quests for people, and answers."""
    s.box(0, 0, 0, 4.4, 4.4, 0.2, CONCRETE)
    s.box(0, -0.3, 0.2, 3.0, 2.6, 2.3, paint('#4f7f95', 'boards'))
    s.box(0, 1.02, 1.0, 2.2, 0.12, 1.0, GLOW)
    s.box(0, 1.2, 0.85, 2.6, 0.5, 0.14, WOOD)
    s.gable(0, -0.3, 2.5, 3.7, 3.3, 1.0, paint('#c9852f', 'tiles'))
    board(s, 'scroll-quill', 0, 1.35, 2.35, 1.4, ground='#2f5f78', glow=0.6)
    lamp(s, 1.9, 1.9, 0.2, 2.4)
    with s.at(-1.2, 2.0, 0.2, turn=45):
        worker(s, 'stand')


def _signpost(s, icon, ground):
    s.drum(0, 0, 0, 1.3, 0.2, paint('#8f877a', 'rubble'), sides=9)
    for x in (-1.25, 1.25):
        s.box(x, 0, 0, 0.28, 0.28, 3.7, WOOD)
    s.box(0, 0.12, 1.5, 3.3, 0.22, 2.1, paint('#9a7142', 'planks'))
    board(s, icon, 0, 0.3, 1.62, 1.85, ground=ground, glow=0.4)
    s.gable(0, 0.05, 3.65, 3.9, 1.0, 0.6, paint('#7a4536', 'tiles'))
    for x, y in ((-1.7, 0.7), (1.6, 0.8), (0.2, 1.0)):
        s.ball(x, y, 0.15, 0.32, LEAF, rz=0.28)


def sign_to_island(s):
    _signpost(s, 'island', '#2f6f86')


def sign_to_city(s):
    _signpost(s, 'village', '#6e5a2a')


def sign_to_friends(s):
    _signpost(s, 'three-friends', '#3f6f4c')


def fir_with_lights(s):
    s.drum(0, 0, 0, 2.3, 0.3, WHITE, sides=20)
    s.drum(0, 0, 0.2, 0.4, 1.4, TRUNK, sides=10)
    for i in range(4):
        s.drum(0, 0, 1.0 + i * 1.5, 2.5 - i * 0.5, 2.3, PINE, top=0.12, sides=14)
    for i in range(26):
        a, up = i * 2.4, i / 26
        r = 2.35 * (1 - up) + 0.15
        colour = ('#e0452f', '#f2b632', '#5bb0d8', '#e9e2d0')[i % 4]
        s.ball(r * cos(a), r * sin(a), 1.5 + up * 5.4, 0.2, paint(colour, dirt=0, glow=0.6))
    s.ball(0, 0, 7.95, 0.42, GLOW)
    for x, y, colour in ((1.7, 1.2, '#c23b30'), (0.6, 2.0, '#2f7f86'), (-1.6, 1.6, '#d8a53a')):
        s.box(x, y, 0.3, 0.85, 0.85, 0.7, paint(colour))
        s.box(x, y, 0.3, 0.2, 0.88, 0.73, WHITE)


def card_office(s):
    """The month card's counter: small, solid, and proud of its gold."""
    pad(s, paint('#8d8a7c', 'slabs'))
    gold = paint('#e0ae3c', dirt=0.15, glow=0.08)
    s.box(-0.2, -0.6, 0.35, 6.2, 5.4, 3.0, paint('#3f5f6f', 'slabs'))
    for x, y in ((-3.2, 2.1), (2.8, 2.1), (2.8, -3.2)):
        s.drum(x, y, 0.35, 0.35, 3.0, gold, sides=14)
    s.box(-0.2, -0.6, 3.35, 7.2, 6.4, 0.4, gold)
    s.box(-0.2, -0.6, 3.75, 4.6, 4.0, 1.0, paint('#3f5f6f', 'slabs'), top=0.8)
    board(s, 'id-card', -0.2, 2.25, 3.7, 2.3, ink='#ffe9a8', ground='#7a5a1a', glow=0.7)
    s.box(-0.2, 2.15, 0.35, 2.0, 0.12, 2.1, GLOW)
    s.wedge(-0.2, 2.8, 2.5, 3.2, 1.4, 0.5, paint('#c23b30', 'stripes', size=0.7, second='#efe6d0'))
    stair(s, -0.2, 2.3, 0.35, 2.4, 2)
    lamp(s, 4.2, 4.2)
    tree(s, -4.1, 3.9, 0.35, 0.6)


def siren(s):
    s.drum(0, 0, 0, 1.6, 0.5, DARK, sides=24)
    s.drum(0, 0, 0.5, 1.35, 0.25, STEEL, sides=24)
    s.drum(0, 0, 0.75, 1.15, 1.0, paint('#ff4a32', dirt=0, glow=0.8), top=0.94, sides=24)
    s.ball(0, 0, 1.75, 1.1, paint('#ff5a3c', dirt=0, glow=0.9), rz=0.75)
