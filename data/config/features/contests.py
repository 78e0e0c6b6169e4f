"""What a day yields in points, what goes on in the contest of two States, and how the kills of weaker lords shrink."""
from cells import grown, tidy
from features.marches import full_march

FIRST_LEVEL, LAST_LEVEL = 10, 30                        # of the headquarters, for which kills shrink
INFANTRY, SOLDIER_CAMP, BARRACKS = 107000, 410000, ('423000', '424000', '425000', '426000')
CRATES = 3                                              # that a page shows beside its bar
TIERS = {('contest_57014_1', 'targets'): 3}             # sciences open the further crates of this one
JOB = 0.4                                               # what an ordinary building or science takes and gives, of what the headquarters do


def rates(rows, level):
    """Six spans of levels below the player's, from the highest one on, each with what a kill still counts."""
    result, top = {}, level
    for number, row in enumerate(rows, 1):
        low = max(1, level - int(row['below']))
        if top >= low:
            result[f'rate{number}'] = f'{f"{low}-{top}" if low < top else low};{row["kept"]}'
        top = low - 1
    return result


def document(records):
    lines = ['<?xml version="1.0" encoding="utf-8"?>', '<Database>', '<Group id="event_show">']
    lines += ['  <Item ' + ' '.join(f'{name}="{value}"' for name, value in record.items()) + '/>' for record in records]
    return '\n'.join([*lines, '</Group>', '</Database>', ''])


def one_of_each(config, level):
    """What one full march, building, science, round of batches and horde bring in points, and how many a day has time for."""
    tier = min(10, (level + 2) // 3)
    arms = next(row for row in config.groups['arms'] if row['id'] == INFANTRY + tier - 1)
    camps = next(row for row in config.groups['building_level'] if row['id'] == SOLDIER_CAMP + level)
    barracks = sum(int(row['from']) <= level for row in config.tables['building'] if row['type'] in BARRACKS)
    gained = grown(config.growth['worth'], level) - (grown(config.growth['worth'], level - 1) if level > 1 else 0)
    jobs = 24 * 3600 / (JOB * grown(config.growth['time'], level))      # of one builder, day and night
    return {'9171001': (full_march(config, level) * arms['load'] / 100, 99),
            '9171002': (gained * JOB, 2 * jobs),
            '9171003': (gained * JOB, jobs),
            '9171004': (4 * camps['para1'] * barracks * tier, 99),
            '9171005': (100 * level, 99)}


def add_days(config):
    often = {row['way']: int(row['often']) for row in config.tables['contest_day']}
    levels = [one_of_each(config, level) for level in range(1, LAST_LEVEL + 1)]
    yields = [{way: points * min(often[way], most) for way, (points, most) in level.items()} for level in levels]
    for contest in config.groups['contest']:
        ways = contest['ways'].split('|')
        contest['day'] = '|'.join(str(tidy(sum(level.get(way, 0) for way in ways))) for level in yields)


def make(config):
    add_days(config)
    config.files['client/event_show.xml'] = document(config.groups.pop('state_contest_feature'))
    spans = [{'id': level} | rates(config.tables['shrinking_points'], level) for level in range(FIRST_LEVEL, LAST_LEVEL + 1)]
    config.files['client/scoreFix.xml'] = document(spans)
    for span in spans:
        config.add('score_fix', **span | {'id': f'score_fix{span["id"]}'})


def check(config):
    for contest in config.groups['contest']:
        for column in 'targets', 'allianceTargets':
            count, shown = len(contest[column].split('|')), CRATES * TIERS.get((contest['id'], column), 1)
            if contest[column] and count != shown:
                yield f'{contest["id"]} has {count} {column}, but its page shows {shown}'
