"""Records of the world map that are the same for all levels, or grow with them."""
from math import hypot


def make(config):
    next(row for row in config.groups['lord_level'] if row['id'] == 100101)['resource'] = '0021'      # where the map finds the picture of gold fields
    for level in range(1, 31):
        config.add('worldcastle', id=44099 + level, addPic=f'{max(first for first in (1, 6, 13, 22) if first <= level)}outcity;0;0')
    # How far a city's influence reaches: a bit for each tile of twelve columns, round the middle of its four.
    for level in range(6, 31):
        reach = 1.6 + (level - 6) * 0.17
        config.add('conflict_area', id=44794 + level,
                   **{f'k{column}': sum(1 << bit for bit in range(12) if hypot(column - 6.5, 5.5 - bit) <= reach) for column in range(1, 13)})
