"""Special and hired soldiers, what every unit is known for, and the points of the refit."""
from cells import NAME, tidy

HIRE_CAMP, TRAP_WORKS = 471000, 416000
SPECIAL_ORDER, SPECIAL_TIER = 31, 20
ARM_OF_CLASS = {1: 1, 2: 3, 3: 2, 4: 4}                 # the refit counts gunners before vehicles
BADGES = {1: 'icon_bubing', 2: 'icon_qibing', 3: 'icon_gongbing', 4: 'icon_sangshibing'}
STRONGER = ('attack', 'defen', 'health', 'pve', 'load', 'time', 'wood', 'stone', 'iron', 'food')


def variant(config, row, **more):
    model = next(unit for unit in config.groups['arms'] if unit['id'] == int(row['like']))
    return model | {'id': int(row['id']), 'name': NAME + int(row['id']), 'icon': f'ico{row["id"]}'} | more


def building(config, kind):
    return next(record for record in config.groups['building'] if record['id'] == int(kind))


def special_soldiers(config):
    for row in config.tables['special']:
        unit = variant(config, row, level=SPECIAL_TIER, arm_type_new=3, science=row['science'])
        unit |= {key: tidy(unit[key] * 1.2) for key in STRONGER if key in unit}
        unit |= {key: round(unit[key] * 1.2, 2) for key in ('power', 'upkeep')}
        config.add('arms', **unit)
        building(config, unit['buildId'])['open_arms'] += f'|{SPECIAL_ORDER};{row["id"]}'
    sciences = '|'.join(f'{row["id"]},{row["science"]}' for row in config.tables['special'])
    config.tables['switch'].append({'key': 'special_arms', 'value': f'k2={sciences}'})


def hired_soldiers(config):
    for row in config.tables['for_hire']:
        config.add('arms', **variant(config, row, arm_type_new=4, isExtra=1, buildId=HIRE_CAMP, description=600000000 + int(row['id']),
                                     im_troop_amount=row['size'], hire_level=row['camp'], hire_num=row['num']))
        camp = building(config, HIRE_CAMP)
        camp['open_arms'] = '|'.join(entry + f',{row["id"]}' * entry.startswith(f'{row["camp"]};') for entry in camp['open_arms'].split('|'))
    config.tables['switch'].append({'key': 'mercenary', 'value': '|'.join(f'{row["id"]};{row["most"]}' for row in config.tables['for_hire'])})


def features(config):
    for unit in config.groups['arms']:
        arm = int(unit['arm_1'])
        if int(unit['buildId']) == TRAP_WORKS:
            known = [(BADGES[arm], f'feature_trap_{arm};{unit["description"]}'), ('cityDef_icon', 'feature_wall;feature_wall_about'),
                     ('ui_food', 'feature_frugal;feature_frugal_about')][:1 + (unit['level'] - 1) // 4]
        else:
            known = [(BADGES[arm], f'feature_arm_{arm};{unit["description"]}')]
            unit['skill_type2'] = [row['points'] for row in config.tables['skills'] if int(row['tier']) <= unit['level']][-1]
        unit['featureicon'] = ';'.join(icon for icon, _ in known)
        unit['featuredescription'] = '|'.join(keys for _, keys in known)


def refit(config):
    for kind, arm in ARM_OF_CLASS.items():
        for row in config.tables['refit']:
            point, gain, key = int(row['point']), int(row['gain']), row['icon']
            first = 9100000 + kind * 10000 + point * 100    # plus the level
            number = int(row['effect']) + int(row['step']) * (arm - 1)
            config.add('refit_point', id=first + 99, first=first, type=kind, point=point, opens=row['from'], top=row['top'], gain=gain,
                       number=number)
            for level in range(int(row['top']) + 1):
                def told(value):
                    return f'{key};{value}' + (f'|{key}_about;{value}' if point > 4 else '')
                config.add('random_effect', id=first + level, icon=key, show_type=1, effect=told(gain), effect_all=told(gain * level),
                           number=number, total=gain * level)


def make(config):
    for step in (special_soldiers, hired_soldiers, features, refit):
        step(config)
