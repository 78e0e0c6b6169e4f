"""Works out what follows from the store's tables, so that no window promises what the server doesn't do."""
from cells import members

VIP_EFFECTS = {'wood': [50, 51, 52, 53], 'march': [60], 'troop': [56], 'body': [106],
               'attack': [801, 802, 803, 804], 'defense': [811, 812, 813, 814], 'health': [821, 822, 823, 824]}
RESOURCES = {'0': ('ui_wood_max', 102209, 1), '1': ('ui_stone_max', 102208, 1), '2': ('ui_iron_max', 102210, 1),
             '3': ('ui_food_max', 102211, 1), '5': ('ui_gold', 107518, 4)}          # picture, name, colour
GOLD, POINTS = 5, 10


def shown_lots(chest, goods):
    for what, count, _ in (lot.split(';') for lot in chest['draw'].split('|')):
        icon, name, color = RESOURCES.get(what) or (goods[what][key] for key in ('icon', 'name', 'color'))
        yield f'{icon};{name};{int(count):,};{color}'


def vip_store(config, goods):
    for row in config.tables['vip_store']:
        level, limits = int(row['level']), members(row['goods'])
        config.add('vip_store_level', id=8700200 + level, level=level, points=row['points'])
        config.add('vip_store_unlock', id=8700099 + level, item='|'.join(limits))
        for place, (item, limit) in enumerate(limits.items()):
            usual = int(goods[item]['price'])
            cost = dict(currency=GOLD, price=round(usual * 0.7), hot_price=usual) if place < 2 \
                else dict(currency=POINTS, price=usual)
            config.add('vip_store_goods', id=8701000 + level * 10 + place, level=level, itemId=item, count=1, purchaseLimit=limit, **cost)


def make(config):
    goods = {str(record['id']): record for record in config.groups['goods']}
    for record in config.groups['vip']:
        record['effect'] = '|'.join(f'{effect};{record[column]}' for column, effects in VIP_EFFECTS.items()
                                    for effect in effects if int(record[column]))
    for place, row in enumerate(config.tables['hot'], 1):
        goods[row['id']].update(pagehot=place, price_hot=row['price_hot'])
    for chest in goods.values():
        if str(chest['type']) == '25' and chest.get('draw') and not chest.get('para'):
            chest['para'] = '|'.join(shown_lots(chest, goods))
    vip_store(config, goods)
