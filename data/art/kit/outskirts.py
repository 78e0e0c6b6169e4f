"""What lies between the city's sites and around its wall: the homes of the living, and what the outbreak has left.

Each fills about 10 x 10 units, as a building does; the scene's dice make it different every time.
"""
from math import cos, pi, sin

from . import buildings as b
from . import figures, parts, vehicles
from .materials import CONCRETE, DARK, GLOW, HAZARD, LEAF, RIBBED, RUST, STEEL, TRUNK, WHITE, WOOD, paint
from .world import dead_trees, forest, grove, pond, rocks  # noqa: F401 (districts name them too)

RUBBLE = paint('#857d72', 'rubble')
STRAW = paint('#a8893c', 'leaves', dirt=0.2)
PAINTS = '#a8452f', '#3e7288', '#c9982f', '#6e8a45', '#c9c3b0'


def any_of(s, choices):
    return choices[s.rng.integers(len(choices))]


def heap(s, count, reach, size=0.8):
    for _ in range(count):
        x, y = s.rng.uniform(-reach, reach, 2)
        s.drum(x, y, 0, s.rng.uniform(0.3, 1) * size, s.rng.uniform(0.3, 0.8) * size, RUBBLE, top=0.4, sides=5)


def container(s, x, y, z=0.0, turn=0):
    with s.at(x, y, z, turn=turn):
        s.box(0, 0, 0, 4.6, 1.9, 1.9, paint(any_of(s, PAINTS[:4]), 'ribbed', seed=int(s.rng.integers(9))))


# ---------------------------------------------------------------- the wall

WALL_PIECE = 20                                             # its length; pieces overlap a little
WALL = paint('#a09d90', 'slabs')


def wall(s):
    """Along x, with its outer side towards +y."""
    s.box(0, 0, 0, WALL_PIECE + 0.1, 1.7, 3.4, WALL)
    s.box(0, 0, 3.4, WALL_PIECE + 0.1, 2.0, 0.25, paint('#7c7f7a'))
    s.box(0, 0.95, 2.85, WALL_PIECE + 0.1, 0.1, 0.4, HAZARD)
    for i in range(10):
        s.box(-9 + i * 2, 0.85, 3.65, 1.3, 0.3, 0.6, WALL)
    for x in (-7.5, -2.5, 2.5, 7.5):
        s.box(x, 0, 0, 1.0, 2.9, 3.3, paint('#8b897f', 'slabs'), top=0.68)
    for x, high, skin in ((-5.2, 2.2, RUST), (4.4, 1.7, RIBBED), (5.7, 2.4, RUST)):      # where it was mended
        s.box(x, 0, 0, 1.7, 1.9, high, skin)
    parts.lamp(s, 0, -0.6, 3.6, 1.4)
    parts.sandbags(s, -1.6, 1.4, 1.6, 1.4, 0, 2)


def wall_across(s):
    with s.at(turn=-90):
        wall(s)


def wall_corner(s):
    s.box(0, 0, 0, 4.2, 4.2, 4.8, WALL, top=0.86)
    s.box(0, 0, 4.8, 4.2, 4.2, 0.45, HAZARD)
    s.box(0, 0, 5.25, 3.5, 3.5, 0.8, paint('#6f7b70', 'ribbed'))
    for x in (-1.55, 1.55):
        for y in (-1.55, 1.55):
            s.box(x, y, 6, 0.2, 0.2, 1.1, DARK)
    s.ball(0.9, 0.9, 6.5, 0.34, GLOW)
    s.box(0, 0, 7.1, 4.4, 4.4, 1.0, RUST, top=0.1)


# ---------------------------------------------------------------- inside it

def foundation(s):
    """A site that waits for one building."""
    b.plot(s)
    s.box(0, 0, 0.3, 8, 8, 0.3, CONCRETE)
    for x, y in ((-3.6, 3.6), (3.6, 3.6), (3.6, -3.6)):
        s.box(x, y, 0.6, 0.7, 0.7, 0.7, WALL)
        s.drum(x, y, 1.3, 0.08, 0.6, RUST, sides=6)
    s.box(0, 3.6, 0.6, 6.6, 0.4, 0.3, paint('#a9583f', 'brick'))
    s.box(3.6, 0, 0.6, 0.4, 6.6, 0.3, paint('#a9583f', 'brick'))


def tents(s):
    for x, y in ((-2.6, -2.4), (1.6, -2.8), (-2.8, 1.9)):
        cloth = paint(any_of(s, ('#8a8a58', '#b8a878', '#5f7f8a', '#b5653a')), dirt=0.4)
        parts.hut(s, x, y, 0, 2.8, 3.0, 0.7, cloth, cloth, 1.4, 'y', 0.2)
        s.box(x, y + 1.6, 0, 0.7, 0.06, 1.2, DARK)
    for x in (0.4, 4.4):
        s.drum(x, 1.2, 0, 0.06, 1.9, WOOD, sides=6)
    for i in range(4):                                      # washing
        s.box(1.0 + i * 0.92, 1.2, 1.0, 0.7, 0.04, 0.8, paint(any_of(s, PAINTS), dirt=0.1))
    parts.barrel(s, 1.4, 3.4, 0, '#3e7288')
    parts.crate(s, 2.8, 3.4, 0, 0.9, 20)


def cabins(s):
    for x, y, along in ((-2.2, -2.0, 'x'), (2.5, 0.6, 'y')):
        parts.hut(s, x, y, 0, 3.6, 3.2, 1.8, paint(any_of(s, ('#b09a74', '#9aa8a0', '#b58a6a')), 'windows', size=0.9),
              paint(any_of(s, ('#8a4a36', '#56707c', '#6a6a58')), 'ribbed'), 1.1, along)
    s.drum(-3.0, -2.4, 2.2, 0.18, 1.4, DARK, sides=8)
    parts.fence(s, -4.2, 4.0, 0.4, 4.0, 0, 0.9)
    parts.tree(s, -2.6, 2.0, 0, 1.0)


def garden(s):
    for i in range(5):
        y = -3.6 + i * 1.8
        s.box(0, y, 0, 8.4, 1.25, 0.22, paint('#6a4d2e', 'rubble'))
        crop = paint(any_of(s, ('#7fae3c', '#4f8a3c', '#d2a93a', '#d0742c')), 'leaves', dirt=0.1)
        for k in range(9):
            s.ball(-3.6 + k * 0.9, y, 0.4, s.rng.uniform(0.3, 0.46), crop)


def orchard(s):
    for x in (-2.6, 2.6):
        for y in (-2.6, 2.6):
            parts.tree(s, x, y, 0, 1.15)
            for i in range(5):
                s.ball(x + cos(i * 0.6 - 0.3), y + sin(i * 0.6 - 0.3), 1.8 + i % 3 * 0.35, 0.16, paint('#d9502f', dirt=0))


def water_tower(s):
    for x, y in ((-1.3, -1.3), (1.3, -1.3), (-1.3, 1.3), (1.3, 1.3)):
        s.beam((x, y, 0), (x * 0.7, y * 0.7, 3.8), 0.2, 0.2, STEEL)
        s.beam((x, y, 0.4), (-y * 0.75, x * 0.75, 3.2), 0.1, 0.1, STEEL)
    s.drum(0, 0, 3.8, 1.8, 2.1, paint('#7fa0a8', 'ribbed'))
    s.drum(0, 0, 5.9, 1.95, 0.8, RUST, top=0.1)
    parts.barrel(s, 2.8, 1.6, 0, '#3e7288')
    parts.barrel(s, 2.2, 2.6, 0, '#3e7288')


def solar(s):
    for x in (-2.2, 2.2):
        for y in (-2.8, 0, 2.8):
            s.wedge(x, y, 0.3, 3.9, 1.9, 0.9, paint('#2f5478', 'glass', size=0.9, dirt=0.1))


def stores(s):
    container(s, -1.4, -2.6)
    container(s, -1.0, -0.4)
    container(s, -1.2, -2.2, 1.9, 8)
    for x, y in ((2.8, 2.4), (1.4, 2.8), (3.2, 0.8)):
        parts.crate(s, x, y, 0, 1.1, s.rng.uniform(0, 40))
    for i in range(3):
        s.rod((-4, 2.2 + i * 0.62, 0.3), (-0.4, 2.2 + i * 0.62, 0.3), 0.3, TRUNK)


def motor_pool(s):
    for y, machine in ((-2.0, vehicles.jeep), (1.6, vehicles.pickup)):
        with s.at(0, y, 0, turn=s.rng.uniform(-8, 8), scale=0.85):
            machine(s)
    parts.barrel(s, -3.2, 3.0, 0)


def street_tree(s):
    parts.tree(s, 0, 0, 0, s.rng.uniform(0.85, 1.15))


def shrubs(s):
    for _ in range(4):
        x, y = s.rng.uniform(-0.8, 0.8, 2)
        s.ball(x, y, 0.2, s.rng.uniform(0.4, 0.65), LEAF)


def supplies(s):
    parts.crate(s, -0.4, -0.4, 0, 1.0, s.rng.uniform(0, 60))
    parts.barrel(s, 0.7, 0.5, 0, any_of(s, PAINTS[:3]))


# ---------------------------------------------------------------- outside

def hollow_windows(colour):
    """A wall behind whose windows nobody lights a lamp."""
    lived_in = paint(colour, 'windows', second='#171b1f', dirt=0.6)

    def material(spot, face, half):
        surface, glow = lived_in(spot, face, half)
        return surface, glow * 0
    return material


def flats(s):
    """A block whose upper floors have come down, each wing to another height."""
    skin = hollow_windows(any_of(s, ('#9a9284', '#a07a62', '#8a9496', '#a89a78')))
    for x, y in ((-1.7, -1.7), (1.7, -1.7), (-1.7, 1.7), (1.7, 1.7)):
        high = 1.9 * s.rng.integers(*((1, 3) if x + y > 0 else (2, 5) if x + y == 0 else (4, 6)))
        s.box(x, y, 0, 3.4, 3.4, high, skin)
        s.box(x, y, high, 3.1, 3.1, 0.06, paint('#4a4642', 'rubble'))
        with s.at(x, y, high):
            s.box(-0.7, -1.55, 0, 2.0, 0.3, s.rng.uniform(0.6, 1.7), RUBBLE, top=0.7)
            s.box(-1.55, -0.4, 0, 0.3, 2.6, s.rng.uniform(0.4, 1.4), RUBBLE, top=0.6)
            s.rod((1.3, 1.2, 0), (1.5, 1.4, 1.1), 0.06, RUST, sides=5)
            heap(s, 2, 0.9, 0.7)
    s.ball(3.4, -1.5, 0.8, 0.9, LEAF, rz=1.8)
    heap(s, 16, 4.8, 1.1)


def shell(s):
    """A house without its roof."""
    s.box(-0.9, 0, 0, 6, 5.4, 0.15, paint('#4a4038', 'planks'))
    with s.at(turn=any_of(s, (0, 90))):
        b.ruin(s, int(s.rng.integers(5)))


def cottage(s):
    """Boarded up, and half its roof is rafters."""
    s.box(0, -0.6, 0, 6, 4.2, 2.2, hollow_windows(any_of(s, ('#b0a488', '#9aa8a4', '#b08a70'))))
    s.box(0, -0.6, 2.2, 5.7, 3.9, 0.05, paint('#24201e'))
    s.gable(-1.5, -0.6, 2.2, 3.6, 4.8, 1.7, paint(any_of(s, ('#7a4536', '#4f5c66')), 'tiles', dirt=0.6))
    for x in (0.9, 1.8, 2.7):
        for side in (-1, 1):
            s.beam((x, -0.6 + side * 2.2, 2.2), (x, -0.6, 3.8), 0.16, 0.16, TRUNK)
    s.box(-2, -1.4, 2.6, 0.7, 0.7, 1.9, paint('#8a5a45', 'brick'))
    for i in range(7):
        with s.at(-4 + i * 0.7, 3.8, 0, roll=s.rng.uniform(-25, 25)):
            s.box(0, 0, 0, 0.35, 0.08, 1.0, WHITE)
    s.ball(3.6, 2.2, 0.3, 0.9, LEAF)
    heap(s, 5, 4, 0.6)


def car(s):
    body = paint(PAINTS[int(s.rng.random() * 997) % len(PAINTS)], 'ribbed', second='#6d4028', size=2.5, dirt=0.6)
    with s.at(turn=s.rng.uniform(-35, 35), roll=s.rng.uniform(-7, 7)):
        s.box(0, 0, 0.25, 3.5, 1.5, 0.62, body)
        s.box(-0.2, 0, 0.87, 2.0, 1.42, 0.55, paint('#20282c'), top=0.76)
        s.box(-0.2, 0, 1.42, 1.55, 1.1, 0.08, body)
        s.beam((0.8, 0, 0.9), (1.6, 0, 0.9 + s.rng.uniform(0, 0.8)), 1.3, 0.06, body)
        vehicles.wheels(s, (-1.1, 1.1), 0.68, 0.36, RUST)


def scrap(s):
    for x, y, z in ((-2.2, -2.2, 0), (-2.0, 0.2, 0), (-2.1, -1.2, 1.2), (2.2, -1.6, 0), (1.6, 2.4, 0)):
        with s.at(x, y, z):
            car(s)
    for i in range(3):
        s.drum(-2.6, 3.2, i * 0.36, 0.6, 0.32, vehicles.TYRE, sides=12)


def bus(s):
    with s.at(turn=s.rng.uniform(-25, 25), roll=6):
        body = paint(any_of(s, ('#d0a030', '#a8452f')), 'ribbed', size=3, dirt=0.6)
        s.box(0, 0, 0.35, 7.6, 2.1, 2.0, body, top=0.96)
        for i in range(7):
            s.box(-3 + i, 0, 1.35, 0.72, 2.12, 0.65, paint('#20282c'))
        s.box(3.7, 0, 1.3, 0.12, 1.7, 0.75, paint('#20282c'))
        vehicles.wheels(s, (-2.4, 2.4), 0.95, 0.48, RUST)
    heap(s, 5, 3.6, 0.5)


def petrol_station(s):
    s.box(0, 0, 0, 9, 9, 0.12, CONCRETE)
    s.box(-0.6, -3, 0, 6, 2.6, 2.3, hollow_windows('#c4bca4'))
    with s.at(0, 1.6, 2.5, tilt=11):
        s.box(0, 0, 0, 7, 3.4, 0.45, paint('#a8452f', dirt=0.6))
        s.box(0, 0, 0.45, 6.6, 3.0, 0.05, RIBBED)
    for x in (-2.4, 2.4):
        s.box(x, 2.8, 0, 0.25, 0.25, 2.5 - x * 0.2, STEEL)
        s.box(x * 0.4, 3.4, 0, 0.7, 0.5, 1.3, paint('#c9982f'))
    parts.barrel(s, 3.8, -1.6, 0)


def crashed_plane(s):
    with s.at(0, 0, -0.4, turn=60, tilt=9, roll=14, scale=1.7):
        figures.plane(s, high=0.5, colour='#9aa4a8')
    heap(s, 12, 4.6, 0.8)


def lost_tank(s):
    with s.at(turn=s.rng.uniform(0, 180), roll=7):
        figures.tank(s, colour='#5a5648', gun=50)
    heap(s, 7, 3.6, 0.6)


def graves(s):
    for x in (-3, -1, 1, 3):
        for y in (-3, 0, 3):
            s.ball(x, y + 0.8, 0, 0.5, paint('#6f5a40', 'rubble'), ry=0.9, rz=0.25)
            with s.at(x, y - 0.3, 0, tilt=s.rng.uniform(-12, 12)):
                s.box(0, 0, 0, 0.18, 0.14, 1.3, WHITE)
                s.box(0, 0, 0.8, 0.8, 0.14, 0.18, WHITE)


def tomb(s):
    s.box(0, 0, 0, 2.2, 2.8, 0.3, CONCRETE)
    s.box(0, -0.9, 0.3, 1.7, 0.45, 1.6, WHITE)
    s.rod((0, -1.125, 1.9), (0, -0.675, 1.9), 0.85, WHITE, sides=18)
    s.box(0, -0.66, 1.0, 0.2, 0.06, 1.3, DARK)
    s.box(0, -0.66, 1.75, 0.8, 0.06, 0.2, DARK)
    s.ball(0.4, 0.5, 0.45, 0.3, paint('#c8452f', 'leaves'))
    s.ball(-0.5, 0.2, 0.5, 0.14, GLOW, rz=0.25)


def stubble(s):
    """A field that nobody came to reap."""
    for i in range(9):
        s.box(0, -4.8 + i * 1.2, 0, 10.6 - s.rng.uniform(0, 1.2), 0.8, s.rng.uniform(0.3, 0.5), STRAW, top=0.97)
    if s.rng.random() < 0.3:
        s.box(0, 0.6, 0, 0.14, 0.14, 2.3, WOOD)
        s.box(0, 0.6, 1.3, 1.5, 0.3, 0.55, paint('#7a4a3a'))
        s.drum(0, 0.6, 2.1, 0.45, 0.4, STRAW, top=0.1, sides=8)


def barn(s):
    parts.hut(s, -1, -1, 0, 5, 6, 2.4, paint('#8a4434', 'planks', dirt=0.6), RUST, 2.0, 'y')
    s.box(-1, 2.02, 0, 2, 0.1, 1.9, paint('#1c1a18'))
    for x, y in ((3.2, 1.0), (3.4, -1.0), (2.0, 3.6)):
        s.rod((x - 0.55, y, 0.65), (x + 0.55, y, 0.65), 0.65, STRAW, sides=14)


def strays(s):
    for look in (figures.zombie, figures.zombie_fat, figures.zombie, figures.zombie_red):
        with s.at(*s.rng.uniform(-2.4, 2.4, 2), turn=s.rng.uniform(-40, 130), scale=1.15):
            look(s, 'move', s.rng.random())


def hedgehogs(s):
    for x, y in ((-1.2, 0.3), (1.2, -0.3)):
        for i in range(3):
            dx, dy = cos(i * 2 * pi / 3 + x), sin(i * 2 * pi / 3 + x)
            s.beam((x - dx * 0.8, y - dy * 0.8, 0), (x + dx * 0.7, y + dy * 0.7, 1.4), 0.2, 0.2, RUST)


def barrier(s):
    with s.at(turn=s.rng.uniform(-15, 15)):
        s.box(0, 0, 0, 3.2, 0.9, 0.5, CONCRETE, top=0.9)
        s.box(0, 0, 0.5, 2.9, 0.4, 0.6, paint('#b8432f', 'hazard', second='#e0dac8'))


def debris(s):
    heap(s, 5, 1.2, 0.6)
