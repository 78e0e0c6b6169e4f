"""Solid heads for the puppets: a ball of radius 1 around the origin that looks along +x."""
from math import cos, sin

from .materials import DARK, STEEL, paint

EYE = paint('#f2ede0', dirt=0)
MOUTH = paint('#7c3f34', dirt=0)
LENS = paint('#2f6f86', dirt=0.05, glow=0.15)


def face(s, skin, eyes='#4a3524', brow='#3a2a1e', stern=0.12, soft=False):
    """A head; `stern` lowers the brows, `soft` makes it finer."""
    flesh, fine = paint(skin, dirt=0.05), 0.72 if soft else 1.0
    s.flesh = 1
    s.ball(0, 0, 0.08, 0.95, flesh, ry=0.86, rz=1.02)
    s.ball(0.22, 0, -0.42, 0.72, flesh, ry=0.62 if soft else 0.70, rz=0.62 if soft else 0.68)
    s.ball(0.56, 0, -0.86, 0.28, flesh, ry=0.26 * fine, rz=0.2)
    s.ball(0.95, 0, -0.20, 0.16 * fine, flesh, ry=0.13 * fine, rz=0.14 * fine)
    s.rod((0.84, 0, 0.20), (1.0, 0, -0.18), 0.085 * fine, flesh, end=1.2)
    for side in (-1, 1):
        s.ball(0.93, side * 0.09 * fine, -0.24, 0.09 * fine, flesh)
        s.ball(-0.05, side * 0.86, -0.08, 0.2, flesh, ry=0.1, rz=0.26)
        s.ball(0.42, side * 0.40, -0.16, 0.36, flesh, ry=0.34, rz=0.34)
    s.rod((0, 0, -0.6), (-0.12, 0, -1.7), 0.40 if soft else 0.50, flesh)
    s.flesh = 0
    for side in (-1, 1):
        s.ball(0.77, side * 0.33, 0.05, 0.17, EYE, ry=0.20, rz=0.15)
        s.ball(0.885, side * 0.315, 0.045, 0.075, paint(eyes, dirt=0), ry=0.095, rz=0.105)
        s.ball(0.94, side * 0.31, 0.045, 0.03, paint('#111111', dirt=0), ry=0.05, rz=0.055)
        s.ball(0.955, side * 0.31 + 0.035, 0.09, 0.02, EYE)
        s.ball(0.765, side * 0.33, 0.15, 0.19, flesh, ry=0.235, rz=0.085)
        if soft:
            s.rod((0.95, side * 0.16, 0.115), (0.84, side * 0.55, 0.13), 0.022, paint('#1c1512', dirt=0))
        s.rod((0.92, side * 0.13, 0.30 - stern), (0.80, side * 0.56, 0.34), 0.04 if soft else 0.06,
              paint(brow, dirt=0), end=0.6)
    s.ball(0.875, 0, -0.535, 0.05, MOUTH, ry=0.21, rz=0.03)
    s.ball(0.865, 0, -0.595, 0.06, paint('#b5564c' if soft else '#b06a58', dirt=0), ry=0.16, rz=0.045)


def hair(s, colour, style='short'):
    strands = paint(colour, 'leaves', size=0.5, dirt=0.1)
    s.flesh = 3
    if style != 'mohawk':
        s.ball(-0.14, 0, 0.28, 0.96, strands, ry=0.92, rz=0.93)
    if style == 'short':
        s.ball(0.38, 0.1, 0.86, 0.5, strands, ry=0.66, rz=0.26)
    elif style == 'long':
        for side in (-1, 1):
            s.ball(-0.16, side * 0.78, -0.35, 0.5, strands, ry=0.24, rz=1.05)
        s.ball(-0.5, 0, -0.5, 0.6, strands, ry=0.86, rz=1.2)
        s.ball(0.42, -0.34, 0.72, 0.5, strands, ry=0.5, rz=0.34)
        s.ball(0.46, 0.34, 0.74, 0.46, strands, ry=0.5, rz=0.32)
    elif style == 'tail':
        s.ball(-0.95, 0, 0.55, 0.3, strands)
        s.ball(-1.2, 0, 0.0, 0.26, strands, rz=0.7)
        s.ball(0.40, 0.2, 0.80, 0.5, strands, ry=0.6, rz=0.26)
    elif style == 'mohawk':
        for i in range(6):
            a = 0.55 + i * 0.34
            s.ball(0.75 * cos(a), 0, 0.2 + 1.0 * sin(a), 0.3, strands, ry=0.12, rz=0.4)
    s.flesh = 0


def helmet(s, colour='#66704a', goggles=True):
    shell = paint(colour, 'camo' if goggles else 'plain', size=0.35, dirt=0.3)
    s.ball(-0.05, 0, 0.30, 1.10, shell, ry=1.03, rz=1.0, above=0.06)
    s.drum(-0.04, 0, 0.30, 1.16, 0.10, shell, sides=28)
    for side in (-1, 1):
        s.beam((0.12, side * 0.93, 0.3), (0.42, side * 0.52, -0.98), 0.09, 0.05, DARK)
    if goggles:
        s.drum(-0.05, 0, 0.60, 1.07, 0.17, DARK, sides=28)
        for side in (-1, 1):
            s.rod((0.80, side * 0.33, 0.66), (1.10, side * 0.37, 0.70), 0.28, DARK, sides=16)
            s.rod((1.08, side * 0.37, 0.70), (1.12, side * 0.375, 0.70), 0.21, LENS, sides=16)


def cap(s, colour='#7a2f27', badge='#e5b545', beret=False):
    cloth = paint(colour, dirt=0.2)
    if beret:
        s.drum(0, 0, 0.52, 0.98, 0.2, paint('#2f2a26'), sides=26)
        s.ball(-0.1, 0.22, 0.84, 1.05, cloth, ry=1.15, rz=0.42)
        s.ball(0.86, -0.34, 0.82, 0.08, paint(badge, glow=0.2), ry=0.16, rz=0.18)
    else:
        s.drum(0, 0, 0.48, 0.99, 0.34, cloth, sides=26)
        s.ball(-0.02, 0, 0.86, 1.16, cloth, ry=1.12, rz=0.34)
        s.ball(0.86, 0, 0.44, 0.62, paint('#1f2224', dirt=0.05), ry=0.74, rz=0.07)
        s.ball(1.02, 0, 0.70, 0.06, paint(badge, glow=0.2), ry=0.17, rz=0.17)


def hood(s, colour='#5b4a38'):
    cloth = paint(colour, dirt=0.4)
    s.flesh = 2
    s.ball(-0.30, 0, 0.20, 1.12, cloth, ry=1.08, rz=1.18)
    s.ball(-0.75, 0, 0.75, 0.62, cloth)
    for side in (-1, 1):
        s.ball(-0.1, side * 0.80, -0.5, 0.62, cloth, ry=0.26, rz=1.0)
    s.flesh = 0


def gas_mask(s):
    rubber = paint('#3c443f', dirt=0.2)
    s.ball(0.36, 0, -0.20, 0.80, rubber, ry=0.84, rz=0.90)
    for side in (-1, 1):
        s.rod((0.86, side * 0.36, 0.10), (1.12, side * 0.42, 0.10), 0.30, STEEL, sides=18)
        s.rod((1.08, side * 0.41, 0.10), (1.15, side * 0.425, 0.10), 0.23, paint('#e0a03a', dirt=0.05, glow=0.35),
              sides=18)
    s.rod((0.86, 0, -0.50), (1.42, 0, -0.72), 0.30, DARK, sides=16)
    s.rod((1.36, 0, -0.70), (1.46, 0, -0.74), 0.34, STEEL, sides=16)


def zombie_face(s, skin='#8fa46a'):
    flesh, dark = paint(skin, 'rubble', size=1.4, dirt=0.2), paint('#3a1a16', dirt=0)
    tooth = paint('#e0d8b0', dirt=0.1)
    s.flesh = 1
    s.ball(0, 0, 0.08, 0.93, flesh, ry=0.82, rz=1.02)
    s.ball(0.24, 0.05, -0.52, 0.66, flesh, ry=0.55, rz=0.62)
    for side in (-1, 1):
        s.ball(-0.05, side * 0.82, -0.08, 0.17, flesh, ry=0.1, rz=0.24)
        s.ball(0.62, side * 0.46, -0.16, 0.24, flesh, ry=0.2, rz=0.14)
        s.rod((0.92, side * 0.12, 0.24), (0.74, side * 0.62, 0.42), 0.10, flesh)
    s.rod((0, 0, -0.6), (-0.12, 0, -1.7), 0.40, flesh)
    s.flesh = 0
    s.ball(0.90, 0, -0.14, 0.10, dark, ry=0.10, rz=0.13)
    for side in (-1, 1):
        s.ball(0.78, side * 0.33, 0.09, 0.16, dark, ry=0.23, rz=0.19)
        s.ball(0.87, side * 0.32, 0.08, 0.10, paint('#ffe25a', dirt=0, glow=0.9), ry=0.11, rz=0.11)
        s.ball(0.95, side * 0.32, 0.08, 0.03, dark, ry=0.04, rz=0.045)
    s.ball(0.80, 0, -0.64, 0.14, dark, ry=0.36, rz=0.24)
    for i in range(6):
        s.box(0.93 - abs(i - 2.5) * 0.02, -0.25 + i * 0.1, -0.53 - 0.03 * (i % 2), 0.07, 0.07, 0.14, tooth, top=0.6)
        s.box(0.91 - abs(i - 2.5) * 0.02, -0.23 + i * 0.09, -0.86, 0.07, 0.06, 0.12, tooth, top=0.6)
    s.ball(0.50, 0.50, 0.56, 0.26, paint('#8a2a22', 'rubble', dirt=0), rz=0.18)
