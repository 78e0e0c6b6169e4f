"""Hordes, virtual players and missiles."""
from cells import texts, tidy

FIRST_HORDE, MARCHING_HORDE, FIRST_BOSS = 9400, 9430, 9440
PLACES = '0;-54;1;100;S;5;-25', '23;-40;1;100;S;0;-15', '-23;-40;1;100;S;0;-15'    # low, so that each head is on the horde's own tile


def figures(*names):
    return '|'.join(f'{name};{place}' for name, place in zip(names, PLACES))


FIGURES = figures('pangman', 'gunman', 'redman')
NAMED_FIGURES = {        # hordes that aren't any zombies, by their looks
    3: figures('butcher', 'gunman', 'redman'),
    4: figures('raider', 'raider_gun', 'raider'),
    5: figures('warlord', 'raider_gun', 'raider'),
}
CLASSES = 107000, 107100, 107200, 107300


def full_march(config, level):
    """The soldiers of one march at this level of the headquarters: 500, and what the logistics service adds."""
    service = next(row for row in config.groups['building_level'] if row['id'] == 427000 + level)
    return 500 + (int(service['para1']) if level >= 6 else 0)


def troops(config, level, share, classes):
    tier = min(6, (level - 1) // 4)
    each = max(1, tidy(full_march(config, level) * share / len(classes)))
    return '|'.join(f'{first + tier};{each}' for first in classes)


def horde(config, level):
    ident, size = FIRST_HORDE + level - 1, min(3, (level - 1) // 8)
    food, fuel, speed_up = 200310 + size, 200300 + size, 200200 + min(2, level // 10)
    looks = min(5, (level - 1) // 5)
    more, faster = (level - 1) % 8 if level <= 24 else level - 25, level % 10 if level < 20 else level - 20    # until the next size of item
    config.add('field_monster', id=ident, name=519030 + looks, description=f'horde_strength_{min(level, 6)}', level=level,
               NPC=0, icon=f'horde_{looks}', icon_body=f'horde_{looks}', reward=f'{food},{fuel},{speed_up}', monster=NAMED_FIGURES.get(looks, FIGURES),
               troops=troops(config, level, min(level, 6) * 0.032, (107000, 107300)))    # a newcomer's first soldiers beat the first
    also = ''.join(f'|{item};{row.get("count", 1)};{row["weight"]}' for row in config.tables['horde_loot'] if int(row['from']) <= level <= int(row['to'])
                   for item in row['items'].split(','))
    config.add('horde_drops', id=f'drops{ident}', contents=f'6;{tidy(40 * level ** 1.5)}', draws=2,
               draw=f'{food};{1 + more // 2};40|{fuel};{1 + more // 2};40|{speed_up};{1 + faster // 4};20{also}',
               first=f'{food};{2 + more}|{fuel};{2 + more}|{speed_up};{2 + faster // 3}')


def boss(config, zone):
    """One stands in each zone, five times as strong as the best horde there."""
    ident, level = FIRST_BOSS + zone - 1, 5 * zone
    config.add('field_monster', id=ident, name=519020 + zone - 1, description=519041, level=level, NPC=0, icon_body=f'boss_{zone}',
               reward=f'200204,{200303 + zone // 4},200313', monster=FIGURES,
               troops=troops(config, level, 5 * min(level, 6) * 0.032, (107000, 107300)))
    config.add('horde_drops', id=f'drops{ident}', contents=f'200204;{zone}|200303;{zone}|200313;{zone}|6;{tidy(200 * level ** 1.5)}', draws=1,
               draw='200401;1;20|200048;2;20|200376;3;30|200205;1;30')


def marching_horde():
    """Three ranks on the way; at the city, half a ring."""
    kinds = 'dog', 'banman', 'redman', 'gunman', 'pangman', 'tongman'
    return {'monster': '|'.join(f'{kinds[i // 2]};0;0;1;100;S;{-(i // 4) * 55 - i % 2 * 14};{i % 4 * 42 - 63}' for i in range(12)),
            'attack_points': '|'.join(f'{-110 - i // 4 * 32 + abs(i % 4 * 2 - 3) * 12};{i % 4 * 56 - 84}' for i in range(12))}


def make(config):
    for level in range(1, 31):
        horde(config, level)
    for zone in range(1, 7):
        boss(config, zone)
    # Those that come for a city. A player may call the first two, each once; the third only comes when it is sent.
    for offset, level, force, calls in ((0, 10, '107000;20', 1), (1, 10, '107000;40|107300;20', 1), (2, 20, '107002;20000|107302;20000', 0)):
        ident = MARCHING_HORDE + offset
        config.add('field_monster', id=ident, name=519036, monstername=519036, description=519040, level=level, NPC=0,
                   icon='horde_1', icon_body='horde_1', reward='200311,200301,200200', attack_time=5, troops=force, **marching_horde())
        config.add('horde_drops', id=f'drops{ident}', calls=calls, contents='3;500|0;500', draws=2,
                   draw='200311;1;40|200301;1;40|200200;1;20')
    for row in config.tables['virtual']:
        level = int(row['level'])
        stock = tidy(full_march(config, level) * 12)
        config.add('virtual_player', id=int(row['id']), nick=row['nick'], name=500000000 + int(row['id']), level=level, pic='g062',
                   troops=troops(config, level, 0.4, CLASSES), wood=stock, food=stock, iron=stock // 10 * (level >= 8), stone=stock // 20 * (level >= 12))
    for row in config.tables['missiles']:
        rule = {key: row[key] for key in ('lv', 'time', 'wood', 'food', 'iron', 'stone')} | {'item': f'200047;{row["chips"]}'}
        config.add('missile', id=int(row['id']), icon=row['id'], atk_dialog=f'report_hit_{row["id"]}',
                   def_dialog=f'report_struck_{row["id"]}', **texts(row['id']), **rule)
        config.add('missile_rule', id='missile' + row['id'], missile=row['id'], wall=row['wall'], states=row['states'], **rule)
