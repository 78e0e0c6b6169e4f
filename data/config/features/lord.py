"""The commander's trees, talents and bonuses, as the game reads them."""
from collections import defaultdict

from cells import ABOUT, NAME, members, numbers, texts

PASSIVE_LEVELS, PASSIVE_GAIN = 3, 200               # hundredths of a per cent
DEFENDER_LEVELS, TALENT_LEVELS = 5, 5
TALENT_GAIN = 2
ATTRIBUTES = {'101': 103600, '102': 103601, '103': 103605, '104': 192036, '105': 192032, '106': 192033, '107': 192034, '108': 192035}


def skills(config):
    """Every skill's row with its record."""
    for row in config.tables['passive']:
        yield row, dict(type=0, type_value=0, max_lv=PASSIVE_LEVELS, pointcost=1, para1=row['effect'], base=PASSIVE_GAIN, add=PASSIVE_GAIN,
                        description=ABOUT + int(row['effect']))
    for row in config.tables['power']:
        hours = row['base'] if row['type'] == '12' else ''
        yield row, dict(type=row['type'], type_value=1, max_lv=1, pointcost=1, cd_time=row['cools'], base=row['base'], para1=hours,
                        time=row['lasts'], description=ABOUT + int(row['id']))
    for row in config.tables['defender']:
        percent = row['gain'].endswith('%')
        gain = int(row['gain'].rstrip('%')) * (100 if percent else 1)
        yield row, dict(type=1, type_value=int(not percent), max_lv=DEFENDER_LEVELS, pointcost=row['cost'], para1=row['value'], base=gain,
                        add=gain, description=ATTRIBUTES.get(row['value'], ABOUT + 3000000 + int(row['value'])))


def trees(config):
    """tree -> [(row, record)], as the trees are drawn: from the top, and from left to right."""
    found = defaultdict(list)
    for row, record in sorted(skills(config), key=lambda skill: place(skill[0])):
        found[row['tree']].append((row, record))
    return found


def place(row):
    return tuple(int(number) for number in row['at'].split(';'))


def make(config):
    top = {row['id']: record['max_lv'] for row, record in skills(config)}
    defence = {row['tree'] for row in config.tables['defender']}  # there the first level opens what follows, elsewhere the top
    for tree, nodes in trees(config).items():
        config.add('ability', id=tree, name=NAME + int(tree), icon=f'skill2_{nodes[0][0]["id"]}',
                   skill='|'.join(row['id'] for row, _ in nodes),
                   position='|'.join(row['at'] for row, _ in nodes),
                   relation='|'.join(';'.join(other['id'] for other, _ in nodes if int(row['id']) in numbers(other['after']))
                                     for row, _ in nodes))
        for row, record in nodes:
            config.add('sk', id=row['id'], name=NAME + int(row['id']), icon=f'skill2_{row["id"]}',
                       condition_skill='|'.join(f'{need};{1 if tree in defence else top.get(str(need))}' for need in numbers(row['after'])), **record)
    talents = config.tables['talent']
    for row in talents:
        config.add('endowment', id=row['id'], levelmax=TALENT_LEVELS, effect=row['effect'], open=row['after'], site=row['at'],
                   relation='|'.join(other['at'] for other in talents if other['after'].startswith(row['id'])),
                   value=';'.join(str(TALENT_GAIN * level) for level in range(1, TALENT_LEVELS + 1)), icon=f'talent_{row["id"]}',
                   name=NAME + int(row['id']), description=ABOUT + int(row['effect']))
    bonuses(config)


def bonuses(config):
    for order, row in enumerate(config.tables['attribute'], 1):
        sides = 'defend' if row['kind'] == '5' else 'attack;defend'  # traps stay at home
        reported = dict(where='mail', mail_order=order, attack_defend=sides, battle_type_visible='all') if row['kind'] else {}
        config.add('lordDetails', id=row['id'], effect=row['id'], buff=2, max=row['max'], area=row['page'], profile=row['page'], type=order,
                   order=order, icon=row['icon'], show=int(row['unit'] == 'n'), arms_type=row['kind'], **reported, **texts(row['id']))
    for order, row in enumerate(config.tables['headcount'], 1):
        config.add('lordDetails', id=row['id'], buff=0, max=100000, area=0, profile=0, type=order, order=order, icon=row['icon'], show=1,
                   arms_type=row['kind'], where='mail', mail_order=order, attack_defend='attack;defend', battle_type_visible='all',
                   **texts(46615))
    for row in config.tables['debuff']:
        config.add('debuff', **row, **texts(row['id']))


def check(config):
    for tree, nodes in trees(config).items():
        places = {row['id']: place(row) for row, _ in nodes}
        for row, _ in nodes:
            line, column = place(row)
            if not 0 <= column <= 6:
                yield f'skill {row["id"]} stands in column {column}, not 0 to 6'
            if not row['after'] and line > 1:
                yield f'skill {row["id"]} follows none'
            for need in row['after'].split(',') if row['after'] else []:
                if places.get(need, (None,))[0] != line - 1:
                    yield f'skill {row["id"]} follows {need}, which is not in the row above'
        if len(set(places.values())) < len(places):
            yield f'two skills of {tree} stand at one place'
    listed = {row['id'] for row in config.tables['attribute']}
    used = {row['effect'] for table in ('science', 'passive', 'talent') for row in config.tables[table]} - {'army'}
    for table in '=status', 'branch':
        for row in config.tables[table]:
            used |= set(row.get('effect', '').split('|')) | set(members(row.get('bonus', '')))
    used -= {row['id'] for row in config.tables['=store_effect']} | {''}
    yield from (f'the effect {effect} is in no [attribute] row' for effect in sorted(used - listed))
