"""Flat marks of the world map: borders, shields, the lines of marches, the corridors of a ruin."""
import numpy as np

from . import effects, ground, plates
from .painters import painter, solid_picture
from .plates import mix, rgb


@painter
def side(w, h, tone='#5ac8ff', glow=0.4):
    """The upper right side of a tile: a line, and light that fades inwards."""
    x, y = plates.grid(w, h)
    inward, along = (0.5 - x / w + y / h) * h * 0.89, x / w + y / h
    on_side = np.clip((0.5 - np.abs(along)) * h + 1, 0, 1) * np.clip(inward + 0.5, 0, 1)
    line = np.clip(4.5 - inward, 0, 1)
    return effects.picture(mix(rgb(tone), rgb('#ffffff'), line[..., None] * 0.35),
                           on_side * np.maximum(line, np.clip(1 - inward / (16 + 22 * glow), 0, 1) ** 2 * 0.6))


@painter
def cell(w, h, corners):
    """The border between the chosen corners of a small diamond and its others."""
    x, y = plates.grid(w, h)
    u, v = ground.units(x, -y, w / 14.1421)
    line = np.clip(1.6 - np.abs(ground.covered(u, v, int(corners)) - 0.5) * 9, 0, 1)
    return effects.picture(np.ones((h, w, 3), np.float32), line * (np.maximum(np.abs(u), np.abs(v)) <= 5))


@painter
def shield_dome(w, h, tone='#62b8ff'):
    """Half a ball of light that stands on the ground."""
    x, y = plates.grid(w, h)
    x, up = x / (w / 2 - 1), (h / 2 - w / 4 - y) / (w / 2 - 1)
    r = np.hypot(x, np.where(up > 0, up, up * 2))
    foot = np.exp(-((np.hypot(x, up * 2) - 0.985) * 45) ** 2) * np.where(up > 0, 0.15, 0.8)
    spot = np.exp(-((x + 0.42) ** 2 + (up - 0.6) ** 2 * 1.6) * 16)
    alpha = np.clip(0.13 + r ** 7 * 0.6 + spot * 0.4 + foot, 0, 0.92) * np.clip((1 - r) * w / 3, 0, 1)
    return effects.picture(mix(rgb(tone), rgb('#ffffff'), np.clip(spot + r ** 24 * 0.5, 0, 1)[..., None]), alpha)


@painter
def chevron(w, h, thick=4.0):
    """Points to the right; white, for the game colours it."""
    x, y = plates.grid(w, h)
    d = np.maximum(np.abs(x + np.abs(y) * 0.9 - w * 0.14) * 0.74 - thick * 0.8, np.abs(y) - h * 0.33)
    return effects.picture(np.clip(0.5 - d, 0.1, 1)[..., None] * np.ones(3, np.float32), np.clip(2 - d, 0, 1))


@painter
def corridor(w, h, number):
    """A square of a ruin's plan. One less than its number adds up the open sides: 1 up, 2 right, 4 down, 8 left."""
    x, y = plates.grid(w, h)
    reach = [w if (int(number) - 1) >> bit & 1 else 0 for bit in range(4)]
    d = np.minimum(np.hypot(x, np.maximum(np.maximum(-y - reach[0], y - reach[2]), 0)),
                   np.hypot(y, np.maximum(np.maximum(x - reach[1], -x - reach[3]), 0))) - w * 0.3
    grain = (0.88 + 0.24 * plates.grain(w, h, 1.0, int(number), 0.9))[..., None]
    floor = rgb('#8d8470') * np.clip(0.55 - d / 14, 0, 1)[..., None]
    wall = mix(rgb('#5b666c'), rgb('#262e33'), np.clip((d - 2) / 3, 0, 1)[..., None])
    return solid_picture(mix(floor, wall, np.clip(d + 0.5, 0, 1)[..., None]) * grain)
