"""What make-config and the features' modules read cells with."""
import math

NAME, ABOUT = 500000000, 600000000                      # plus an id: the texts that name and describe its record


def numbers(cell):
    """'12,14-16' -> [12, 14, 15, 16]"""
    spans = [[int(end) for end in part.split('-')] for part in cell.split(',') if part]
    return [number for span in spans for number in range(span[0], span[-1] + 1)]


def members(cell):
    """'k1=5 k2=' -> {'k1': '5', 'k2': ''}"""
    return dict(part.split('=', 1) for part in cell.split())


def grown(row, level):
    """The value at a level: from one given level to the next it grows by the same factor."""
    known = [(int(column), float(cell)) for column, cell in row.items() if column.isdigit()]
    for (low, a), (high, b) in zip(known, known[1:]):
        if level <= high:
            part = (level - low) / (high - low)
            return a * (b / a) ** part if a and b else a + (b - a) * part
    return known[-1][1]


def tidy(value):
    """Three digits are enough: 12345 -> 12300"""
    step = 10 ** max(0, int(math.log10(max(value, 1))) - 2)
    return int(value / step + 0.5) * step


def tidy_time(seconds):
    step = max(step for step in (1, 5, 60, 300, 3600) if step * 20 <= max(seconds, 20))
    return max(1, round(seconds / step)) * step


FIRST_ISLAND_GROUND, ISLAND_OPENS = 100, 20              # its grounds number from there; the headquarters' level


def opens_at(building):
    """The headquarters' level from which it can be built."""
    on_island = numbers(building['at'])[0] >= FIRST_ISLAND_GROUND
    return max(int(building['from']), ISLAND_OPENS if on_island else 0)


def texts(ident):
    return {'name': NAME + int(ident), 'description': ABOUT + int(ident)}
