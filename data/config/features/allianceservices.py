"""The goods of the alliance's store cost five times their price in gold, in points."""


def make(config):
    goods = {str(record['id']): record for record in config.groups['goods']}
    for order, row in enumerate(config.tables['alliance_goods'], 1):
        item = goods[row['id']]
        item.update(price_all=5 * int(item['price']), alliance_order=order, onsale=int(row['always'] == '1'))
