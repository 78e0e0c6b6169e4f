"""The city's Wall by night, at the foot of full-screen windows: barely lighter and darker than the wall they stand on, as texts may lie on it."""
import numpy as np

from .comic import Panel
from .painters import painter
from .plates import resize

W, H = 640, 420
FAR, NEAR, GROUND = '#232c32', '#1d252a', '#191f23'
LAMP = '#b98a45'


def containers(p, x, y, count):
    """Stacked side by side, ribbed; they stand on y."""
    for i in range(count):
        left = x + i * 74
        p.box(left, y - 34, 72, 34, NEAR)
        for rib in range(1, 9):
            p.box(left + rib * 8, y - 30, 2, 26, GROUND, 0.7)


def tower(p, x, y):
    """A guards' hut on stilts, with a lamp that searches the land."""
    p.beam(x - 20, y - 152, (x - 330, y - 226), 46, '#5d7480', 0.32)
    for foot, head in ((-34, -20), (34, 20)):
        p.line([(x + foot, y), (x + head, y - 120)], 6, NEAR)
    for low, high in ((-10, -58), (-58, -112)):
        wide, narrow = 33 + low / 9, 33 + high / 9
        p.line([(x - wide, y + low), (x + narrow, y + high)], 3, NEAR)
        p.line([(x + wide, y + low), (x - narrow, y + high)], 3, NEAR)
    p.box(x - 36, y - 126, 72, 8, NEAR)
    p.box(x - 27, y - 164, 54, 40, NEAR)
    p.shape([(x - 40, y - 162), (x, y - 186), (x + 40, y - 162)], NEAR)
    p.glow(x + 4, y - 147, 34, LAMP, 0.35)
    p.box(x - 10, y - 156, 28, 17, LAMP, 0.75)
    p.box(x + 3, y - 156, 2, 17, NEAR)
    p.disc(x - 24, y - 152, 5, '#8fa3ad')


@painter
def nightwall(w, h):
    p = Panel(W, H, seed=33)
    p.sky('#2a353c', '#2d3940', '#2a343b', top=-H / 2, low=H / 2)
    p.glow(-150, 60, 260, '#3a4a53', 0.5, 0.5)
    p.skyline(80, 150, FAR, LAMP, lit=0.03, ruined=0.45, wide=(40, 86))
    p.mist(74, 46, '#2d3940', 0.8)
    foot = 112
    p.box(-W / 2, foot - 40, W, 60, NEAR)
    for x in range(-W // 2, W // 2, 80):                    # slabs of concrete with buttresses
        p.box(x + 76, foot - 48, 10, 68, GROUND)
        p.box(x + 4, foot - 34, 68, 2, GROUND, 0.8)
    containers(p, -W / 2 - 18, foot - 38, 3)
    containers(p, 226, foot - 38, 2)
    p.line([(x, foot - 50 + 5 * np.sin(x / 5)) for x in range(-78, 226, 2)], 1.4, NEAR)
    tower(p, 118, foot - 36)
    for x, wears in ((-40, 'helmet rifle'), (-250, 'helmet'), (262, 'helmet rifle')):
        p.person(x, foot - (38 if x == -40 else 71), 42, NEAR, flip=x > 0, wears=wears)
    p.box(-W / 2, foot + 18, W, H, GROUND)
    p.mist(foot + 22, 18, '#222b30', 0.7)
    for x in range(-300, 320, 62):                          # spikes before it
        lean = 10 if x % 4 else -8
        p.line([(x - 16, foot + 56), (x + 14 + lean, foot + 26)], 5, '#20282d')
        p.line([(x + 16, foot + 56), (x - 12 + lean, foot + 28)], 5, '#20282d')
    out = p.picture()
    rise = np.clip(np.linspace(0, 1, H) / 0.42, 0, 1)
    out[..., 3] = (rise * rise * (3 - 2 * rise))[:, None]
    return resize(out, w, h)
