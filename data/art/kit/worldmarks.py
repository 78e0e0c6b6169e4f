"""Flat marks of the world map: borders, shields, the lines of marches, the floor of a ruin."""
import numpy as np

from . import effects, ground, plates
from .materials import cloud
from .painters import painter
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
def cellar(w, h, corners, seed=0):
    """A diamond of a ruin's floor, which crumbles away where it doesn't reach a corner."""
    x, y = plates.grid(w, h)
    u, v = ground.units(x, -y, w / 14.1421)
    near = ground.covered(u, v, int(corners))
    near = near + (cloud(u, v, 10, 7, 1.3, 192) - 0.5 + 0.2 * np.sin(u * seed) * np.cos(u * 0.31)) * near * (1 - near) * 2.2
    floor = ground.texture('paving', u, v) * np.clip((near - 0.45) * 2.2, 0.25, 0.9)[..., None]
    rim = np.clip(1 - np.abs(near - 0.42) * 11, 0, 1)[..., None]
    inside = np.clip((1 - np.abs(x) / (w / 2) - np.abs(y) / (h / 2)) * h / 2 + 1.2, 0, 1)
    return effects.picture(mix(floor, rgb('#b08a5a'), rim), inside * np.clip((near - 0.3) * 14, 0, 1))
