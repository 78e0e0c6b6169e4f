"""Works out the stages of the last line: waves that grow with the heroes they are made for, and what a victory gives."""
from math import ceil

STAGES, TITLE, ABOUT_STAGE = 10, 530000000, 630000000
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


def rewards(*items):
    return '|'.join(f'{item};{count}' for item, count in items)


def make(config):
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
                    map=row['map'], waves=waves(chapter, stage), hero_lv=level, toughness=toughness(level, stage, added), **box)
