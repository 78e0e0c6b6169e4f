"""The comic at the start: panels in flat ink, each with a sky, silhouettes in a few depths, and one light.

A panel's points count from its middle, y down, for windows cut panels at their edges: what matters stands near the middle.
"""
import io
import random
import subprocess
from math import cos, pi, sin

import numpy as np
from PIL import Image

from . import portraits
from .painters import painter
from .plates import blur, mix, over, resize, rgb

INK = '#0b0f14'


class Panel:
    """An SVG drawing of w x h points around 0,0."""

    def __init__(self, w, h, seed=1):
        self.w, self.h, self.marks, self.defs, self.dice = w, h, [], [], random.Random(seed)

    def put(self, mark):
        self.marks.append(mark)

    def _def(self, text):
        self.defs.append(text.replace('ID', f'd{len(self.defs)}'))
        return f'url(#d{len(self.defs) - 1})'

    def sky(self, *colours, top=None, low=None):
        """From the upper edge down."""
        top, low = top if top is not None else -self.h / 2, low if low is not None else self.h / 2
        stops = ''.join(f'<stop offset="{i / max(len(colours) - 1, 1):.2f}" stop-color="{c}"/>' for i, c in enumerate(colours))
        fill = self._def(f'<linearGradient id="ID" gradientUnits="userSpaceOnUse" x1="0" y1="{top}" x2="0" y2="{low}">{stops}</linearGradient>')
        self.put(f'<rect x="{-self.w / 2}" y="{top}" width="{self.w}" height="{low - top}" fill="{fill}"/>')

    def glow(self, x, y, r, colour, alpha=0.9, flat=1.0):
        fill = self._def(f'<radialGradient id="ID"><stop offset="0" stop-color="{colour}" stop-opacity="{alpha}"/>'
                         f'<stop offset="0.35" stop-color="{colour}" stop-opacity="{alpha * 0.45:.2f}"/>'
                         f'<stop offset="1" stop-color="{colour}" stop-opacity="0"/></radialGradient>')
        self.put(f'<ellipse cx="{x}" cy="{y}" rx="{r}" ry="{r * flat}" fill="{fill}"/>')

    def shape(self, points, colour, alpha=1.0):
        self.put(f'<polygon points="{" ".join(f"{x:.1f},{y:.1f}" for x, y in points)}" fill="{colour}" opacity="{alpha}"/>')

    def box(self, x, y, w, h, colour, alpha=1.0):
        self.put(f'<rect x="{x:.1f}" y="{y:.1f}" width="{w:.1f}" height="{h:.1f}" fill="{colour}" opacity="{alpha}"/>')

    def disc(self, x, y, r, colour, alpha=1.0, flat=1.0):
        self.put(f'<ellipse cx="{x:.1f}" cy="{y:.1f}" rx="{r:.1f}" ry="{r * flat:.1f}" fill="{colour}" opacity="{alpha}"/>')

    def line(self, points, width, colour, alpha=1.0):
        path = ' '.join(f'{x:.1f},{y:.1f}' for x, y in points)
        self.put(f'<polyline points="{path}" fill="none" stroke="{colour}" stroke-width="{width:.1f}" opacity="{alpha}" '
                 'stroke-linecap="round" stroke-linejoin="round"/>')

    def smoke(self, x, y, size, colour, alpha=0.7, lean=0.5, puffs=9):
        """A column that widens as it rises."""
        soft = self._def(f'<filter id="ID" x="-50%" y="-50%" width="200%" height="200%"><feGaussianBlur stdDeviation="{size * 0.09:.1f}"/></filter>')
        balls = ''
        for i in range(puffs):
            t = i / (puffs - 1)
            r = size * (0.1 + 0.26 * t) * self.dice.uniform(0.85, 1.2)
            balls += f'<circle cx="{x + lean * size * t * t + self.dice.uniform(-0.5, 0.5) * r:.1f}" cy="{y - size * 1.6 * t:.1f}" r="{r:.1f}"/>'
        self.put(f'<g filter="{soft}" fill="{colour}" opacity="{alpha}">{balls}</g>')

    def mist(self, y, h, colour, alpha=0.6):
        soft = self._def(f'<filter id="ID" x="-20%" y="-100%" width="140%" height="300%"><feGaussianBlur stdDeviation="{h * 0.3:.1f}"/></filter>')
        self.put(f'<rect x="{-self.w / 2 - 40}" y="{y - h / 2}" width="{self.w + 80}" height="{h}" fill="{colour}" opacity="{alpha}" filter="{soft}"/>')

    # ---- things

    def skyline(self, y, tall, colour, lights='', lit=0.2, ruined=0.0, wide=(34, 78)):
        """Houses with their feet at y."""
        x = -self.w / 2 - 10
        while x < self.w / 2:
            w, h = self.dice.uniform(*wide), tall * self.dice.uniform(0.35, 1)
            roof = [(x, y - h), (x + w, y - h)]
            if self.dice.random() < ruined:
                roof = [(x + w * i / 4, y - h * self.dice.uniform(0.6, 1.05)) for i in range(5)]
            elif self.dice.random() < 0.3:
                self.line([(x + w / 2, y - h), (x + w / 2, y - h - tall * 0.14)], 2, colour)
            self.shape([(x, y + 2), *roof, (x + w, y + 2)], colour)
            for row in range(int(h / 17) if lights else 0):
                for column in range(int(w / 14)):
                    if self.dice.random() < lit:
                        self.box(x + 5 + column * 14, y - h + 9 + row * 17, 6, 8, lights, self.dice.uniform(0.5, 1))
            x += w + self.dice.choice((0, 0, 3, 8))

    def person(self, x, y, tall, colour, pose='stand', flip=False, eyes='', wears=''):
        """A silhouette with its feet at x, y."""
        side = -1 if flip else 1

        def at(points):
            return [(x + px * tall * side, y + py * tall) for px, py in points]
        torso, head, limbs = POSES[pose]
        for points in limbs:
            self.line(at(points), tall * 0.075, colour)
        self.line(at(torso), tall * 0.17, colour)
        (hx, hy), = at([head])
        self.disc(hx, hy, tall * 0.068, colour, flat=1.2)
        if 'helmet' in wears:
            self.shape(at([(head[0] - 0.1, head[1] + 0.005), (head[0] - 0.08, head[1] - 0.07), (head[0], head[1] - 0.105),
                           (head[0] + 0.08, head[1] - 0.07), (head[0] + 0.11, head[1] + 0.005)]), colour)
        if 'rifle' in wears:
            self.line(at([(-0.02, -0.69), (0.42, -0.715)]), tall * 0.03, colour)
            self.line(at([(0.2, -0.7), (0.2, -0.62)]), tall * 0.03, colour)
        if 'bag' in wears:
            self.disc(*at([(torso[1][0] - 0.13, torso[1][1] + 0.1)])[0], tall * 0.1, colour, flat=1.25)
        if 'pole' in wears:
            self.line(at([(0.24, -0.5), (0.24, -1.75)]), tall * 0.03, colour)
        if eyes:
            for shift in (0.015, 0.055):
                self.disc(hx + shift * tall * side, hy - tall * 0.005, max(tall * 0.013, 1.2), eyes)

    def crowd(self, count, y, depth, tall, colour, poses, flip=None, eyes='', wears=('',), spread=1.0):
        """The far ones first, and smaller."""
        for place in sorted(self.dice.random() for _ in range(count)):
            size = tall * (0.72 + 0.28 * place)
            self.person(self.dice.uniform(-0.55, 0.55) * self.w * spread, y + depth * place, size * self.dice.uniform(0.92, 1.06), colour,
                        self.dice.choice(poses), self.dice.random() < 0.5 if flip is None else flip, eyes, self.dice.choice(wears))

    def sandbags(self, y, x0, x1, colour, rows=3, gap=0.0, size=1.0):
        """Laid from y upwards."""
        for row in range(rows):
            x = x0 + row % 2 * 14 * size
            while x < x1 - 10:
                if self.dice.random() >= gap:
                    self.put(f'<rect x="{x:.0f}" y="{y - row * 15 * size:.0f}" width="{30 * size:.0f}" height="{16 * size:.0f}" rx="{7 * size:.0f}" '
                             f'fill="{colour}" stroke="{INK}" stroke-width="{1.5 * size:.1f}"/>')
                x += 29 * size

    def wire(self, y, colour):
        points = [(x, y + sin(x / 9) * 13) for x in range(int(-self.w / 2) - 10, int(self.w / 2) + 12, 3)]
        self.line(points, 2, colour)
        self.line([(px + 14, y - (py - y)) for px, py in points], 1.6, colour)

    def flames(self, x, y, w, tall, count=7):
        for colour, share in (('#d8451f', 1.0), ('#f59a2e', 0.68), ('#ffe08a', 0.36)):
            for i in range(count):
                fx, size = x + w * ((i + 0.5) / count - 0.5), tall * share * (0.5 + 0.5 * sin(pi * (i + 0.5) / count)) * self.dice.uniform(0.75, 1.1)
                half = w / count * 0.62 * share ** 0.4
                self.put(f'<path d="M{fx - half:.1f},{y} Q{fx - half * 1.1:.1f},{y - size * 0.45:.1f} {fx + half * 0.3:.1f},{y - size:.1f} '
                         f'Q{fx + half * 0.4:.1f},{y - size * 0.5:.1f} {fx + half:.1f},{y} Z" fill="{colour}"/>')

    def beam(self, x, y, towards, wide, colour, alpha=0.35):
        tx, ty = towards
        length = np.hypot(tx - x, ty - y)
        nx, ny = -(ty - y) / length * wide, (tx - x) / length * wide
        fill = self._def(f'<linearGradient id="ID" gradientUnits="userSpaceOnUse" x1="{x}" y1="{y}" x2="{tx}" y2="{ty}">'
                         f'<stop offset="0" stop-color="{colour}" stop-opacity="{alpha}"/><stop offset="1" stop-color="{colour}" stop-opacity="0"/></linearGradient>')
        self.put(f'<polygon points="{x},{y} {tx + nx:.1f},{ty + ny:.1f} {tx - nx:.1f},{ty - ny:.1f}" fill="{fill}"/>')

    def picture(self):
        svg = (f'<svg xmlns="http://www.w3.org/2000/svg" width="{self.w}" height="{self.h}" '
               f'viewBox="{-self.w / 2} {-self.h / 2} {self.w} {self.h}"><defs>{"".join(self.defs)}</defs>{"".join(self.marks)}</svg>')
        png = subprocess.run(['rsvg-convert'], input=svg.encode(), stdout=subprocess.PIPE, check=True).stdout
        return np.asarray(Image.open(io.BytesIO(png)).convert('RGBA'), np.float32) / 255


# From the hip or shoulder on, in heights above the feet: torso, head, limbs.
POSES = {
    'stand': ([(0, -0.5), (0.01, -0.76)], (0.02, -0.91),
              [[(-0.03, -0.47), (-0.05, -0.24), (-0.05, -0.02)], [(0.04, -0.47), (0.06, -0.24), (0.07, -0.02)],
               [(-0.07, -0.77), (-0.12, -0.6), (-0.09, -0.46)], [(0.08, -0.77), (0.13, -0.6), (0.12, -0.46)]]),
    'walk': ([(0, -0.5), (0.03, -0.76)], (0.06, -0.91),
             [[(0, -0.47), (0.09, -0.26), (0.12, -0.02)], [(0, -0.47), (-0.05, -0.25), (-0.15, -0.04)],
              [(0.03, -0.76), (0.13, -0.62), (0.2, -0.52)], [(0.02, -0.76), (-0.08, -0.62), (-0.08, -0.47)]]),
    'run': ([(0, -0.49), (0.1, -0.74)], (0.17, -0.88),
            [[(0, -0.47), (0.17, -0.34), (0.13, -0.1)], [(0, -0.47), (-0.1, -0.26), (-0.29, -0.22)],
             [(0.1, -0.73), (0.2, -0.58), (0.33, -0.66)], [(0.08, -0.73), (-0.06, -0.66), (-0.1, -0.5)]]),
    'shamble': ([(0, -0.48), (0.05, -0.74)], (0.13, -0.86),
                [[(0, -0.46), (0.07, -0.24), (0.05, -0.02)], [(0, -0.46), (-0.08, -0.25), (-0.18, -0.03)],
                 [(0.05, -0.73), (0.21, -0.68), (0.36, -0.72)], [(0.04, -0.73), (0.17, -0.6), (0.31, -0.58)]]),
    'lurch': ([(0, -0.48), (-0.02, -0.74)], (0.06, -0.88),
              [[(0, -0.46), (0.06, -0.25), (0.14, -0.03)], [(0, -0.46), (-0.05, -0.24), (-0.1, -0.02)],
               [(-0.05, -0.74), (-0.1, -0.55), (-0.04, -0.4)], [(0.04, -0.74), (0.19, -0.75), (0.33, -0.66)]]),
    'aim': ([(0, -0.48), (0.05, -0.73)], (0.1, -0.86),
            [[(0, -0.46), (0.12, -0.26), (0.1, -0.02)], [(0, -0.46), (-0.07, -0.24), (-0.18, -0.03)],
             [(0.05, -0.72), (0.17, -0.66), (0.28, -0.7)], [(0.04, -0.72), (0.02, -0.6), (0.14, -0.67)]]),
    'cheer': ([(0, -0.5), (0.01, -0.76)], (0.02, -0.91),
              [[(-0.03, -0.47), (-0.06, -0.24), (-0.07, -0.02)], [(0.04, -0.47), (0.07, -0.24), (0.08, -0.02)],
               [(-0.07, -0.77), (-0.13, -0.62), (-0.07, -0.5)], [(0.08, -0.77), (0.17, -0.88), (0.19, -1.06)]]),
}
HORDE = 'shamble', 'lurch', 'shamble'


def lit(bust, tint, rim, side=1, wide=5, strength=0.9):
    """A portrait in the panel's light: tinted, with a bright rim on one side (1: the right)."""
    alpha = bust[..., 3]
    edge = np.clip(alpha - np.roll(blur(alpha, wide * 0.6), -side * wide, axis=1), 0, 1) * alpha
    out = bust.copy()
    out[..., :3] = mix(bust[..., :3] * rgb(tint), rgb(rim), np.clip(edge * 1.6, 0, 1)[..., None] * strength)
    return out


def with_bust(picture, who, x, y, size, tint, rim, side=1, look=0):
    """Somebody whose eyes are at x, y from the picture's middle; size: pixels to a unit of the portrait; look: above 0, to the left."""
    h, w = picture.shape[:2]
    reach = int(260 * size)
    bust = portraits.draw_bust(who, reach * 2, reach * 2, size, reach)
    bust = lit(bust[:, ::-1] if look else bust, tint, rim, side, max(int(4 * size), 2))
    left, top = int(w / 2 + x) - reach, int(h / 2 + y) - reach
    layer = np.zeros((h, w, 4), np.float32)
    x0, y0, x1, y1 = max(left, 0), max(top, 0), min(left + reach * 2, w), min(top + reach * 2, h)
    layer[y0:y1, x0:x1] = bust[y0 - top:y1 - top, x0 - left:x1 - left]
    return over(picture, layer)


def printed(picture, seed=3):
    """As on paper: dots of ink in the half-dark, a darker border, no clear spot."""
    h, w = picture.shape[:2]
    y, x = np.mgrid[0:h, 0:w].astype(np.float32)
    colour = picture[..., :3]
    light = colour.mean(axis=2)
    u, v = (x + y) / 5.6, (x - y) / 5.6
    dots = np.hypot(u - np.round(u), v - np.round(v))
    size = np.clip(0.52 - light * 0.75, 0, 0.34)
    dark = np.clip((size - dots) * 6 + 0.5, 0, 1) * (size > 0.02) * 0.2
    border = np.clip(np.hypot((x / w - 0.5) * 1.5, (y / h - 0.5) * 1.3) - 0.55, 0, 1)
    noise = np.random.default_rng(seed).normal(0, 0.012, (h, w)).astype(np.float32)
    out = colour * (1 - dark - border * 0.6)[..., None] + noise[..., None]
    return np.dstack([np.clip(out, 0, 1), np.ones((h, w), np.float32)])


# ---------------------------------------------------------------- the panels

def harbour(w, h):
    """Dawn over the cranes; somebody coughs."""
    p = Panel(w, h, 5)
    p.sky('#1c2d3d', '#3f5a66', '#b98a63', '#e7b47a', low=40)
    p.glow(150, 20, 190, '#ffe2a8', 0.9)
    p.disc(150, 24, 30, '#fff1c9')
    p.sky('#c9986a', '#4a5c63', '#141f29', top=38, low=h / 2)
    for i in range(46):
        y = 44 + i * i * 0.16
        p.line([(150 + p.dice.uniform(-1, 1) * (26 + i * 2.4) - 14, y), (150 + p.dice.uniform(-1, 1) * (26 + i * 2.4) + 18, y)], 2.4, '#ffe3ad', 0.5)
    far = '#5c6a6c'
    p.skyline(40, 46, far, wide=(20, 44))
    p.mist(36, 34, '#e0b387', 0.5)
    ship = '#22323c'
    p.shape([(-60, 44), (-42, 76), (236, 76), (262, 34), (240, 44)], ship)
    for column, boxes in enumerate((2, 3, 3, 2, 3, 1)):
        for row in range(boxes):
            p.box(-34 + column * 36, 28 - row * 17, 34, 16, p.dice.choice(('#2b3f49', '#40343a', '#37464a', '#55433c')))
    p.box(196, -22, 34, 66, ship)
    for x in (201, 212, 222):
        p.box(x, -14, 5, 6, '#ffd68a')
    for x, tall in ((-226, 250), (-104, 214)):
        p.line([(x, 70), (x + 10, -tall * 0.5)], 9, ship)
        p.line([(x + 44, 70), (x + 32, -tall * 0.5)], 9, ship)
        p.line([(x - 70, -tall * 0.5), (x + 150, -tall * 0.62)], 8, ship)
        p.line([(x + 20, -tall * 0.5), (x + 26, -tall * 0.86), (x + 148, -tall * 0.62)], 3, ship)
        p.line([(x + 26, -tall * 0.86), (x - 68, -tall * 0.5)], 3, ship)
        p.line([(x + 112, -tall * 0.6), (x + 112, -tall * 0.24)], 2, ship)
    p.mist(84, 40, '#d7a77c', 0.35)
    p.sky('#16222c', '#0b1218', top=150, low=h / 2)
    p.line([(-w / 2, 150), (w / 2, 150)], 7, '#0a1015')
    out = with_bust(p.picture(), 'man mature tan broad beanie:#3a4a5a jacket:#6b5a40 scarf worried stubble', -130, 66, 1.55, '#a9b3bd', '#ffd9a0')
    breath = Panel(w, h, 2)                                      # what he coughs
    for i in range(7):
        breath.disc(-66 + i * 15, 142 - i * 4 + breath.dice.uniform(-7, 7), 8 + i * 2.6, '#e8efe0', 0.34 - i * 0.035)
    return over(out, breath.picture())


def street(w, h):
    """Nobody is left but one, and he stands wrong."""
    p = Panel(w, h, 9)
    p.sky('#31423f', '#6f7f6a', '#c3bb8d', low=26)
    p.glow(0, 10, 230, '#efe6b4', 0.8)
    p.skyline(24, 60, '#8b9279', wide=(18, 34))
    p.sky('#8d8f78', '#4a5248', '#20292a', top=22, low=h / 2)
    for side in (-1, 1):
        edges = [(26, 1.0), (58, 1.5), (112, 2.5), (206, 4.4), (340, 8)]
        for (x, size), colour in reversed(list(zip(edges, ('#78806b', '#5f6a5c', '#46524c', '#303c3b', '#1c2729')))):
            tall = (74 + 26 * p.dice.random()) * size
            p.shape([(side * x, 22 + size * 3), (side * x, 22 - tall), (side * (x + 60 * size), 22 - tall * 1.5), (side * (x + 60 * size), 22 + size * 26)], colour)
            for row in range(4):
                for column in range(2):
                    wx, up = x + (7 + column * 12) * size, 22 - tall * (0.28 + row * 0.2)
                    p.shape([(side * wx, up), (side * (wx + 6 * size), up - 2 * size), (side * (wx + 6 * size), up + 10 * size), (side * wx, up + 9 * size)],
                            '#11191b' if p.dice.random() < 0.86 else '#d8a04a', 0.8)
    for i in range(7):
        y, size = 30 + i * i * 9, 1 + i * 1.5
        p.shape([(-size, y), (size, y), (size * 1.7, y + 5 * size), (-size * 1.7, y + 5 * size)], '#d6cf9f', 0.55)
    for x, y, size, colour in ((-118, 122, 1.5, '#24363b'), (150, 176, 2.3, '#4a2a26'), (64, 58, 0.7, '#3b4a48')):
        p.shape([(x - 44 * size, y), (x - 46 * size, y - 17 * size), (x - 26 * size, y - 20 * size), (x - 16 * size, y - 36 * size), (x + 16 * size, y - 36 * size),
                 (x + 28 * size, y - 20 * size), (x + 46 * size, y - 16 * size), (x + 45 * size, y)], colour)
        p.shape([(x - 22 * size, y - 20 * size), (x - 14 * size, y - 33 * size), (x - 1 * size, y - 33 * size), (x - 1 * size, y - 20 * size)], '#9aa68c', 0.7)
        for wheel in (-27, 27):
            p.disc(x + wheel * size, y, 8 * size, INK)
    p.line([(-w / 2, -100), (-40, -66), (w / 2, -118)], 2, '#1c2729')
    p.line([(-40, -66), (-40, -52)], 2, '#1c2729')
    p.box(-47, -54, 14, 34, '#141d1f')
    p.disc(-40, -47, 4.5, '#ff5a3c')
    p.glow(-40, -47, 30, '#ff5a3c', 0.6)
    p.shape([(-6, 92), (6, 92), (60, 250), (-4, 250)], '#0f1718', 0.35)
    p.person(0, 94, 92, '#10181a', 'lurch')
    for i in range(16):
        x, y = p.dice.uniform(-250, 250), p.dice.uniform(60, 240)
        p.shape([(x, y), (x + 9, y - 3), (x + 12, y + 3), (x + 3, y + 6)], '#d9d3ae', 0.6)
    return p.picture()


def phone(w, h):
    """It rings beside a hand that doesn't take it."""
    p = Panel(w, h, 4)
    p.sky('#0d141c', '#1b2832', '#0f1820')
    p.put('<g transform="translate(0,-90)">')                        # all above the caption, on short phones too
    p.box(-122, -250, 244, 210, '#4a2418')
    p.sky('#2b1a1c', '#a8431f', '#f0a04a', top=-244, low=-46)
    p.box(-w / 2, -h / 2, w / 2 - 116, h, '#121b24')
    p.box(116, -h / 2, w / 2 - 116, h, '#121b24')
    p.skyline(-46, 120, '#160e12', '#ffb44a', 0.06, 0.5, wide=(22, 46))
    p.smoke(-40, -100, 90, '#1a1114', 0.8)
    p.smoke(70, -90, 70, '#1a1114', 0.7)
    for x in (-120, 0, 120):
        p.line([(x, -250), (x, -42)], 8, '#0a1016')
    for y in (-250, -146, -42):
        p.line([(-122, y), (122, y)], 8, '#0a1016')
    p.sky('#3a2c24', '#1c1512', top=58, low=h / 2 + 90)
    p.line([(-w / 2, 58), (w / 2, 58)], 6, '#5a4433')
    p.glow(8, 92, 170, '#7fe0c8', 0.55)
    p.put('<g transform="translate(8,92) rotate(-9)"><rect x="-37" y="-68" width="74" height="136" rx="11" fill="#0a0e12" stroke="#5d7078" stroke-width="3"/>'
          '<rect x="-31" y="-56" width="62" height="112" rx="4" fill="#123c3a"/><circle cx="0" cy="-18" r="17" fill="#bfe9d8"/>'
          '<path d="M-11,12 a11,11 0 0 1 22,0 z" fill="#bfe9d8" transform="translate(0,-8)"/>'
          '<circle cx="-15" cy="36" r="9" fill="#d8452e"/><circle cx="15" cy="36" r="9" fill="#46b85a"/></g>')
    for side in (-1, 1):
        for ring in (1, 2, 3):
            p.put(f'<path d="M{8 + side * (44 + ring * 10)},{62 - ring * 5} q{side * 10},{30 + ring * 4} 0,{60 + ring * 9}" fill="none" stroke="#a8f0dc" '
                  f'stroke-width="{4.5 - ring}" opacity="{1.1 - ring * 0.28}" stroke-linecap="round"/>')
    skin, shade = '#8d9a86', '#5d6a5e'
    p.line([(-w / 2 - 10, 226), (-92, 190)], 46, shade)              # the arm
    p.line([(-w / 2 - 10, 218), (-92, 183)], 38, skin)
    p.disc(-70, 178, 27, skin, flat=0.72)
    for dx, dy in ((34, -16), (40, -3), (37, 10), (28, 21)):
        p.line([(-62, 178 + dy * 0.5), (-62 + dx, 178 + dy)], 11, shade)
        p.line([(-62, 176 + dy * 0.5), (-63 + dx, 176 + dy)], 8, skin)
    p.line([(-78, 160), (-52, 146)], 10, skin)
    p.shape([(-150, 206), (-112, 190), (-104, 208), (-148, 228)], '#3f5a78')
    p.put('</g>')
    return p.picture()


def line_drawn(w, h):
    """Floodlights, sandbags, and men who still believe in them."""
    p = Panel(w, h, 6)
    p.sky('#0f1c2c', '#28465c', '#7c98a0', low=60)
    p.skyline(60, 130, '#1c3140', '#ffdf9a', 0.05, wide=(26, 50))
    for x, towards in ((-118, (60, -230)), (112, (-70, -250))):
        p.beam(x, -44, towards, 46, '#dff0ff', 0.6)
        p.line([(x, 60), (x, -44)], 6, INK)
        p.glow(x, -46, 44, '#eaf6ff', 0.95)
    p.sky('#4b626a', '#1b2a32', top=58, low=h / 2)
    p.mist(62, 36, '#a9c0c4', 0.5)
    for i, x in enumerate((-126, -52, 24, 98)):
        p.person(x, 132 + i % 2 * 8, 150, '#0e1820', 'aim', False, '', 'helmet rifle')
    p.sandbags(128, -w / 2 - 20, w / 2 + 20, '#56604f', 4)
    p.wire(176, '#93a3a2')
    for x in (-110, -20, 80):
        p.line([(x - 14, 196), (x + 14, 154)], 4, '#5d6c6e')
        p.line([(x + 14, 196), (x - 14, 154)], 4, '#5d6c6e')
    return p.picture()


def line_moved(w, h):
    """The same place an hour later."""
    p = Panel(w, h, 7)
    p.sky('#1c1a26', '#5a2f2c', '#d97a3a', low=60)
    p.skyline(60, 130, '#241a22', '#ffb04a', 0.08, 0.4, wide=(26, 50))
    p.smoke(70, 30, 150, '#1a1419', 0.8)
    p.smoke(-96, 40, 110, '#1a1419', 0.7, -0.4)
    p.flames(70, 62, 90, 84)
    p.line([(112, 60), (126, -20), (96, -44)], 6, INK)
    p.sky('#5c3a2c', '#1d1618', top=60, low=h / 2)
    p.crowd(22, 78, 26, 76, '#2a1618', HORDE, True, '#ffd75a')
    p.sandbags(150, -w / 2 - 20, w / 2 + 20, '#4c4438', 4, 0.4)
    for x, pose, flip, wears in ((-116, 'run', True, 'helmet'), (-44, 'aim', False, 'helmet rifle'), (34, 'run', True, 'helmet bag'), (112, 'run', True, 'helmet')):
        p.person(x, 206, 158, '#0d0e12', pose, flip, '', wears)
    p.wire(216, '#8a6a55')
    return p.picture()


def line_gone(w, h):
    """A helmet on a rifle, and what walks past it."""
    p = Panel(w, h, 8)
    p.sky('#1a0a0e', '#5e1418', '#c8371f', '#f08a3a', low=70)
    p.glow(0, 40, 170, '#ffc46a', 0.9)
    p.skyline(66, 100, '#2a0d10', '', 0, 0.7, wide=(24, 46))
    p.sky('#4a1614', '#140808', top=64, low=h / 2)
    p.crowd(26, 80, 20, 74, '#3a1012', HORDE, None, '#ffcf4a')
    p.crowd(12, 112, 34, 132, '#1c080a', HORDE, None, '#ffe27a')
    p.person(-84, 210, 236, '#0c0405', 'shamble', True, '#fff0a0')
    p.person(102, 216, 226, '#0c0405', 'lurch', False, '#fff0a0')
    p.line([(8, 236), (2, 74)], 8, '#07090b')
    p.line([(-8, 118), (14, 118)], 6, '#07090b')
    p.put('<path d="M-34,84 q2,-40 36,-42 q36,0 40,40 z" fill="#2e3a2c" stroke="#07090b" stroke-width="4"/><path d="M-26,76 q6,-26 28,-28" fill="none" '
          'stroke="#8a9a6c" stroke-width="4" stroke-linecap="round"/>')
    return p.picture()


def flight(w, h):
    """Over the bridge, with what one can carry."""
    p = Panel(w, h, 11)
    p.sky('#23283c', '#7a3d3a', '#ef8a45', '#ffd28a', low=112)
    p.glow(-170, 44, 220, '#ffe0a0', 0.9)
    p.skyline(64, 150, '#46262f', '#ffc860', 0.1, 0.35)
    for x, size in ((-236, 130), (-110, 170), (30, 120)):
        p.smoke(x, 20, size, '#2c1b24', 0.75, 0.6)
    for x, size in ((-220, 70), (-100, 96), (40, 56)):
        p.flames(x, 66, size, size * 0.9)
    steel = '#1a1420'
    for x in (-200, 210):
        p.line([(x, 150), (x, -170)], 18, steel)
        p.line([(x - 16, -96), (x + 16, -96)], 10, steel)
    p.line([(-w / 2 - 60, 10), (-200, -166)], 6, steel)
    curve = [(-200 + 410 * t, -166 + 232 * 4 * t * (1 - t) * 0.86) for t in np.linspace(0, 1, 24)]
    p.line(curve, 6, steel)
    p.line([(210, -166), (w / 2 + 60, 20)], 6, steel)
    for x, y in curve[1::2]:
        p.line([(x, y), (x, 112)], 2, steel)
    p.box(-w / 2, 108, w, 16, steel)
    p.sky('#3a2530', '#120d14', top=122, low=h / 2)
    p.crowd(16, 136, 20, 92, '#241822', ('run', 'walk', 'run'), False, '', ('', 'bag', 'bag'))
    for x, tall, pose, wears in ((-196, 168, 'run', 'bag'), (-66, 176, 'run', ''), (-22, 96, 'run', ''), (94, 178, 'run', 'bag'), (214, 170, 'walk', 'bag')):
        p.person(x, 226 if tall > 100 else 224, tall, '#0c0910', pose, False, '', wears)
    return p.picture()


def bite(w, h):
    """The others."""
    p = Panel(w, h, 12)
    p.sky('#150608', '#6a1216', '#d23a22')
    for i in range(18):
        a = i * 2 * pi / 18
        p.shape([(0, 30), (cos(a) * 900, 30 + sin(a) * 900), (cos(a + 0.17) * 900, 30 + sin(a + 0.17) * 900)], '#ff7a3a', 0.18)
    p.crowd(20, 60, 40, 190, '#2a080b', HORDE, None, '#ffcf4a')
    out = p.picture()
    out = with_bust(out, 'zombie:#93a86c woman wild:#2a2226 gaunt rags:#4a4a50 shout', -200, 44, 1.4, '#a39a92', '#ff8a4a', -1)
    out = with_bust(out, 'butcher shout', 206, 40, 1.4, '#a39a92', '#ff8a4a', 1, 1)
    return with_bust(out, 'zombie:#a9c07a heavy wisps:#201c20 rags:#5a4438 scar shout', 0, 66, 1.7, '#d8d0c0', '#ffb070', 1)


def radio(w, h):
    """Somebody listens at night."""
    p = Panel(w, h, 13)
    p.sky('#0b1218', '#182730', '#0d151b')
    p.glow(46, -26, 190, '#ffbe62', 0.6)
    p.line([(62, -h / 2), (62, -140)], 3, INK)
    p.shape([(34, -112), (48, -142), (76, -142), (90, -112)], '#38443c')
    p.disc(62, -110, 15, '#fff0b8', flat=0.5)
    p.beam(62, -118, (40, 130), 110, '#ffd890', 0.5)
    out = with_bust(p.picture(), 'woman fair ponytail:auburn freckles headset parka:#5a6a4c worried', -26, 0, 0.92, '#c9b49a', '#ffd890')
    q = Panel(w, h, 14)
    q.sky('#4a3524', '#1d1510', top=128, low=h / 2)
    q.line([(-w / 2, 128), (w / 2, 128)], 5, '#6e5036')
    q.line([(66, 66), (92, -84)], 3, '#9fb0ac')
    q.put('<rect x="-34" y="62" width="122" height="74" rx="7" fill="#44543f" stroke="#0b0f14" stroke-width="4"/><rect x="-22" y="74" width="60" height="22" rx="3" fill="#ffce6a"/>'
          '<path d="M-18,92 h52" stroke="#6b3a16" stroke-width="2"/><path d="M8,76 v18" stroke="#c8371f" stroke-width="3"/>'
          '<circle cx="62" cy="88" r="13" fill="#1a211c" stroke="#8a9a7a" stroke-width="3"/><circle cx="-10" cy="116" r="7" fill="#1a211c"/>'
          '<circle cx="14" cy="116" r="7" fill="#1a211c"/><rect x="32" y="110" width="44" height="12" fill="#1a211c"/>')
    q.glow(8, 84, 80, '#ffce6a', 0.5)
    return over(out, q.picture())


def truck(w, h):
    """Its lamps look for the road."""
    p = Panel(w, h, 15)
    p.sky('#0d1722', '#2a4152', '#6f8088', low=30)
    p.disc(52, -150, 22, '#e6ecdc')
    p.glow(52, -150, 90, '#e6ecdc', 0.5)
    p.skyline(30, 70, '#18262f', '', 0, 0.6, wide=(18, 34))
    p.sky('#2c3a3e', '#0c1317', top=28, low=h / 2)
    p.shape([(-14, 30), (14, 30), (130, h / 2), (-130, h / 2)], '#1b262a')
    for i in range(6):
        y, size = 44 + i * i * 8, 1.5 + i * 1.6
        p.shape([(-size * 0.5, y), (size * 0.5, y), (size, y + 4 * size), (-size, y + 4 * size)], '#c9b060', 0.5)
    for side in (-1, 1):
        p.beam(side * 36, 62, (side * 86, 330), 84, '#fff0b4', 0.75)
    p.shape([(-58, -50), (-50, -66), (50, -66), (58, -50), (58, 20), (-58, 20)], '#55604a')
    p.shape([(-46, -8), (-40, -40), (40, -40), (46, -8)], '#9db0ac')
    p.line([(0, -40), (0, -8)], 4, '#2b352c')
    p.put('<rect x="-56" y="-6" width="112" height="62" rx="8" fill="#444f3c" stroke="#0b0f14" stroke-width="4"/>')
    for x in range(-24, 28, 12):
        p.box(x, 8, 6, 34, '#141a14')
    p.box(-62, 54, 124, 14, '#20281f')
    for side in (-1, 1):
        p.disc(side * 42, 24, 11, '#fff7cf')
        p.glow(side * 42, 24, 54, '#fff0b4', 0.95)
        p.box(side * 48 - 12, 66, 24, 26, '#0a0d0c')
    return p.picture()


def flag(w, h):
    """Up again, on what is left of a roof."""
    p = Panel(w, h, 16)
    p.sky('#274056', '#c98a58', '#ffd98a', low=170)
    p.disc(0, -20, 76, '#ffe7a6')
    p.glow(0, -20, 170, '#ffe7a6', 0.9)
    p.skyline(130, 60, '#7a5a4c', '', 0, 0.6, wide=(18, 36))
    p.line([(-14, 120), (-14, -154)], 6, '#14181c')
    p.put('<path d="M-11,-150 q26,-16 48,-2 q22,13 46,-2 v58 q-24,15 -46,2 q-22,-14 -48,2 z" fill="#b8301f" stroke="#14181c" stroke-width="4"/>'
          '<path d="M14,-132 l26,22 M40,-132 l-26,22" stroke="#ffe7a6" stroke-width="7" stroke-linecap="round"/>')
    p.person(20, 118, 122, '#14181c', 'cheer', True, '', 'helmet')
    p.shape([(-110, h / 2), (-110, 150), (-70, 140), (-60, 120), (40, 116), (56, 132), (110, 126), (110, h / 2)], '#14181c')
    for x, y in ((-62, 160), (-20, 168), (30, 158)):
        p.box(x, y, 16, 24, '#3a3436')
    return p.picture()


def arrivals(w, h):
    """They come to the gate with lanterns."""
    p = Panel(w, h, 17)
    p.sky('#16222e', '#3f4d52', '#8a7a5a', low=40)
    p.glow(0, 30, 200, '#ffd78a', 0.9)
    wall = '#2a3230'
    p.box(-w / 2, -70, w / 2 - 52, 120, wall)
    p.box(52, -70, w / 2 - 52, 120, wall)
    for side in (-1, 1):
        p.box(side * 76 - 26, -128, 52, 178, '#222a29')
        p.shape([(side * 76 - 36, -126), (side * 76, -156), (side * 76 + 36, -126)], '#8a4a2c')
        p.box(side * 76 - 9, -104, 18, 20, '#ffcf78')
    p.shape([(-52, 50), (-52, -52), (52, -52), (52, 50)], '#ffe2a0')
    for i in range(int(w / 26)):
        p.shape([(-w / 2 + i * 26, -70), (-w / 2 + i * 26 + 13, -70), (-w / 2 + i * 26 + 26, -80), (-w / 2 + i * 26 + 13, -80)], '#d8a72c' if i % 2 else INK)
    p.sky('#6e5c3c', '#151a1c', top=48, low=h / 2)
    p.crowd(18, 62, 30, 66, '#2b241c', ('walk', 'stand'), None, '', ('', 'bag', ''), 0.5)
    p.crowd(9, 120, 30, 120, '#151311', ('walk', 'stand', 'walk'), None, '', ('', 'bag'), 0.95)
    for x, tall, pose, wears in ((-92, 190, 'walk', 'bag'), (-30, 100, 'walk', ''), (14, 186, 'stand', ''), (104, 182, 'walk', 'bag')):
        p.person(x, 238, tall, '#0a0b0c', pose, x > 60, '', wears)
    for x, y in ((-58, 150), (62, 148)):
        p.glow(x, y, 46, '#ffc45a', 0.95)
        p.box(x - 4, y - 6, 8, 12, '#fff0b8')
    return p.picture()


def everything(w, h):
    """And eyes between the trees."""
    p = Panel(w, h, 18)
    p.sky('#07100f', '#16302a', '#4f7a52', low=60)
    p.glow(20, -60, 180, '#a8d88a', 0.5)
    p.disc(40, -150, 26, '#dff0c0')
    for x in range(int(-w / 2), int(w / 2) + 20, 34):
        p.line([(x, 70), (x + p.dice.uniform(-14, 14), -170)], p.dice.uniform(6, 13), '#0c1a17')
        for side in (-1, 1):
            y = p.dice.uniform(-150, -40)
            p.line([(x + side * 2, y), (x + side * 30, y - 34)], 4, '#0c1a17')
    p.mist(50, 70, '#7fae7c', 0.45)
    p.sky('#20382c', '#060b0a', top=60, low=h / 2)
    p.crowd(30, 66, 26, 86, '#142820', HORDE, None, '#d8ff7a')
    p.crowd(12, 112, 40, 148, '#0b1712', HORDE, None, '#e6ff8a')
    p.person(-84, 232, 236, '#050a08', 'shamble', False, '#f4ffb0')
    p.person(92, 240, 250, '#050a08', 'shamble', True, '#f4ffb0')
    return p.picture()


def stand(w, h):
    """Three who stay."""
    p = Panel(w, h, 19)
    p.sky('#20303f', '#8a4a34', '#f2a24a', '#ffe0a0', low=180)
    for i in range(15):
        a = -pi + i * pi / 14 - 0.06
        p.shape([(0, 130), (cos(a) * 1400, 130 + sin(a) * 1400), (cos(a + 0.12) * 1400, 130 + sin(a + 0.12) * 1400)], '#ffe7a6', 0.22)
    p.glow(0, 100, 360, '#fff0c0', 0.95)
    p.skyline(170, 170, '#8a5238', '#ffe7a6', 0.05, 0.4, wide=(30, 64))
    tower = '#3a2a2a'
    p.shape([(-120, 180), (-120, 20), (-84, 20), (-84, -60), (-50, -60), (-50, -120), (50, -120), (50, -60), (84, -60), (84, 20), (120, 20), (120, 180)], tower)
    p.shape([(-64, -120), (0, -168), (64, -120)], '#7a2e22')
    p.line([(0, -168), (0, -268)], 5, tower)
    p.put('<path d="M3,-266 q22,-12 40,0 q18,10 38,-2 v44 q-20,12 -38,2 q-18,-12 -40,0 z" fill="#c8371f"/>')
    for row in range(6):
        for column in range(-2, 3):
            if abs(column) * 34 < 40 + row * 16:
                p.box(column * 30 - 6, -96 + row * 42, 12, 18, '#ffd88a')
    p.sky('#2a1e1e', '#0c0a0c', top=178, low=h / 2)
    p.crowd(18, 190, 20, 70, '#1a1214', ('stand', 'aim'), None, '', ('helmet rifle', 'helmet', 'helmet rifle'))
    out = p.picture()
    out = with_bust(out, 'medic no:stethoscope calm', -188, 214, 1.2, '#d8b8a0', '#ffe0a0', 1)
    out = with_bust(out, 'engineer stern', 190, 220, 1.2, '#d8b8a0', '#ffe0a0', -1, 1)
    out = with_bust(out, 'captain stern', 0, 196, 1.62, '#ecd4bc', '#ffe7b0', 1)
    q = Panel(w, h, 20)
    q.sandbags(676, -w / 2 - 40, w / 2 + 40, '#57503c', 5, 0, 3.6)
    return over(out, q.picture())


@painter
def comic(w, h, panel):
    """One panel of the comic; the ink is the same for all."""
    fine = globals()[panel](w, h)
    return printed(resize(fine, w, h) if fine.shape[:2] != (h, w) else fine)


@painter
def smoke_column(w, h, tone='#241c1a', seed=1):
    """It rises from the middle of the lower edge, and leans to the right."""
    p = Panel(w, h, int(seed))
    p.smoke(-w * 0.18, h * 0.46, h * 0.41, tone, 0.85, 0.5, 14)
    return p.picture()
