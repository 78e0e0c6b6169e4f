"""Makes the tutorial's steps, with who speaks in them, and looks whether each chain leads somewhere, by what the game's sources know."""
import re
from pathlib import Path

from cells import numbers

SOURCES = Path(__file__).resolve().parents[3] / 'Classes'
OF_SPEECH = 'seat', 'highlight', 'button', 'buttontext', 'hide'
ENDS_BY_ITSELF = '7830000', '16010100'                      # what the code does with these ends them
WAYS_TO_END = 'area', 'plot', 'cartoon', 'lag', 'wait'
CAPTION = '3070710'                                         # the only explanation that goes by itself


def attributes(text):
    for part in filter(None, (text or '').split(',')):
        name, _, value = part.partition('=')
        yield name, value or '1'


def speech(config, row, more):
    """The record of who speaks; pictures stand in for skeletons when there are two."""
    people = [next(person for person in config.tables['speaker'] if person['id'] == who) for who in row['says'].split('|')]
    texts = [f'guide_{row["id"]}' + ('_2' if number else '') for number in range(len(people))]
    figures = [person['spine'] or person['figure'] for person in people] if len(people) > 1 else [people[0]['figure']]
    config.add('guide_plot', id=f'plot{row["id"]}', name='|'.join(person['name'] for person in people), content='|'.join(texts),
               figure='|'.join(figures), spine=people[0]['spine'], **{key: more.pop(key) for key in OF_SPEECH if key in more})
    return f'plot{row["id"]}'


def make(config):
    rows = config.tables['step']
    for row, following in zip(rows, [*rows[1:], None]):
        ident, more = row['id'], dict(attributes(row.get('more')))
        step = {'id': ident, 'working': 1}
        if row.get('next') != 'end' and following:
            step['next'] = row.get('next') or following['id']
        if row.get('says'):
            step['plot'] = speech(config, row, more)
        if row.get('at'):
            step |= {'area': row['at'], 'enforce': 1, 'arrow': row.get('arrow') or 0}
        if row.get('plays'):
            step['cartoon'] = row['plays']
        if 'tip' in more:
            config.add('guide_bubble', id=f'tip{ident}', location=more.pop('tip'), description=f'guide_{ident}')
            step['guideTips'] = f'tip{ident}'
        if 'needs' in more:
            need = int(more.pop('needs'))
            config.add('guide_need', id=f'need{ident}', build=need // 1000 * 1000000 + need % 1000)
            step['questRequirement'] = f'need{ident}'
        building, _, level = (row.get('opens') or '').partition(';')
        if building.isdigit():
            step |= {'open': 1, 'para1': int(building) + int(level)}
        config.add('guide', **step | more)
    for row in config.groups['guide_tip']:
        row |= {'tipDialog': f'guide_tip_{row["id"]}', 'functionDialog': f'6{int(row["buildkey"]):08}'}


# ---------------------------------------------------------------- checks

def known():
    """What the sources say: the steps that they name, the scenes and keys that they can play and find, and what a lesson may want."""
    sources = {path: path.read_text('utf-8') for path in sorted(SOURCES.rglob('*.cpp'))}
    steps = set()
    for path, text in sources.items():
        steps |= set(re.findall(r'(?:[sS]tart(?:Fort)?Guide|[sS]etGuide(?:Step)?|willGuide|onFirstBattleGuide)\("(\d+)"', text))
        steps |= set(re.findall(r'\b(?:m_)?[sS]tep(?:Id)?(?:\(\))? [!=]= "(\d{7,9})"', text))
        steps |= set(re.findall(r'\bguideStep\(\) [!=]= "(\d+)"', text))
        for listed in re.findall(r'isGuideStep\(\{(.*?)\}\)', text):
            steps |= set(re.findall(r'"(\d+)"', listed))
        if path.parent.name == 'tutorial':
            for listed in re.findall(r'\[\] = \{((?:\s*"\d{7,9}",?)+)\}', text):
                steps |= set(re.findall(r'"(\d+)"', listed))
    wishes = set(re.findall(r'^    \{"(\w+)", (?:\[\]|hasMarchLeft)', sources[SOURCES / 'view/tutorial/conditions.cpp'], re.M))
    tutorial = ''.join(text for path, text in sources.items() if path.parent.name == 'tutorial')
    scenes = set(re.findall(r'\{"(\w+)", +(?:byName|atOnce|byItself),', tutorial))
    scenes |= set(re.findall(r'^ +\{"(\w+)",\s+\[\]\(City city\)', sources[SOURCES / 'scene/cropscene/CityGuide.cpp'], re.M)) | {'hide_build'}
    keys = set(re.findall(r'^ +\{"(\w+)", +(?:\[\]\(const Key|of\w+\})', tutorial, re.M)) | {'World_attackFakeMonster'}
    return steps, scenes, keys, wishes


def lesson_level(config, opens):
    """The headquarters' level from which a lesson may begin; None: nobody can say."""
    kind, _, what = (opens or '').partition(';')
    if kind == 'chapter':
        return next(int(row['at']) for row in config.tables['chapter'] if row['id'] == what)
    if kind in ('quest', 'job'):
        return next((int(row['stage']) for row in config.tables['task'] if row['id'] == what), None)
    building = next((row for row in config.tables['building'] if row['type'] == kind), None)
    return max(int(building['from']), int(what)) if building else None


def not_yet_allowed(config, level, area):
    """What is wrong with a step that wants or seeks a building, at this level of the headquarters."""
    kind, *rest = area.split('_')
    if kind not in ('MC', 'BU', 'BC', 'LI') or not rest or not rest[0].isdigit() or len(rest[0]) != 6:
        return ''
    building = next((row for row in config.tables['building'] if row['type'] == rest[0]), None)
    if not building or not building['at']:
        return f'{rest[0]} is no building of the city'
    return f'{rest[0]} comes at level {building["from"]} only' if int(building['from']) > level else ''


def check(config):
    steps = {str(step['id']): step for step in config.groups['guide']}
    named, scenes, keys, wishes = known()
    yield from (f'the code names the step {name}, which is none' for name in sorted(named - steps.keys()))
    for name, step in steps.items():
        if step.get('next') and str(step['next']) not in steps:
            yield f'step {name} leads to {step["next"]}, which is none'
        if not any(step.get(way) for way in WAYS_TO_END) and step.get('explanation') != CAPTION and name not in ENDS_BY_ITSELF:
            yield f'step {name} never ends'
        for wish in filter(None, f'{step.get("awaits", "")};{step.get("only", "")}'.split(';')):
            if not wish.isdigit() and wish not in wishes:
                yield f'step {name} wants {wish}, of which nobody knows'
        if step.get('cartoon') and step['cartoon'] not in scenes:
            yield f'step {name} plays {step["cartoon"]}, which is no scene'
        if (area := step.get('area')) and area not in keys and (area.split('_')[0] not in keys or '_' not in area):
            yield f'step {name} points at {area}, which nobody finds'
        seen, at = set(), name
        while at in steps and at not in seen:
            seen.add(at)
            at = str(steps[at].get('next', ''))
        if at in seen:
            yield f'step {name} leads back to {at}'
    lessons = {row['id']: row.get('opens') for row in config.tables['step'] if row.get('opens')}
    for name, level in [('50000100', 1), *((name, lesson_level(config, opens)) for name, opens in lessons.items())]:
        at, seen = name, set()
        while level and at in steps and at not in seen:
            seen.add(at)
            if fault := not_yet_allowed(config, level, steps[at].get('area', '')):
                yield f'step {at}: {fault}'
            site, choice = steps[at].get('area', ''), steps.get(str(steps[at].get('next')), {}).get('area', '')
            if re.fullmatch(r'MC_\d{1,3}', site) and choice.startswith('LI_'):
                building = next((row for row in config.tables['building'] if row['type'] == choice[3:]), None)
                if building and int(site[3:]) not in numbers(building['at']):
                    yield f'step {at}: {choice[3:]} may not stand on {site[3:]}'
            at = str(steps[at].get('next', ''))


def spoken(config):
    """The keys that speeches and bubbles need."""
    for plot in config.groups['guide_plot']:
        yield from f'{plot["name"]}|{plot["content"]}'.split('|') + ([plot['buttontext']] if 'buttontext' in plot else [])
    yield from (bubble['description'] for bubble in config.groups['guide_bubble'])
