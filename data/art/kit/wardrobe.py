"""What the people of the portraits wear and carry, in the measures of faces.py: the shoulders lie near y = 100.

A function here is a word of the recipe. It takes the pen, the person and the thing's colour, which has a default.
"""
from .faces import BLOOD
from .ink import INK, blend, blot, box, darker, lighter, oval

STEEL, IRON, BRASS, LEATHER, CLOTH, GLASS = '#9aa7ad', '#3c4247', '#e6b545', '#6b4a2e', '#ece7d8', '#58b4cf'
OLIVE, RED = '#6c784a', '#b8392c'


def worn(slot, layer, brim=0):
    """slot: a later thing of the same slot replaces an earlier one, and '' goes with everything; brim: no hair shows above it,
    and if it is above 0, none but on the forehead."""
    def describe(draw):
        draw.slot, draw.layer, draw.brim = slot, layer, brim
        return draw
    return describe


def shades_face(pen, who, area, drop=7):
    with pen.on('shadows'):
        pen.shadow(area, who.face, drop)


def star(x, y, r):
    tips = (0, -1), (.24, -.32), (.95, -.31), (.38, .12), (.59, .81), (0, .4), (-.59, .81), (-.38, .12), (-.95, -.31), (-.24, -.32)
    return [(x + r * a, y + r * b) for a, b in tips]


def red_cross(pen, x, y, r):
    pen.patch(box(x - r, y - r / 3, x + r, y + r / 3), RED)
    pen.patch(box(x - r / 3, y - r, x + r / 3, y + r), RED)


def lens(pen, x, y, r, colour, rim=IRON):
    pen.shape(oval(x, y, r + 3.2), rim, 1.5)
    glass = pen.shape(oval(x, y, r), colour, 3, 1.2)
    pen.stroke(f'{x - r * 0.6 * pen.side},{y + r * 0.1} {x + r * 0.1 * pen.side},{y - r * 0.65}', r * 0.34, '#ffffff', glass, 0.75)


# ---------------------------------------------------------------- hats

def dome(pen, who, colour, rim='53,-10! 44,-14 34,-24 0,-26'):
    area = pen.shape(f'0,-74 30,-68 50,-46 56,-20 {rim}|', colour, 8)
    pen.stroke('-42,-44 -30,-60 -10,-67', 5, lighter(colour, 0.35), area)
    shades_face(pen, who, area)
    return area


@worn('hat', 'hat', -20)
def helmet(pen, who, colour=OLIVE):
    with pen.on('mask'):
        pen.band('-43,-12 -39,28 -22,56 -4,65', 3, LEATHER)
    area = dome(pen, who, colour, '59,-6! 46,-10 36,-23 0,-26')
    for x, y, r in ((-30, -40, 10), (6, -58, 12), (30, -42, 9), (-50, -22, 7)):
        pen.patch(blot(x, y, r, r * 0.55), darker(colour), area, 0.8)
    pen.stroke('0,-32 36,-29 48,-17 59,-13|', 1.4, within=area)


@worn('hat', 'hat', -26)
def hardhat(pen, who, colour='#efb32c'):
    dome(pen, who, colour, '52,-26! 0,-30')
    pen.shape('0,-79 8,-78! 9,-34! 0,-34|', lighter(colour, 0.15), 2)
    shades_face(pen, who, pen.shape('0,-36 34,-34 56,-29 61,-21! 34,-22 0,-23|', colour, 2))
    lens(pen, 0, -48, 7, '#fff2b0')


@worn('hat', 'hat', 20)
def visor(pen, who, colour='#3d4c5a'):
    """A riot helmet."""
    dome(pen, who, colour, '57,26! 44,34! 41,-20! 0,-24')
    glass = pen.shape('0,-27 46,-24! 47,8 40,24! 0,28|', GLASS, 0, alpha=0.33)
    pen.strokes('-34,18 -16,-22; -22,20 -13,0', 5, '#ffffff', glass, 0.45)
    pen.band('0,-29 30,-28 50,-23|', 5, IRON)
    pen.shape(oval(-51, -18, 6), STEEL, 2)


@worn('hat', 'hat', 20)
def ironhelm(pen, who, colour='#7f8c94'):
    """Closed, with a slit to see through."""
    area = pen.shape('0,-74 32,-66 51,-40 54,0 50,42! 24,66! 0,74!|', colour, 9)
    pen.stroke('-42,-38 -30,-58 -10,-66', 5, lighter(colour, 0.4), area)
    pen.shape('0,-5! 42,-13! 40,6! 8,10! 6,34! 0,36|', '#17191d', 0)
    pen.band('0,-73 0,-10', 6, darker(colour))
    for _ in pen.sides():
        pen.patch('12,-1! 31,-5! 28,3! 14,4!', who.eyes if who.dead else '#ffb84a')
        pen.strokes('18,28 18,46; 26,24 26,42; 34,21 34,36', 2.6, ends=(1, 1))
        for x, y in ((14, -18), (28, -21), (42, -24)):
            pen.shape(oval(x, y, 2), lighter(colour), 0, 0.9)


@worn('hat', 'hat', 20)
def tanker(pen, who, colour='#5a4030'):
    """A padded leather cap with flaps."""
    area = dome(pen, who, colour, '55,22 46,38! 40,20 38,-22! 0,-30')
    for _ in pen.sides():
        pen.band('11,-34 12,-54 8,-71', 7, lighter(colour, 0.12), area)
    pen.shape(oval(-49, 6, 9, 14), darker(colour), 2)


@worn('hat', 'hat', -30)
def beret(pen, who, colour='#962f2a'):
    area = pen.shape('-46,-30! -66,-30 -70,-46 -46,-68 -4,-79 32,-76 50,-58 46,-34! 0,-40', colour, 6)
    pen.stroke('-56,-48 -36,-64 -8,-71', 4.5, lighter(colour), area)
    shades_face(pen, who, pen.shape('-47,-33! 0,-43 46,-38! 46,-30! 0,-35 -46,-25!', '#332a28', 0), 5)
    pen.shape(star(20, -57, 10), BRASS, 0, 1.2)


@worn('hat', 'hat', -26)
def cap(pen, who, colour='#3f6d94'):
    area = pen.shape('0,-71 28,-66 46,-48 50,-24! 0,-32|', colour, 7)
    pen.strokes('-18,-34 -15,-56 0,-71; 24,-34 19,-56 0,-71', 1.2, within=area)
    pen.shape(oval(3, -49, 9, 7), CLOTH, 0, 1.2)
    shades_face(pen, who, pen.shape('-38,-27! -4,-38 36,-36 62,-26 68,-18! 36,-19 0,-26', darker(colour, 0.6), 2), 9)


@worn('hat', 'hat', -26)
def peaked(pen, who, colour='#55623e'):
    """An officer's cap."""
    area = pen.shape('0,-84 32,-79 62,-62 60,-52 48,-42! 0,-44|', colour, 7)
    pen.stroke('-52,-62 -30,-73 -4,-78', 4, lighter(colour), area)
    pen.shape('0,-49 48,-45! 48,-26! 0,-31|', RED, 3)
    shades_face(pen, who, pen.shape('0,-33 46,-28! 38,-20 0,-16|', '#26262c', 0))
    pen.stroke('-30,-25 -8,-23', 2.4, '#8a909a')
    pen.band('0,-33 24,-32 44,-29|', 2, BRASS)
    pen.shape(star(0, -58, 12), BRASS, 0, 1.2)


@worn('hat', 'hat', -22)
def beanie(pen, who, colour='#b5532f'):
    area = pen.shape('0,-80 26,-74 44,-54 49,-30! 0,-34|', colour, 7)
    pen.strokes('-26,-46 -20,-68; -6,-48 -4,-74; 16,-48 13,-72', 1.3, darker(darker(colour)), area)
    rim = pen.shape('0,-46 30,-43 51,-35! 51,-16! 30,-24 0,-27|', lighter(colour, 0.1), 3)
    pen.strokes(';'.join(f'{x},-48 {x},-16' for x in range(-44, 48, 8)), 1.2, darker(darker(colour)), rim)
    shades_face(pen, who, rim, 4)


@worn('hat', 'hat', -24)
def bandana(pen, who, colour=RED):
    pen.shape('-46,-26! -66,-30 -76,-18! -60,-18! -68,4! -54,-4', darker(colour, 0.5), 2)
    area = pen.shape('0,-68 28,-62 45,-44 49,-16! 28,-27 0,-31|', colour, 6)
    for x, y in ((-32, -38), (-16, -54), (-4, -40), (14, -55), (24, -38)):
        pen.patch(oval(x, y, 2.6), CLOTH, area)
    shades_face(pen, who, area, 3)


@worn('hat', 'hat')
def headband(pen, who, colour=RED):
    pen.shape('-48,-26! -68,-26 -76,-12! -61,-15! -66,8! -54,-4', darker(colour, 0.5), 2)
    pen.shape('0,-40 28,-37 49,-29! 48,-18! 28,-26 0,-29|', colour, 2)


@worn('hat', 'hat', -26)
def brimmed(pen, who, colour='#8a6a42'):
    with pen.on('back'):
        pen.shape(oval(0, -28, 80, 20), darker(darker(colour)), 0)
    area = pen.shape('0,-78! 16,-84 34,-78 44,-36! 0,-32|', colour, 7)
    pen.shape('0,-46 43,-50! 46,-30! 0,-28|', darker(LEATHER), 0, within=area)
    shades_face(pen, who, pen.shape('0,-37 44,-39 70,-45 83,-34! 56,-26 0,-24|', colour, 2), 10)


@worn('hat', 'hat', 20)
def ushanka(pen, who, colour='#9a8a74'):
    pen.shape('0,-78 32,-72 50,-48 50,-30! 0,-34|', '#56504a', 6)
    for _ in pen.sides():
        pen.shape(oval(51, 0, 12, 36, 11, 0.2), colour, 4)
    shades_face(pen, who, pen.shape(oval(0, -43, 48, 18, 16, 0.18), lighter(colour, 0.15), 4), 5)


@worn('hat', 'hat', -30)
def toque(pen, who, colour='#f4f0e6'):
    """A cook's."""
    area = pen.shape(oval(0, -70, 56, 25, 7, 0.25), colour, 6)
    pen.strokes('-24,-50 -28,-72; 0,-52 0,-76; 24,-50 28,-72', 1.3, within=area)
    shades_face(pen, who, pen.shape('0,-54 45,-50! 47,-28! 0,-33|', colour, 4), 4)


@worn('hat', 'hat', 20)
def hood(pen, who, colour='#6f6044'):
    with pen.on('back'):
        pen.shape('0,-70 50,-40 58,30 40,84 0,90|', blend(colour, INK, 0.7), 0)
    area = pen.shape('0,-80! 34,-68 58,-32 65,20 56,62 20,92! 0,96! 26,70 46,40 48,0 36,-28 0,-42!|', colour, 6)
    pen.strokes('-54,-14 -42,-48 -14,-68', 4.5, lighter(colour, 0.22), area)
    pen.strokes('-56,22 -48,56 -28,78; 0,-44 0,-78', 1.3, within=area)
    shades_face(pen, who, area, 8)


@worn('hat', 'hat', 20)
def headscarf(pen, who, colour='#3f8a84'):
    with pen.on('ears'):
        pen.shape('0,-40 52,0 50,50 62,90 30,112 0,118|', colour, 7)
        pen.strokes('-44,58 -14,82 30,76; -50,84 -10,102 40,92', 1.4)
    area = pen.shape('0,-72 32,-64 52,-36 56,8 44,46 14,68! 0,62! 24,48 39,22 39,-12 24,-31 0,-38!|', colour, 5)
    pen.stroke('-47,-16 -36,-48 -12,-63', 4.5, lighter(colour), area)
    shades_face(pen, who, area, 4)


@worn('hat', 'hat', -22)
def bucket(pen, who, colour=STEEL):
    area = pen.shape('-54,-16! -44,-84! 30,-92! 53,-32! 0,-28', colour, 9)
    pen.patch(blot(-20, -62, 13, 9), '#9a5a33', area)
    pen.band('-54,-18 0,-29 53,-33', 4, lighter(colour))
    pen.band('-52,-24 -56,30 -20,74 30,64 52,-30', 1.4, STEEL)
    shades_face(pen, who, area)


# ---------------------------------------------------------------- on the eyes, over the mouth

@worn('eyewear', 'eyewear')
def glasses(pen, who, colour='#4a3a30'):
    pen.band('-34,-3 -45,-6', 1, colour)
    pen.band('0,-3 6,-1|', 1, colour)
    for _ in pen.sides():
        pen.patch(oval(20, 1, 14, 12), '#d8f2ff', alpha=0.22)
        pen.stroke([*oval(20, 1, 14, 12), (34, 1)], 2.3, blend(colour, INK, 0.4), ends=(1, 1))


@worn('eyewear', 'eyewear')
def shades(pen, who, colour='#2a3138'):
    pen.band('0,-6 20,-8 45,-7|', 1.2, BRASS)
    for side in pen.sides():
        glass = pen.shape('5,-7! 35,-8! 35,4 26,13 12,10', colour, 0)
        pen.stroke(f'{20 - 7 * side},8 {20 + 3 * side},-7', 4.5, '#9fc4d8', glass, 0.6)


@worn('eyewear', 'eyewear')
def eyepatch(pen, who, colour='#26222a'):
    pen.stroke('-45,4 -20,-8 14,-26 42,-34', 3, colour, who.face, ends=(1, 1))
    pen.shape('-33,-5! -8,-10! -8,4 -19,12 -30,7', colour, 0)


@worn('eyewear', 'front')
def scope(pen, who, colour='#ff5a40'):
    """A sight worn before one eye."""
    pen.band('-48,-4 -30,-2', 5, IRON)
    lens(pen, -20, 0, 9.5, colour)


@worn('', 'front')
def goggles(pen, who, colour=GLASS):
    """Pushed up on the forehead or the hat."""
    pen.band('0,-46 30,-43 51,-35|', 7, '#3a3430')
    for _ in pen.sides():
        lens(pen, 16, -46, 10, colour, '#8a7448')


@worn('', 'front')
def headset(pen, who, colour=IRON):
    if not who.brim:
        pen.band('-50,-8 -46,-48 -16,-71 22,-68 46,-42', 4, colour)
    pen.band('-48,14 -38,38 -20,44', 1.4, colour)
    pen.shape(oval(-18, 44, 5, 3.6), colour, 0)
    pen.shape(oval(-50, 4, 10, 16), colour, 3)
    pen.patch(oval(-52, 4, 4, 8), '#e0a23a')


@worn('mask', 'mask')
def gasmask(pen, who, colour='#56625a'):
    pen.shape('0,-26 30,-25 45,-12 45,24 30,54 0,68|', colour, 6)
    for _ in pen.sides():
        pen.shape('22,36! 42,28! 52,50! 32,60!', '#8a8f5a', 3)
        lens(pen, 20, 0, 11.5, who.eyes if who.dead else '#f0a83a', STEEL)
    pen.shape(oval(1, 44, 17), STEEL, 3)
    pen.shape(oval(1, 44, 11.5), IRON, 0)
    pen.strokes('-5,37 -5,51; 1,35 1,53; 7,37 7,51', 2, STEEL, ends=(1, 1))


@worn('mask', 'mask')
def kerchief(pen, who, colour=RED):
    area = pen.shape('0,12 20,17 46,14! 45,40 26,68 0,90!|', colour, 6)
    pen.strokes('-36,28 -8,38 26,32; -28,48 -4,58 20,52', 1.4, within=area)


@worn('mask', 'mask')
def surgical(pen, who, colour='#a8d8d4'):
    pen.strokes('-30,22 -44,2; -28,48 -43,20; 30,22 44,4', 1.8, CLOTH, ends=(1, 1))
    area = pen.shape('0,14 14,18 32,21! 30,48! 14,61 0,64|', colour, 4)
    pen.strokes('0,32 14,32 26,30|; 0,44 12,43 24,40|', 1.2, darker(darker(colour)), area)


@worn('mask', 'mask')
def skull(pen, who, colour='#e8e0c8'):
    pen.shape('0,-50 30,-44 43,-20 44,14! 28,28! 24,54! 0,62|', colour, 5)
    pen.patch('0,13! 7,28! 0,25!|', INK)
    pen.strokes('0,43 12,42 24,38|; 0,35 0,53', 1.6)
    for _ in pen.sides():
        pen.patch('6,-2! 20,-10 35,-11! 33,6 20,12 9,8', INK)
        pen.patch(oval(20, 1, 3), '#ff6a40')
        pen.strokes('8,35 8,52; 16,34 16,49', 1.6)


@worn('mask', 'mask')
def muzzle(pen, who, colour=STEEL):
    pen.band('-46,8 -26,30', 4, LEATHER)
    pen.band('44,8 26,30', 4, LEATHER)
    for path in ('0,27 16,28 27,31|', '0,62 15,58 26,46 27,31|', '0,27 0,62', '-13,28 -13,58', '13,28 13,58'):
        pen.band(path, 2, colour)


# ---------------------------------------------------------------- marks

@worn('', 'features')
def scar(pen, who, colour='#b0554c'):
    pen.stroke('-31,-24 -28,4 -22,28', 2.8, blend(who.skin, colour, 0.8))
    pen.strokes('-31,13 -22,11; -28,21 -20,18', 1.2, darker(who.shade))


@worn('', 'nose')
def freckles(pen, who, colour='#a8582f'):
    for _ in pen.sides():
        for x, y in ((14, 14), (20, 17), (26, 13), (31, 17), (24, 21), (8, 11)):
            pen.patch(oval(x, y, 1.1), colour, alpha=0.75)


@worn('', 'features')
def warpaint(pen, who, colour='#2a2c28'):
    for _ in pen.sides():
        pen.strokes('13,13 36,11; 17,20 35,19', 4.2, colour, who.face, 0.85, (0.8, 0.4))


@worn('', 'features')
def soot(pen, who, colour='#3a302c'):
    pen.strokes('-36,24 -20,16; -33,30 -22,24; 12,-28 30,-24', 5, colour, who.face, 0.3)


@worn('', 'features')
def plaster(pen, who, colour='#f0dcb4'):
    pen.shape('-37,19! -19,12! -16,20! -34,27!', colour, 0, 1.1)
    pen.patch('-30,17! -24,14.6! -22,22! -28,24!', darker(colour))


@worn('', 'hair')
def bandage(pen, who, colour=CLOTH):
    area = pen.shape('-48,-16! -46,-36! 0,-46 44,-46! 47,-28! 0,-26', colour, 3)
    pen.strokes('-46,-24 0,-38 44,-36', 1.1, within=area)
    pen.patch(blot(18, -36, 7, 5), BLOOD, area, 0.85)


@worn('', 'eyewear')
def earring(pen, who, colour=BRASS):
    pen.band([*oval(-47, 23, 3.6, 5.5), (-43.4, 23)], 0.9, colour)


@worn('', 'front')
def cigar(pen, who, colour='#7a4a2a'):
    pen.band('9,41 33,46', 5, colour)
    pen.patch(oval(34, 46, 2.8), '#ff8a3a')
    pen.stroke('38,42 48,32 46,22 56,8', 4, '#e8e8e8', alpha=0.5)


@worn('', 'hair')
def boils(pen, who, colour='#b8ee52'):
    for x, y, r in ((-34, -42, 12), (-18, -54, 7), (-44, -24, 6), (36, 34, 8), (42, 22, 4.5)):
        pen.shape(oval(x, y, r), colour, r / 3)
        pen.patch(oval(x - r / 3, y - r / 3, r / 4), '#ffffe0')


@worn('', 'hat')
def horns(pen, who, colour='#e4d8b4'):
    for _ in pen.sides():
        pen.shape('22,-50! 38,-64 40,-92! 56,-68 52,-46 40,-32!', colour, 3)


@worn('', 'hat')
def crown(pen, who, colour=BRASS):
    pen.shape('0,-92! 12,-68! 26,-86! 32,-64! 48,-78! 42,-42! 0,-46|', colour, 4)
    pen.shape(oval(0, -58, 5), RED, 1)


# ---------------------------------------------------------------- clothes

TRUNK = '0,100 16,95 25,78! 52,91 84,101 101,122 109,170 112,230! 0,230!|'


def trunk(pen, colour, path=TRUNK):
    area = pen.shape(path, colour, 13)
    pen.stroke('-94,124 -82,107 -52,97', 5, lighter(colour, 0.22), area)
    for _ in pen.sides():
        pen.strokes('74,142 73,176 76,230; 74,146 62,160', 1.8, within=area)
    return area


def collar(pen, colour):
    for _ in pen.sides():
        pen.shape('1,103! 17,90 23,70! 38,86! 26,116!', colour, 2.5)


def pockets(pen, colour):
    for _ in pen.sides():
        pen.shape('22,144! 56,144! 55,180! 23,180!', colour, 2, 1.3)
        pen.shape('21,141! 57,141! 57,152! 39,157! 21,152!', darker(colour, 0.5), 0, 1.3)


@worn('clothes', 'body')
def shirt(pen, who, colour='#6a8aa0'):
    trunk(pen, colour)
    pen.band('0,101 16,95 26,80|', 4, darker(colour))


@worn('clothes', 'body')
def singlet(pen, who, colour='#d8d2be'):
    trunk(pen, who.skin, '0,84 20,72! 52,91 84,101 101,122 109,170 112,230! 0,230!|')
    pen.patch(box(-19, 78, 19, 92), who.skin)
    pen.strokes('-8,104 -22,99 -40,100; 8,104 22,99 40,100', 1.6, darker(who.shade))
    pen.shape('0,128 26,118 38,86! 54,92! 58,130 73,156! 75,230! 0,230!|', colour, 7)


@worn('clothes', 'body')
def uniform(pen, who, colour=OLIVE):
    trunk(pen, colour)
    pen.stroke('3,104 3,230', 1.5, ends=(1, 1))
    pockets(pen, colour)
    for y in (122, 148, 174):
        pen.shape(oval(-2, y, 2.6), BRASS, 0, 1)
    for _ in pen.sides():
        pen.shape('42,86! 82,99! 79,108! 39,95!', darker(colour, 0.7), 0, 1.3)
    collar(pen, lighter(colour, 0.1))


def open_coat(pen, colour, under):
    trunk(pen, colour)
    pen.shape('0,101 16,95 24,80! 30,130 22,230! 0,230!|', under, 6)
    for _ in pen.sides():
        pen.shape('24,72! 40,84! 54,110! 42,116! 50,126! 20,180! 22,120', lighter(colour, 0.1), 2.5)


@worn('clothes', 'body')
def jacket(pen, who, colour='#7a4c2e'):
    open_coat(pen, colour, '#c9c2ac')
    pen.band('-66,166 -42,172', 1.2, STEEL)


@worn('clothes', 'body')
def labcoat(pen, who, colour='#eeece2'):
    open_coat(pen, colour, '#5f93a6')
    pen.band('-54,148 -54,164', 2.5, RED)
    pen.band('-46,150 -46,164', 2.5, '#3f6d94')
    pen.shape(box(-62, 160, -36, 186), colour, 2, 1.3)


@worn('clothes', 'body')
def suit(pen, who, colour='#3c4458'):
    open_coat(pen, colour, CLOTH)
    pen.shape('0,101! 7,104! 4,114! 10,170! 0,184!|', RED, 2)
    for _ in pen.sides():
        pen.shape('1,101! 16,90 22,76! 26,92! 16,114!', CLOTH, 0, 1.3)


@worn('clothes', 'body')
def parka(pen, who, colour='#4f6a78'):
    area = trunk(pen, colour)
    pen.strokes('0,146 40,144 72,138|; 0,176 40,174 72,168|', 1.3, within=area)
    pen.band('0,110 0,230', 2.5, STEEL)
    for _ in pen.sides():
        pen.shape('2,116! 14,96 24,66! 40,68! 46,64! 54,76! 64,78! 62,90! 68,98! 56,104! 52,116! 40,114! 30,124! 20,118!', '#d8ccb0', 4)


@worn('clothes', 'body')
def rags(pen, who, colour='#6a6558'):
    singlet(pen, who, colour)
    area = pen.shape('0,132! 8,112! 16,120! 27,80! 52,90 85,100 102,122 107,150! 98,142! 92,160! 84,146! 75,162! 77,230! 0,230!|', colour, 11)
    pen.shape('-58,150! -44,138! -40,150! -28,148! -36,172! -48,164!', who.shade, 0, 1.3)
    pen.patch(blot(30, 150, 16, 20), BLOOD, area, 0.7)


@worn('over', 'trim')
def vest(pen, who, colour='#4a5238'):
    """Body armour with pouches."""
    pen.shape('0,124 24,120 34,84! 56,91! 58,128 70,150! 72,230! 0,230!|', colour, 7)
    for _ in pen.sides():
        pen.shape(box(37, 112, 54, 121), STEEL, 0, 1.2)
        for x in (4, 34):
            pen.shape(box(x, 156, x + 26, 196), lighter(colour, 0.15), 3, 1.3)
            pen.shape(box(x, 152, x + 26, 166), darker(colour, 0.5), 0, 1.3)


@worn('over', 'trim')
def plates(pen, who, colour='#77858e'):
    """Armour of steel."""
    pen.shape('0,112 30,104 58,100! 70,150 64,230! 0,230!|', colour, 9)
    pen.strokes('0,114 0,230; 0,168 34,162 68,148|', 1.5)
    pen.shape('0,98 20,90 28,70! 42,82! 34,106 0,118|', darker(colour, 0.6), 3)
    for _ in pen.sides():
        pen.shape('70,130! 108,124! 116,160! 76,162!', darker(colour, 0.6), 3)
        area = pen.shape('52,92! 82,88 106,104 116,138! 66,138! 56,118', colour, 5)
        pen.stroke('66,131 114,131', 4, '#e0a82c', area, ends=(1, 1))
        pen.shape(oval(70, 106, 2.8), lighter(colour), 0, 1)


@worn('over', 'trim')
def overalls(pen, who, colour='#3f6488'):
    pen.shape('0,146 44,146! 52,230! 0,230!|', colour, 6)
    pen.shape(box(-20, 162, 20, 192), colour, 2, 1.3)
    for _ in pen.sides():
        pen.band('46,90 40,120 35,150', 10, colour)
        pen.shape(oval(35, 151, 4.5), BRASS, 1, 1.2)


@worn('over', 'trim')
def apron(pen, who, colour='#e6dfca'):
    pen.band('-28,84 -34,134', 4, colour)
    pen.band('28,84 34,134', 4, colour)
    area = pen.shape('0,132 40,130! 48,170 66,230! 0,230!|', colour, 6)
    if who.dead:
        pen.patch(blot(-8, 160, 22, 16), BLOOD, area)


@worn('neck', 'collar')
def scarf(pen, who, colour=RED):
    pen.shape('-36,100! -12,108! -16,166! -28,160! -42,166!', darker(colour, 0.5), 3)
    area = pen.shape('0,80 20,74 28,62! 41,76 42,94 24,110 0,115|', colour, 5)
    pen.strokes('-36,82 -10,97 26,92; -14,106 12,104 36,90', 1.4, within=area)


@worn('neck', 'collar')
def tags(pen, who, colour=STEEL):
    pen.stroke('0,134 14,116 23,80|', 1.8, darker(colour), ends=(1, 1))
    pen.shape('-5,132! 6,132! 7,150! -4,150!', colour, 1.5, 1.2)


@worn('neck', 'collar')
def stethoscope(pen, who, colour='#33404a'):
    pen.band('-26,80 -38,110 -32,146', 3, colour)
    pen.band('26,80 38,110 36,134 28,150', 3, colour)
    pen.shape(oval(-32, 150, 8), STEEL, 2)


@worn('neck', 'collar')
def chain(pen, who, colour=IRON):
    pen.shape('0,84 18,80 26,70! 31,86! 20,97 0,101|', colour, 3)
    for n in range(6):
        pen.band([*oval(2 + n * 1.5, 106 + n * 14, 5 - n % 2 * 3.5, 9), (7 + n * 1.5 - n % 2 * 3.5, 106 + n * 14)], 1.6, STEEL)


@worn('', 'collar')
def medals(pen, who, colour=BRASS):
    for x, ribbon in ((26, RED), (39, '#3f6d94'), (52, '#5c8a3a')):
        pen.shape(box(x - 5, 124, x + 5, 138), ribbon, 0, 1.1)
        pen.shape(oval(x, 143, 5.5), colour, 1.5, 1.1)
    for _ in pen.sides():
        pen.shape('46,86! 86,97! 92,110! 80,110! 43,97!', colour, 2)


@worn('', 'collar')
def cross(pen, who, colour=CLOTH):
    """A medic's badge."""
    pen.shape(oval(48, 130, 15), colour, 0)
    red_cross(pen, 48, 130, 10)


@worn('', 'collar')
def bandolier(pen, who, colour=BRASS):
    pen.band('-58,96 0,150 60,216', 17, LEATHER)
    for n in range(8):
        x, y = -50 + n * 11.5, 103 + n * 11
        pen.band(f'{x - 7},{y + 8} {x + 7},{y - 8}', 4.5, colour)


@worn('', 'collar')
def grenades(pen, who, colour='#5c7038'):
    for x, y in ((-46, 132), (46, 132)):
        pen.shape(box(x - 4, y - 21, x + 4, y - 10), STEEL, 0, 1.2)
        area = pen.shape(oval(x, y, 11, 14), colour, 3)
        pen.strokes(f'{x - 11},{y - 4} {x + 11},{y - 4}; {x - 11},{y + 5} {x + 11},{y + 5}; {x},{y - 14} {x},{y + 14}', 1.3, within=area)


@worn('', 'collar')
def spikes(pen, who, colour=STEEL):
    for _ in pen.sides():
        for x, y in ((62, 98), (80, 102), (95, 114)):
            pen.shape(f'{x - 7},{y}! {x + (x - 50) * 0.3},{y - 30}! {x + 7},{y + 3}!', colour, 2)
        pen.shape('52,94! 82,96 102,114 108,136! 66,126!', '#4a4040', 4)


# ---------------------------------------------------------------- carried on the back, or before the chest

@worn('carried', 'behind')
def rifle(pen, who, colour=LEATHER):
    pen.band('56,110 82,-14', 4, IRON)
    pen.band('56,110 72,34', 10, colour)
    pen.shape('80,-4! 92,-4! 83,6!', IRON, 0)


@worn('carried', 'behind')
def longrifle(pen, who, colour='#55603c'):
    pen.band('54,110 82,-50', 4, IRON)
    pen.band('79,-34 82,-54', 8, IRON)
    pen.band('54,110 69,26', 11, colour)
    pen.band('77,78 85,34', 8, IRON)


@worn('carried', 'behind')
def launcher(pen, who, colour='#55603c'):
    pen.band('54,120 74,10', 17, colour)
    pen.shape('66,12! 61,-12! 83,-52! 91,-6! 82,14!', RED, 4)


@worn('carried', 'behind')
def tube(pen, who, colour=IRON):
    """A mortar's, or a gun's."""
    pen.band('52,124 74,6', 24, colour)
    pen.shape('58,-10! 94,-3! 91,11! 55,4!', STEEL, 3)


@worn('carried', 'behind')
def axe(pen, who, colour=RED):
    pen.band('56,116 74,-6', 6, '#a07a48')
    pen.shape('60,0! 78,2 98,-8! 102,14 94,36! 76,22 58,16!', colour, 4)


@worn('carried', 'behind')
def sledge(pen, who, colour=STEEL):
    pen.band('56,116 74,0', 7, '#a07a48')
    pen.shape('52,-12! 100,-4! 95,26! 47,18!', colour, 6)


@worn('carried', 'behind')
def wrench(pen, who, colour=STEEL):
    pen.band('58,116 72,36', 9, colour)
    pen.shape('64,42! 56,24 66,4! 69,24! 81,26! 86,8! 91,30 78,45!', colour, 3)


@worn('carried', 'behind')
def radio(pen, who, colour='#4a5238'):
    pen.band('74,70 84,-60', 1, IRON)
    pen.shape(box(46, 58, 90, 110), colour, 4)
    pen.shape(oval(76, 72, 4), '#8aff6a', 0, 1)


@worn('', 'held')
def shield(pen, who, colour='#4f6578'):
    area = pen.shape('14,84! 60,70 116,78! 118,230! 18,230!', colour, 7)
    pen.shape('32,98! 62,90 100,94! 100,110! 62,106 32,114!', GLASS, 2)
    pen.strokes('10,150 120,140', 13, '#e0a82c', area, ends=(1, 1))
