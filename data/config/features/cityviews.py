"""What each level of the headquarters brings, as the window tells it: buildings, resources, and a speed-up that is given."""
from cells import ABOUT, NAME

FIRST = 8510000
BUILDING, NOVELTY, THING = 1, 2, 3
FIRST_GIFT_LEVEL = 5
GIFTS = 200201, 200202, 200203                          # speed-ups, the longer ones later


def make(config):
    def add(level, what, kind, count=0):
        config.add('unlock', id=FIRST + level * 100 + sum(record['level'] == level for record in config.groups['unlock']), level=level,
                   itemid=what, type=kind, num=count, **texts(what))

    def texts(what):
        if what < 10:
            return {'dialog': f'{resources[what]["name"]};{resources[what]["about"]}'}
        return {'dialog': f'{NAME + (200200 if what in GIFTS else what)};{ABOUT + (200200 if what in GIFTS else what)}'}

    resources = {2: {'name': 'unlock_steel', 'about': 'unlock_steel_about'}, 1: {'name': 'unlock_alloy', 'about': 'unlock_alloy_about'}}
    base = dict(part.split('=') for row in config.tables['switch'] if row['key'] == 'building_base' for part in row['value'].split())
    for level in range(2, 31):
        for row in config.tables['building']:
            if row['at'] and int(row['from']) == level:
                add(level, int(row['type']), BUILDING)
        for resource, key in ((2, 'k3'), (1, 'k4')):
            if int(base[key]) == level:
                add(level, resource, NOVELTY)
        if level >= FIRST_GIFT_LEVEL:
            add(level, GIFTS[min(len(GIFTS) - 1, level // 10)], THING, 1 + level // 6)
