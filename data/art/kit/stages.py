"""The last line: its battlefields, and the posts that heroes turn into turrets."""
from . import ground, parts
from .materials import DARK, HAZARD, RUST, SAND, STEEL, WOOD, paint
from .painters import actor, painter, solid_picture
from .plates import place

FIELD_HEIGHT = 852                                          # in the middle of the picture, which is higher for tall screens
BESIDE = 'grove', 'rocks', 'bushes', 'dead_trees', 'stones', 'wreck', 'bushes', 'grove'


@painter
def battlefield(w, h, roads, places, base='dry', patch='dirt'):
    """Ground with roads and places for turrets, in the field's points; trees and wrecks stand where neither is."""
    lift = (h - FIELD_HEIGHT) / 2
    lines = [[tuple(float(n) for n in point.split(',')) for point in road.split(';')] for road in roads.split('|')]
    pieces = [(x0, y0 + lift, x1, y1 + lift, 46) for line in lines for (x0, y0), (x1, y1) in zip(line, line[1:])]
    plots = [(float(x), float(y) + lift, 34) for x, y in (point.split(',') for point in places.split(';'))]
    out = solid_picture(ground.country(0, 0, w, h, 1.0, pieces, plots, base, [(patch, w * 0.3, h * 0.3, 300), (patch, w * 0.8, h * 0.7, 260)]))
    for x, y, kind in sorted(ground.free_spots(70, w, h, pieces, plots), key=lambda spot: -spot[1]):
        picture, (px, py) = actor(BESIDE[kind % 8], 5.5 + kind % 3, 0.0, kind % 5)
        place(out, picture, x - px, h - y - py)
    return out


def _post(s):
    """What all posts stand on."""
    s.drum(0, 0, 0, 2.5, 0.5, paint('#8b897f', 'slabs'), top=0.94)
    parts.sandbags(s, -2.0, 1.9, 2.0, 1.9, 0.45, 2)
    parts.sandbags(s, 1.9, -1.6, 1.9, 1.6, 0.45, 2)


def gun_post(s):
    _post(s)
    s.drum(0, 0, 0.5, 0.9, 1.2, STEEL, top=0.7)
    s.box(0, 0, 1.6, 1.5, 1.5, 1.1, paint('#6e7a3e', 'ribbed'))
    for side in (-0.35, 0.35):
        s.rod((side, 0.4, 2.2), (side, 3.0, 2.4), 0.17, DARK)


def guard_post(s):
    _post(s)
    s.box(0, 0, 0.5, 2.6, 2.2, 1.9, WOOD)
    s.box(0, 0, 2.4, 3.0, 2.6, 0.3, HAZARD)
    s.drum(0, 0, 2.7, 0.08, 2.2, DARK, sides=6)
    s.box(0.6, 0, 4.0, 1.1, 0.08, 0.8, paint('#b8452f'))


def tar_post(s):
    _post(s)
    s.drum(0, 0, 0.5, 1.25, 2.1, RUST)
    s.drum(0, 0, 2.6, 1.1, 0.3, paint('#20201e', 'rubble'))
    s.rod((0.3, 0.6, 2.2), (0.3, 2.6, 3.2), 0.3, STEEL)


def aid_post(s):
    _post(s)
    parts.hut(s, 0, 0, 0.5, 2.8, 2.6, 1.2, SAND, paint('#d9d6c8', 'plain'), 1.1, 'y', 0.2)
    s.box(0, 1.36, 0.9, 0.9, 0.06, 0.3, paint('#b23c2c', dirt=0))
    s.box(0, 1.36, 0.6, 0.3, 0.06, 0.9, paint('#b23c2c', dirt=0))
    s.drum(-1.3, -1.2, 0.5, 0.08, 3.4, DARK, sides=6)
    s.ball(-1.3, -1.2, 4.0, 0.25, paint('#7dff6a', glow=0.9, dirt=0))
