"""Works out the stages of the last line: waves that grow with the heroes they are made for, and what a victory gives."""
from math import ceil

from cells import numbers, opens_at

STAGES, TITLE, ABOUT_STAGE = 10, 530000000, 630000000
LAST_LINE = 9990017                                         # the city's way there
FIRST_BLOCK, FIRST_ZONE, FIRST_ZONE_CHAPTER, ZONE_UNIT, ZONE_TROOPS = 8901, 10001, 101, 98500, 98600
HARD = 1000                                                 # added to a chapter's number
DIFFICULTIES = (0, 6, 10), (HARD, 12, 3)                    # added, Energy, battles a day
BOX_STARS, BOXES = (10, 20, 30), (3, 6, 10)                   # of a chapter; stages with a box of their own
EXP_ITEM, SHARD, HEROES_WITH_SHARDS, PART, KINDS_OF_PARTS = 210031, 210100, 11, 210200, 6
WALKER, FAT, DRUMMER = 1, 5, 6                              # kinds of zombies; a chapter brings a new one


def hero_level(chapter, stage, hard):
    """Whom the stage is made for: from a beginner to the highest level."""
    place = (chapter - 1) * STAGES + stage - 1
    return min(50, 15 + place * 3 // 4) if hard else 1 + place


def toughness(level, stage, hard):
    """As much as a hero of that level hits harder than one of level 1, and more towards the chapter's end."""
    quality = max(0, ceil((level - 5) / 3))
    return round((120 + 6 * (level - 1) + 24 * quality) / 120 * (1 + 0.04 * (stage - 1)) * (1.1 if hard else 1), 2)


def waves(chapter, stage):
    """"1;4,2;1|1;6": kinds and how many."""
    out = []
    for wave in range(3 + stage // 2):
        kind = 2 + (wave + stage) % chapter
        others = 1 if kind == DRUMMER else 1 + wave // 4 if kind == FAT else 2 + wave // 2
        out.append([(WALKER, 4 + wave // 2), *([(kind, others)] if wave or chapter > 1 else [])])
    if stage == STAGES:
        out[-1].append((chapter + 1, 2))
    return '|'.join(','.join(f'{kind};{count}' for kind, count in wave) for wave in out)


def field(number):
    """Each battle has the next one."""
    return f'field{number % 6 + 1}'


def rewards(*items):
    return '|'.join(f'{item};{count}' for item, count in items)


def plots(config):
    for row in config.tables['plot']:
        config.add('td_plot', id=f'plot{row["chapter"]}{row["page"]}', content=f'plot_{row["chapter"]}_{row["page"]}', name=row['name'],
                   seat=2, figure=row['figure'], spine=row.get('spine', ''))


def zones(config):
    """Districts, their enemies, and the battles that free them. They number on from block to block."""
    zone = FIRST_ZONE
    sites = {row['id']: numbers(row['grounds']) for row in config.tables['tile']}
    for row in config.tables['zone_block']:
        block, count = int(row['id']) - FIRST_BLOCK + 1, int(row['zones'])
        chapter = FIRST_ZONE_CHAPTER + block - 1
        units = sites.get(row['land'], [])
        config.add('city_zone_list', id=row['id'], order=row['id'], city=','.join(str(zone + number) for number in range(count)), position=block + 1,
                   unit=','.join(str(ZONE_UNIT + site) for site in units), reward=row['reward'] or 0, land=row['land'],
                   prize=rewards((EXP_ITEM, 2 + block), (EXP_ITEM + 1, block)) if row['reward'] else '')
        for site in units:
            config.add('city_zone_unit', id=ZONE_UNIT + site, position=site)
        config.add('TDStageChapter', id=f'tower_chapter{chapter}', chapter=chapter, stage_num=count)
        for number in range(1, count + 1):
            place, ident = zone - FIRST_ZONE, chapter * 100 + number
            level = 1 + place
            config.add(
                'city_zone', id=zone, order=zone, stageid=ident, chapter=chapter, victory_rate=1, map_id=ident, name=f'910{zone}',
                dialog=f'zone_story_{block}', describe=f'zone_scouts_{block}', edge=f'910{zone}', area_describe=f'zone_free_{block}',
                before_dialog=f'zone_before_{block}', after_dialog=f'zone_after_{block}', unlock=row['unlock'], level=row['level'],
                army=f'{ZONE_TROOPS + 1};{30 + 12 * place}|{ZONE_TROOPS + 2};{10 + 6 * place}', tier=min(9, place // 3))
            config.add('TDStageSelect', id=f'stage{ident}', chapter=chapter, stage=number, title=f'910{zone}', describe=f'zone_story_{block}',
                       strength=0, playableCount=999, base_lv=row['level'], reward_first=rewards((EXP_ITEM, 1 + block)),
                       reward_every=rewards((EXP_ITEM, 1)), map=field(place), waves=waves(min(block, 5), number), hero_lv=level,
                       toughness=toughness(level, number, False))
            zone += 1
    config.add('city_zone_way', id=LAST_LINE, name=190900, pic='picVAZ')    # the first block brings no land, but the way there
    for row in config.tables['zone_troops']:
        config.add('city_zone_icon', id=ZONE_TROOPS + int(row['kind']), icon=row['icon'], unit=row['unit'], name=f'zone_troops_{row["kind"]}')


def demonstration(config):
    """A battle for everybody, with heroes on loan: one of each kind of turret."""
    config.add('TDStageChapter', id='tower_chapter200', chapter=200, stage_num=1)
    config.add('TDStageSelect', id='stage20001', chapter=200, stage=1, title=TITLE + 1, describe=ABOUT_STAGE + 1, strength=0, playableCount=999,
               base_lv=1, map='field6', waves='1;5|1;6,2;2|1;6,4;1', hero_lv=10, toughness=1, lent='240030,240049,240032,240033')


def defences(config):
    """Battles in the city, for every third level of the headquarters, and a new player's first."""
    for level in (0, *range(1, 31, 3)):
        chapter, number = (310, level) if level else (300, 1)
        lines = '1;4|1;5,2;2' if level == 0 else '|'.join(
            f'1;{5 + level // 6},{2 + (wave + level) % 5};{2 + wave // 2 if (wave + level) % 5 < 3 else 1}' for wave in range(3 + level // 6))
        config.add('TDStageSelect', id=f'stage{chapter * 100 + number}', chapter=chapter, stage=number, title='191008', describe='191009',
                   map='city_streets', waves=lines, hero_lv=max(1, level), toughness=toughness(max(1, level), 1, False))
    config.add('TDStageChapter', id='tower_chapter300', chapter=300, stage_num=1)
    config.add('TDStageChapter', id='tower_chapter310', chapter=310, stage_num=28)


def make(config):
    defences(config)
    plots(config)
    zones(config)
    demonstration(config)
    places = [row['at'] for row in config.tables['stage_place']]
    for added, energy, battles in DIFFICULTIES:
        for row in config.tables['stage_chapter']:
            chapter = int(row['number'])
            ident, grade = added + chapter, (chapter - 1) // 2
            boxes = {}
            for number, stars in enumerate(BOX_STARS, 1):
                boxes |= {f'star_{number}': stars, f'cmd_reward_{number}_id': ident * 10 + number, f'reward_{number}': rewards(
                    (EXP_ITEM + number, 1 + bool(added)), (SHARD + (chapter * 2 + number) % HEROES_WITH_SHARDS + 1, 2 * number))}
            config.add('TDStageChapter', id=f'tower_chapter{ident}', chapter=ident, stage_num=STAGES, name=TITLE + chapter, **boxes)
            for stage, place in enumerate(places, 1):
                part = PART + grade * 10 + (stage - 1) % KINDS_OF_PARTS + 1
                shard = SHARD + (stage + chapter * 2) % HEROES_WITH_SHARDS + 1
                level = hero_level(chapter, stage, added)
                x, y = map(int, place.split(','))
                box = {'box_position': f'{x + (95 if x < 320 else -95)},{y - 20}', 'box_item': rewards(
                    (EXP_ITEM + 1, 1 + bool(added)), (part, 3), (shard, 3))} if stage in BOXES else {}
                config.add(
                    'TDStageSelect', id=f'stage{ident * 100 + stage}', chapter=ident, stage=stage, position=place,
                    icon=f'td_stage_{3 if stage == STAGES else 2 if stage % 3 == 0 else 1}', title=TITLE + chapter * 100 + stage,
                    describe=ABOUT_STAGE + chapter, strength=energy, playableCount=battles, base_lv=row['from'],
                    reward_first=rewards((EXP_ITEM, 2 + chapter), (part, 2), (shard, 2)), reward_every=rewards((EXP_ITEM, 1), (shard, 1), (part, 1)),
                    map=field(chapter + stage), waves=waves(chapter, stage), hero_lv=level, toughness=toughness(level, stage, added),
                    plot=f'plot{chapter}1,plot{chapter}2' if stage == 1 and not added else '', **box)


def check(config):
    buildings = {row['type']: row for row in config.tables['building']}
    for block in config.tables['zone_block']:
        grounds = next((set(numbers(row['grounds'])) for row in config.tables['tile'] if row['id'] == block['land']), set())
        for kind in block['unlock'].split(','):
            if kind in buildings and (opens_at(buildings[kind]) > int(block['level']) or not grounds & set(numbers(buildings[kind]['at']))):
                yield f'block {block["id"]} promises {kind}, which its land can\'t have yet'
