"""The clock that tells day from night."""
import numpy as np

from . import icons, plates
from .painters import disc, painter, ring


@painter
def daydial(w, h):
    """As its hand goes round: the day of 18 hours begins at the top, and the last quarter is the night."""
    x, y = plates.grid(w, h)
    face = np.where(((x < 0) & (y < 0))[..., None], disc(w, h, '#27375c'), disc(w, h, '#d08f35'))
    for name, tone, size, left, top in ('moon', '#dfe6f5', 0.29, 0.17, 0.17), ('sun', '#ffe9a0', 0.36, 0.5, 0.48):
        sign = plates.emboss(icons.mask(name, int(w * size)), tone, tone, outline=1.0)
        face = plates.place(face, sign, w * left, h * top)
    return plates.over(face, ring(w, h, 'steel', 0.07))


@painter
def clockhand(w, h):
    x, y = plates.grid(w, h)
    shape = np.clip((y + h / 2) / h * w / 2 - np.abs(x), 0, 1) * (np.abs(y) < h / 2 - 4)
    return plates.emboss(shape.astype(np.float32), outline=1.0)
