"""Missions with their names, the people of the camp, and what the headquarters add to rewards."""
from cells import texts

TUTORIAL_MISSION, ITS_NAME = '821001', '77004021'
EXECUTIONS = 503000                                         # plus the per cent of attack
TALK = {7700001: (1, 2, 3), 7700002: (4, 5, 6), 7700003: (7, 8, 9)}
RATIO, RESCUES, BUSTS, FACES = 822000, 8000001, 8000002, 8000003


def on_map(u, v):
    """Where the middle of a zombie is whose feet are on this point of the city's plan."""
    return f'{2352 + u - v},{2104 - (u + v) // 2}'


def make(config):
    for row in config.tables['mission']:
        name = {'name': ITS_NAME} if row['id'] == TUTORIAL_MISSION else {}
        config.add('helicopter_task', id=row['id'], color=row['color'], durationTime=row['time'], refugeeId=row['person'] or 0,
                   weight=row['weight'], reward=row['reward'], **texts(row['id']) | name)
    for row in config.tables['survivor']:
        config.add('refugee', id=row['id'], pic=f'survivor{int(row["id"]) % 100}', stayTime=row['time'], effect1=row['effect'],
                   value1=row['value'], show1=f'survivor_effect_{row["effect"]}', **texts(row['id']))
    # Clients multiply what a mission is worth at their level by the ratio and what survivors add to it.
    for level in range(1, 31):
        config.add('reward_bassline', id=RATIO + level, base_lv=level, amplify_ratio=1, growth=level / 4)
    roads = config.tables['zombie_road']
    for row in roads:
        config.add('zombie_event', id=row['id'], action=row['action'], position='|'.join(on_map(*map(int, place.split(','))) for place in row['way'].split()))
    config.add('zombie_event', id=1000, delay=5, groupcount=5, max=5, daymax=50, road=','.join(row['id'] for row in roads), resource='redman,pangman,gunman',
               speed='26,18,30', part1='10,15,20', part2='40,60,90', part3='120,180,240', reward_item='200200,200300,200310,210031',
               reward_limit='3,5,30', reward_rate='10,15,75', reward_diamond='1,2,5', reward_resources1='0|200,3|200')
    people = config.tables['rescue']
    config.add('rescue_people', id=RESCUES, **{f'people_{row["person"]}': 400000 + int(row['level']) for row in people})
    config.add('rescue_people', id=BUSTS, **{f'people_{row["person"]}_image': f'rescued{row["person"]}_bust' for row in people})
    config.add('rescue_people', id=FACES, **{f'people_{row["person"]}_icon': f'rescued{row["person"]}' for row in people})
    for row in people:
        config.add('rescue_reward', id=f'rescue{row["person"]}', reward=row['reward'].replace(' ', '|'))
    for percent in range(5, 21):
        config.add('status', id=EXECUTIONS + percent, type2=47, group=4700 + percent, effect=800, value=percent, color=4, icon='icon_prison',
                   name='prison_state', description='prison_state_text')
    for group, lines in TALK.items():
        config.add('thrash_talk', id=group, thrash_talk_content=';'.join(f'convict_{line}' for line in lines))


def check(config):
    brought = {row['person'] for row in config.tables['mission']} - {''}
    missing = {row['id'] for row in config.tables['survivor']} - brought
    if missing:
        yield f'exploration: no mission brings {", ".join(sorted(missing))}'
