"""The buildings of an alliance's territory, whole and in ruins."""
from . import parts
from .materials import paint
from .world import _shell_of_house, stones


def _yard(s, dirt=0.3):
    s.drum(0, 0, 0, 9, 0.4, paint('#7c7f79', 'slabs', dirt=dirt), sides=8)


def hall(s):
    """The seat of the alliance: a keep with four towers, 18 x 18."""
    _yard(s)
    s.box(0, 0, 0.4, 8, 8, 4.4, paint('#8f9088', 'slabs'), top=0.92)
    s.box(0, 0, 4.8, 7.6, 7.6, 0.4, paint('#3f6f86'))
    s.drum(0, 0, 5.2, 2.6, 3.2, paint('#9aa3a6', 'windows'), sides=8)
    s.drum(0, 0, 8.4, 3.0, 1.6, paint('#2f6f93'), top=0.05, sides=8)
    parts.flag(s, 0, 0, 9.6, '#d08f35', 4)
    for turn in (45, 135, 225, 315):
        with s.at(turn=turn):
            s.drum(6.2, 0, 0.4, 1.5, 5.2, paint('#8f9088', 'slabs'), sides=10)
            s.drum(6.2, 0, 5.6, 1.9, 1.4, paint('#2f6f93'), top=0.05, sides=10)


def hall_ruin(s):
    _yard(s, 0.9)
    with s.at(0, 0, 0.4):
        _shell_of_house(s, 0, 0, 7.6, 7.6, 3, '#7f8078')
    for turn, high in ((45, 3.4), (135, 1.6), (225, 2.4), (315, 4.2)):
        with s.at(turn=turn):
            s.drum(6.2, 0, 0.4, 1.5, high, paint('#6f7068', 'slabs', dirt=0.9), top=0.9, sides=10)
    with s.at(0, 0, 0.4, scale=1.9):
        stones(s)


def depot(s):
    """The resource station: tanks, crates and a crane, 18 x 18."""
    _yard(s)
    for x, y, high in ((-4.2, -3.6, 4.6), (0.4, -4.4, 3.8)):
        s.drum(x, y, 0.4, 2.0, high, paint('#c7cbc4', 'ribbed', dirt=0.3))
        s.drum(x, y, 0.4 + high, 2.1, 0.7, paint('#a8432b'), top=0.3)
    s.gable(-3.2, 2.6, 0.4, 6.4, 5.0, 3.6, paint('#5d7a4a', 'ribbed'), 'y')
    for x, y in ((3.4, 1.0), (5.4, 1.4), (3.8, 3.4), (5.6, 3.8)):
        parts.crate(s, x, y, 0.4, 1.7, x * 20)
    parts.flag(s, 6.0, -4.8, 0.4, '#5d7a4a', 6)


def depot_ruin(s):
    _yard(s, 0.9)
    s.drum(-4.2, -3.6, 0.4, 2.0, 1.8, paint('#8a7a66', 'ribbed', dirt=0.9), top=0.9)
    with s.at(-2.6, 2.2, 0.4):
        _shell_of_house(s, 0, 0, 5.6, 4.6, 2, '#6f7a60')
    for x, y in ((3.4, 1.0), (5.2, 3.2)):
        parts.barrel(s, x, y, 0.4)
    with s.at(0, 0, 0.4, scale=1.7):
        stones(s)
