"""Recipes of all effects: how each is made, how many versions there are, how loud it is.

@effect(3) makes NAME-1 to NAME-3 from three seeds; a function's name with dashes is the clip's name."""
from synth import *

RECIPES = {}


def effect(count=3, loud=-20, looped=False, folder="Match"):
    def add(make):
        RECIPES[make.__name__.replace("_", "-")] = (make, count, loud, looped, folder)
        return make

    return add


def whoosh(length, low, high, rng, width=0.5):
    """Something swung: a wind that is there at once, as the thumb is, and dies away."""
    centres = low + (high - low) * np.sin(np.pi * curve(length, (0, 0.25), (0.12, 0.5), (1, 1))) ** 1.5
    return sweep(noise(length, rng), centres * rng.uniform(0.92, 1.08), width) * curve(
        length, (0, 0), (0.08, 1), (0.3, 0.75), (1, 0)
    ) ** 1.3


def splash(length, rng, deep=1.0):
    body = band(noise(length, rng), 500 / deep, 5000 / deep) * decay(length, 0.06 * deep, 0.004)
    drops = [
        (rng.uniform(0.02, length * 0.6), 0.25 * bubble(rng.uniform(500, 1400) / deep, rng)) for _ in range(7)
    ]
    return mix(body, *drops)


def bubble(frequency, rng):
    length = 0.09
    return tone(frequency * curve(length, (0, 0.7), (1, 1.9))) * decay(length, 0.022, 0.006)


def sparkle(count, low, high, rng, length=0.5):
    return mix(
        *[
            (i * length / count + rng.uniform(0, 0.02), 0.5 * struck(BELL, low * (high / low) ** (i / max(count - 1, 1)), 0.5, rng))
            for i in range(count)
        ]
    )


# --- voices


@effect(3, -21)
def grunt_light(rng):
    pitch = curve(0.16, (0, 300), (0.3, 380), (1, 240)) * rng.uniform(0.88, 1.15)
    return voice(0.16, pitch, [(700, 260, 1), (1250, 300, 0.7), (2700, 500, 0.25)], rng) * curve(0.16, (0, 0), (0.15, 1), (0.6, 0.7), (1, 0))


@effect(3, -19)
def grunt_heavy(rng):
    pitch = curve(0.3, (0, 190), (0.25, 270), (1, 150)) * rng.uniform(0.9, 1.12)
    return voice(0.3, pitch, [(620, 260, 1), (1050, 300, 0.8), (2500, 500, 0.25)], rng, 0.2) * curve(0.3, (0, 0), (0.12, 1), (0.5, 0.8), (1, 0))


@effect(3, -18)
def die(rng):
    cry = voice(0.55, curve(0.55, (0, 420), (0.12, 520), (1, 170)) * rng.uniform(0.88, 1.15), [(800, 300, 1), (1300, 350, 0.8), (2900, 500, 0.3)], rng)
    return mix(cry * curve(0.55, (0, 0), (0.06, 1), (0.6, 0.7), (1, 0)), (0.4, 1.1 * thump(0.3, 190, 60, 0.06)), (0.41, 0.25 * band(noise(0.2, rng), 200, 1800) * decay(0.2, 0.03)))


@effect(2, -22)
def squeak(rng):  # slimes and the like
    return voice(0.22, curve(0.22, (0, 500), (0.4, 900), (1, 560)) * rng.uniform(0.9, 1.1), [(900, 400, 1), (1900, 500, 0.7)], rng, 0.05) * curve(0.22, (0, 0), (0.2, 1), (1, 0))


# --- weapons


@effect(3, -24)
def swing_fist(rng):
    return whoosh(0.2, 300, 1300, rng)


@effect(3, -23)
def swing_blade(rng):
    return mix(whoosh(0.24, 600, 3200, rng, 0.3), 0.05 * struck(METAL, 3100, 0.2, rng, 0.04))


@effect(3, -24)
def swing_dagger(rng):
    return whoosh(0.14, 1200, 4600, rng, 0.35)


@effect(3, -21)
def swing_heavy(rng):
    return whoosh(0.36, 160, 1100, rng, 0.45) + 0.4 * whoosh(0.36, 700, 2400, rng)


@effect(3, -18)
def hit_fist(rng):
    return mix(thump(0.16, 240, 90, 0.03), 0.5 * band(noise(0.08, rng), 500, 3000) * decay(0.08, 0.012))


@effect(3, -17)
def hit_blade(rng):
    cut = band(noise(0.12, rng), 2200, 9000) * decay(0.12, 0.018)
    return mix(0.7 * cut, (0.008, thump(0.18, 230, 80, 0.04)), 0.14 * struck(METAL, 2300, 0.25, rng, 0.05))


@effect(3, -16)
def hit_blunt(rng):
    return mix(1.2 * thump(0.28, 210, 55, 0.055), 0.5 * struck(WOOD, 310, 0.15, rng, 0.08), 0.4 * band(noise(0.1, rng), 300, 2200) * decay(0.1, 0.016))


@effect(3, -15)
def hit_heavy(rng):
    return room(mix(1.4 * thump(0.4, 200, 42, 0.08), 0.6 * band(noise(0.2, rng), 250, 3500) * decay(0.2, 0.03)), 0.35, 0.25, rng)


@effect(2, -18)
def hit_armour(rng):
    return mix(struck(METAL, rng.uniform(620, 760), 0.35, rng, 0.02), 0.8 * thump(0.15, 260, 110, 0.03), 0.4 * band(noise(0.05, rng), 2000, 8000) * decay(0.05, 0.008))


@effect(2, -17)
def parry(rng):
    clang = struck(METAL, 1180 * rng.uniform(0.95, 1.06), 0.6, rng, 0.02)
    return room(mix(clang, 0.6 * struck(METAL, 1930, 0.5, rng, 0.03), 0.5 * band(noise(0.04, rng), 3000, 12000) * decay(0.04, 0.006)), 0.4, 0.2, rng)


# --- gear and abilities


@effect(3, -20)
def bow(rng):
    return mix(0.9 * struck(SKIN, 180 * rng.uniform(0.95, 1.08), 0.2, rng), 0.35 * band(noise(0.05, rng), 1500, 6000) * decay(0.05, 0.01), (0.02, 0.6 * whoosh(0.2, 900, 3800, rng)))


@effect(2, -19)
def saw_bow(rng):
    buzz = tone(curve(0.45, (0, 330), (0.2, 620), (1, 520)), "saw") * (0.6 + 0.4 * tone(np.full(int(0.45 * RATE), 47.0)))
    return mix(band(buzz, 500, 5000) * curve(0.45, (0, 0), (0.08, 1), (1, 0)), 0.5 * thump(0.15, 260, 100))


@effect(2, -20)
def syrup_gun(rng):
    return mix(thump(0.16, 420, 130, 0.04), *[(0.03 + 0.035 * i, 0.5 * bubble(rng.uniform(260, 520), rng)) for i in range(4)])


@effect(2, -23)
def throw(rng):
    return whoosh(0.3, 350, 1700, rng)


@effect(2, -20)
def trap(rng):
    return mix(0.7 * struck(METAL, 900, 0.25, rng, 0.05), (0.07, struck(METAL, 640, 0.4, rng, 0.03)), (0.07, thump(0.14, 240, 90)))


@effect(2, -19)
def totem(rng):
    return room(mix(thump(0.3, 180, 70, 0.07), 0.6 * struck(WOOD, 240, 0.2, rng), (0.08, 0.5 * sparkle(3, 520, 1040, rng, 0.25))), 0.5, 0.25, rng)


@effect(2, -20)
def speed(rng):
    rush = sweep(noise(0.6, rng), curve(0.6, (0, 400), (1, 4200)), 0.3) * curve(0.6, (0, 0), (0.5, 1), (1, 0))
    return mix(rush, 0.3 * tone(curve(0.45, (0, 300), (1, 900)), "triangle") * curve(0.45, (0, 0), (0.3, 1), (1, 0)))


@effect(2, -22)
def stealth(rng):
    return room(sweep(noise(0.7, rng), curve(0.7, (0, 3800), (1, 300)), 0.25) * curve(0.7, (0, 0), (0.12, 1), (1, 0)) + 0.2 * tone(curve(0.7, (0, 700), (1, 180))) * curve(0.7, (0, 0), (0.2, 1), (1, 0)), 0.6, 0.3, rng)


@effect(2, -22)
def stealth_over(rng):
    return room(sweep(noise(0.4, rng), curve(0.4, (0, 300), (1, 3600)), 0.3) * curve(0.4, (0, 0), (0.75, 1), (1, 0)), 0.4, 0.25, rng)


@effect(2, -19)
def heal(rng):
    return room(sparkle(5, 523 * rng.uniform(0.99, 1.01), 1568, rng, 0.42), 0.7, 0.35, rng)


@effect(2, -20)
def vision(rng):
    ping = mix(struck(BELL, 880, 0.9, rng, 0.002), 0.4 * struck(BELL, 1320, 0.7, rng, 0.002))
    return room(mix(ping, (0.22, 0.4 * ping)), 0.8, 0.4, rng)


@effect(2, -19)
def blink(rng):
    up = tone(curve(0.12, (0, 500), (1, 2400)), "triangle") * curve(0.12, (0, 0), (0.6, 1), (1, 0))
    return room(mix(0.7 * up, (0.1, thump(0.16, 700, 200, 0.03)), (0.1, 0.3 * band(noise(0.2, rng), 2500, 9000) * decay(0.2, 0.03))), 0.35, 0.3, rng)


@effect(2, -19)
def dash(rng):
    return mix(whoosh(0.3, 500, 2600, rng, 0.35), 0.5 * thump(0.16, 200, 80))


@effect(2, -19)
def rune(rng):
    crackle = band(noise(0.4, rng) * (rng.random(int(0.4 * RATE)) > 0.985), 900, 9000) * decay(0.4, 0.09)
    return room(mix(2.5 * crackle, 0.5 * struck(BELL, 392, 0.7, rng)), 0.6, 0.3, rng)


@effect(2, -26, looped=True)
def bomb_fuse(rng):
    hiss = band(noise(1.7, rng), 3500, 11000)
    return loop(hiss * (0.75 + 0.25 * band(noise(1.7, rng), 0, 18) * 12), 0.2)


@effect(2, -20)
def bomb_land(rng):
    return mix(thump(0.2, 200, 80, 0.035), 0.4 * struck(METAL, 380, 0.2, rng, 0.05))


@effect(3, -13)
def explosion(rng):
    boom = 1.5 * thump(0.9, 160, 34, 0.16)
    crack = band(noise(0.8, rng), 60, 2800, 1) * decay(0.8, 0.09, 0.001)
    return room(mix(boom, 1.3 * crack, 0.4 * band(noise(0.12, rng), 2000, 9000) * decay(0.12, 0.012)), 0.9, 0.3, rng)


@effect(2, -20)
def magnet_land(rng):
    hum = tone(curve(0.7, (0, 90), (0.4, 150), (1, 120)), "saw") * curve(0.7, (0, 0), (0.2, 1), (1, 0))
    return mix(0.6 * band(hum, 80, 900), thump(0.2, 220, 80), 0.5 * struck(METAL, 450, 0.3, rng, 0.02))


@effect(2, -18)
def saw_hit(rng):
    grind = band(tone(np.full(int(0.25 * RATE), 690.0), "saw") + 0.8 * noise(0.25, rng), 1500, 7500)
    return mix(grind * decay(0.25, 0.05), 0.6 * struck(METAL, 1500, 0.3, rng, 0.05))


@effect(2, -19)
def syrup_hit(rng):
    return mix(thump(0.15, 260, 90, 0.035), 0.6 * splash(0.25, rng, 2.2))


# --- the ground and what stands on it


@effect(4, -29)
def step_grass(rng):
    return mix(0.5 * thump(0.07, 150, 80, 0.015), band(noise(0.09, rng), 900, 4200) * decay(0.09, 0.016, 0.006))


@effect(4, -28)
def step_brush(rng):
    return band(noise(0.2, rng) * (0.4 + rng.random(int(0.2 * RATE))), 1800, 7500) * curve(0.2, (0, 0), (0.25, 1), (0.5, 0.4), (0.65, 0.8), (1, 0))


@effect(4, -27)
def step_shallow(rng):
    return splash(0.22, rng, 0.9)


@effect(4, -26)
def step_deep(rng):
    return splash(0.36, rng, 2.0)


@effect(3, -24)
def brush(rng):
    return band(noise(0.45, rng) * (0.3 + rng.random(int(0.45 * RATE))), 1400, 7000) * curve(0.45, (0, 0), (0.15, 1), (0.35, 0.45), (0.55, 0.9), (1, 0))


@effect(3, -17)
def box_break(rng):
    cracks = [(rng.uniform(0, 0.09), rng.uniform(0.5, 1) * struck(WOOD, rng.uniform(240, 900), 0.2, rng, 0.1)) for _ in range(8)]
    return mix(0.9 * thump(0.2, 230, 80, 0.04), 0.5 * band(noise(0.1, rng), 600, 5000) * decay(0.1, 0.018), *cracks)


@effect(3, -17)
def stone_break(rng):
    chips = [(0.02 + rng.exponential(0.09), rng.uniform(0.2, 0.6) * band(noise(0.06, rng), low, 4 * low) * decay(0.06, 0.012)) for low in rng.uniform(350, 1100, 9)]
    return mix(1.1 * thump(0.28, 150, 50, 0.05), 0.7 * band(noise(0.25, rng), 180, 1800) * decay(0.25, 0.04), *chips)


@effect(3, -24)
def loot_drop(rng):
    return mix(struck(WOOD, 420 * rng.uniform(0.9, 1.1), 0.12, rng), (0.09, 0.5 * struck(WOOD, 500, 0.1, rng)), (0.02, 0.25 * struck(BELL, 1046, 0.25, rng)))


@effect(3, -21)
def loot_pickup(rng):
    low = 659 * rng.choice([1, 1.122])
    return mix(0.6 * struck(BELL, low, 0.3, rng), (0.06, 0.7 * struck(BELL, low * 1.5, 0.4, rng)), 0.3 * band(noise(0.05, rng), 1500, 5000) * decay(0.05, 0.01))


@effect(2, -21)
def door(rng):
    creak = tone(curve(0.3, (0, 210), (0.3, 330), (0.6, 260), (1, 380)) * (1 + 0.03 * tone(np.full(int(0.3 * RATE), 31.0))), "saw")
    return mix(0.18 * band(creak, 500, 2600) * curve(0.3, (0, 0), (0.3, 1), (1, 0)), 0.8 * struck(WOOD, 190, 0.2, rng), (0.24, 0.5 * struck(WOOD, 150, 0.2, rng)))


@effect(2, -17)
def splat(rng):
    return mix(thump(0.3, 230, 60, 0.05), 0.6 * splash(0.3, rng, 1.8))


@effect(2, -18)
def spikes(rng):  # and thorns: prick, prick, prick
    pricks = [(0.028 * i, struck(WOOD, rng.uniform(1500, 2300), 0.1, rng, 0.05)) for i in range(3)]
    return mix(0.8 * thump(0.1, 320, 150, 0.02), 0.5 * band(noise(0.09, rng), 2500, 8000) * decay(0.09, 0.014), *pricks)


@effect(2, -18)
def drown(rng):  # a gulp, and what comes up again
    gulp = tone(curve(0.2, (0, 330), (0.45, 130), (1, 260))) * curve(0.2, (0, 0), (0.15, 1), (0.5, 0.6), (1, 0))
    bubbles = [(0.16 + 0.065 * i, (0.8 - 0.1 * i) * bubble(rng.uniform(240, 420) * (1 + 0.15 * i), rng)) for i in range(5)]
    return mix(gulp, 0.35 * splash(0.3, rng, 2.2), *bubbles)


@effect(2, -23)
def jump(rng):
    return mix(0.6 * tone(curve(0.18, (0, 260), (1, 620)), "triangle") * curve(0.18, (0, 0), (0.2, 1), (1, 0)), 0.4 * whoosh(0.2, 500, 1800, rng))


@effect(2, -22)
def land(rng):
    return mix(thump(0.16, 190, 70, 0.03), 0.4 * band(noise(0.12, rng), 500, 3000) * decay(0.12, 0.02))


# --- storm


@effect(2, -18)
def storm_hit(rng):
    crackle = band(noise(0.45, rng) * (rng.random(int(0.45 * RATE)) > 0.97), 1000, 9000) * decay(0.45, 0.07)
    return mix(2 * crackle, 0.8 * thump(0.25, 160, 60, 0.05))


@effect(2, -20, looped=True)
def storm_loop(rng):
    length = 9.0
    wind = band(noise(length, rng), 120, 700, 1) * (1 + 0.5 * np.sin(2 * np.pi * seconds(length) / 4.5))
    howl = band(noise(length, rng), 480, 620, 2) * (1 + np.sin(2 * np.pi * seconds(length) / 3.0 + 1)) * 1.5
    rumble = band(noise(length, rng), 30, 110, 1)
    thunder = [(at, 2.2 * band(noise(1.6, rng), 40, 400, 1) * decay(1.6, 0.25, 0.02)) for at in (1.2, 5.3)]
    return loop(mix(wind, howl, 1.4 * rumble, *thunder)[: int(length * RATE)], 1.5)


# --- shrines


@effect(2, -21)
def shrine_enter(rng):
    return room(mix(struck(BELL, 330, 0.8, rng), 0.5 * struck(BELL, 495, 0.7, rng)), 0.8, 0.4, rng)


@effect(2, -20)
def shrine_plate(rng):
    return room(mix(0.9 * struck(WOOD, 160, 0.2, rng), thump(0.2, 140, 60), (0.06, 0.4 * struck(BELL, 440, 0.5, rng))), 0.5, 0.25, rng)


@effect(2, -24, looped=True)
def shrine_activating(rng):
    length = 4.5
    t = seconds(length)
    hum = sum(a * np.sin(2 * np.pi * f * t + rng.uniform(0, 6)) * (1 + 0.4 * np.sin(2 * np.pi * (i + 1) * t / 4)) for i, (f, a) in enumerate([(110, 1), (165, 0.7), (220, 0.5), (331, 0.35), (442, 0.2)]))
    return loop(hum + 0.2 * band(noise(length, rng), 900, 2600, 1), 0.5)


@effect(2, -18)
def shrine_opening(rng):
    stone = band(noise(1.0, rng), 60, 700, 1) * curve(1.0, (0, 0), (0.2, 1), (0.9, 0.9), (1, 0))
    return room(stone + 0.25 * tone(curve(1.0, (0, 110), (1, 220))) * curve(1.0, (0, 0), (1, 1)), 0.6, 0.3, rng)


@effect(2, -16)
def shrine_opens(rng):
    chord = [(0.05 * i, struck(BELL, f, 1.2, rng, 0.002)) for i, f in enumerate((262, 330, 392, 523, 659))]
    return room(mix(1.2 * thump(0.4, 160, 50, 0.08), *chord), 1.0, 0.4, rng)


@effect(2, -19)
def key_refused(rng):
    return mix(struck(WOOD, 220, 0.2, rng), (0.13, struck(WOOD, 175, 0.25, rng)), 0.3 * tone(np.full(int(0.26 * RATE), 150.0), "triangle") * curve(0.26, (0, 1), (0.45, 1), (0.5, 0), (0.55, 1), (1, 0)))


@effect(2, -18)
def key_delivered(rng):
    return room(mix(0.5 * struck(METAL, 1700, 0.3, rng, 0.03), (0.1, sparkle(4, 587, 1175, rng, 0.32))), 0.6, 0.3, rng)


@effect(2, -20)
def stone_door(rng):
    grind = band(noise(0.55, rng), 90, 900, 1) * curve(0.55, (0, 0), (0.15, 1), (0.85, 0.9), (1, 0))
    return mix(grind, (0.5, 1.2 * thump(0.25, 130, 50, 0.05)))


# --- the menus


@effect(2, -26, folder="Menu")
def click(rng):
    return mix(struck(WOOD, 620 * rng.uniform(0.97, 1.05), 0.09, rng), 0.3 * tone(curve(0.05, (0, 500), (1, 900))) * decay(0.05, 0.012))


@effect(2, -27, folder="Menu")
def close(rng):
    return mix(struck(WOOD, 430, 0.09, rng), 0.3 * tone(curve(0.06, (0, 700), (1, 380))) * decay(0.06, 0.014))


@effect(2, -22, folder="Menu")
def chat(rng):
    return mix(bubble(620 * rng.uniform(0.95, 1.05), rng), (0.07, 0.9 * bubble(880, rng)))


@effect(4, -22, folder="Menu")
def coin(rng):
    return mix(0.5 * struck(METAL, 2350 * rng.uniform(0.94, 1.07), 0.2, rng, 0.01), (0.045, 0.5 * struck(BELL, 1976 * rng.uniform(0.98, 1.03), 0.35, rng)))


@effect(2, -19, folder="Menu")
def chest_shake(rng):
    return mix(*[(0.09 * i, (0.6 + 0.1 * i) * struck(WOOD, rng.uniform(200, 300), 0.15, rng, 0.05)) for i in range(4)], (0.05, 0.2 * struck(METAL, 1900, 0.3, rng, 0.05)))


@effect(2, -16, folder="Menu")
def chest_open(rng):
    burst = sweep(noise(0.7, rng), curve(0.7, (0, 600), (0.4, 5200), (1, 2500)), 0.4) * curve(0.7, (0, 0), (0.15, 1), (1, 0))
    chord = [(0.12 + 0.045 * i, 0.8 * struck(BELL, f, 1.0, rng, 0.002)) for i, f in enumerate((392, 494, 587, 784, 988))]
    return room(mix(thump(0.3, 210, 70, 0.06), 0.5 * burst, *chord), 0.9, 0.35, rng)


@effect(2, -17, folder="Menu")
def reveal_common(rng):
    return room(mix(*[(0.06 * i, struck(BELL, f, 0.6, rng, 0.002)) for i, f in enumerate((523, 659, 784))]), 0.6, 0.3, rng)


@effect(2, -15, folder="Menu")
def reveal_rare(rng):
    notes = (523, 659, 784, 1046, 1318, 1568)
    return room(mix(0.8 * thump(0.4, 180, 55, 0.08), *[(0.06 * i, struck(BELL, f, 0.9, rng, 0.002)) for i, f in enumerate(notes)], (0.3, 0.4 * sparkle(8, 1568, 4186, rng, 0.6))), 1.2, 0.4, rng)


@effect(2, -18, folder="Menu")
def bar_fill(rng):
    return mix(*[(0.05 * i, 0.5 * struck(BELL, 523 * 2 ** (i / 12), 0.2, rng)) for i in range(12)])


@effect(2, -16, folder="Menu")
def upgrade(rng):
    rise = tone(curve(0.5, (0, 220), (1, 880)), "triangle") * curve(0.5, (0, 0), (0.9, 1), (1, 0))
    return room(mix(0.5 * rise, *[(0.48 + 0.03 * i, struck(BELL, f, 0.9, rng, 0.002)) for i, f in enumerate((523, 784, 1046))], (0.48, thump(0.3, 200, 60))), 0.8, 0.35, rng)


@effect(2, -20, folder="Menu")
def refused(rng):
    return mix(struck(WOOD, 240, 0.15, rng), (0.1, struck(WOOD, 190, 0.2, rng)))


# --- the air of each landscape


def bird(rng, low=2300, high=4200):
    song = []
    at = 0.0
    for _ in range(rng.integers(3, 7)):
        length = rng.uniform(0.05, 0.13)
        a, b = rng.uniform(low, high, 2)
        song.append((at, tone(curve(length, (0, a), (0.5, b), (1, a * 0.9))) * curve(length, (0, 0), (0.3, 1), (1, 0))))
        at += length + rng.uniform(0.02, 0.09)
    return mix(*song)


def cricket(rng):
    length = rng.uniform(0.5, 1.1)
    pulses = np.clip(np.sin(2 * np.pi * rng.uniform(22, 30) * seconds(length)), 0, 1)
    return tone(np.full(int(length * RATE), rng.uniform(4100, 4900))) * pulses * curve(length, (0, 0), (0.1, 1), (0.9, 1), (1, 0))


def air(rng, low, high, swell, voices, length=13.0):
    wind = band(noise(length, rng), low, high, 1) * (1 + 0.5 * np.sin(2 * np.pi * seconds(length) / swell + rng.uniform(0, 6)))
    sound = mix(wind, *[(rng.uniform(0.5, length - 3), part) for part in voices])
    return loop(sound[: int(length * RATE)], 1.5)


def ambience(make):
    return effect(2, -30, looped=True, folder="Ambience")(make)


@ambience
def forest(rng):
    return air(rng, 200, 1500, 6, [rng.uniform(0.15, 0.6) * room(bird(rng), 0.5, 0.5, rng) for _ in range(9)])


@ambience
def desert(rng):
    return air(rng, 300, 1100, 5, [rng.uniform(0.05, 0.2) * cricket(rng) for _ in range(9)] + [0.2 * bird(rng, 1100, 1700)])


@ambience
def winter(rng):
    howls = [band(noise(3.0, rng), f, f * 1.12) * curve(3.0, (0, 0), (0.5, 1), (1, 0)) * 2.5 for f in rng.uniform(420, 900, 4)]
    return air(rng, 400, 3000, 7, howls)


@ambience
def candy(rng):
    return air(rng, 300, 1800, 6, [0.2 * room(struck(BELL, f, 1.2, rng), 0.8, 0.6, rng) for f in rng.choice([784, 880, 1046, 1175, 1318, 1568], 10)])
