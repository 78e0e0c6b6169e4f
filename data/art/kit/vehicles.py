"""The ten tiers of Vehicles, from a buggy of scrap to a fortress on tracks; each stands on the origin and faces +x."""
from .figures import FLASH
from .materials import CRATE, DARK, HAZARD, RED, RUST, STEEL, WHITE, paint

TYRE = paint('#2c2e31', dirt=0.2)
PANE = paint('#4f8396', dirt=0.05)
TREAD = paint('#3c3f42', 'boards', size=0.5)


def wheels(s, xs, y, r, hub=STEEL):
    for x in xs:
        for side in (-y, y):
            s.rod((x, side - r * 0.42, r), (x, side + r * 0.42, r), r, TYRE, sides=16)
            s.rod((x, side - r * 0.46, r), (x, side + r * 0.46, r), r * 0.5, hub, sides=10)


def tracks(s, x, length, y, r=0.45):
    count = round(length / (r * 2.1))
    for side in (-y, y):
        s.box(x, side, 0, length - r * 2, r * 1.4, r * 2, TREAD)
        for end in (-1, 1):
            at = x + end * (length / 2 - r)
            s.rod((at, side - r * 0.7, r), (at, side + r * 0.7, r), r, TREAD, sides=14)
        for i in range(count):
            at = x + (i / (count - 1) - 0.5) * (length - r * 2)
            s.rod((at, side - r * 0.76, r), (at, side + r * 0.76, r), r * 0.66, STEEL, sides=10)


def lamps(s, x, y, z):
    for side in (-y, y):
        s.ball(x, side, z, 0.17, FLASH)


def cab(s, x, z, length, wide, high, body):
    s.box(x, 0, z, length, wide, high, PANE, top=0.82)
    s.box(x, 0, z + high, length * 0.86, wide * 0.86, 0.1, body)
    for a in (-1, 1):
        for b in (-1, 1):
            s.beam((x + a * length / 2, b * wide / 2, z), (x + a * length * 0.41, b * wide * 0.41, z + high), 0.13, 0.13, body)


def machine_gun(s, x, z):
    s.rod((x, 0, z - 0.9), (x, 0, z), 0.08, DARK, sides=6)
    s.box(x, 0, z - 0.1, 0.8, 0.26, 0.28, DARK)
    s.rod((x, 0, z + 0.05), (x + 1.5, 0, z + 0.16), 0.075, DARK, sides=8)
    s.box(x + 0.45, 0, z - 0.3, 0.07, 0.9, 0.66, STEEL)


def turret(s, x, z, r, reach, body, barrels=(0,), sides=12):
    s.drum(x, 0, z, r, r * 0.72, body, top=0.76, sides=sides)
    s.drum(x - r * 0.2, 0, z + r * 0.72, r * 0.34, 0.14, DARK, sides=12)
    for y in barrels:
        s.rod((x, y, z + r * 0.36), (x + reach, y, z + r * 0.56), r * 0.14, DARK)
        s.rod((x + reach - 0.35, y, z + r * 0.54), (x + reach, y, z + r * 0.56), r * 0.2, STEEL)


def plough(s, x, wide, high=0.9):
    s.wedge(x, 0, 0.15, wide, 0.8, high, HAZARD, turn=-1)


def buggy(s, colour='#d9822f'):
    body = paint(colour, 'ribbed')
    wheels(s, [1.25], 0.9, 0.45)
    wheels(s, [-1.0], 0.95, 0.66, RED)
    s.box(0.2, 0, 0.4, 2.9, 1.2, 0.4, body)
    s.wedge(1.1, 0, 0.8, 1.15, 1.2, 0.35, body, turn=-1)
    s.box(-0.45, 0, 0.8, 0.25, 0.9, 0.75, paint('#6b4a2c'))
    s.box(-1.15, 0, 0.8, 0.8, 0.8, 0.55, STEEL)
    for y in (-0.56, 0.56):
        for a, b in (((0.7, y, 0.8), (0.2, y, 1.9)), ((0.2, y, 1.9), (-0.7, y, 1.9)), ((-0.7, y, 1.9), (-1.4, y, 0.8))):
            s.rod(a, b, 0.07, RED, sides=8)
        s.rod((-1.3, y / 2, 1.2), (-1.7, y / 2, 2.0), 0.1, DARK, sides=8)
    for x in (0.2, -0.7):
        s.rod((x, -0.56, 1.9), (x, 0.56, 1.9), 0.07, RED, sides=8)
    lamps(s, 1.7, 0.38, 0.75)


def pickup(s, colour='#b8432f'):
    body = paint(colour, dirt=0.35)
    wheels(s, [-1.25, 1.3], 0.82, 0.5)
    s.box(0, 0, 0.45, 4.1, 1.7, 0.75, body)
    cab(s, 0.25, 1.2, 1.5, 1.6, 0.7, body)
    s.box(-1.3, 0, 1.15, 1.3, 1.4, 0.07, DARK)
    s.box(-1.3, 0.25, 1.1, 0.8, 0.8, 0.7, CRATE)
    s.drum(-1.5, -0.45, 1.1, 0.3, 0.75, paint('#3f6d94'), sides=12)
    s.box(2.1, 0, 0.4, 0.2, 1.8, 0.25, STEEL)
    s.box(2.04, 0, 0.72, 0.08, 0.8, 0.36, DARK)
    lamps(s, 2.02, 0.62, 0.92)


def jeep(s, colour='#7d8a4e'):
    body = paint(colour, dirt=0.3)
    wheels(s, [-1.05, 1.15], 0.85, 0.52, body)
    s.box(0, 0, 0.5, 3.4, 1.55, 0.62, body)
    s.box(1.1, 0, 1.1, 1.2, 1.2, 0.2, body, top=0.9)
    s.box(-0.55, 0, 1.1, 1.8, 1.3, 0.04, DARK)
    s.box(0.42, 0, 1.15, 0.1, 1.5, 0.68, body)
    s.box(0.45, 0, 1.35, 0.1, 1.3, 0.4, PANE)
    s.box(1.7, 0, 0.65, 0.08, 0.7, 0.5, DARK)
    machine_gun(s, -0.7, 2.15)
    lamps(s, 1.7, 0.55, 0.95)


def armoured_van(s, colour='#5a7590'):
    body = paint(colour, 'slabs', size=0.45)
    wheels(s, [-1.25, 1.25], 0.88, 0.5)
    s.box(-0.45, 0, 0.45, 3.0, 1.85, 1.85, body, top=0.93)
    s.box(1.45, 0, 0.45, 1.1, 1.75, 0.9, body)
    s.box(0.99, 0, 1.55, 0.1, 1.4, 0.4, PANE)
    for y in (-0.9, 0.9):
        s.box(-0.3, y, 1.6, 1.9, 0.06, 0.16, DARK)
        s.box(-0.45, y, 1.05, 2.9, 0.1, 0.22, HAZARD)
    s.box(0.4, 0, 2.3, 0.3, 1.0, 0.18, paint('#ff5a48', glow=0.7, dirt=0))
    plough(s, 2.35, 1.9, 0.7)
    lamps(s, 2.0, 0.6, 1.1)


def half_track(s, colour='#b39c66'):
    body = paint(colour, 'camo')
    wheels(s, [1.6], 0.85, 0.5, body)
    tracks(s, -0.8, 2.9, 0.85)
    s.box(-0.7, 0, 0.8, 3.2, 2.0, 1.0, body, top=0.92)
    s.box(-0.9, 0, 1.8, 2.3, 1.5, 0.03, DARK)
    s.box(1.5, 0, 0.6, 1.6, 1.4, 0.85, body, top=0.82)
    s.box(0.82, 0, 1.52, 0.08, 1.3, 0.16, DARK)
    machine_gun(s, 0.1, 2.35)
    lamps(s, 2.25, 0.5, 1.0)


def battle_truck(s, colour='#8a3a2e'):
    body = paint(colour, dirt=0.4)
    wheels(s, [-1.7, -0.55, 1.55], 0.95, 0.56)
    s.box(0, 0, 0.6, 4.7, 1.7, 0.35, DARK)
    s.box(1.45, 0, 0.8, 1.8, 1.8, 0.8, body)
    cab(s, 1.0, 1.6, 1.1, 1.7, 0.7, body)
    s.box(-1.0, 0, 0.95, 2.7, 2.0, 1.2, RUST)
    turret(s, -1.0, 2.15, 0.75, 1.9, STEEL, (-0.2, 0.2))
    for y in (-0.95, 0.95):
        s.rod((0.4, y, 1.0), (0.4, y, 2.8), 0.1, STEEL, sides=8)
    plough(s, 2.7, 2.2)
    lamps(s, 2.35, 0.62, 1.35)


def _hull(s, length, wide, body, r=0.45):
    tracks(s, 0, length, wide / 2 - r * 0.6, r)
    s.box(0, 0, r * 0.8, length - 0.3, wide - r * 2.6, r * 1.4, body)
    s.box(0, 0, r * 2, length - 0.2, wide + 0.2, r * 1.1, body, top=0.86)
    lamps(s, length / 2 - 0.25, wide * 0.3, r * 2.5)
    return r * 3.1


def light_tank(s, colour='#86935a'):
    body = paint(colour, dirt=0.3)
    turret(s, 0, _hull(s, 3.5, 2.2, body), 0.85, 1.9, body)
    s.rod((-0.5, 0.4, 1.8), (-0.7, 0.4, 3.0), 0.03, DARK, sides=6)


def assault_tank(s, colour='#b89f68'):
    body = paint(colour, 'camo')
    top = _hull(s, 4.4, 2.6, body)
    turret(s, -0.2, top, 1.15, 2.9, body, sides=6)
    for y in (-1.15, 1.15):
        s.box(-0.4, y, top + 0.35, 1.1, 0.5, 0.5, DARK)
        s.rod((0.1, y, top + 0.6), (0.5, y, top + 0.6), 0.2, RED, end=0.1)


def heavy_tank(s, colour='#66757e'):
    body = paint(colour, 'camo')
    top = _hull(s, 4.8, 3.1, body, 0.55)
    turret(s, -0.3, top, 1.45, 3.2, body, (-0.36, 0.36), 8)
    for y in (-1.7, 1.7):
        s.box(0, y, 0.7, 4.0, 0.1, 0.5, body)
    plough(s, 2.7, 3.0, 0.8)


def land_fortress(s, colour='#565a62'):
    body = paint(colour, 'slabs', size=0.5)
    top = _hull(s, 5.6, 3.7, body, 0.62)
    s.box(-0.7, 0, top, 3.2, 2.8, 1.1, body, top=0.86)
    s.box(-0.7, 0, top + 0.25, 3.15, 2.76, 0.25, RED)
    turret(s, -0.7, top + 1.1, 1.25, 3.3, paint('#d0a040'), (-0.45, 0, 0.45), 8)
    for y in (-1.05, 1.05):
        with s.at(0, y, 0):
            turret(s, 1.6, top, 0.62, 1.5, body)
        s.drum(-2.3, y, top, 0.22, 2.0, DARK, sides=10)
    plough(s, 3.1, 3.7, 1.1)


def black_mammoth(s):
    """The one that nobody builds."""
    body, gold = paint('#3d434b', 'camo'), paint('#d0a040')
    top = _hull(s, 5.4, 3.5, body, 0.62)
    turret(s, -0.4, top, 1.75, 3.5, body, (-0.42, 0.42), 8)
    s.drum(-0.4, 0, top, 1.86, 0.3, gold, sides=8)
    for y in (-1, 1):
        s.box(0, y * 1.9, 0.7, 4.6, 0.12, 0.55, gold)
        s.rod((2.4, y * 1.0, 1.0), (4.3, y * 1.35, 0.8), 0.2, WHITE, end=0.5)              # tusks
        s.rod((4.3, y * 1.35, 0.8), (5.0, y * 0.9, 1.6), 0.11, WHITE, end=0.1)
