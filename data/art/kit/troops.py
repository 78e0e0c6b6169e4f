"""Whole soldiers, traps as solid things, and the road of the march window."""
from math import cos, pi, sin

import numpy as np

from . import portraits, puppets
from .parts import barrel
from .materials import CRATE, DARK, DIRT, FURNACE, HAZARD, RED, RUST, STEEL, WOOD, paint
from .painters import _solid, painter, vehicle
from .heads import cap, face, gas_mask, hair, helmet, hood, zombie_face
from .plates import over

puppets.LOOKS.update({
    'juggernaut': puppets._look(lambda s: (face(s, '#c08a66'), gas_mask(s), helmet(s, '#c9962f', False)), '#23282d', vest='#c9962f', fat=1.15),
    'commando': puppets._look(lambda s: (face(s, '#d9a27c'), helmet(s, '#1f2a24')), '#1f2a24', vest='#3f8a4a'),
    'alpha': puppets._look(lambda s: (zombie_face(s, '#7fc46a'), hood(s, '#2b2433')), '#2b2433', skin='#7fc46a', bare=True, fat=1.3),
    'mercenary': puppets._look(lambda s: (face(s, '#b97f58'), hair(s, '#2b211b', 'short'), cap(s, '#2f4f7a', beret=True)), '#3b4a63',
                               vest='#d8752c'),
})
GEAR = {'guard': 'far_baton near_shield', 'breaker': 'far_axe near_shield', 'juggernaut': 'far_axe near_shield', 'gunner': 'near_rifle',
        'marksman': 'near_rifle', 'commando': 'near_rifle', 'mercenary': 'near_rifle'}


@painter
def soldier(w, h, who, *face):
    """One of the people of the skeletons, standing, with the head of a portrait."""
    unit, gear = h / 8.6, GEAR.get(who, '').split()
    far, near = ([piece for piece in gear if piece.startswith(side)] for side in ('far', 'near'))
    out = np.zeros((h, w, 4), np.float32)
    for piece in ('far_arm', *far, 'far_hand', 'far_thigh', 'far_shin', 'near_thigh', 'near_shin', 'body', *near, 'near_arm', 'near_hand'):
        out = over(out, puppets.draw_piece(who, piece, w, h, unit, (w * 0.48, h * 0.06)))
    return over(out, portraits.draw_bust(' '.join(face), w, h, 0.0165 * unit, h * 0.94 - 5.95 * unit, 'head'))


@painter
def vehicle_hull(w, h, name, tier=0):
    """A whole vehicle in the place of a skeleton's hull; the higher tiers are larger."""
    width = 290 + 12 * int(tier)
    body, out = vehicle(width, width * 2 // 3, name), np.zeros((h, w, 4), np.float32)
    body = body[:np.flatnonzero(body[..., 3].any(axis=1))[-1] + 1][-(h - 62):]
    out[h - 62 - len(body):h - 62, (w - width) // 2:(w + width) // 2] = body
    return out


def _ring(count, radius):
    return [(radius * cos(2 * pi * i / count + 0.4), radius * sin(2 * pi * i / count + 0.4)) for i in range(count)]


def _spikes(s, grade):
    metal = (WOOD, RUST, STEEL)[grade]
    s.box(0, 0, 0.1, 2.7, 2.7, 0.2, (CRATE, CRATE, DARK)[grade])
    steps = 3 + grade
    for i in range(steps * steps):
        x, y = (i % steps / (steps - 1) - 0.5) * 2.2, (i // steps / (steps - 1) - 0.5) * 2.2
        s.rod((x, y, 0.3), (x * 1.12, y * 1.12, 1.25 + 0.2 * grade + 0.15 * (i % 2)), 0.15, metal, end=0.05)


def _mines(s, grade):
    shell = paint(('#6f7448', '#59604a', '#3a3f45')[grade], dirt=0.3)
    for x, y in _ring(3 + grade, 1.05):
        size = 0.72 - 0.08 * grade
        s.drum(x, y, 0.1, size, 0.38, shell, top=0.88)
        s.drum(x, y, 0.48, size * 0.55, 0.1, HAZARD if grade else DARK)
        s.drum(x, y, 0.58, size * 0.2, 0.16, RED)


def _launcher(s, grade):
    frame = paint(('#6f7448', '#a08a58', '#3a3f45')[grade], dirt=0.3)
    s.drum(0, 0, 0.1, 1.1, 0.3, DARK)
    s.box(0, 0, 0.4, 0.8, 1.0, 0.8, frame, top=0.8)
    for row in range(1 + (grade > 0)):
        for y in (-0.5, 0, 0.5) if grade == 2 else (-0.28, 0.28):
            z = 1.0 + 0.5 * row
            s.rod((-0.9, y, z), (0.9, y, z + 0.8), 0.24, frame)
            s.rod((0.9, y, z + 0.8), (1.35, y, z + 1.0), 0.2, RED, end=0.1)


def _fire_pit(s, grade):
    s.drum(0, 0, 0.1, 1.25, 0.35, (RUST, DARK, STEEL)[grade])
    s.drum(0, 0, 0.2, 1.05, 0.3, FURNACE)
    for i, (x, y) in enumerate([(0, 0), *_ring(5, 0.6)]):
        s.rod((x, y, 0.45), (x * 0.7, y * 0.7, 1.3 + 0.3 * grade + 0.6 * (i == 0)), 0.36, paint('#ffb030', dirt=0, glow=0.9), end=0.05)
    for x, y in ((-1.35, 0.5), (-0.5, 1.4), (1.2, 1.0))[:1 + grade]:
        with s.at(x, y, 0.1, scale=0.9):
            barrel(s, 0, 0, 0, '#c2402c')


@painter
def trap(w, h, kind, tier=0):
    """kind 0 to 3; the higher tiers are larger and of better stuff."""
    def build(s):
        s.drum(0, 0, 0, 2.0, 0.1, DIRT, top=0.95, sides=28)
        (_spikes, _mines, _launcher, _fire_pit)[int(kind)](s, min(2, int(tier) // 3))
    return _solid(w, h, build, 3.15, 0.34, shadow=0.3, fine=2)


@painter
def road(w, h):
    """Dry grass with a dirt track; its ends meet."""
    dice = np.random.default_rng(7)

    def noise(size):
        waves = np.fft.rfft2(dice.normal(size=(h, w)))
        distance = np.hypot(np.fft.fftfreq(h)[:, None] * 0.6, np.fft.rfftfreq(w)[None, :])
        field = np.fft.irfft2(waves * np.exp(-(distance * size) ** 2), (h, w))
        return field / field.std()

    across = np.abs(np.linspace(-1, 1, h))[:, None] + 0.06 * noise(40)
    grass = np.clip((across - 0.66) * 9, 0, 1)[..., None]
    colour = np.array([0.52, 0.42, 0.28]) * (1 - grass) + np.array([0.40, 0.44, 0.24]) * grass
    ruts = 0.10 * np.exp(-((across - 0.28) / 0.07) ** 2)
    light = 1 + 0.05 * noise(4) + 0.05 * noise(22) - ruts
    return np.dstack([np.clip(colour * light[..., None], 0, 1), np.ones((h, w))]).astype(np.float32)


@painter
def sign(w, h, which):
    """A plus or a minus."""
    x, y = np.meshgrid(np.abs(np.arange(w) - (w - 1) / 2), np.abs(np.arange(h) - (h - 1) / 2))

    def stroke(along, across):
        return np.clip(np.minimum(w * 0.46 - along, w * 0.11 - across) + 0.5, 0, 1)

    alpha = np.maximum(stroke(x, y), stroke(y, x) * (which == 'plus'))
    return np.dstack([np.ones((h, w, 3)) * (0.94, 0.90, 0.82), alpha]).astype(np.float32)
