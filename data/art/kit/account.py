"""Flags that no country has."""
import numpy as np

from . import icons
from .painters import painter
from .plates import rgb


@painter
def twoflags(w, h, first, second):
    """Those of two countries that share a language, parted from corner to corner."""
    y, x = np.mgrid[0:h, 0:w]
    edge = np.clip((x + 0.5) / w + (y + 0.5) / h - 1, -0.02, 0.02)[..., None] / 0.04 + 0.5
    return icons.flag(first, w, h) * (1 - edge) + icons.flag(second, w, h) * edge


@painter
def tricolour(w, h, top, middle, bottom):
    rows = np.repeat([rgb(top), rgb(middle), rgb(bottom)], -(-h // 3), axis=0)[:h]
    colour = np.broadcast_to(rows[:, None, :], (h, w, 3))
    return np.concatenate([colour, np.ones((h, w, 1))], axis=2).astype(np.float32)
