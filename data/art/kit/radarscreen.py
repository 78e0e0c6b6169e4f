"""The Radar's screen, as it looks over the city."""
import numpy as np

from . import effects, plates
from .painters import painter
from .plates import rgb


@painter
def radar_grid(w, h, tone='#58e08a'):
    """Rings, spokes and a scale of strokes."""
    x, y = plates.grid(w, h)
    r, turn = np.hypot(x, y) / (w / 2 - 2), np.arctan2(y, x)
    px = 2 / w

    def line(d, wide):
        return np.clip(wide - np.abs(d) / px, 0, 1)
    rings = sum(line(r - part, 1.6) * 0.5 for part in (0.25, 0.5, 0.75)) + line(r - 0.985, 3)
    spokes = sum(line(r * np.sin(turn - a), 1.3) * 0.35 for a in np.arange(4) * np.pi / 4) * (r < 0.98)
    strokes = (np.abs((np.degrees(turn) + 1) % 6 - 1) < 0.35 / np.maximum(r, 0.1)) * (r > 0.945) * (r < 0.985) * 0.9
    cells = ((np.abs(x % 40 - 20) > 19.4) | (np.abs(y % 40 - 20) > 19.4)) * (r < 0.98) * 0.12
    floor = (r < 0.985) * (0.34 - 0.16 * r)
    light = np.clip(rings + spokes + strokes + cells, 0, 1)
    colour = rgb('#0b2a1a') * (1 - light[..., None]) + rgb(tone) * light[..., None]
    return effects.picture(colour, np.clip(light + floor, 0, 1))


@painter
def radar_sweep(w, h, tone='#8affb4'):
    """The beam, and what glows after it."""
    x, y = plates.grid(w, h)
    r = np.hypot(x, y) / (w / 2 - 2)
    behind = (np.arctan2(-y, x) / (2 * np.pi)) % 1              # the share of a turn since it was here
    glow = np.clip(1 - behind * 3.4, 0, 1) ** 2 * 0.7 + (behind < 0.004 / np.maximum(r, 0.05)) * 0.9
    return effects.picture(np.broadcast_to(rgb(tone), (h, w, 3)), np.clip(glow, 0, 1) * np.clip((0.98 - r) * w / 4, 0, 1))
