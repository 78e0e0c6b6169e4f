"""Works out the quests: the main line follows what the headquarters ask for, and each pays a share of what its step cost."""
import sys
from xml.sax.saxutils import quoteattr

from cells import ABOUT, FIRST_ISLAND_GROUND, ISLAND_OPENS, NAME, grown, numbers, opens_at, tidy

HQ, MEDALS = 400000, 9300
GOLD_FOR_STEP = 10, 20, 50, 100, 200, 300, 400, 500, 600, 700, 800, 1000
MAIN, LISTED = 1, 2                                         # "type": the line that is recommended, and the lists beside it
THANKS = {'item': '200200|200300|200310', 'num': '2|2|2'}     # for a rating or a like
SHARE = 0.25                                                # of its cost comes back
CHAPTERS_END, LAST_LEVEL = 7, 30                            # the main line follows the headquarters between these
WORTH = {'level': 1, 'buildings': 0.3, 'science': 0.6, 'hordes': 0.2, 'alliance': 0.3}      # of the headquarters' price, where a goal has none of its own
RAISE, BUILD, RESEARCH, OWN = 21000000, 22000000, 23000000, 25000000     # plus a building or a science: the texts of its quests
GO_BUILD, GO_RAISE, GO_GATHER, GO_RENAME, GO_RESEARCH, GO_WORLD, GO_ALLIANCE, GO_DEFEND, GO_BUILDERS = 1, 2, 4, 5, 6, 9, 10, 13, 14
COUNTED = 'gathered', 'trained', 'traps', 'healed', 'hordes'     # on the main line their names tell how much is done
SOLDIER_BUILDINGS = {0: 423000, 107000: 423000, 107100: 424000, 107200: 425000, 107300: 426000}
MINES = {0: 413000, 1: 412000, 2: 414000, 3: 415000}
LEADS = {'hordes': (GO_WORLD, 1), 'scouted': (GO_WORLD, 0), 'won': (GO_WORLD, 0), 'alliance': (GO_ALLIANCE, 0), 'renamed': (GO_RENAME, 0),
         'healed': (GO_RAISE, 411000), 'traps': (GO_RAISE, 416000), 'defences': (GO_DEFEND, 0), 'power': (GO_RAISE, HQ),
         'spedUp': (GO_BUILDERS, 0), 'speedups': (GO_BUILDERS, 0)}
SIGNS = {'science': 'research', 'trained': 'train', 'traps': 'trap', 'healed': 'heal', 'hordes': 'horde', 'scouted': 'scout', 'won': 'fight',
         'waves': 'wall', 'defences': 'wall', 'gathered': 'gather', 'collected': 'collect', 'power': 'power', 'commander': 'lord', 'renamed': 'lord', 'alliance': 'alliance',
         'heroes': 'lord', 'forged': 'forge', 'helped': 'alliance', 'donated': 'gold', 'missions': 'scout', 'spedUp': 'time', 'speedups': 'time', 'paid': 'gold', 'rated': 'star', 'liked': 'star', 'districts': 'land', 'night': 'wall'}


def target(config, goal, of, count):
    """-> "gotype" and "go": where the player is led"""
    if goal in ('level', 'buildings'):
        if goal == 'level' and count > 1:
            return GO_RAISE, of
        ground = next(row['at'] for row in config.tables['building'] if row['type'] == str(of))
        return GO_BUILD, of * 1000 + numbers(ground)[0]
    if goal == 'trained':
        return GO_RAISE, SOLDIER_BUILDINGS[of]
    if goal == 'collected':
        return GO_RAISE, MINES[of]
    return {'science': (GO_RESEARCH, of), 'gathered': (GO_GATHER, of)}.get(goal) or LEADS.get(goal) or \
        sys.exit(f'a quest for {goal} needs a "go", or its way in LEADS of quests.py')


def cost(config, goal, of, count, stage):
    """What the step takes, by resource"""
    step = config.steps.get(of + count) if goal in ('level', 'science') else None
    if step:
        return step.price
    if goal == 'trained':
        return {wire: price * min(count, 50 * stage) for wire, price in config.steps[of or 107000].price.items()}
    return config.price(WORTH.get(goal, 0.3) * grown(config.growth['price'], stage), stage)


def pay(config, goal, of, count, stage):
    paid = {wire: max(10, tidy(amount * SHARE)) for wire, amount in cost(config, goal, of, count, stage).items() if wire in ('wood', 'food')}
    if goal == 'level' and of == HQ:
        return paid | {'gold': 10 + stage, 'item': '200200' if stage < 12 else '200202', 'num': 1}
    return paid | {'exp': max(5, tidy(config.worth(0.1, stage)))}


def words(goal, of, count, ident, first):
    """The keys of its name and of what it asks for"""
    if goal == 'science':
        return NAME + RESEARCH + of, ABOUT + RESEARCH
    if goal in ('level', 'buildings'):
        kind = OWN if goal == 'buildings' else BUILD if count == 1 else RAISE
        return NAME + kind + of, ABOUT + kind
    in_hours = goal == 'spedUp' and count >= 3600           # less is told in minutes
    return NAME + (first or ident) + in_hours, ABOUT + (first or ident)


def quest(config, ident, goal, of, count, stage, first=0, go='', text='', paid=None, **more):
    ident, of, count, stage = int(ident), int(of or 0), int(count), int(stage)
    if goal not in ('level', 'buildings', *SIGNS):
        sys.exit(f'quest {ident}: its goal {goal} has no picture: see SIGNS in quests.py')
    gotype, aim = map(int, go.split(';')) if go else target(config, goal, of, count)
    name, about = words(goal, of, count, ident, first)
    paid = paid or pay(config, goal, of, count, stage)
    config.add('quest', **{'id': ident, 'name': name, 'target': text or about, 'goal': goal, 'of': of, 'para2': count, 'gotype': gotype, 'go': aim,
                           'para1': count if goal == 'level' and count > 1 else '', 'type2': 0 if goal in ('level', 'buildings') else 1,
                           'showtype': int(more.get('type') == MAIN and goal in COUNTED),
                           'icon1': f'pic{of}_2' if goal in ('level', 'buildings') else f'quest_{SIGNS[goal]}', 'stage': stage} | paid | more)


def lesson(config, opens):
    """The tutorial's that begins with it, like "chapter;2"."""
    return next((row['id'] for row in config.tables['step'] if row.get('opens') == opens), '')


# ---------------------------------------------------------------- the lines

def chapters(config):
    lines = ['<?xml version="1.0" encoding="utf-8"?>', '<Database>', '<Group id="chapter">']
    for row in config.tables['chapter']:
        ident = int(row['id'])
        tasks = [task for task in config.tables['task'] if task['chapter'] == row['id']]
        for order, task in enumerate(tasks, 1):
            quest(config, task['id'], task['goal'], task['of'], task['count'], task['stage'], go=task['go'], text=task['text'],
                  type=MAIN, Order=ident * 10 + order, chapter=ident, guide=lesson(config, f'quest;{task["id"]}'),
                  proceedingGuide=lesson(config, f'job;{task["id"]}'))
        config.add('chapter_rule', id=f'chapter{ident}', number=ident, at=row['at'], tasks=';'.join(task['id'] for task in tasks), reward=row['reward'])
        record = {'id': ident, 'name': NAME + 24000000 + ident, 'description': ABOUT + 24000000 + ident, 'base_lv': row['at'],
                  'guide': lesson(config, f'chapter;{ident}')}
        lines.append(f'  <Item {" ".join(f"{key}={quoteattr(str(value))}" for key, value in record.items())}/>')
    config.files['client/chapter.xml'] = '\n'.join([*lines, '</Group>', '</Database>', ''])


def main_line(config):
    """For each level of the headquarters some of what it waits for, in turn, then the level itself, then what the table adds."""
    order = 100
    for level in range(CHAPTERS_END, LAST_LEVEL + 1):
        opened = [int(row['type']) for row in config.tables['building'] if row['at'] and opens_at(row) == level]
        turns = 2 if level < 16 else 3
        steps = [need for place, need in enumerate(config.steps[HQ + level].needs) if (place + level) % turns == 0]
        for need in [*steps, HQ + level, *(kind + 1 for kind in opened)]:
            if need == HQ + CHAPTERS_END or (need < HQ + level and level == CHAPTERS_END):
                continue                                    # the last chapter needed these
            kind, wanted = need // 1000 * 1000, need % 1000
            if kind == 424000 and wanted == 1:
                continue
            order += 1
            quest(config, 2500000 + (kind - HQ) // 10 + wanted, 'level', kind, wanted, config.steps[need].stage, type=MAIN, Order=order)
        for row in config.tables['main']:
            if row['after'] == str(level):
                order += 1
                quest(config, row['id'], row['goal'], row['of'], row['count'], level, type=MAIN, Order=order,
                      switch='td_switch' if row['goal'] in ('waves', 'defences') else '')


def side_lines(config):
    for place, row in enumerate(config.tables['side'], 1):
        first, goal, of, opens = int(row['first']), row['goal'], int(row['of']), int(row['from'])
        steps = [int(step) for step in row['steps'].split()]
        for number, count in enumerate(steps):
            step = config.steps.get(of + count) if goal in ('level', 'science') else None
            stage = step.stage if step else min(30, opens + number * 3)
            quest(config, first + number, goal, of, count, stage, first, go=row['go'], type=LISTED, kind=row['kind'], order2=place, series=first,
                  opens=opens, switch=row['switch'])
    for place, row in enumerate(config.tables['single'], len(config.tables['side']) + 1):
        quest(config, row['id'], row['goal'], 0, 1, row['from'], go=row['go'], type=LISTED, kind=row['kind'], order2=place, series=row['id'],
              opens=row['from'], paid=THANKS if row['goal'] in ('rated', 'liked') else None)


def daily_tasks(config):
    for record in config.groups['daily_quest']:
        ident = int(record['id'])
        record |= {'name': NAME + ident, 'desc': ABOUT + ident, 'target': NAME + ident, 'desc2': 2, 'pic': record['icon']}


def achievements(config):
    for row in config.tables['achievement']:
        first, series, steps = int(row['first']), int(row['series']), row['steps'].split()
        medal = MEDALS + series
        config.add('medal', id=medal, name=NAME + medal, icon_main=f'medal_{series}', icon_base='medal_base', achievement=first + 2,
                   icon_sub=row['glow'])
        for number, target in enumerate(steps):
            config.add('achievement', id=first + number, series=series, level=number + 1, medal=medal, goal=row['goal'], of=row['of'], para1=target,
                       show=int(row['from']) + number * int(row['each']), type=NAME + first, dialog=ABOUT + first, icon_main=f'medal_{series}',
                       icon_sub=f'medal_{series}', gp_id=f'achievement_{series}_{number + 1}', reward=f'5;{GOLD_FOR_STEP[number]}')


def gifts(config):
    """What a keen player gets for his buildings; all else of the main line counts with the headquarters' level before it."""
    reached = 1
    for record in sorted(config.groups['quest'], key=lambda record: record.get('Order', 10000)):
        level = record['of'] + record['para2'] if record['goal'] == 'level' else HQ + reached if record['type'] == MAIN else None
        if level and HQ < level <= HQ + LAST_LEVEL and record['type'] == MAIN:
            reached = max(reached, level - HQ)
        if level:
            config.gifts[level].update({wire: record.get(wire, 0) for wire in ('wood', 'food')})
    for row in config.tables['chapter']:
        paid = dict(entry.split(';') for entry in row['reward'].split('|'))
        config.gifts[HQ + int(row['at']) + 1].update(wood=int(paid['0']), food=int(paid['3']))


def make(config):
    config.add('outside_reward', id=1602500, **THANKS)
    for step in (chapters, main_line, side_lines, daily_tasks, achievements, gifts):
        step(config)


# ---------------------------------------------------------------- checks

def headquarters_for(config, step, known):
    """The headquarters' level that a building or a science needs, with all that it waits for"""
    if step not in known:
        known[step] = 0                                     # circles are told of elsewhere
        found = config.steps.get(step)
        below = [step - 1] if step - 1 in config.steps else []
        known[step] = step - HQ if HQ < step <= HQ + 30 else max([0, *(headquarters_for(config, need, known) for need in [*found.needs, *below])]) if found else 99
    return known[step]


def check(config):
    quests, known, reached = config.groups['quest'], {}, 1
    opens = {int(row['id']): int(row['at']) for row in config.tables['chapter']}
    yield from (f'chapter {row["number"]} has more than five tasks' for row in config.groups['chapter_rule'] if row['tasks'].count(';') > 4)
    for record in sorted((record for record in quests if record['type'] == MAIN), key=lambda record: record['Order']):
        reached = max(reached, opens.get(record.get('chapter'), 1))
        needed = {'level': record['of'] + record['para2'], 'science': record['of'] + record['para2'], 'buildings': record['of'] + 1,
                  'trained': SOLDIER_BUILDINGS.get(record['of'], 0) + 1, 'traps': 416001, 'healed': 411001}.get(record['goal'])
        if record['gotype'] == GO_BUILD and record['go'] % 1000 >= FIRST_ISLAND_GROUND and reached < ISLAND_OPENS:
            yield f'quest {record["id"]} leads to the island, which is closed at headquarters {reached}'
        if record['goal'] == 'level' and record['of'] == HQ:
            reached = record['para2']
        elif needed and headquarters_for(config, needed, known) > reached:
            yield f'quest {record["id"]} needs headquarters {known[needed]}, but comes at {reached}'
    buildings = {int(row['type']) for row in config.tables['building'] if row['at']}
    most_of = {'heroes': sum(row['way'] in ('1', '2') for row in config.tables['hero']),       # without a purchase
               'districts': sum(int(row['zones']) for row in config.tables['zone_block'])}
    for record in quests:
        if record['para2'] > most_of.get(record['goal'], record['para2']):
            yield f'quest {record["id"]} asks for {record["para2"]} {record["goal"]}, but there are only {most_of[record["goal"]]}'
        if record['gotype'] in (GO_BUILD, GO_RAISE):
            kind = record['go'] // 1000 if record['gotype'] == GO_BUILD else record['go']
            if kind not in buildings:
                yield f'quest {record["id"]} leads to {kind}, which nobody can build'
        if record['goal'] == 'buildings':
            most = next(int(row['num']) for row in config.tables['building'] if row['type'] == str(record['of']))
            if record['para2'] > most:
                yield f'quest {record["id"]} asks for {record["para2"]} of {record["of"]}, but only {most} can stand'
        if record['goal'] == 'science' and record['of'] + record['para2'] not in config.steps:
            yield f'quest {record["id"]} asks for level {record["para2"]} of {record["of"]}, which is none'
