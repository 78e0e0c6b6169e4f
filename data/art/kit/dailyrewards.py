"""The clock that tells day from night."""
import numpy as np

from . import icons, plates
from .painters import disc, painter, ring


@painter
def daydial(w, h):
    """Day on the right and night on the left, as its hand goes round."""
    x, _ = plates.grid(w, h)
    face = np.where((x > 0)[..., None], disc(w, h, '#d08f35'), disc(w, h, '#27375c'))
    side = int(w * 0.32)
    for name, tone, left in ('moon', '#dfe6f5', 0.12), ('sun', '#ffe9a0', 0.57):
        sign = plates.emboss(icons.mask(name, side), tone, tone, outline=1.0)
        face = plates.place(face, sign, w * left, (h - side) / 2)
    return plates.over(face, ring(w, h, 'steel', 0.07))


@painter
def clockhand(w, h):
    x, y = plates.grid(w, h)
    shape = np.clip((y + h / 2) / h * w / 2 - np.abs(x), 0, 1) * (np.abs(y) < h / 2 - 4)
    return plates.emboss(shape.astype(np.float32), outline=1.0)
