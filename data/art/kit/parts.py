"""What buildings are made of and what stands around them: walls, roofs, doors, lamps, barrels, trees."""

from . import icons
from .materials import (CONCRETE, ASPHALT, STEEL, DARK, RIBBED, CRATE, SAND, RED, WHITE, LEAF, PINE, TRUNK, GLOW,
                        paint, sign)


def pad(s, ground=CONCRETE, w=10, d=10, h=0.35):
    """The plot's floor; out in the wild (scene.bare) there is none."""
    if not s.bare:
        s.box(0, 0, 0, w, d, h, ground)


def block(s, x, y, z, w, d, h, wall, floor=None, trim=0.3):
    """A flat-roofed house with a low wall around the roof."""
    s.box(x, y, z, w, d, h, wall)
    edge = paint('#8e8b80', 'plain')
    top = z + h
    s.box(x, y, top, w, d, 0.08, floor or ASPHALT)
    for sx, sy, sw, sd in ((0, d / 2, w, trim), (0, -d / 2, w, trim), (w / 2, 0, trim, d), (-w / 2, 0, trim, d)):
        s.box(x + sx, y + sy, top - 0.15, sw + (trim if sd == trim else 0), sd, 0.6, edge)


def hut(s, x, y, z, w, d, h, wall, roof, rise, along='x', eaves=0.6):
    s.box(x, y, z, w, d, h, wall)
    s.gable(x, y, z + h, w + eaves, d + eaves, rise, roof, along)


def vault(s, x, y, z, length, r, skin, along='x', front=None):
    """A half-round hangar lying along x or y, with a front wall."""
    a = (length / 2, 0) if along == 'x' else (0, length / 2)
    s.rod((x - a[0], y - a[1], z), (x + a[0], y + a[1], z), r, skin, sides=24)
    if front:
        s.rod((x + a[0], y + a[1], z), (x + a[0] * 1.02, y + a[1] * 1.02, z), r * 0.93, front, sides=24)


def lamp(s, x=0, y=0, z=0.35, h=3.0):
    s.drum(x, y, z, 0.09, h, DARK, sides=8)
    s.box(x, y, z + h, 0.5, 0.5, 0.18, DARK)
    s.box(x, y, z + h - 0.14, 0.36, 0.36, 0.14, GLOW)


def flag(s, x=0, y=0, z=0, colour='#b5382b', h=5.0):
    s.drum(x, y, z, 0.08, h, STEEL, sides=8)
    s.beam((x, y + 0.05, z + h - 0.6), (x + 1.0, y + 0.2, z + h - 0.75), 0.05, 1.1, paint(colour, dirt=0.2))
    s.beam((x + 0.95, y + 0.2, z + h - 0.75), (x + 1.9, y - 0.1, z + h - 0.65), 0.05, 1.05, paint(colour, dirt=0.2))


def fence(s, x0, y0, x1, y1, z=0.35, h=1.5, net=True):
    length = max(abs(x1 - x0), abs(y1 - y0))
    count = max(int(length / 2), 1)
    for i in range(count + 1):
        s.drum(x0 + (x1 - x0) * i / count, y0 + (y1 - y0) * i / count, z, 0.08, h + 0.15, DARK, sides=6)
    for up in (0.35, 0.7, 1.0) if net else (1.0,):
        s.beam((x0, y0, z + h * up), (x1, y1, z + h * up), 0.05, 0.07, STEEL)


def barrel(s, x=0, y=0, z=0.35, colour='#a8432b'):
    s.drum(x, y, z, 0.42, 1.05, paint(colour, 'plain', dirt=0.5), sides=14)
    s.drum(x, y, z + 0.33, 0.45, 0.07, paint(colour, dirt=0.6), sides=14)
    s.drum(x, y, z + 0.68, 0.45, 0.07, paint(colour, dirt=0.6), sides=14)


def crate(s, x=0, y=0, z=0.35, size=1.0, turn=0):
    with s.at(x, y, z, turn=turn):
        s.box(0, 0, 0, size, size, size * 0.9, CRATE)


def sandbags(s, x0, y0, x1, y1, z=0.35, rows=2):
    count = max(int(max(abs(x1 - x0), abs(y1 - y0)) / 0.75), 1)
    wide = abs(x1 - x0) > abs(y1 - y0)
    for row in range(rows):
        for i in range(count):
            t = (i + 0.5 + (row % 2) * 0.35) / count
            s.ball(x0 + (x1 - x0) * t, y0 + (y1 - y0) * t, z + 0.2 + row * 0.34, 0.46 if wide else 0.3, SAND,
                   ry=0.3 if wide else 0.46, rz=0.22)


def tree(s, x=0, y=0, z=0.35, size=1.0, kind='round'):
    s.drum(x, y, z, 0.16 * size, 1.2 * size, TRUNK, top=0.7, sides=8)
    if kind == 'pine':
        for i in range(3):
            s.drum(x, y, z + (0.7 + i * 0.9) * size, (1.05 - i * 0.25) * size, 1.4 * size, PINE, top=0.05, sides=10)
    else:
        for dx, dy, dz, r in ((0, 0, 1.9, 0.95), (0.55, 0.1, 1.5, 0.6), (-0.4, 0.45, 1.55, 0.62), (0, -0.4, 2.3, 0.6)):
            s.ball(x + dx * size, y + dy * size, z + dz * size, r * size, LEAF)


def dish(s, x, y, z, r=1.2, turn=215):
    s.drum(x, y, z, 0.12, 0.9, STEEL, sides=8)
    with s.at(x, y, z + 1.0, turn=turn, tilt=50):
        s.drum(0, 0, 0, r * 0.35, r * 0.35, WHITE, top=2.8, sides=20)
        s.drum(0, 0, r * 0.36, r * 0.92, 0.02, paint('#a9b2b4', dirt=0.2), sides=20)
        s.rod((0, 0, 0), (0, 0, r * 0.95), 0.05, DARK)
        s.ball(0, 0, r * 0.95, 0.12, RED)


def cooler(s, x, y, z, size=1.0):
    """Air conditioner on a roof."""
    s.box(x, y, z, size, size * 0.8, size * 0.6, RIBBED)
    s.drum(x, y, z + size * 0.6, size * 0.28, 0.08, DARK, sides=12)


def board(s, icon, x, y, z, size=1.6, ink='#f0e6cc', ground='#7c2f26', side='left', glow=0.35):
    """A sign with the building's emblem on a wall that faces left (+y) or right (+x)."""
    skin = sign(icons.mask(icon, 96), ink, ground, glow)
    if side == 'left':
        s.box(x, y, z, size, 0.16, size, skin)
    else:
        s.box(x, y, z, 0.16, size, size, skin)


def door(s, x, y, z, w=1.2, h=1.9, side='left', skin=None):
    skin = skin or paint('#5a4632', 'planks', size=0.6)
    frame = paint('#c8c1ac')
    if side == 'left':
        s.box(x, y, z, w + 0.3, 0.1, h + 0.18, frame)
        s.box(x, y + 0.05, z, w, 0.1, h, skin)
    else:
        s.box(x, y, z, 0.1, w + 0.3, h + 0.18, frame)
        s.box(x + 0.05, y, z, 0.1, w, h, skin)


def shutter(s, x, y, z, w, h, side='left', colour='#8d9794'):
    door(s, x, y, z, w, h, side, paint(colour, 'boards', size=0.5))


def stair(s, x, y, z, w=2.0, steps=3, side='left'):
    for i in range(steps):
        depth = (steps - i) * 0.4
        if side == 'left':
            s.box(x, y + depth / 2, z + i * 0.22, w, depth, 0.22, CONCRETE)
        else:
            s.box(x + depth / 2, y, z + i * 0.22, depth, w, 0.22, CONCRETE)


def chimney(s, x, y, z, r, h, bands=True):
    s.drum(x, y, z, r, h, paint('#a9583f', 'brick'), top=0.72, sides=18)
    if bands:
        s.drum(x, y, z + h * 0.80, r * 0.80, h * 0.07, WHITE, sides=18)
        s.drum(x, y, z + h * 0.93, r * 0.77, h * 0.07, WHITE, sides=18)
