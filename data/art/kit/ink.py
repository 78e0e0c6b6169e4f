"""A pen for flat drawings: shapes in two tones with an ink line around them, and brush strokes.

A path is a text of points, 'x,y x,y! ...' with y down; a smooth curve goes through them, and '!' makes a corner.
A path that ends in '|' is the right half of a shape, and is completed by its mirror image.
"""
import io
import subprocess
from contextlib import contextmanager

import numpy as np
from PIL import Image

from .materials import rgb

INK = '#1b1519'
LINE = 1.7                                                  # width of the line around a shape


def blend(one, other, share):
    mixed = np.clip(rgb(one) * (1 - share) + rgb(other) * share, 0, 1)
    return '#%02x%02x%02x' % tuple(int(c * 255 + 0.5) for c in mixed)


def darker(colour, share=1.0):
    """The second tone: shade is cool, but keeps the colour's own strength."""
    return blend(colour, rgb(colour) ** 1.25 * rgb('#bdb0c4'), share)


def lighter(colour, share=0.25):
    return blend(colour, '#fff1d2', share)


def curve(path, closed=False):
    """The points along a path, close enough to be joined by straight lines."""
    if not isinstance(path, str):
        return np.asarray(path, float)
    knots = [(*map(float, word.rstrip('!').split(',')), word.endswith('!')) for word in path.rstrip('|').split()]
    if path.endswith('|'):
        mirrored = [(-x, y, corner) for x, y, corner in reversed(knots) if x]
        knots = knots + mirrored if closed else mirrored + knots
    points, count = np.array([knot[:2] for knot in knots]), len(knots)

    def heading(i, chord):
        if knots[i][2] or not closed and i in (0, count - 1):
            return chord
        way = points[(i + 1) % count] - points[i - 1]
        return way / max(np.hypot(*way), 1e-6) * np.hypot(*chord)

    t, out = np.linspace(0, 1, 8, endpoint=False)[:, None], []
    for i in range(count if closed else count - 1):
        j = (i + 1) % count
        a, b = points[i], points[j]
        out.append((2 * t**3 - 3 * t**2 + 1) * a + (t**3 - 2 * t**2 + t) * heading(i, b - a)
                   + (3 * t**2 - 2 * t**3) * b + (t**3 - t**2) * heading(j, b - a))
    return np.vstack(out if closed else out + [points[-1:]])


def oval(x, y, rx, ry=None, bumps=0, depth=0.1):
    """An ellipse; with bumps, a cloud."""
    a = np.linspace(0, 2 * np.pi, max(28, bumps * 8), endpoint=False)
    r = 1 + depth * (np.abs(np.sin(a * bumps / 2)) - 0.6) * bool(bumps)
    return np.column_stack([x + rx * r * np.cos(a), y + (ry or rx) * r * np.sin(a)])


def blot(x, y, rx, ry):
    """A stain; its place decides its outline."""
    a = np.linspace(0, 2 * np.pi, 48, endpoint=False)
    r = 1 + sum(np.sin(a * waves + x * waves + y) * 0.16 for waves in (2, 3, 5)) + np.sin(a * 11 + x) * 0.07
    return np.column_stack([x + rx * r * np.cos(a), y + ry * r * np.sin(a)])


def box(left, top, right, bottom):
    return f'{left},{top}! {right},{top}! {right},{bottom}! {left},{bottom}!'


class Pen:
    """Draws on named layers, which lie over each other in the order given; `bend` moves every point on its way there."""

    def __init__(self, layers):
        self.marks = {name: [] for name in layers}
        self.solid = {name: [] for name in layers}          # what the bold line around the whole drawing follows
        self.clips = []
        self.layer, self.bend, self.side = layers[0], lambda points: points, 1

    @contextmanager
    def on(self, layer, bend=None):
        before = self.layer, self.bend
        self.layer, self.bend = layer, bend or self.bend
        yield
        self.layer, self.bend = before

    def sides(self):
        """What is drawn in this loop appears on the right, and mirrored on the left."""
        for self.side in (-1, 1):
            yield self.side

    def _points(self, path, closed):
        return self.bend(curve(path, closed) * (self.side, 1))

    @staticmethod
    def _outline(points):
        return 'M' + ' '.join(f'{x:.1f},{y:.1f}' for x, y in points) + 'Z'

    def _put(self, mark, within):
        self.marks[self.layer].append(mark if within is None else f'<g clip-path="url(#c{within})">{mark}</g>')

    def area(self, path):
        """A region that later marks can be kept `within`."""
        self.clips.append(self._outline(self._points(path, True)))
        return len(self.clips) - 1

    def shape(self, path, colour, shade=5.0, line=LINE, within=None, alpha=1.0):
        """A piece with its line, shaded `shade` deep on the side away from the light. Returns its area."""
        own = self.area(path)
        d = self.clips[own]
        mark = f'<path d="{d}" fill="{darker(colour) if shade else colour}" opacity="{alpha}"/>'
        if shade:
            mark += (f'<g clip-path="url(#c{own})"><path d="{d}" fill="{colour}" '
                     f'transform="translate({-shade * 1.2:.1f},{-shade * 0.6:.1f})"/></g>')
        if line:
            mark += f'<path d="{d}" fill="none" stroke="{INK}" stroke-width="{line}"/>'
        self._put(mark, within)
        if line and within is None:
            self.solid[self.layer].append(d)
        return own

    def patch(self, path, colour, within=None, alpha=1.0):
        """Colour without a line."""
        self._put(f'<path d="{self._outline(self._points(path, True))}" fill="{colour}" opacity="{alpha}"/>', within)

    def shadow(self, area, within, drop=6.0, colour='#4a1f2c', alpha=0.3):
        """What one piece casts on another."""
        self._put(f'<path d="{self.clips[area]}" fill="{colour}" opacity="{alpha}" transform="translate(1.5,{drop})"/>', within)

    def stroke(self, path, width=1.5, colour=INK, within=None, alpha=1.0, ends=(0.2, 0.2)):
        """A brush stroke that swells in the middle; `ends` are the shares of its width at which it begins and stops."""
        points = self._points(path, False)
        way = np.gradient(points, axis=0)
        across = way[:, ::-1] * (1, -1) / np.hypot(*way.T).clip(1e-6)[:, None]
        t = np.linspace(0, 1, len(points))
        least = np.where(t < 0.5, *ends)
        half = across * (width / 2 * (least + (1 - least) * np.sin(t * np.pi).clip(0) ** 0.7))[:, None]
        outline = self._outline(np.vstack([points + half, (points - half)[::-1]]))
        self._put(f'<path d="{outline}" fill="{colour}" opacity="{alpha}"/>', within)

    def strokes(self, paths, *look, **more):
        """Several strokes, parted by ';'."""
        for path in paths.split(';'):
            self.stroke(path.strip(), *look, **more)

    def band(self, path, width, colour, within=None):
        """A strap, tube or wire of even width, with its line."""
        d = self._outline(self._points(path, False))[:-1]
        self._put(''.join(f'<path d="{d}" fill="none" stroke="{tone}" stroke-width="{thick}"/>'
                          for tone, thick in ((INK, width + 2 * LINE), (colour, width))), within)

    def picture(self, width, height, scale, origin, layers, bold=4.4):
        """The given layers as an array of 0..1; `origin` is the pixel of the point 0,0."""
        shown = [name for name in self.marks if name in layers]
        clips = ''.join(f'<clipPath id="c{n}"><path d="{d}"/></clipPath>' for n, d in enumerate(self.clips))
        around = ''.join(f'<path d="{d}"/>' for name in shown for d in self.solid[name])
        svg = (f'<svg xmlns="http://www.w3.org/2000/svg" width="{width}" height="{height}"><defs>{clips}</defs>'
               f'<g transform="translate({origin[0]},{origin[1]}) scale({scale})" stroke-linejoin="round" stroke-linecap="round">'
               f'<g fill="none" stroke="{INK}" stroke-width="{bold}">{around}</g>'
               f'{"".join(mark for name in shown for mark in self.marks[name])}</g></svg>')
        png = subprocess.run(['rsvg-convert'], input=svg.encode(), stdout=subprocess.PIPE, check=True).stdout
        return np.asarray(Image.open(io.BytesIO(png)).convert('RGBA'), np.float32) / 255
