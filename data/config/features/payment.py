"""The gold store's packages."""
GOLD_FOR_A_DOLLAR = 1000 / 4.99
FIRST_IDS = {'': 9000, 'mol': 71008, 'mycard': 71027}
STARTER_OFFER = 1600                                        # per cent of its price: its page says so
RESOURCE = '3'                                              # a type of goods


def entries(text):
    return [entry.split(';') for entry in text.split('|') if entry]


def discount(goods, gold, dollar, item):
    """What all of it would cost by itself, in per cent of the price and in dollars."""
    worth = int(gold) + sum(int(goods[thing].get('price') or 0) * int(count) for thing, count in entries(item))
    percent = round(worth / GOLD_FOR_A_DOLLAR / float(dollar) * 10) * 10
    return {'percent': percent, 'price': f'{float(dollar) * percent / 100:.0f}'}


def level_to_use(goods, item):
    """The headquarters' level from which all its resources can be used."""
    return max([1, *(int(goods[thing]['lv']) for thing, _ in entries(item) if str(goods[thing]['type']) == RESOURCE)])


def make(config):
    for platform, first in FIRST_IDS.items():
        for number, row in enumerate(config.tables['gold_package']):
            config.add('exchange', id=first + number, type=1, gold_doller=row['gold'], dollar=row['dollar'], name=107518,
                       product_id=f'{platform or "zuanshi"}_{number + 1}', platform=platform)

    goods = {str(item['id']): item for item in config.groups['goods']}
    for row in config.tables['pack']:
        gifts = [f'{goods[item]["icon"]};{goods[item]["name"]};;{count};{goods[item]["color"]}' for item, count in entries(row.get('gift', ''))]
        cells = {key: cell for key, cell in row.items() if key != 'gold'}
        if 'description' not in cells:
            cells['description'] = int(row['name']) + 100 if row['name'].startswith('8816') else 88160140
        config.add('exchange', **{'type': 3, 'popup': 0} | cells, gold_doller=row['gold'], product_id=f'offer_{row["id"]}', time=0,
                   **discount(goods, row['gold'], row['dollar'], row['item']), lv=level_to_use(goods, row['item']),
                   is_show=int(bool(row.get('show_type'))),
                   giftData='|'.join(gifts), md5_v3=f'@md5:{row["popup_image"]}@' if row['popup_image'] == '7' else '')
    for day in config.groups['seven_day_package']:
        day.update(discount(goods, day['gold_doller'], day['dollar'], day['item']))


def check(config):
    for package in config.groups['exchange']:
        if package.get('popup_image') == 'new_recharge' and package['percent'] != STARTER_OFFER:
            yield f'package {package["id"]} is worth {package["percent"]} per cent of its price, but its page says {STARTER_OFFER}'
