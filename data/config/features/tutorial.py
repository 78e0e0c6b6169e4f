"""Makes the tutorial's steps, with who speaks in them, and looks whether each chain leads somewhere."""


def attributes(text):
    for part in filter(None, (text or '').split(',')):
        name, _, value = part.partition('=')
        yield name, value or '1'


def make(config):
    speakers = {row['id']: row for row in config.tables['speaker']}
    rows = config.tables['step']
    for row, following in zip(rows, [*rows[1:], None]):
        step = {'id': row['id'], 'working': 1, **dict(attributes(row.get('more')))}
        if row.get('next') != 'end' and following:
            step['next'] = row.get('next') or following['id']
        if who := speakers.get(row.get('says')):
            plot = f'plot{row["id"]}'
            config.add('guide_plot', id=plot, name=who['name'], content=f'guide_{row["id"]}', figure=who['figure'], spine=who.get('spine', ''),
                       seat=step.pop('seat', ''))
            step['plot'] = plot
        if row.get('at'):
            step |= {'area': row['at'], 'enforce': 1, 'arrow': row.get('arrow') or 0}
        if row.get('plays'):
            step['cartoon'] = row['plays']
        if row.get('opens'):
            building, level = row['opens'].split(';')
            step |= {'open': 1, 'para1': int(building) + int(level)}
        config.add('guide', **step)
    for row in config.groups['guide_tip']:
        row |= {'tipDialog': f'guide_tip_{row["id"]}', 'functionDialog': f'6{int(row["buildkey"]):08}'}


def check(config):
    steps = {str(step['id']): step for step in config.groups['guide']}
    for name, step in steps.items():
        if step.get('next') and str(step['next']) not in steps:
            yield f'step {name} leads to {step["next"]}, which is none'
        if not any(step.get(way) for way in ('area', 'plot', 'cartoon', 'explanation', 'lag', 'wait')):
            yield f'step {name} never ends'
        seen, at = set(), name
        while at in steps and at not in seen:
            seen.add(at)
            at = str(steps[at].get('next', ''))
        if at in seen:
            yield f'step {name} leads back to {at}'
