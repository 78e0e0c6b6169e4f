"""The city's looks, and what each level of the headquarters brings."""
from cells import ABOUT, NAME, opens_at

FIRST = 8510000
BUILDING, NOVELTY, THING = 1, 2, 3
FIRST_GIFT_LEVEL = 5
GIFTS = 200201, 200202, 200203                          # speed-ups, the longer ones later

DAY = 86400
PRICES = {1: 200, 7: 1000, 30: 3000, 0: 10000}          # gold, by days
GAIN, EVERLASTING = 5, 5                                # per cent; the colour of what never ends
STORE_IDS = 8520000


def looks(config):
    """An item for each time that a look is had for; `para` names the look and tells of it."""
    for row in config.tables['city_skin']:
        name, items = f'skin_{row["name"]}', [item.split('=') for item in row['items'].split()]
        for_good = items[0][1] == '0'
        art = {'effectart_inner': name, 'md5_inner': f'@md5:{name}@', 'effectart_outer': f'map_{name}', 'md5_outer': f'@md5:map_{name}@'}
        config.add('status', id=row['state'], type2=100, group=10001, effect=row['effect'], value=GAIN, color=4 + for_good, icon=f'item_{name}',
                   name=name, description=f'{name}_about', **art, **({'everlasting': 1, 'effectart': f'{name};{name}'} if for_good else {}))
        for item, days in items:
            config.add('goods', id=item, type=4, type2=100, color=EVERLASTING if for_good else 4, price='' if row['gift'] else PRICES[int(days)],
                       lv=1, page=4, pages=4, use=1, icon=f'item_{name}', name=name if for_good else f'{name}_{days}',
                       description=f'{name}_about' if for_good else f'{name}_about_{days}', para=f'{name};{name}_about',
                       para1=row['state'], para2=f'skin_days_{days}', seconds=int(days) * DAY, order_num=900 + int(days), useall=0,
                       showInShop=0, onsale=int(not row['gift']))
            config.add('skin', id=STORE_IDS + int(item) % 1000, itemid=item, display=int(days in '70'), giftid=row['gift'])


def make(config):
    looks(config)
    level_news(config)


def level_news(config):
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
            if row['at'] and opens_at(row) == level:
                add(level, int(row['type']), BUILDING)
        for resource, key in ((2, 'k3'), (1, 'k4')):
            if int(base[key]) == level:
                add(level, resource, NOVELTY)
        if level >= FIRST_GIFT_LEVEL:
            add(level, GIFTS[min(len(GIFTS) - 1, level // 10)], THING, 1 + level // 6)
