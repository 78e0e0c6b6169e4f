"""Who and what the holidays bring: a jester, a present with legs, a snowman, a shooting gallery, masks."""
from math import cos, pi, sin

from . import figures
from .materials import DARK, paint
from .things import GOLD, gift


def _hat_of(s, action, phase, draw):
    """Puts something on the head of a person who stands or sways; who falls loses it."""
    if action != 'die':
        with s.at(0.14, 0, 1.82 + 0.03 * sin(phase * 2 * pi)):
            draw()


def jester(s, action='stand', phase=0.0):
    """Red and yellow, with a cap of three bells."""
    figures.person(s, action, phase, cloth='#c23b30', armour='#e0a92e', skin='#e9dcc0', helmet='', weapon='', pack=False)

    def cap():
        for i, colour in enumerate(('#c23b30', '#e0a92e', '#7a3fa0')):
            a = i * 2 * pi / 3 + phase * 0.6
            tip = 0.42 * cos(a), 0.42 * sin(a), 0.3
            s.rod((0, 0, 0), tip, 0.2, paint(colour, dirt=0.05), end=0.25, sides=8)
            s.ball(*tip, 0.08, GOLD)
    _hat_of(s, action, phase, cap)


def presents(s, action='stand', phase=0.0):
    """Three presents in a heap; a visitor leaves them a little lower."""
    low = 0.5 if action == 'die' else 1
    hop = 0.06 * abs(sin(phase * 2 * pi)) if action == 'stand' else 0
    for x, y, turn, size, colour in ((0.55, 0.45, 12, 0.36, '#c23b30'), (-0.5, 0.5, -20, 0.3, '#3f74b5'), (0, -0.5, 35, 0.34, '#4f8a3a')):
        with s.at(x, y, hop * (colour == '#c23b30'), turn=turn, scale=size * low):
            gift(s, colour)


def snowman(s, hit=False):
    """Three balls of snow in a city's helmet; one that was hit leans back."""
    snow = paint('#eaf2f6', 'leaves', size=3, dirt=0.08)
    with s.at(tilt=-14 if hit else 0):
        for z, r in ((1.5, 1.7), (3.7, 1.25), (5.5, 0.9)):
            s.ball(0, 0, z, r, snow)
        s.drum(0, 0, 6.0, 0.95, 0.7, paint('#5d6845', dirt=0.2), top=0.6, sides=16)
        s.drum(0, 0, 6.0, 1.15, 0.12, paint('#4d5638', dirt=0.2), sides=16)
        s.rod((0.8, 0, 5.5), (1.9, 0, 5.4), 0.2, paint('#e0762a', dirt=0.05), end=0.1, sides=8)
        for side in (-0.34, 0.34):
            s.ball(0.78, side, 5.85, 0.13, DARK)
            s.rod((0.2, side * 3.2, 4.0), (0.9, side * 7.4, 5.2 if not hit else 6.4), 0.12, paint('#5a4434'), end=0.5, sides=6)
        for z in (3.3, 4.0):
            s.ball(1.2, 0, z, 0.14, DARK)
        s.drum(0, 0, 4.6, 1.0, 0.4, paint('#b5382b', dirt=0.1), sides=16)


def snowman_hit(s):
    snowman(s, True)


def pumpkin(s):
    """A lantern with a grin."""
    skin, light = paint('#d9772a', dirt=0.08), paint('#ffd36a', glow=1.0, dirt=0)
    for i in range(8):
        a = i * pi / 4
        s.ball(0.75 * cos(a), 0.75 * sin(a), 1.2, 1.0, skin, rz=1.25)
    s.rod((0, 0, 2.3), (0.2, 0, 3.0), 0.22, paint('#5f7a3a'), end=0.7, sides=8)
    for side in (-0.5, 0.5):
        s.ball(1.62, side, 1.6, 0.24, light)
    for i in range(5):
        s.ball(1.7 - 0.06 * abs(i - 2) ** 2, (i - 2) * 0.3, 0.8 + 0.05 * abs(i - 2) ** 2, 0.17, light)


def goal(s):
    """Pipes and a net, open towards x."""
    white, net = paint('#efe9da', dirt=0.3), paint('#c9c4b4', dirt=0.3)
    for y in (-3, 3):
        s.rod((0, y, 0), (0, y, 2.6), 0.14, white)
        s.rod((0, y, 2.6), (-1.6, y, 0), 0.05, net)
    s.rod((0, -3, 2.6), (0, 3, 2.6), 0.14, white)
    for i in range(1, 10):
        s.rod((0, i * 0.6 - 3, 2.6), (-1.6, i * 0.6 - 3, 0), 0.03, net, sides=6)
    for i in range(1, 5):
        s.rod((-0.32 * i, -3, 2.6 - 0.52 * i), (-0.32 * i, 3, 2.6 - 0.52 * i), 0.03, net, sides=6)


def ball(s):
    """A football: white, with dark patches."""
    s.ball(0, 0, 1.2, 1.2, paint('#f0efe8', dirt=0.12))
    for i in range(6):
        a = i * pi / 3
        s.ball(0.98 * cos(a), 0.98 * sin(a), 1.2 + (0.5 if i % 2 else -0.4), 0.34, DARK)
    s.ball(0, 0, 2.3, 0.36, DARK)
