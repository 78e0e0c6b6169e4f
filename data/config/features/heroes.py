"""Works out heroes' long lists: what each quality and star takes and gives, their skills, shards and parts."""
from cells import ABOUT, NAME, grown, tidy

TOP_QUALITY, TOP_LEVEL = 15, 50
STAR_SHARDS, STAR_QUALITIES = (20, 40, 80, 120, 200), (1, 2, 4, 7, 11)
ATTRIBUTES = {'attack': 101, 'defence': 102, 'health': 103, 'speed': 104, 'crit': 105, 'dodge': 106, 'hit': 107, 'harder': 108}
EXP = {'1': '100', '10': '2000', '30': '40000', '50': '300000'}         # to the next level
PART_PRICES, SHARD_PRICE = (10, 40, 150), 20
FIRST_SHARD, FIRST_PART = 210100, 210200                                # a part's grade counts in tens
FIGHT, CITY, TURRET, PLANT = 691000, 692000, 693000, 694000             # first ids of skills and turrets
SHORT, TITLE, LEVEL_TEXT = 510000000, 520000000, 610000000              # further texts of an id
PASSIVE, ACTIVE = (5, 2), (20, 4)                                       # per cent, and what a star adds
RECRUITS, RECRUITED_BY_SKILL = (300, 60), 690009
WAITING_SKILL = 690008                                                  # works on the next attack on a city
FROM_HORDES, FROM_DEFENCE = 2, 4                                        # kinds of "worldDrop"
PAID_BY_DEFENCE = '210031', '210032', '210033'                          # as server/stages/cityDefence.cpp does
WORKS_FOR, COOLS_FOR = 30 * 60, 240                                     # seconds, minutes


def by_quality(quality):
    """Highest level at a quality, which the next one takes."""
    return 5 + 3 * quality


def skill(config, ident, text, kind, values, unit, **more):
    """A record for the skill, and one for each number of stars with that value and the value of 1 to 5 stars."""
    values = [values[0] + values[1] * star for star in range(6)]
    usual = dict(type=kind, icon=f'skill_{text}', name=NAME + text, value_type=int(unit == '%'), **more)
    config.add('hero_sk', id=ident, description=ABOUT + text, **usual)
    for star, value in enumerate(values):
        config.add('hero_sk_level', id=ident * 100 + star + 1, description=LEVEL_TEXT + text, para=value, **usual,
                   des_para=';'.join(map(str, [value, *values[1:]])))


def skills_of(config, row, place):
    """[quality from which it is open, skill] of the fight and the city, then of his turret."""
    fights, own = [], []
    for number, effect in enumerate(row['fight'].split(',')):
        fights.append(FIGHT + place * 2 + number)
        skill(config, fights[-1], FIGHT + int(effect), 1, PASSIVE, '%', effect=effect)
    skill(config, CITY + place, CITY + int(row['city']), 1, PASSIVE, '%', effect=row['city'])
    own = [fights[0], row['active'] or fights[1], CITY + place]
    turret = [TURRET + place * 2, TURRET + place * 2 + 1]
    for number, ident in enumerate(turret, 1):
        skill(config, ident, TURRET + int(row['turret']) * 10 + number, 1, PASSIVE, '%')
    return list(zip((0, 2, 4), own)), list(zip((1, 5), turret))


def attributes(turret):
    """The lists of what a kind of turret has at first, by level, quality and star."""
    first = {key: [int(number) for number in turret[name].split(';')] for name, key in ATTRIBUTES.items()}
    grows = {key: by_level for key, (_, by_level) in first.items() if by_level}
    record = {'init_attr': '|'.join(f'{key};{start}' for key, (start, _) in first.items()),
              'lv_attr': '|'.join(f'{key};{by_level}' for key, by_level in grows.items())}
    for star in range(1, 6):
        record[f'evolution{star}_attr'] = ';'.join(f'{key},{max(1, by_level * star // 5)}' for key, by_level in grows.items())
    for quality in range(1, TOP_QUALITY + 1):
        gains = {key: by_level * 4 for key, by_level in grows.items()}
        gains |= {104 + quality % 5: 1 if quality % 5 else 2}
        record[f'quality{quality}_attr'] = ';'.join(f'{key},{gain}' for key, gain in gains.items())
    return record


def heroes(config):
    turrets = {row['of']: row for row in config.tables['turret']}
    kinds = [row['kind'] for row in config.tables['hero_part']]
    for place, row in enumerate(config.tables['hero']):
        ident, shard = int(row['id']), FIRST_SHARD + place
        own, turret = skills_of(config, row, place)
        config.add('plant', id=PLANT + place, hero_id=ident, towerType=row['turret'])
        config.add('goods', id=shard, type=10, type2=0, color=3, lv=1, pages=4, use=0, icon=f'piece_{row["pic"]}', hero=ident,
                   name=NAME + shard, description=ABOUT + FIRST_SHARD if row['way'] == '2' else 'shard_for_stars', order_num=9000 + place, store_order=9000 + place, useall=0,
                   showInShop=0, onsale=0, price=SHARD_PRICE, sales=f'1;{SHARD_PRICE}|10;{SHARD_PRICE * 9}')
        config.add(
            'hero', id=ident, pic=row['pic'], icon=row['pic'], name=NAME + ident, description=ABOUT + ident, sim_name=SHORT + ident, tag=TITLE + ident,
            English_name=f'name_{row["pic"]}', BackgroundPic='u_recruitcommander/herobackground_1', piece=f'piece_{row["pic"]}',
            opentype=row['way'], starnum=row['need'] if row['way'] == '1' else 0, compose=shard, num=30 if row['way'] == '1' else row['need'], show=1, online='',
            onsale=row['onsale'], plant_id=PLANT + place, star_config='0;5', quality_config=f'0;{TOP_QUALITY}', level_max=TOP_LEVEL,
            skill=';'.join(str(ident) for _, ident in own), plant_skill_info=';'.join(str(ident) for _, ident in turret),
            quality_skill='|'.join(f'{quality};{ident}' for quality, ident in sorted(own + turret, key=lambda entry: entry[0])),
            quality_lvmax=';'.join(str(by_quality(quality)) for quality in range(TOP_QUALITY + 1)),
            quality_lv=';'.join(str(by_quality(quality)) for quality in range(TOP_QUALITY)),
            quality_item='|'.join(';'.join(f'{part(kind, quality // 5)},{1 + quality % 5}' for kind in kinds) for quality in range(TOP_QUALITY)),
            star_item='|'.join(f'{shard};{count}' for count in STAR_SHARDS), star_need_quality=';'.join(map(str, STAR_QUALITIES)),
            hero_army_limit_buff='|'.join(str(200 * (quality + 1)) for quality in range(TOP_QUALITY + 1)),
            hero_army_star_buff='|'.join(str(500 * star) for star in range(1, 6)), **attributes(turrets[row['turret']]))


def active_skills(config):
    """Those with an effect run as a state, one for each number of stars."""
    for number, row in enumerate(config.tables['active'], 1):
        ident = int(row['id'])
        times = {'cd_time': COOLS_FOR} if ident in (WAITING_SKILL, RECRUITED_BY_SKILL) else {'cd_time': COOLS_FOR, 'time': WORKS_FOR}
        recruits = ident == RECRUITED_BY_SKILL
        skill(config, ident, ident, 2, RECRUITS if recruits else ACTIVE, '' if recruits else '%', effect=row['effect'], **times)
        if 'time' not in times:
            continue
        for level in config.groups['hero_sk_level']:
            if level['id'] // 100 == ident:
                level['state'] = 690100 + number * 10 + level['id'] % 100 - 1
        for star in range(6):
            config.add('status', id=690100 + number * 10 + star, type2=210 + number, group=(69000 + number) * 100 + star, effect=row['effect'],
                       value=ACTIVE[0] + ACTIVE[1] * star, color=4, icon=f'skill_{ident}', name=NAME + ident, description=ABOUT + ident)


def part(kind, grade):
    return FIRST_PART + grade * 10 + int(kind)


def parts(config):
    for row in config.tables['hero_part']:
        for grade, price in enumerate(PART_PRICES):
            ident = part(row['kind'], grade)
            config.add('goods', id=ident, type=10, type2=0, color=2 + grade, lv=1, pages=4, use=0, icon=row['icon'], price=price,
                       name=NAME + ident, description=ABOUT + FIRST_PART + grade, order_num=9100 + ident % 100,
                       store_order=9100 + ident % 100, useall=0, showInShop=0, onsale=1)


def make(config):
    parts(config)
    heroes(config)
    active_skills(config)
    dropped = {item for row in config.tables['horde_loot'] for item in row['items'].split(',')}
    for record in config.groups['goods']:
        ways = [str(way) for way, items in ((FROM_HORDES, dropped), (FROM_DEFENCE, PAID_BY_DEFENCE)) if str(record['id']) in items]
        if ways:
            record['worldDrop'] = '|'.join(ways)
    for level, record in enumerate(config.groups['lord_level'], 1):
        record['general_exp'] = tidy(grown(EXP, level))
    for row in config.tables['post']:
        next(record for record in config.groups['building'] if record['id'] == int(row['building']))['is_stationed'] = row['from']


def check(config):
    """What a window says about an item's sources must be true."""
    hordes = {ident for record in config.groups['horde_drops'] for lot in record['draw'].split('|') for ident in lot.split(';')[:1]}
    for item in config.groups['goods']:
        for kind in filter(None, str(item.get('worldDrop', '')).split('|')):
            if kind in ('1', '2') and str(item['id']) not in hordes:
                yield f'item {item["id"]} says that hordes drop it, and none does'
