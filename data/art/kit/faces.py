"""The face of a portrait, its hair and its beard.

All is drawn as seen from the front, and the pen turns it: the eyes lie on y = 0, the crown at -60, the chin near 62,
the cheeks at x = -45 and 45. Every function takes the pen and the person (see portraits.py).
"""
from collections import namedtuple

import numpy as np

from .ink import INK, blend, blot, box, curve, darker, lighter, oval

TEETH, THROAT, BLOOD = '#f6f0de', '#4a1820', '#8e2a26'

# from the cheekbone to the chin
JAWS = {
    'oval': '44,12 39,35 24,53 11,61 0,62', 'square': '45,12 43,39! 30,54 16,63! 0,64', 'round': '47,14 44,36 30,53 14,60 0,61',
    'long': '43,12 39,40 25,60 13,68 0,69', 'fine': '43,10 37,32 22,49 9,57 0,58', 'heavy': '48,12 51,38 41,58 20,67 0,69',
    'gaunt': '45,11! 37,29 33,47 16,64 0,66',
}
# the ridge, and the near nostril
NOSES = {
    'straight': ('4,-3 6,9 11,20 7,25 2,26', '-5,19 -8,23 -4,25.5'), 'button': ('4,9 7,16 8.5,20 5,23.5 2,24', '-4,20.5 -5,23 -2.5,24'),
    'hooked': ('3,-5 10,6 15,20 10,27 3,27', '-5,18 -8,23 -3,26'), 'broad': ('5,5 9,15 13,21 9,26 2,27', '-7,17 -12,22 -7,26'),
    'bulb': ('4,2 7,11 14,18 11,27 1,28', '-5,16 -10,22 -5,27'),
}
# brows: how far their inner ends are lowered, and how far all is raised; eyes and mouth: how open; smile and skew: of the mouth
Mood = namedtuple('Mood', 'frown lift eyes smile mouth skew')
MOODS = {
    'calm': Mood(0, 0, 1, 1.5, 0, 0), 'smile': Mood(-1, 1, 0.95, 5, 0, 0), 'grin': Mood(0, 1, 0.9, 6, 7, 0.5),
    'laugh': Mood(-2, 3, 0, 6, 13, 0), 'smirk': Mood(2, 0, 0.8, 2.5, 0, 3), 'stern': Mood(4, -1.5, 0.78, -1.5, 0, 0),
    'angry': Mood(7, -1, 0.85, -3, 7, 1), 'shout': Mood(7, 0, 1.05, -2, 17, 0), 'worried': Mood(-5, 1, 1.15, -2.5, 0, -1),
    'sad': Mood(-5, -1, 0.75, -4, 0, 0), 'amazed': Mood(-2, 5, 1.35, 0, 11, 0), 'tired': Mood(-1.5, -1, 0.55, -0.5, 0, 1),
    'mad': Mood(3, 4, 1.4, 7, 10, 2.5),
}


def head(pen, who):
    """Skull, ears and the light on them. Sets `who.face`, the area on which marks and shadows lie."""
    skin, shade = who.skin, who.shade
    with pen.on('ears'):
        pen.shape('42,-4 47,-7 49,2 46,15 41,18', shade, 0)
    with pen.on('face'):
        who.face = pen.shape(f'0,-60 26,-54 42,-32 45,-8 {JAWS[who.jaw]}|', skin, 0)
        pen.patch('30,-64 31,-30 35,-12 34,2 37,12 30,27 26,44 10,59 -14,60 0,80! 70,70! 70,-64!', shade, who.face)
        pen.patch('-34,-34 -22,-46 -4,-48 -6,-36 -20,-28', lighter(skin, 0.3), who.face, 0.55)
        for _ in pen.sides():
            pen.patch('6,-11 20,-14 33,-9 31,0 20,-3 8,3', shade, who.face, 0.45 if who.woman else 0.8)
            if not who.dead:
                pen.patch(oval(27, 19, 10, 6.5), '#e2584c', who.face, 0.14 if who.woman or who.age < 1 else 0.07)
        pen.shape('-41,-3 -47,-9 -53,-4 -52,8 -47,18 -41,19', skin, 0)
        pen.patch('-43,-2 -39,-3 -39,18 -43,16', skin)
        pen.stroke('-44,0 -48,-3 -49,4 -45,11', 1.8, darker(shade))
    with pen.on('features'):
        (rot if who.dead else age)(pen, who)
        eyes(pen, who)
    with pen.on('brows'):
        brows(pen, who)
    with pen.on('mouth'):
        (maw if who.dead else mouth)(pen, who)
    with pen.on('nose'):
        nose(pen, who)


def age(pen, who):
    crease = darker(who.shade)
    for _ in pen.sides():
        if who.age >= 2 or who.mood.smile > 5 and not who.woman:
            pen.stroke('13,22 20,30 23,41', 1.6, crease)
        if who.age >= 2:
            pen.stroke('12,8 20,10.5 28,7.5', 1.2, crease)
        if who.age >= 3:
            pen.strokes('33,0 38,-2; 33,3 38,6; 33,20 32,32 28,44', 1.2, crease)
        if who.jaw == 'gaunt':
            pen.stroke('38,16 31,24 29,40', 2.6, who.shade, who.face)
    if who.age >= 3:
        pen.strokes('0,-28 12,-29 24,-27|; 0,-35 9,-36 18,-34|', 1.3, crease)
    if who.mood.frown > 3:
        pen.strokes('-3,-17 -2,-9; 3,-17 2,-9', 1.3, crease)
    if who.jaw == 'heavy':
        pen.stroke('0,59 13,57 25,50|', 1.6, crease)
    elif who.jaw == 'square' and not who.woman:
        pen.stroke('0,55 0.5,61', 1.6, crease)


def eyes(pen, who):
    for side in pen.sides():
        if who.dead:
            dead_eye(pen, who, side)
            continue
        wide = who.mood.eyes * who.eye_size
        if who.blinks or not wide:
            pen.stroke('9,1.5 19,4 30,0.5' if wide else '9,3 19,-3 30,3', 3, ends=(0.4, 0.4))
            continue
        outer, top = (-2 if who.woman or who.eye_size < 0.9 else 0), -6.2 * wide
        lid = f'9,2! 13,{top * 0.68 + who.mood.frown * 0.3} 21,{top} 27,{top * 0.66 + outer / 2} 30.5,{outer + 0.5}!'
        low = 2.4 + 2.6 * wide - max(who.mood.smile - 3, 0) * 0.5
        white = pen.shape(f'{lid} 24,{low} 15,{low}', '#fbf6ea', 0, 0)
        x, r = 19.5 - side * 1.0, 5.6 if who.woman or who.age < 1 else 5.0
        pen.patch(oval(x, -0.6, r + 0.6), blend(who.eyes, INK, 0.6), white)
        pen.patch(oval(x, -0.2, r - 0.4), who.eyes, white)
        pen.patch(oval(x, -0.7, r * 0.52), INK, white)
        pen.stroke(lid, 6, INK, white, 0.18)
        pen.patch(oval(x - side * 1.9, -2.1, 1.45), '#ffffff', white)
        pen.stroke(lid.replace('!', '') + (f' 34,{outer - 2.5}' if who.woman else ''), 3.1 if who.woman else 2.5, ends=(0.35, 0.4))
        pen.stroke(f'13,{low} 22,{low + 0.5} 30,{outer + 1.5}', 1.0, darker(who.shade))


def dead_eye(pen, who, side):
    """One eye stares and the other droops; which, differs from zombie to zombie."""
    r = 7.6 if side == who.quirk else 5.2
    pen.patch(oval(19.5, 1, 14, 12.5), blend(who.shade, '#3a1c34', 0.6), who.face)
    ball = pen.shape(oval(19.5, 0, r + 1.2, r), who.eyes, 1.2)
    pen.patch(oval(19.5 - side, 0.5, 1.7), INK, ball)
    if who.blinks or who.mood.eyes < 0.8 or who.mood.frown > 3:
        drop = 9 if who.blinks else -1
        pen.shape(f'5,-14! 34,-14! 34,{drop - who.mood.frown}! 5,{drop + who.mood.frown * 0.5}!', who.shade, 0, within=ball)
    pen.stroke('10,12 20,15.5 30,11', 1.3, darker(who.shade))


def brows(pen, who):
    frown, lift = who.mood.frown, who.mood.lift
    colour = darker(who.shade) if who.dead else blend(who.hair_colour, INK, 0.25 if who.age >= 3 else 0.5)
    for side in pen.sides():
        y = -14 - lift - who.mood.skew * (side > 0) * 1.1 - who.woman
        width = 3.3 if who.woman or who.age < 1 else 6.6 if who.age >= 3 else 5.4
        pen.stroke(f'6.5,{y + 1 + frown} 15,{y - 1.5 + frown * 0.4} 25,{y - 2.5} 34,{y + 1.5 - frown * 0.3}', width, colour, ends=(0.85, 0.15))


def nose(pen, who):
    if who.dead:
        pen.patch('2,12! 8,23 5,26 2,23! -2,26 -5,23', '#35181f')
        return
    ridge, nostril = NOSES[who.nose]
    pen.patch(curve(ridge, True) + (3, 2.5), who.shade)
    pen.patch(f'{ridge} -3,22 -2,8', who.skin)
    if who.nose == 'bulb':
        pen.patch(oval(4, 20, 9, 7), '#d8483c', alpha=0.22)
    pen.stroke(ridge, 1.7 if who.woman else 2.1, blend(who.shade, INK, 0.75), ends=(0.05, 0.5))
    pen.stroke(nostril, 1.6, blend(who.shade, INK, 0.65))
    pen.patch(oval(2.5, 17.5, 2.4, 1.7), lighter(who.skin, 0.5), alpha=0.8)


def mouth(pen, who):
    smile, skew, y = who.mood.smile, who.mood.skew, 37 if who.jaw == 'fine' else 40
    gap = who.mood.mouth if not who.talks else 3 if who.mood.mouth > 8 else who.mood.mouth + 8
    half = (12 if who.woman else 14.5) + max(smile, 0) * 0.65 - 4 * (smile == 0 and gap > 0)
    left, right = f'{-half},{y - smile * 0.8 + skew * 0.4}', f'{half},{y - smile * 0.8 - skew}'
    middle = y + smile * 0.15 - gap * 0.22
    top = f'{left}! {-half / 2},{middle - smile * 0.1} 0,{middle} {half / 2},{middle - smile * 0.1 - skew * 0.3} {right}!'
    if who.woman or who.beard:
        lips = who.lips or blend(who.skin, '#b03a3c', 0.45 if who.woman else 0.2)
        pen.patch(f'{left}! -4,{middle - 3.6} 0,{middle - 2.6}! 4,{middle - 3.6} {right}! {half * 0.55},{middle + gap + 3.6} '
                  f'0,{middle + gap + 5.4} {-half * 0.55},{middle + gap + 3.6}', lips)
        pen.stroke(f'-5,{middle + gap + 2.6} 1,{middle + gap + 3}', 1.3, lighter(lips, 0.5))
    else:
        pen.stroke(f'-6,{middle + gap + 6} 0,{middle + gap + 7} 7,{middle + gap + 6}', 2.8, who.shade, who.face)
    if not gap:
        pen.stroke(top.replace('!', ''), 2.0, blend(who.shade, INK, 0.85), ends=(0.5, 0.5))
        return
    hole = pen.area(f'{top} {half * 0.62},{middle + gap * 0.8} 0,{middle + gap} {-half * 0.62},{middle + gap * 0.8}')
    pen.patch(box(-30, 20, 30, 70), THROAT, hole)
    pen.patch(oval(0, middle + gap + 1, 9, gap * 0.36), '#d0645e', hole)
    pen.patch(box(-30, 20, 30, middle + (5.2 if gap < 9 else 4)), TEETH, hole)
    pen.shape(f'{top} {half * 0.62},{middle + gap * 0.8} 0,{middle + gap} {-half * 0.62},{middle + gap * 0.8}', INK, 0, 1.5, alpha=0)


def maw(pen, who):
    gap, lean = 7 + who.mood.mouth * 0.8 + 6 * who.talks, 2.5 * who.quirk
    up = 37 - max(who.mood.smile, 0) * 1.3
    path = f'-21,{up + 3 + lean}! -11,34 2,35 13,33 21,{up + 3 - lean}! 14,{37 + gap} 0,{39 + gap} -14,{38 + gap}'
    hole = pen.shape(path, THROAT, 0)
    for n, x in enumerate(range(-16, 17, 6)):
        if n != 2 + who.quirk:
            pen.shape(f'{x - 2.6},30! {x + 2.6},30! {x + 2.2},{39 + n % 2 * 2}! {x - 2},{40 + n % 3}!', '#e4d8a4', 0, 0.8, hole)
        if n % 3 != 1:
            pen.shape(f'{x},{44 + gap}! {x + 5},{44 + gap}! {x + 4},{34 + gap}! {x + 1},{33.5 + gap}!', '#cfc08a', 0, 0.8, hole)
    pen.stroke(f'{10 * who.quirk},{38 + gap} {11 * who.quirk},{46 + gap} {10 * who.quirk},{52 + gap}', 3.4, BLOOD, ends=(1, 0.3))


def rot(pen, who):
    pen.side = who.quirk
    pen.patch(blot(-22, -36, 11, 7), blend(who.shade, BLOOD, 0.55), who.face)
    pen.patch(blot(30, 30, 6, 8), blend(who.shade, BLOOD, 0.4), who.face)
    pen.strokes('8,-44 20,-34 30,-22; 11,-36 17,-42; 17,-30 23,-37; 23,-25 29,-31', 1.4, blend(who.shade, INK, 0.7))
    for _ in pen.sides():
        pen.stroke('38,15 29,22 27,36', 1.8, darker(who.shade))


# ---------------------------------------------------------------- hair

# back: what hangs behind the head; top: what lies on it; strands and shine: strokes on the top
Hair = namedtuple('Hair', 'top strands shine back', defaults=('', '', ''))
DRAWN_BACK = '-44,2! -51,-22 -46,-50 -24,-67 4,-69 30,-62 47,-42 49,-18 45,0! 40,-20 26,-35 6,-43! -14,-39 -32,-27'
PARTED_LONG = ('-47,44! -55,10 -55,-28 -42,-58 -12,-71 20,-69 44,-54 54,-26 54,10 47,42! 44,8 38,-18 24,-32 12,-44! -4,-31 -26,-21 -39,-6 '
               '-42,20')
HAIR = {
    'bald': None,
    'buzz': Hair('-43,2! -48,-20 -43,-46 -24,-61 2,-64 28,-58 44,-38 47,-16 45,0! 40,-16! 34,-36! 0,-39 -32,-36! -37,-16!', '',
                 '-32,-46 -18,-55 0,-57'),
    'crop': Hair('-42,8! -50,-14 -50,-42! -44,-66! -20,-72 10,-73 40,-68! 48,-42 48,-16 45,4! 40,-16! 36,-35! 18,-37! 10,-33! 0,-38! -30,-36! '
                 '-36,-16! -37,6!', '-24,-42 -25,-58; -6,-44 -5,-62; 14,-44 17,-60; 30,-42 33,-56', '-38,-60 -18,-66 4,-67'),
    'parted': Hair('-42,8! -51,-16 -49,-44 -36,-60 -27,-62! -10,-73 20,-72 44,-58 52,-34 46,2! 41,-16! 36,-27! 16,-29 -6,-36 -22,-45! -32,-32 '
                   '-37,-14 -37,6!', '-22,-45 -27,-62; -14,-50 10,-42 34,-38; -12,-60 16,-56 40,-44', '-14,-65 8,-66 28,-60'),
    'spiky': Hair('-42,8! -51,-14 -58,-32! -50,-36! -56,-58! -40,-56! -36,-78! -20,-67! -6,-85! 4,-69! 24,-82! 28,-65! 50,-68! 45,-50! 58,-42! '
                  '49,-28 46,2! 40,-20! 32,-30! 26,-22! 16,-35! 6,-24! -2,-37! -16,-26! -20,-38! -34,-24! -37,6!',
                  '-20,-38 -24,-54; -2,-37 -2,-58; 16,-35 20,-56', '-42,-44 -30,-58 -12,-62'),
    'quiff': Hair('-42,10! -51,-16 -48,-44 -34,-62 -14,-76 14,-84 40,-80 50,-66 45,-50! 49,-26 45,2! 40,-18! 35,-37! 14,-40 -10,-41 -30,-37! '
                  '-37,-14 -37,10!', '-26,-42 -10,-60 16,-70; -4,-43 10,-56 36,-66; 20,-42 32,-50 45,-50', '-24,-62 -2,-74 24,-78'),
    'mohawk': Hair('-11,-36! -16,-58! -28,-76! -14,-74! -16,-94! -3,-82! 3,-100! 10,-81! 23,-92! 18,-70! 28,-72! 14,-54! 11,-36! 0,-31!',
                   '-3,-40 -6,-70; 5,-40 8,-70', '-10,-56 -9,-76'),
    'curls': Hair('-43,6! -53,0! -58,-12 -55,-22! -61,-36 -54,-48! -52,-63 -39,-68! -29,-80 -14,-78! 0,-85 14,-79! 30,-80 39,-68! 53,-62 54,-47! '
                  '60,-34 54,-22! 55,-8 45,2! 40,-18! 36,-30 26,-32! 17,-30 8,-36! -3,-32 -12,-36! -23,-30 -31,-30! -38,-14',
                  '-40,-40 -34,-48 -26,-46; 2,-52 10,-58 18,-54; 28,-46 36,-50 42,-44; -20,-56 -14,-62 -6,-60', '-44,-54 -30,-68 -12,-70'),
    'balding': Hair('-42,12! -53,-4 -55,-26 -46,-42! -39,-34 -37,-14 -37,10!', '-46,-30 -47,-8', '', '44,-38! 53,-26 53,-6 44,8!'),
    'wild': Hair('-42,12! -58,10! -54,0! -72,-8! -60,-17! -76,-34! -58,-36! -66,-58! -46,-52! -42,-72! -30,-56! -32,-44 -38,-22 -37,8!',
                 '-42,-14 -58,-26; -40,-34 -50,-46', '', '30,-54! 44,-72! 46,-52! 66,-56! 57,-36! 73,-30! 58,-17! 68,-4! 44,8!'),
    'wisps': Hair('-42,2! -52,4! -50,-20 -54,-30! -44,-44 -26,-62 -8,-66! -14,-52! -22,-40! -27,-48! -34,-26! -38,-32!', '-44,-20 -36,-46', '',
                  '18,-58! 34,-66! 34,-56! 50,-44! 47,-34! 54,-8! 40,-14!'),
    'pixie': Hair('-41,14! -52,-10 -53,-40 -36,-64 -4,-72 28,-66 48,-46 52,-20 45,8! 40,-12! 34,-24! 30,-16! 10,-24! 12,-17! -10,-27 -24,-38! '
                  '-34,-22 -38,-4', '-24,-38 -20,-60; -12,-48 10,-36 28,-30; 0,-58 26,-48 42,-30', '-42,-42 -32,-56 -22,-62'),
    'bob': Hair('-38,46! -55,36 -58,0 -54,-38 -34,-65 0,-71 34,-64 53,-38 57,0 54,36 38,46! 43,16 40,-20! 20,-22! 17,-31! 13,-22! -14,-22! '
                '-17,-30! -20,-22! -38,-19! -42,14', '-47,-16 -49,14 -46,36; 17,-31 14,-50; -17,-30 -14,-50', '-42,-42 -22,-54 6,-56',
                '-50,0! 50,0! 48,44! -48,44!'),
    'flowing': Hair(PARTED_LONG, '12,-44 10,-66; 2,-48 -24,-36 -44,-16; -48,-4 -48,26; 22,-46 40,-28 48,0', '-42,-40 -26,-56 -4,-62',
                    '0,-50 48,-30 58,20 64,62 58,98! 46,90! 38,102! 0,90|'),
    'ponytail': Hair(DRAWN_BACK, '6,-43 2,-66; -4,-48 -28,-42 -46,-26; 16,-46 34,-38 44,-22', '-38,-46 -22,-58 -6,-62',
                     '-30,-60! -50,-74 -72,-60 -78,-24 -72,14 -80,46! -60,32 -52,0 -48,-30!'),
    'bun': Hair(DRAWN_BACK, '6,-43 -2,-66; -10,-44 -26,-48 -32,-58; -28,-34 -40,-38 -44,-48; 22,-42 24,-54 18,-64', '-36,-50 -22,-60 -10,-63',
                oval(-18, -74, 22, 18)),
    'braids': Hair(DRAWN_BACK, '6,-43 4,-68; -4,-48 -28,-42 -46,-26; 16,-46 34,-38 44,-22', '-38,-46 -22,-58 -6,-62'),
    'dreads': Hair('-44,20! -55,16! -57,-24 -46,-56 -20,-72 10,-73 38,-62 53,-36 55,14! 45,16! 40,-18! 30,-33! 18,-32! 8,-40! -6,-33! -18,-36! '
                   '-30,-27! -38,-14', '8,-40 4,-70; -6,-36 -16,-54 -14,-70; -20,-37 -34,-48 -34,-62; -34,-24 -46,-30 -48,-44; 20,-35 28,-50 24,-66; '
                   '34,-28 44,-38 42,-54; -47,-20 -49,16', '',
                   '0,-40 52,-20 62,30 66,70! 56,72! 52,50! 52,82! 41,82! 40,56! 36,74! 0,70|'),
}


def hair(pen, who):
    style, colour = HAIR[who.hair], who.hair_colour
    if not style:
        return
    under_hat = pen.area(box(-120, who.brim, 120, 160)) if who.brim else None
    if len(style.back) and not who.hooded:
        with pen.on('back'):
            pen.shape(style.back, darker(colour, 0.6), 5, within=under_hat)
    if who.hair == 'mohawk':
        with pen.on('features'):
            pen.patch(HAIR['buzz'].top, colour, who.face, 0.22)
    if who.hair == 'braids' and not who.hooded:
        with pen.on('ears'):
            for _ in pen.sides():
                pen.shape('46,94! 55,94! 58,114! 51,110! 45,115!', colour, 2)
                for n in range(6, -1, -1):
                    pen.shape(oval(46 + n * 0.8 + n % 2 * 2, 14 + n * 12.5, 9 - n * 0.35, 9), colour, 2.5)
    with pen.on('hair'):
        top = pen.shape(style.top, colour, 5, within=who.face if who.hooded else under_hat)
        if not who.brim:
            for paths, width, tone in ((style.shine, 5, lighter(colour, 0.28)), (style.strands, 1.5, blend(colour, INK, 0.6))):
                if paths:
                    pen.strokes(paths, width, tone, top)
    with pen.on('shadows'):
        pen.shadow(top, who.face, 1.5 if who.hair == 'buzz' else 4)


# ---------------------------------------------------------------- beards

CHEEKS = '40,8! 34,26 20,31 9,27 0,28'
MOUSTACHE = '0,29! 7,27.5 16,30 22,38! 11,36 0,34!|'
# what covers the chin, and what the lip
BEARDS = {
    'stubble': ('', ''), 'moustache': ('', MOUSTACHE), 'walrus': ('', '0,28! 9,26 20,31 26,47! 17,40 8,38 0,36!|'),
    'handlebar': ('', '0,29! 8,27 18,32 27,30 31,23! 31,34 20,39 8,36 0,33!|'),
    'goatee': ('0,50 8,49 15,42! 20,38! 19,56 10,70 0,74!|', MOUSTACHE),
    'beard': (f'0,76 18,73 37,58 47,34 46,4! {CHEEKS}|', MOUSTACHE),
    'bushy': (f'0,104! 12,94! 18,98! 30,80! 37,82! 46,58 51,32 46,4! {CHEEKS}|', '0,28! 9,26 20,30 28,42! 15,38 0,35!|'),
}


def beard(pen, who):
    chin, lip = BEARDS[who.beard or 'stubble']
    colour = who.beard_colour or who.hair_colour
    with pen.on('beard'):
        if who.stubble:
            pen.patch(f'0,90 60,70 52,4! {CHEEKS}|', blend(colour, '#30343c', 0.6), who.face, 0.27)
        if chin:
            area = pen.shape(chin, colour, 5)
            pen.strokes('-32,38 -28,52; -18,56 -14,68; 0,58 0,70; 16,56 13,68; 32,38 29,52; -10,76 -7,90; 12,76 9,90', 1.4,
                        blend(colour, INK, 0.5), area)
            pen.stroke('-41,20 -39,36 -32,50', 3.5, lighter(colour, 0.22), area)
    if lip:
        with pen.on('lip', lambda points, bend=pen.bend: bend(points + np.array([1.5, 0]))):
            pen.shape(lip, colour, 1.5, 1.3)
