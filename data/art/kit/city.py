"""The ground of the city with all that is painted onto it, its boards and its weather.

Places are points of the map, y up. The plan is laid out in `u,v`: points from the headquarters towards the lower right
and the lower left, as the roads run.
"""
import random

import numpy as np
from PIL import Image, ImageDraw

from . import effects, ground, outskirts, plates
from .materials import rgb
from .painters import bust, painter, solid_picture, tones
from .plates import mix, place
from .solids import Scene, sprite

MIDDLE, WIDE, HIGH = (2352, 2060), 4704, 3800
UNIT = 20.9                                                 # points to a unit of the solids, as on the sites

# soil, what stands on its lots (the more often named, the more often), and what lies between them
DISTRICTS = {
    'homes': ('', 'cabins cabins tents tents garden orchard water_tower grove', 'street_tree shrubs shrubs supplies'),
    'yards': ('', 'stores motor_pool tents solar cabins grove', 'street_tree shrubs supplies'),
    'gardens': ('meadow', 'garden garden garden orchard orchard solar cabins', 'street_tree shrubs'),
    'town': ('ash', 'flats flats flats flats shell shell cottage cottage shell bus scrap strays', 'debris car debris shrubs'),
    'suburb': ('dry', 'cottage cottage cottage shell dead_trees grove scrap strays', 'debris shrubs street_tree car'),
    'front': ('mud', 'strays lost_tank shell dead_trees shell scrap', 'hedgehogs debris car'),
    'fields': ('dry', 'stubble stubble stubble stubble stubble barn grove', 'shrubs'),
    'woods': ('moor', 'forest forest forest forest forest grove rocks', 'street_tree shrubs'),
    'graveyard': ('', 'graves graves dead_trees', 'shrubs debris'),
}


def on_map(u, v):
    return MIDDLE[0] + u - v, MIDDLE[1] - (u + v) / 2


def on_plan(x, y):
    right, down = x - MIDDLE[0], 2 * (MIDDLE[1] - y)
    return (down + right) / 2, (down - right) / 2


def _rows(text):
    return [[word if word[0].isalpha() else float(word) for word in row.split(',')] for row in text.split(';')]


class Plan:
    """Who has which ground. All is kept as rectangles u0, v0, u1, v1, for everything runs along the two axes."""

    def __init__(self, plots, roads, walls, districts):
        self.roads, self.districts = roads, districts
        self.corners = np.array(walls)
        self.walls = [(*np.minimum(a, b), *np.maximum(a, b)) for a, b in zip(self.corners, self.corners[1:])]
        self.taken = [(u - half / 2, v - half / 2, u + half / 2, v + half / 2) for x, y, half in plots for u, v in [on_plan(x, y)]]
        self.taken += [(u0 - wide * 0.45, v0 - wide * 0.45, u1 + wide * 0.45, v1 + wide * 0.45) for u0, v0, u1, v1, wide in roads]
        # the wall is drawn over the ground: nothing may stand where it would have to hide the wall
        self.taken = np.array(self.taken + [(u0 - 45, v0 - 45, u1 + 75, v1 + 75) for u0, v0, u1, v1 in self.walls])

    def claim(self, u, v, reach):
        u0, v0, u1, v1 = self.taken.T
        if ((u0 < u + reach) & (u - reach < u1) & (v0 < v + reach) & (v - reach < v1)).any():
            return False
        self.taken = np.vstack([self.taken, (u - reach, v - reach, u + reach, v + reach)])
        return True

    def is_inside(self, u, v):
        return sum(u0 == u1 and u < u0 and v0 <= v < v1 for u0, v0, u1, v1 in self.walls) % 2 == 1

    def district(self, u, v):
        same_side = [row for row in self.districts if self.is_inside(*row[1:3]) == self.is_inside(u, v)]
        return DISTRICTS[min(same_side, key=lambda row: np.hypot(row[1] - u, row[2] - v) / row[3])[0]]

    def things(self, sights):
        """(model, u, v, turn, size) of everything, the far ones first."""
        dice = random.Random(7)
        out = [(name, u, v, 0, 1) for name, u, v in sights if self.claim(u, v, 85)]
        for u0, v0, u1, v1 in self.walls:                   # obstacles at the foot of the wall, where one sees it
            for t in np.arange(40, u1 - u0 + v1 - v0, 62):
                u, v = (u0 + 62, v0 + t) if u0 == u1 else (u0 + t, v0 + 62)
                if not self.is_inside(u, v) and not any(a - 50 < u < c + 50 and b - 50 < v < d + 50 for a, b, c, d, _ in self.roads):
                    out.append((dice.choice(['hedgehogs', 'hedgehogs', 'barrier']), u, v, 90 * (u0 == u1), 1))
        for u0, v0, u1, v1, _ in self.roads:                # the last traffic jam
            for t in np.arange(0, u1 - u0 + v1 - v0, 75):
                u, v = (u0 + dice.uniform(-12, 12), v0 + t) if u0 == u1 else (u0 + t, v0 + dice.uniform(-12, 12))
                if dice.random() < 0.3 and not any(self.is_inside(u + du, v + dv) for du in (-150, 150) for dv in (-150, 150)):
                    out.append(('car', u, v, 90 * (u0 == u1), 1))
        # large lots first, then smaller ones where room is left, then single things
        for step, reach, share, column, size in ((41, 76, 1, 1, 1), (23, 52, 0.6, 1, 0.72), (47, 22, 0.35, 2, 1)):
            for u in np.arange(-3000, 3300, step):
                for v in np.arange(-3000, 3300, step):
                    x, y = on_map(u, v)
                    if -80 < x < WIDE + 80 and -120 < y < HIGH + 40 and dice.random() < share and self.claim(u, v, reach):
                        name = dice.choice(self.district(u, v)[column].split())
                        if name == 'flats' and (size < 1 or self.is_inside(u - 230, v - 230)):
                            name = 'shell'
                        if size < 1 and name == 'stubble' or column == 1 and dice.random() < 0.1:
                            continue
                        out.append((name, u + dice.uniform(-6, 6), v + dice.uniform(-6, 6), 0, size))
        return sorted(out, key=lambda thing: thing[1] + thing[2])


def _drill_ground(picture, u, v, area):
    """Paving with a painted border."""
    u0, v0, u1, v1 = area
    inside = np.minimum(np.minimum(u - u0, u1 - u), np.minimum(v - v0, v1 - v))
    paved = mix(ground.texture('paving', u / 30, v / 30, 2, 40) * 0.92, rgb('#d9c070'), (np.abs(inside - 22) < 3)[..., None] * 0.8)
    return mix(picture, paved, np.clip(inside / 2, 0, 1)[..., None])


@painter
def city_ground(w, h, column, row, plots='', roads='', walls='', districts='', sights='', drill='', columns=3, rows=2):
    """One piece, counted from the lower left. The lists are those of recipes/city.txt, their rows parted by ';'."""
    plan = Plan(_rows(plots), _rows(roads), _rows(walls), _rows(districts))
    scale, left, low = w * columns / WIDE, int(column) * WIDE / columns, int(row) * HIGH / rows

    def is_near(x, y, reach):
        return left - reach < x < left + w / scale + reach and low - reach < y < low + h / scale + reach

    patches = [(DISTRICTS[kind][0], *on_map(u, v), reach) for kind, u, v, reach in plan.districts
               if DISTRICTS[kind][0] and is_near(*on_map(u, v), reach * 2)]
    streets = [(*on_map(u0, v0), *on_map(u1, v1), wide) for u0, v0, u1, v1, wide in plan.roads]
    land = ground.country(left, low, w, h, scale, streets, _rows(plots), 'grass', patches)
    y, x = np.mgrid[0:h, 0:w].astype(np.float32) + 0.5
    out = solid_picture(_drill_ground(land, *on_plan(left + x / scale, low + (h - y) / scale), _rows(drill)[0]))
    painted = {}
    for number, (name, u, v, turn, size) in enumerate(plan.things(_rows(sights))):
        x, y = on_map(u, v)
        if not is_near(x, y, 300):
            continue
        look = name, turn, number % (5 if name in ('flats', 'car', 'stubble') else 2), size
        if look not in painted:
            stage = Scene(look[2] + 1)
            stage.bare = True
            with stage.at(turn=turn, scale=size):
                getattr(outskirts, name)(stage)
            painted[look] = sprite(stage, UNIT * scale, sky=8, shadow=0.5)
        picture, (px, py) = painted[look]
        place(out, picture, (x - left) * scale - px, h - (y - low) * scale - py)
    return out


@painter
def signboard(w, h, tone, legs=40):
    """A painted board in a wooden frame, on two posts."""
    out, high, post = plates.blank(w, h), h - legs, max(w // 22, 10)
    for x in (w * 0.2, w * 0.8):
        place(out, effects.shadow(post * 4, post + 4, 0.6), x - post * 1.5, h - post - 4)
        place(out, plates.plate(post, legs + 4, '#6b4a2c', '#8a6438', cut=0, outline=1.5), x - post / 2, high - 10)
    place(out, plates.plate(w, high, '#c0935a', '#86602f', cut=0, radius=6, outline=2, rough=0.2), 0, 0)
    rim = max(w // 36, 6)
    place(out, plates.plate(w - 2 * rim, high - 2 * rim, *tones(tone), cut=0, radius=3, outline=1.5, bevel=0, rough=0.1), rim, rim)
    for x in (rim / 2, w - rim / 2):
        for y in (rim / 2, high - rim / 2):
            place(out, plates.rivet(), x - 3.5, y - 3.5)
    return out


@painter
def lightning(w, h, tone='#a8d0ff', seed=3):
    """A forked bolt that comes out of nothing and thins towards the ground."""
    dice, sheet = random.Random(seed), Image.new('L', (w * 2, h * 2))

    def fork(x, y, length, width, drift):
        steps = int(length / 34)
        for i in range(steps):
            to = x + drift + dice.uniform(6, 34) * (1 if i % 2 else -1), y + dice.uniform(20, 48)
            ImageDraw.Draw(sheet).line([(x, y), to], 255, max(round(width * (1 - i / steps)), 1))
            x, y = to
            if width > 5 and i % 7 == 4 and i < steps * 0.7:
                fork(x, y, length * 0.32, width * 0.45 * (1 - i / steps) + 1, dice.uniform(9, 16) * (1 if i % 2 else -1))

    fork(w, 0, h * 1.85, 13, 0)
    core = np.asarray(sheet.resize((w, h), Image.LANCZOS), np.float32) / 255
    fade = np.clip(np.linspace(0, 6, h, dtype=np.float32), 0, 1)[:, None]
    return effects.shine(tone, core, np.clip(core + plates.blur(core, 3) + plates.blur(core, 12) * 1.6, 0, 1) * fade)


@painter
def torn_bust(w, h, *who):
    """A portrait that ends in rags, for somebody who isn't cut off by a border."""
    out = bust(w, h, *who)
    y, x = np.mgrid[0:h, 0:w].astype(np.float32)
    teeth = np.abs((x / w * 7 + 0.2 * np.sin(x / w * 23)) % 1 * 2 - 1)
    rest = (h - 6 - y - h * 0.09 * teeth) * 0.6             # down to the hem
    for tone, reach in (('#6e1c18', h / 26), ('#14181b', h / 85)):
        out[..., :3] = mix(out[..., :3], rgb(tone), np.clip(reach - rest, 0, 1)[..., None])
    out[..., 3] *= np.clip(rest + 0.5, 0, 1)
    return out
