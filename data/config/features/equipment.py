"""All qualities of equipment, materials and gems, and the records of the sets.

What a set's windows describe comes from the same row as what it gives.
"""
from cells import ABOUT, NAME

QUALITIES = range(1, 7)
GEM_GRADES = range(1, 13)
PLAIN_SETS, OLD_SET, NEW_SETS = 2999999, 2999900, 2999000      # ids of suits; the plain pieces' own one has no record
QUALITY_NAMES, PLACE_NAMES = 2999800, 2999950
NUMBERS = (88, 131)                                             # effects that are no per cent
BONUS = 2                                                       # per cent for each quality
OLD_BONUS = {811: 3}
MAKING = 1800                                                   # seconds of the lowest material; the next grades take as much more
OIL, FORGING = 20, 3600                                         # of the first level of pieces; the next take more
RECIPES = 1209000                                               # plus the number of the kind


def made_of(row):
    return [int(series) for series in row['made'].split(',')]


def materials(config):
    chest = {set_id: 200750 + int(set_id) for set_id in '123'}
    for row in config.tables['material']:
        first = int(row['id'])
        for grade in QUALITIES:
            config.add('goods', id=first + grade - 1, type=7, seriesId=first, color=grade, icon=f'material_{first}', order_num=first + grade,
                       para=chest[row['set']], para3=MAKING * grade, page=0, pages=0, name=NAME + first, description=ABOUT + first)
    for row in config.tables['gem']:
        first = int(row['id'])
        for grade in GEM_GRADES:
            config.add('goods', id=first + grade - 1, type=9, seriesId=first, color=grade, icon='equip_gem', order_num=first + grade, condition=1,
                       para=200754, page=0, pages=0, name=NAME + first, description=ABOUT + first)


def kinds(config):
    for number, row in enumerate(config.tables['equip_kind'], 1):
        first, level = int(row['id']), int(row['lv'])
        suit = OLD_SET if row['old'] == '1' else NEW_SETS + int(row['set']) if row['set'] != '0' else 0
        attributes = [(int(effect), float(step)) for effect, step in (entry.split(':') for entry in row['attributes'].split(','))]
        row['ids'] = [first + quality - 1 for quality in QUALITIES]
        for quality in QUALITIES:
            shown = {}
            for place, (effect, step) in enumerate(attributes, 1):
                shown |= {f'show{place}': NAME + effect, f'effect{place}': effect, f'value{place}': f'{step * quality:g}|{step * (quality + 1):g}'}
            config.add('equip', id=first + quality - 1, seriesId=first, color=quality, position=row['position'], suitId=suit, heroLevelLimit=level,
                       icon=f'equip_{first}', power=round((10 + level * 4) * quality ** 1.5), equipMakeId=RECIPES + number, name=NAME + first,
                       description=ABOUT + PLAIN_SETS, **shown)
        grown = 1 + level // 10
        config.add('equipMake', id=RECIPES + number, equipSuitId=suit or PLAIN_SETS, seriesId=first, resourceId=200050,
                   resourceNum=OIL * max(1, grown - 1), comsumeTimeSec=FORGING * max(1, grown - 1),
                   **{f'materialSeriesId{place}': series for place, series in enumerate(made_of(row), 1)})


def sets(config):
    rows = config.tables['equip_kind']
    config.add('suit_equip', id=PLAIN_SETS, suitid=PLAIN_SETS, icon='equip_set_0', position=-1, name=NAME + PLAIN_SETS, description=ABOUT + PLAIN_SETS)
    old = [row for row in rows if row['old'] == '1']
    config.add('suit', id=OLD_SET, new=0, name=NAME + OLD_SET, description=ABOUT + OLD_SET, image='equip_set_0',
               **{f'equipId{place}': '|'.join(map(str, row['ids'])) for place, row in enumerate(old, 1)},
               **{f'{key}{place}': value for place, (effect, gain) in enumerate(OLD_BONUS.items(), 1)
                  for key, value in (('show', NAME + effect), ('value', gain), ('effect', effect))})
    for row in config.tables['equip_set']:
        ident = NEW_SETS + int(row['id'])
        own = [kind for kind in rows if kind['set'] == row['id']]
        bonuses = [(int(pieces), int(effect)) for pieces, effect in (entry.split(':') for entry in row['bonus'].split())]
        suit, about = {}, {}
        for place, (pieces, effect) in enumerate(bonuses, 1):
            suit |= {f'effect{place}': effect, f'num{place}': pieces, f'condition{place}': '|'.join(map(str, QUALITIES)),
                     f'value{place}': '|'.join(str(BONUS * quality) for quality in QUALITIES)}
            about[f'effect{place}'] = '|'.join(f'{BONUS * quality};{NAME + QUALITY_NAMES + quality};{quality}' for quality in QUALITIES)
        config.add('suit', id=ident, new=1, name=NAME + ident, description=ABOUT + ident, image=row['icon'],
                   **{f'equipId{place}': '|'.join(map(str, kind['ids'])) for place, kind in enumerate(own, 1)}, **suit)
        materials = [record['id'] for record in config.tables['material'] if record['set'] == row['id']]
        best = BONUS * QUALITIES[-1]
        config.add('suit_equip', id=ident + 500, suitid=ident, icon=row['icon'], name=NAME + ident, description=ABOUT + ident, unlock=row['unlock'],
                   materialSeriesId='|'.join(materials), itemid='|'.join(str(kind['ids'][-1]) for kind in own),
                   effect='|'.join(f'1;{pieces};{best};{NAME + effect};{QUALITIES[-1]}' for pieces, effect in bonuses))
        config.add('suit_equip_effect', id=ident + 600, suitid=ident, description=ABOUT + ident, **about)
    for effect in sorted({int(entry.split(':')[1]) for row in config.tables['equip_set'] for entry in row['bonus'].split()}):
        config.add('explain', id=NAME + effect, description=ABOUT + effect)
    for position in range(1, 6):
        config.add('equipClassification', id=PLACE_NAMES + position, position=position, icon=f'equip_place_{position}',
                   name=NAME + PLACE_NAMES + position, description=ABOUT + PLACE_NAMES + position)


def names(config):
    effects = sorted({int(entry.split(':')[0]) for row in config.tables['equip_kind'] for entry in row['attributes'].split(',')} | set(OLD_BONUS) |
                     {int(entry.split(':')[1]) for row in config.tables['equip_set'] for entry in row['bonus'].split()})
    for number, effect in enumerate(effects, 1):
        config.add('effect_stats', id=1209500 + number, effect=effect, show=NAME + effect)


def make(config):
    for part in (materials, kinds, sets, names):
        part(config)


def check(config):
    series = {row['id'] for row in config.tables['material']}
    for row in config.tables['equip_kind']:
        yield from (f'{row["id"]} is made of {one}, which is no material' for one in row['made'].split(',') if one not in series)
        if len(row['made'].split(',')) > 5:
            yield f'{row["id"]} takes more than five materials'
