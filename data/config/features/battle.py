"""The scripts of the battles that are played over the city.

All points here are the map's own; `walked` takes the battles' offset from those that the game adds it to.
"""
import random
from xml.sax.saxutils import quoteattr

OFFSET = 750, 400
STANDBY, ATTACK, DIE, HURT, MOVE, TIP, VANISH, CLIMB = range(8)
(CAMERA, CUT, FINISHED, END, WAVE, RED_FLASH, PICTURES, GUIDE, PLANE, DEAD_ROW, MISSILE, DUST, SCATTER, LINEUP, TRACERS, FIREMEN,
 ANIMATION, NOTHING, TANKS, HELICOPTERS) = range(20)
FOOL_BLASTS, FOOL_END = 3, 5


def spots(*points):
    return '|'.join(f'{round(x)},{round(y)}' for x, y in points)


def walked(*points):
    return spots(*((x - OFFSET[0], y - OFFSET[1]) for x, y in points))


def line(x, behind=0):
    """A point of the line at which the zombies fall; or so far behind it, towards the city."""
    return x - behind * 0.9, 953 + (x - 2216) * 0.503 + behind * 0.45


def person(born, resource, path, *cues, kind=1, speed=90, png=1):
    """Cues are (seconds, status, frames or text). Who ends further down is drawn later."""
    return dict(born=born, type=kind, png=png, resource=resource, position=walked(*path), speed=speed, zorder=2000 - round(path[-1][1]),
                action='|'.join(f'{round(time, 1)},{status},{count}' for time, status, count in cues))


def step(born, kind, **more):
    return dict(born=born, type=kind, **more)


def rank(born, resource, places, run, fires=True):
    """Soldiers who run up to their places from behind, and fight there."""
    return [person(born, resource, [(x - run * 0.9, y + run * 0.45), (x, y)], (0, MOVE, 8),
                   *[(run / 110 + 0.3 + i % 5 * 0.1, ATTACK, 9)] * fires, speed=110) for i, (x, y) in enumerate(places)]


def crowd(count):
    dice = random.Random(7)
    places = [line(3290 + dice.uniform(0, 330), dice.uniform(150, 260) - (i % 2) * 60) for i in range(count)]
    return [person(0.1, ('man1', 'man2', 'man3')[i % 3], [place], (0, STANDBY, 4)) for i, place in enumerate(places)]


def wave(born, origin, num, speeds, kind=WAVE, size='380,300'):
    return step(born, kind, origin=walked(origin), rect=size, num=num, moveType=1, aimpoint='-1,0.5', distance=1500, speedRect=speeds,
                bossDecrease=1)


def camera(born, point, seconds, scale, kind=CAMERA):
    return step(born, kind, position=walked(point), duration=seconds, scale=scale)


def barricade():
    return step(0.1, PICTURES, res='battle_barricade', position=spots(*(line(x, 22) for x in range(3900, 2500, -140))))


def tracers(born, repeat):
    return step(born, TRACERS, leftBottomPoint=spots(line(2960, -90)), rightUpPoint=spots(line(3520, -90)), num=9, delayRect='0.07,0.13',
                repeat=repeat, scale=1.2)


def first_battle():
    people = [
        *crowd(24),
        *rank(0.1, 'a010_0', [line(x, 70) for x in range(2900, 3300, 34)], 200),
        *rank(0.1, 'a030_1', [line(x, 130) for x in range(2900, 3300, 29)], 260),
        *rank(12.5, 'a030_1', [line(x, 60) for x in range(3340, 3620, 40)], 330),
        *rank(12.5, 'a020_0', [line(x, 230) for x in (2960, 3100, 3240)], 300),
        person(5, 'a030_1', [line(3260, 100)], (0, ATTACK, 3), (0.5, TIP, 521000101)),
    ]
    return people, [
        barricade(),
        camera(0.1, (3760, 1200), 0, 0.9), wave(0.1, (3560, 1350), 81, '80,105'), step(0.3, RED_FLASH, duration=2),
        camera(1.5, (3230, 1430), 4.5, 0.9), tracers(4, 22),
        wave(6, (3480, 1210), 100, '60,80'),
        step(6.5, ANIMATION, position=spots(line(3010, -150), line(3480, -110)), resource='battle_fire_%d.png', framcount=6, scale=1),
        step(11.5, RED_FLASH, duration=1), step(12, GUIDE, isPause=1, guideId=13010100),
        camera(12.2, (3260, 1440), 1.5, 0.75), tracers(13, 30), wave(13, (3900, 1330), 13, '110,130', HELICOPTERS),
        wave(18, (3300, 1360), 100, '4,6'), camera(20, (3235, 1490), 3, 0.78),  # the tamed zombies gather in view
        step(25, END),
    ]


def second_battle():
    people = [
        *rank(0.1, 'a030_1', [line(x, 90) for x in range(2950, 3500, 45)], 160),
        *(person(3, 'banman1', [line(x, -25)], (0, CLIMB, 8), (1.5, ATTACK, 9), (4, HURT, 3), (4.5, DIE, 5), kind=2, png=3)
          for x in (3050, 3210, 3380)),
    ]
    return people, [
        barricade(), camera(0.1, (3300, 1380), 0.5, 0.75, CUT), step(0.2, RED_FLASH, duration=1.5),
        wave(0.2, (3680, 1180), 49, '70,100', size='170,150'), wave(1, (3700, 1150), 13, '70,80', TANKS),
        wave(2, (3850, 1300), 13, '120,140', HELICOPTERS),
        step(0.5, SCATTER, resource='man1', origin=walked(line(3250, 170)), target=walked((2750, 1800)), r=160, num=10, speedRect='80,130',
             action=f'0,{MOVE},8'),
        step(1, LINEUP, resource='a020_0', leftBottomPoint=walked(line(3000, 480)), rightUpPoint=walked(line(3560, 480)), dir='250,-125',
             num=4, speedRect='90,110', action=f'0,{MOVE},6|3.2,{ATTACK},6'),
        step(1, DEAD_ROW, start=850, end=1350, num=14, deadDelay=4), tracers(2, 28),
        step(2, ANIMATION, position=spots(line(3120, 190)), resource='battle_fire_%d.png', framcount=6, scale=1.2),
        step(2.5, FIREMEN, topoint=walked(line(3060, 400)), origin=walked(line(3120, 230)), rect='40,20', num=4, speedRect='110,130'),
        step(3, DUST, res='battle_dust', position='3750,1100', movePoint='3350,1300', moveTime=3, appearDelayTime=0.5),
        step(4, GUIDE, isPause=0, guideId=13010100), step(4, NOTHING, position='0,0'),
        step(8, PLANE, position='2600,1950', aimpoint='4500,1000', duration=4),
        *(step(9.2 + i * 0.3, MISSILE, res='battle_missile', position=spots((3150 + 140 * i, 1680 - 70 * i)),
               movePoint=spots((3330 + 90 * i, 1330 - 60 * i)), moveTime=0.6) for i in range(3)),
        camera(9, (3400, 1300), 2, 0.8), step(12, FINISHED), step(13, END),
    ]


def street(x, across=0):
    """A point of the road that runs past the supply truck; or so far across it."""
    return x + across, 2745 - (x - across) / 2


def cargo_battles():
    """The guards, who fight in both; the attack on the cargo; and the joke."""
    guards = [street(x, across) for x in (2890, 2846) for across in (36, 12, -12, -36)]
    people = [*rank(0.1, 'a030_1', guards, 170), person(0.1, 'a010_0', [street(2825, 40)], (0, STANDBY, 4), (0.6, TIP, 521000102), png=0)]

    def raid(born, bands):
        return [step(born + i * 0.25, WAVE, origin=walked(street(3080)), rect='60,60', aimpoint=walked(street(2800)), num=4)
                for i in range(bands)]

    cargo = [*raid(0.2, 14), step(9, FINISHED), step(10, END)]
    fool = [
        step(0.1, CUT, position='2900,1140', duration=0.3, scale=0.8), *raid(0.2, 12),
        step(3, CAMERA, position='2850,1170', scale=0.9),
        step(4.5, WAVE, origin=walked((1150, 1560)), rect='300,200', aimpoint=walked((700, 2150)), num=30),
        step(5, FINISHED), step(7, FOOL_BLASTS), step(10, FOOL_END),
    ]
    return people, cargo, fool


def script(people, operation, fool=()):
    lines = ['<?xml version="1.0" encoding="utf-8"?>', '<Database>']
    for group, first, entries in ('people', 10000, people), ('Operation', 20000, operation), ('Fool', 30000, fool):
        lines.append(f'<Group id="{group}">')
        for number, entry in enumerate(entries, first):
            lines.append(f'  <Item id="{number}" {" ".join(f"{key}={quoteattr(str(value))}" for key, value in entry.items())}/>')
        lines.append('</Group>')
    return '\n'.join([*lines, '</Database>', ''])


def make(config):
    for name, parts in ('guide', first_battle()), ('zombie', second_battle()), ('cargo', cargo_battles()):
        config.files[f'client/{name}_battle.xml'] = script(*parts)
