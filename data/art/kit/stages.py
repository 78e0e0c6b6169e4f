"""The last line: its battlefields and its map, the posts that heroes turn into turrets, and what a lost defence leaves on the screen."""
import numpy as np

from . import effects, ground, parts, plates
from .materials import DARK, HAZARD, RUST, SAND, STEEL, WOOD, paint
from .painters import actor, painter, solid_picture
from .plates import place

FIELD_HEIGHT = 852                                          # in the middle of the picture, which is higher for tall screens
BESIDE = 'grove', 'rocks', 'bushes', 'dead_trees', 'stones', 'wreck', 'bushes', 'grove'
RUINS = ('outskirts.flats', 'outskirts.debris', 'outskirts.shell', 'dead_trees', 'outskirts.cottage', 'outskirts.bus', 'outskirts.shell',
         'outskirts.scrap', 'outskirts.flats', 'outskirts.car')


def _stand(out, kinds, spots, size):
    """Models on free spots, whose y counts from the picture's lower edge; the nearer ones in front."""
    for x, y, kind in sorted(spots, key=lambda spot: -spot[1]):
        picture, (px, py) = actor(kinds[kind % len(kinds)], size + kind % 3, 0.0, kind % 5)
        place(out, picture, x - px, out.shape[0] - y - py)
    return out


@painter
def battlefield(w, h, roads, places, base='dry', patch='dirt'):
    """Ground with roads and places for turrets, in the field's points; trees and wrecks stand where neither is."""
    lift = (h - FIELD_HEIGHT) / 2
    lines = [[tuple(float(n) for n in point.split(',')) for point in road.split(';')] for road in roads.split('|')]
    lines = [[(line[0][0], h), *line] for line in lines]    # the enemy comes from beyond the border
    pieces = [(x0, y0 + lift, x1, y1 + lift, 46) for line in lines for (x0, y0), (x1, y1) in zip(line, line[1:])]
    plots = [(float(x), float(y) + lift, 34) for x, y in (point.split(',') for point in places.split(';'))]
    patches = [(patch, w * 0.3, h * 0.3, 300), (patch, w * 0.8, h * 0.7, 260)]
    land = ground.country(0, 0, w, h, 1.0, pieces, plots, base, patches)
    y, x = np.mgrid[h:0:-1, 0:w].astype(np.float32)
    way, _, _ = ground.nearest_road(x, y, pieces)
    road = np.clip(4.5 - way / 3, 0, 1)[..., None]          # dusty, so that grey zombies stand out on it
    out = solid_picture(land * (1 - road) + (land * 0.75 + plates.rgb('#8a7454') * 0.45) * road)
    return _stand(out, BESIDE, ground.free_spots(70, w, h, pieces, plots), 5.5)


@painter
def ruined_town(w, h, stages):
    """What all chapters share: a road from stage to stage, through a town of which nothing is left that one could know."""
    points = [tuple(float(n) for n in point.split(',')) for point in stages.split(';')]
    points = [(points[0][0] - 60, -60), *points, (points[-1][0] + 40, h + 60)]
    pieces = [(*here, *there, 40) for here, there in zip(points, points[1:])]
    plots = [(x, y, 60) for x, y in points]
    patches = [(kind, w * x, h * y, 330) for kind, x, y in (('dirt', 0.2, 0.1), ('dry', 0.9, 0.25), ('dirt', 0.8, 0.55), ('dry', 0.1, 0.7), ('dirt', 0.7, 0.9))]
    out = solid_picture(ground.country(0, 0, w, h, 1.0, pieces, plots, 'dry', patches))
    return _stand(out, RUINS, ground.free_spots(46, w, h, pieces, plots), 11)


@painter
def broken_pane(w, h, right=0.5, up=0.5):
    """Glass with a hole: soot and cracks around it, one streak of light, and no edge anywhere."""
    x, y = plates.grid(w, h)
    x, y = x + w * (0.5 - right), y + h * (up - 0.5)
    far, angle = np.hypot(x, y) / h, np.arctan2(y, x)
    rng = np.random.default_rng(int(w + h))
    drift = plates.grain(w, h, 0.7, 14, 1.6)
    cracks = np.zeros_like(far)
    for way in np.sort(rng.uniform(-np.pi, np.pi, 15)):
        bend = way + (np.abs((far * 3 + way) % 2 - 1) - 0.5) * 0.09
        off = np.abs(np.angle(np.exp(1j * (angle - bend)))) * far * h
        cracks = np.maximum(cracks, np.clip(1.6 - off, 0, 1) * np.clip(1.1 - far * rng.uniform(0.9, 2.0), 0, 1))
    for reach, first in ((0.2, 0.3), (0.38, 2.1), (0.55, 4.0)):     # between some of them it has splintered across
        across = np.clip(np.sin(angle * 2 + first) * 4 - 1.5, 0, 1)
        cracks = np.maximum(cracks, np.clip(1.3 - np.abs(far - reach * (1 + np.abs(angle * 3 % 2 - 1) * 0.12)) * h, 0, 1) * 0.6 * across)
    soot = np.clip(0.85 - far + (drift - 0.5) * 0.9, 0, 1) * 0.7
    streak = np.clip(1 - np.abs(x + y * 0.7 - w * 0.2) / 12, 0, 1) * 0.16
    soft = np.clip(plates.edge(w, h, radius=60) / -45, 0, 1)
    light = np.clip(cracks + streak, 0, 1)
    cover = np.clip(np.maximum(soot, light), 0, 1) * soft
    share = (light / np.maximum(np.maximum(soot, light), 1e-3))[..., None]
    return effects.picture(plates.rgb('#161512') * (1 - share) + plates.rgb('#dfeef2') * share, cover)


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
