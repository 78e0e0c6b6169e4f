"""What the rescue missions, the prison and the zombies in the city show."""
import numpy as np

from . import world
from .materials import DARK, RUST, STEEL, paint
from .painters import painter, solid_picture


@painter
def dungeon(w, h):
    """A wall of old bricks with a barred window high up, and moonlight below it."""
    y, x = np.mgrid[0:h, 0:w].astype(float)
    row = (y // 34).astype(int)
    along = x + (row % 2) * 42
    brick = (along // 84).astype(int)
    tone = 0.9 + 0.2 * (np.sin(row * 12.9898 + brick * 78.233) * 43758.5453 % 1)
    mortar = ((y % 34) < 3) | ((along % 84) < 3)
    shade = np.where(mortar, 0.55, tone)[..., None] * np.array([0.27, 0.29, 0.32])
    floor = y > h * 0.86
    shade[floor] = np.array([0.17, 0.17, 0.18]) * (1 + 0.25 * ((x[floor] + y[floor] * 1.7) % 90 < 4))[..., None]

    left, right, top, bottom = w * 0.39, w * 0.61, h * 0.07, h * 0.27
    inside = (x > left) & (x < right) & (y > top) & (y < bottom)
    frame = (x > left - 9) & (x < right + 9) & (y > top - 9) & (y < bottom + 9) & ~inside
    shade[frame] = np.array([0.13, 0.14, 0.16])
    shade[inside] = np.array([0.24, 0.36, 0.5])
    bars = inside & (((x - left) % ((right - left) / 5)) < 7)
    shade[bars] = np.array([0.08, 0.09, 0.1])

    reach = (y - bottom) / (h - bottom)
    beam = np.clip(1 - np.abs(x - w / 2 - reach * w * 0.12) / ((right - left) * (0.5 + reach * 0.5)), 0, 1) * (y > bottom)
    shade += (beam * 0.16 * (1 - 0.5 * np.clip(reach, 0, 1)))[..., None] * np.array([0.7, 0.9, 1.15])
    edge = np.clip(np.hypot((x / w - 0.5) * 1.5, y / h - 0.5) - 0.35, 0, 1)
    return solid_picture(shade * (1 - 0.9 * edge)[..., None])


def plane_wreck(s):
    """An airliner on its belly, one wing torn off."""
    world.clearing(s, 4.4, '#7d6a4e')
    s.rod((-3.6, 0.2, 0.8), (3.0, -0.2, 0.9), 0.85, paint('#c9ced1'))
    s.box(0.4, 2.2, 0.7, 1.5, 3.6, 0.2, paint('#b3babf'))
    s.box(-3.4, 0.1, 1.5, 0.9, 0.2, 1.7, paint('#3f6f9a'))
    s.box(-3.4, 0, 1.2, 0.8, 2.6, 0.15, paint('#b3babf'))
    s.box(2.2, -2.9, 0.1, 2.4, 1.1, 0.2, RUST)
    s.drum(0.9, 2.6, 0.2, 0.4, 0.7, DARK)


def mast(s):
    """A relay station: a hut below a guyed mast with a dish."""
    world.clearing(s, 4.2, '#6f6a58')
    s.box(-1.6, 0.8, 0, 2.2, 1.8, 1.4, paint('#8b897f'))
    s.box(-1.6, 0.8, 1.4, 2.5, 2.1, 0.2, RUST)
    for x, y in ((-0.3, -0.3), (0.3, -0.3), (0, 0.35)):
        s.rod((0.9 + x, -0.6 + y, 0), (0.9, -0.6, 6.2), 0.09, STEEL)
    for z in (1.4, 2.8, 4.2):
        s.drum(0.9, -0.6, z, 0.42 - z * 0.05, 0.08, STEEL)
    s.ball(1.2, -0.2, 4.6, 0.55, paint('#dfe4e6'))
