"""A State from far above, and the ground between the States."""
import numpy as np

from .effects import picture, shine
from .materials import noise
from .painters import painter
from .plates import rgb


def _reach(w, h):
    """0 in the middle of a diamond, 1 on its border."""
    y, x = np.mgrid[0:h, 0:w]
    return np.abs((x + 0.5) / w * 2 - 1) + np.abs((y + 0.5) / h * 2 - 1)


def _clouds(w, h, seed, roughness, squeeze=2):
    return noise(seed, roughness)[(np.arange(h) * squeeze % 512)[:, None], (np.arange(w) % 512)[None, :]]


def _blend(a, b, share):
    share = np.clip(share, 0, 1)[..., None]
    return a * (1 - share) + b * share


def _hills(colour, w, h, squeeze):
    height = _clouds(w, h, 5, 1.5, squeeze)
    return colour * (1 + 1.6 * (height - np.roll(height, (1, 1), (0, 1))))[..., None]


@painter
def realm(w, h, centre=0.044, left=0, top=0, wide=1280, high=640):
    """Dry at the rim and green inwards, with ash around the Capitol. The picture may be a piece of it, cut out there."""
    reach = _reach(wide, high)
    colour = _blend(rgb('#6f8043'), rgb('#a3935f'), reach * 0.9 + (_clouds(wide, high, 2, 1.5) - 0.5) * 1.2)
    colour = _blend(colour, rgb('#55693a'), (_clouds(wide, high, 3, 1.2) - 0.68) * 6)
    colour = _blend(colour, rgb('#66645f'), (centre - reach) * high / 3)
    return picture(_hills(colour, wide, high, 2), (1 - reach) * high / 2)[top:top + h, left:left + w]


@painter
def border_light(w, h, phase=0.0):
    """A piece of a glowing border, along which a brighter spot runs."""
    y, x = np.mgrid[0:h, 0:w]
    across = np.clip(1 - np.abs((y + 0.5) / h * 2 - 1), 0, 1)
    spot = np.clip(np.cos(2 * np.pi * ((x + 0.5) / w - phase)), 0, 1) ** 2
    return shine('#6ad0ff', across ** 4 * spot, across ** 2 * (0.45 + 0.55 * spot))


@painter
def beaten_track(w, h, start=0.0, end=0.0, upright=0):
    """A beaten track from side to side, `start` and `end` pixels from the middle; upright: from the bottom to the top."""
    if upright:
        return beaten_track(h, w, start, end).transpose(1, 0, 2)[::-1]
    y, x = np.mgrid[0:h, 0:w]
    t = (x + 0.5) / w
    line = start + (end - start) * t * t * (3 - 2 * t) + 5 * np.sin(t * 9)
    off = np.abs(y + 0.5 - h / 2 - line) + (_clouds(w, h, 4, 1.2) - 0.5) * 7
    ruts = np.clip(1 - np.abs(off - 4) / 2, 0, 1)
    colour = _blend(np.broadcast_to(rgb('#c9ad74'), (h, w, 3)), rgb('#8a7248'), ruts * 0.8)
    return picture(colour, np.clip((11 - off) / 3, 0, 1) * np.clip(np.minimum(x, w - 1 - x) / 40, 0, 1))


@painter
def realm_lines(w, h, zones=1, tone='#6ad0ff'):
    """The borders of so many zones, which are tinted from ash, where little grows, to the tone of the richest."""
    inwards = (1 - _reach(w, h)) * zones
    line = np.clip(1.5 - np.abs(inwards % 1 * h / 2 / zones - 1.5), 0, 1)
    wealth = np.floor(inwards) / max(1, zones - 1)
    colour = _blend(np.broadcast_to(rgb('#9aa0a2'), (h, w, 3)), rgb(tone), wealth)
    return picture(colour, np.maximum(line * 0.8, 0.2 + wealth * 0.25) * (inwards > 0))


@painter
def badlands(w, h):
    """It can be tiled at 512."""
    colour = _blend(rgb('#7a7350'), rgb('#5c6644'), (_clouds(w, h, 7, 1.3, 1) - 0.35) * 2)
    return picture(_hills(colour, w, h, 1), np.ones((h, w)))
