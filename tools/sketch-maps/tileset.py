"""The tile set of all maps: what each tile means in a match, and how it looks in the Tiled editor."""
import json

from picture import Picture, seeded

SIZE = 32
COLUMNS = 10


def ground(base, amount=7, specks=(), seed=""):
    def draw(p, rng):
        p.rect(0, 0, SIZE, SIZE, base)
        p.grain(rng, amount)
        for color, count, width, height in specks:
            for _ in range(count):
                p.rect(rng.randrange(SIZE), rng.randrange(SIZE), width, height, color)

    return draw


def over(*draws):
    def draw(p, rng):
        for d in draws:
            d(p, rng)

    return draw


def grass_blades(p, rng):
    for _ in range(9):
        x, y = rng.randrange(2, 30), rng.randrange(5, 31)
        p.line(x, y, x + rng.choice((-1, 0, 1)), y - 4, (84, 132, 52))


def flowers(p, rng):
    for _ in range(7):
        x, y = rng.randrange(2, 29), rng.randrange(2, 29)
        color = rng.choice(((240, 236, 214), (236, 196, 72), (206, 104, 120)))
        p.rect(x, y, 2, 2, color)
        p.set(x, y + 2, (70, 112, 44))


def furrows(p, rng):
    for y in range(2, SIZE, 8):
        p.rect(0, y, SIZE, 3, (104, 74, 46))
        p.rect(0, y + 3, SIZE, 1, (160, 120, 78))


def stones(joint, colors, height=8, width=11):
    def draw(p, rng):
        p.rect(0, 0, SIZE, SIZE, joint)
        for row, y in enumerate(range(0, SIZE, height)):
            for x in range(-(row % 2) * width // 2, SIZE, width):
                p.rect(x, y, width - 1, height - 1, rng.choice(colors))
        p.grain(rng, 5)

    return draw


def boards(dark, colors, across=False):
    def draw(p, rng):
        for i in range(0, SIZE, 8):
            color = rng.choice(colors)
            if across:
                p.rect(i, 0, 7, SIZE, color)
                p.rect(i + 7, 0, 1, SIZE, dark)
            else:
                p.rect(0, i, SIZE, 7, color)
                p.rect(0, i + 7, SIZE, 1, dark)
                p.rect(rng.randrange(SIZE), i, 1, 7, dark)
        p.grain(rng, 4)

    return draw


def waves(color):
    def draw(p, rng):
        for _ in range(4):
            x, y = rng.randrange(0, 24), rng.randrange(3, 30)
            p.rect(x, y, 7, 1, color)
            p.rect(x + 2, y - 1, 3, 1, color)

    return draw


def reef(p, rng):
    for x, y, r in ((8, 10, 6), (22, 8, 5), (15, 22, 7), (27, 25, 4)):
        p.disc(x, y + 1, r + 1, (178, 212, 220, 150), 0.7)
        p.disc(x, y, r, (72, 82, 92), 0.7)
        p.disc(x - 1, y - 1, r - 2, (104, 116, 124), 0.6)


def wall(top, side):
    """Seen from above and a little from the front."""

    def draw(p, rng):
        p.rect(0, 0, SIZE, SIZE, top)
        p.grain(rng, 5)
        p.rect(0, 0, SIZE, 2, tuple(min(255, c + 28) for c in top))
        p.rect(0, 22, SIZE, 10, side)
        p.rect(0, 31, SIZE, 1, (30, 24, 22))

    return draw


def cliff(top, side):
    def draw(p, rng):
        p.rect(0, 0, SIZE, SIZE, side)
        p.grain(rng, 9)
        for _ in range(7):
            x, y = rng.randrange(SIZE), rng.randrange(4, 22)
            p.rect(x, y, 2, rng.randrange(5, 12), tuple(c - 26 for c in side))
            p.rect(x + 2, y, 1, 6, tuple(c + 22 for c in side))
        p.rect(0, 0, SIZE, 3, top)

    return draw


def edge(mark):
    def draw(p, rng):
        for i in range(0, SIZE, 8):
            p.rect(i + 1, 14, 4, 4, mark)

    return draw


def ramp(dark, light):
    def draw(p, rng):
        for y in range(0, SIZE, 8):
            p.rect(0, y, SIZE, 3, light)
            p.rect(0, y + 3, SIZE, 5, dark)
        p.grain(rng, 5)

    return draw


def leaves(dark, mid, light, radius=15, trunk=None):
    def draw(p, rng):
        p.disc(17, 19, radius, (20, 30, 16, 90), 0.85)
        if trunk:
            p.rect(14, 18, 5, 12, trunk)
        p.disc(16, 15, radius, dark)
        p.disc(15, 14, radius - 3, mid)
        p.disc(13, 11, radius - 8, light)
        for _ in range(26):
            x, y = rng.randrange(3, 29), rng.randrange(2, 28)
            if (x - 16) ** 2 + (y - 15) ** 2 < (radius - 1) ** 2:
                p.rect(x, y, 2, 1, rng.choice((dark, light, mid)))

    return draw


def pine(p, rng):
    p.disc(17, 20, 14, (20, 30, 20, 90), 0.8)
    for r, color in ((15, (34, 74, 50)), (11, (42, 92, 58)), (7, (56, 112, 68)), (3, (90, 146, 92))):
        p.disc(16, 16, r, color)
        for i in range(0, 32, 4):
            if (i - 16) ** 2 < r * r:
                p.rect(i, 16 + (r * r - (i - 16) ** 2) ** 0.5 - 1, 2, 2, color)


def corn(p, rng):
    for x in range(3, SIZE, 7):
        p.line(x, 31, x, 4, (92, 122, 40), 2)
        for y in range(6, 30, 6):
            p.line(x, y + 4, x - 4, y, (132, 160, 58))
            p.line(x, y + 4, x + 4, y, (112, 142, 48))
        p.rect(x - 1, 3, 3, 7, (226, 186, 74))


def reeds(p, rng):
    for _ in range(15):
        x, y = rng.randrange(1, 31), rng.randrange(14, 32)
        p.line(x, y, x + rng.choice((-2, 0, 2)), y - 12, rng.choice(((88, 128, 66), (122, 152, 78))))
        p.rect(x - 1, y - 13, 2, 4, (118, 78, 46))


def boulder(dark, mid, light):
    def draw(p, rng):
        p.disc(17, 20, 14, (20, 20, 20, 80), 0.8)
        p.disc(16, 16, 14, dark, 0.9)
        p.disc(15, 14, 11, mid, 0.85)
        p.disc(12, 11, 5, light, 0.7)
        p.grain(rng, 5)

    return draw


def rock(dark, mid, light, keep=lambda x, y: True):
    """Massive rock that fills the part of the tile which `keep` names."""

    def draw(p, rng):
        full = Picture(SIZE, SIZE, mid + (255,))
        for _ in range(7):
            x, y, r = rng.randrange(SIZE), rng.randrange(SIZE), rng.randrange(4, 9)
            full.disc(x, y, r, light, 0.7)
            full.disc(x + 1, y + 2, r - 1, mid, 0.7)
        for _ in range(6):
            x, y = rng.randrange(SIZE), rng.randrange(SIZE)
            full.line(x, y, x + rng.randrange(-7, 8), y + rng.randrange(2, 8), dark)
        full.grain(rng, 6)
        for y in range(SIZE):
            for x in range(SIZE):
                if keep(x, y):
                    edge = not (keep(x - 1, y) and keep(x + 1, y) and keep(x, y - 1) and keep(x, y + 1))
                    p.set(x, y, dark if edge else full.rows[y][x])

    return draw


CORNERS = {
    "CornerLL": lambda x, y: y >= x,
    "CornerLR": lambda x, y: x + y >= SIZE - 1,
    "CornerUL": lambda x, y: x + y <= SIZE - 1,
    "CornerUR": lambda x, y: x >= y,
}


def fence(p, rng):
    p.rect(0, 9, SIZE, 4, (138, 100, 60))
    p.rect(0, 19, SIZE, 4, (124, 88, 52))
    for x in (3, 14, 25):
        p.rect(x, 4, 5, 24, (158, 118, 74))
        p.rect(x, 27, 5, 2, (84, 58, 36))


def hay(p, rng):
    p.rect(2, 4, 28, 25, (206, 168, 76))
    p.grain(rng, 16)
    p.rect(2, 27, 28, 3, (140, 106, 46))
    p.rect(9, 4, 2, 25, (128, 84, 40))
    p.rect(21, 4, 2, 25, (128, 84, 40))


def grave(p, rng):
    p.rect(9, 24, 16, 5, (40, 50, 34, 110))
    p.rect(9, 8, 14, 19, (134, 138, 140))
    p.disc(16, 9, 7, (134, 138, 140))
    p.rect(14, 10, 3, 11, (92, 96, 100))
    p.rect(11, 13, 9, 3, (92, 96, 100))


def cargo(p, rng):
    p.rect(1, 2, 30, 28, (116, 80, 48))
    boards((84, 56, 34), ((164, 120, 76), (150, 108, 66)))(p, rng)
    p.line(2, 2, 29, 29, (104, 70, 42), 3)
    p.rect(0, 0, SIZE, 2, (188, 144, 96))
    p.rect(0, 29, SIZE, 3, (70, 46, 30))


def statue(p, rng):
    p.disc(17, 20, 14, (30, 30, 30, 80))
    p.disc(16, 16, 14, (146, 146, 138))
    p.disc(16, 15, 11, (186, 186, 176))
    p.disc(16, 14, 6, (220, 218, 206))
    p.disc(16, 14, 3, (122, 140, 150))


def shrine_stone(p, rng):
    p.rect(0, 0, SIZE, SIZE, (196, 168, 96))
    p.grain(rng, 6)
    p.rect(0, 0, SIZE, 2, (236, 214, 146))
    p.rect(0, 28, SIZE, 4, (120, 92, 52))
    p.rect(0, 0, 1, SIZE, (150, 122, 66))
    for x, y, w, h in ((8, 7, 16, 2), (8, 7, 2, 14), (22, 7, 2, 14), (13, 13, 6, 6)):
        p.rect(x, y, w, h, (74, 178, 178))


def cactus(p, rng):
    p.disc(18, 25, 10, (60, 40, 20, 80), 0.5)
    for x, y, w, h in ((13, 3, 7, 25), (5, 10, 5, 9), (5, 16, 9, 4), (23, 7, 5, 9), (19, 13, 9, 4)):
        p.rect(x, y, w, h, (76, 128, 72))
        p.rect(x + 1, y, 1, h, (126, 172, 108))


def bones(p, rng):
    for x in (4, 12, 20):
        p.line(x, 28, x + 2, 8, (226, 216, 190), 3)
        p.line(x + 2, 8, x + 8, 4, (206, 194, 166), 2)
    p.rect(2, 25, 28, 4, (214, 202, 174))


def table(p, rng):
    p.rect(3, 6, 26, 19, (150, 104, 62))
    p.rect(3, 25, 26, 3, (96, 64, 38))
    p.rect(8, 10, 6, 5, (214, 206, 184))
    p.disc(22, 14, 3, (178, 82, 62))


def shelf(p, rng):
    p.rect(1, 2, 30, 27, (106, 72, 46))
    for y in (5, 14):
        x = 3
        while x < 27:
            w = rng.randrange(2, 5)
            p.rect(x, y, w, 7, rng.choice(((168, 72, 58), (82, 110, 128), (190, 160, 88), (98, 124, 82))))
            x += w + 1
    p.rect(1, 26, 30, 3, (70, 46, 30))


def barrier(p, rng):
    for y in (4, 13, 22):
        p.line(1, y + 3, 30, y, (186, 146, 92), 6)
        p.line(1, y + 6, 30, y + 3, (108, 74, 44))
    p.line(6, 3, 9, 29, (142, 104, 64), 4)
    p.line(24, 2, 22, 29, (142, 104, 64), 4)


def rubble(p, rng):
    for x, y, r in ((9, 11, 8), (23, 10, 7), (16, 22, 9), (5, 25, 5), (28, 25, 5)):
        p.disc(x, y + 1, r, (74, 68, 66), 0.85)
        p.disc(x, y, r - 1, (132, 122, 114), 0.8)
        p.disc(x - 2, y - 2, r - 5, (174, 162, 148))


def thorns(p, rng):
    for _ in range(9):
        x, y = rng.randrange(2, 30), rng.randrange(4, 30)
        p.line(x - 5, y + 2, x + 5, y - 2, (92, 46, 62), 2)
        p.line(x, y, x + 2, y - 5, (206, 96, 96))


def spikes(p, rng):
    p.rect(1, 1, 30, 30, (66, 58, 62))
    for y in (10, 20, 30):
        for x in (5, 13, 21, 28):
            p.line(x - 3, y, x, y - 8, (190, 190, 198), 2)
            p.line(x, y - 8, x + 2, y, (120, 118, 130), 2)


def arrow(dx, dy):
    def draw(p, rng):
        p.rect(0, 0, SIZE, SIZE, (86, 196, 206, 70))
        for shift in (-8, 2):
            tip = (16 + dx * (9 + shift), 16 + dy * (9 + shift))
            for side in (-1, 1):
                p.line(
                    *tip, tip[0] - dx * 8 + dy * 9 * side, tip[1] - dy * 8 + dx * 9 * side, (30, 150, 168), 4
                )
                p.line(
                    *tip, tip[0] - dx * 8 + dy * 9 * side, tip[1] - dy * 8 + dx * 9 * side, (214, 250, 246), 2
                )

    return draw


def door(p, rng):
    p.rect(0, 0, SIZE, SIZE, (222, 176, 96, 120))
    p.rect(0, 0, SIZE, 4, (92, 58, 36))
    p.rect(0, 28, SIZE, 4, (92, 58, 36))


def crate(mark, band=(104, 72, 44)):
    def draw(p, rng):
        p.rect(3, 5, 26, 24, (176, 130, 80))
        p.rect(3, 26, 26, 4, (92, 62, 38))
        for x, y, w, h in ((3, 5, 26, 3), (3, 23, 26, 3), (3, 5, 3, 21), (26, 5, 3, 21)):
            p.rect(x, y, w, h, band)
        p.disc(16, 15, 7, mark)
        p.disc(16, 15, 4, tuple(min(255, c + 60) for c in mark))

    return draw


GRASS, SAND, RED = (112, 160, 70), (222, 196, 138), (206, 140, 92)
GOLD = (226, 178, 60)
FOREST_ROCK = ((78, 82, 84), (118, 122, 122), (146, 150, 146))
DESERT_ROCK = ((122, 62, 44), (166, 92, 62), (192, 116, 80))

# name, kind, solid part, drawing. Tile numbers are their places here: append, never insert.
TILES = [
    # What lies below
    ("Grass", "Ground", "", over(ground(GRASS), grass_blades)),
    ("Meadow", "Ground", "", over(ground((120, 166, 74)), grass_blades, flowers)),
    (
        "Forest floor",
        "Ground",
        "",
        ground((92, 128, 66), 8, (((74, 98, 52), 16, 2, 1), ((134, 112, 66), 7, 2, 1))),
    ),
    (
        "Path",
        "Ground",
        "",
        ground((178, 144, 98), 7, (((150, 118, 78), 9, 3, 1), ((204, 174, 128), 7, 2, 1))),
    ),
    ("Field", "Ground", "", over(ground((134, 98, 62)), furrows)),
    (
        "Cobble",
        "Ground",
        "",
        stones((112, 106, 98), ((160, 154, 144), (148, 142, 134), (172, 166, 154)), 8, 8),
    ),
    ("Planks", "Ground", "", boards((96, 68, 42), ((172, 132, 84), (160, 120, 76), (182, 142, 94)), True)),
    ("Sand", "Ground", "", ground(SAND, 6, (((204, 176, 118), 10, 3, 1),))),
    ("Red earth", "Ground", "", ground(RED, 6, (((184, 120, 76), 10, 3, 1), ((222, 162, 114), 6, 2, 1)))),
    ("Dust road", "Ground", "", ground((226, 176, 128), 5, (((204, 152, 106), 8, 4, 1),))),
    (
        "Slabs",
        "Ground",
        "",
        stones((150, 120, 88), ((212, 184, 142), (200, 172, 130), (222, 196, 156)), 16, 16),
    ),
    ("Deep water", "DeepWater", "", over(ground((52, 108, 156), 4), waves((84, 142, 184)))),
    ("Reef", "DeepWater", "Fill", over(ground((46, 98, 144), 4), reef)),
    ("Shallow water", "ShallowWater", "", over(ground((112, 182, 196), 4), waves((168, 220, 224)))),
    ("Ice", "Ice", "", over(ground((204, 230, 240), 4), waves((244, 252, 255)))),
    ("Mud", "Caramel", "", ground((112, 78, 50), 6, (((86, 58, 36), 8, 6, 2), ((150, 112, 74), 5, 3, 1)))),
    ("Tar", "Caramel", "", ground((56, 46, 48), 4, (((84, 74, 80), 5, 6, 1), ((36, 28, 32), 6, 5, 2)))),
    # Houses
    ("Wooden floor", "House", "", boards((122, 84, 52), ((190, 146, 98), (180, 136, 90), (198, 156, 108)))),
    ("Stone floor", "House", "", stones((132, 126, 120), ((184, 178, 168), (174, 168, 160)), 16, 16)),
    ("Slab floor", "House", "", stones((150, 120, 88), ((206, 178, 138), (196, 168, 126)), 16, 16)),
    ("Timber wall", "House", "Fill", wall((142, 92, 58), (96, 60, 38))),
    ("Stone wall", "House", "Fill", wall((150, 148, 150), (104, 102, 108))),
    ("Clay wall", "House", "Fill", wall((214, 158, 108), (162, 104, 68))),
    ("Door", "HouseDoor", "", door),
    ("Table", "House", "Fill", table),
    ("Shelf", "House", "Fill", shelf),
    ("Straw", "House", "Fill", hay),
    # Heights: one walks up a ramp, and jumps from an edge over the cliff beside it
    ("Cliff", "Cliff", "Fill", cliff((126, 168, 84), (126, 112, 96))),
    ("Cliff edge", "CliffEdge", "", over(ground((128, 172, 84)), edge((188, 204, 132)))),
    ("Ramp", "CliffRamp", "", ramp((164, 148, 112), (196, 180, 140))),
    ("Red cliff", "Cliff", "Fill", cliff((218, 156, 106), (158, 88, 60))),
    ("Red cliff edge", "CliffEdge", "", over(ground((214, 152, 102)), edge((244, 202, 150)))),
    ("Red ramp", "CliffRamp", "", ramp((190, 126, 84), (222, 164, 116))),
    # To hide in
    ("Bush", "Bush", "", leaves((56, 104, 44), (78, 134, 56), (118, 170, 78), 14)),
    ("Corn", "Bush", "", corn),
    ("Reeds", "Bush", "", reeds),
    ("Dry bush", "Bush", "", leaves((120, 104, 50), (156, 138, 68), (194, 176, 98), 14)),
    # In the way
    ("Tree", "Ground", "Fill", leaves((48, 88, 42), (66, 114, 50), (102, 150, 68), 16)),
    ("Pine", "Ground", "Fill", pine),
    (
        "Apple tree",
        "Ground",
        "Fill",
        over(
            leaves((64, 104, 44), (88, 138, 56), (128, 172, 78), 16),
            lambda p, rng: [
                p.disc(rng.randrange(6, 26), rng.randrange(5, 24), 2, (206, 62, 50)) for _ in range(7)
            ],
        ),
    ),
    ("Boulder", "Ground", "Fill", boulder(*FOREST_ROCK)),
    ("Fence", "Ground", "Fill", fence),
    (
        "Hedge",
        "Ground",
        "Fill",
        over(ground((58, 100, 48), 12), lambda p, rng: p.rect(0, 28, SIZE, 4, (34, 62, 30))),
    ),
    ("Hay bale", "Ground", "Fill", hay),
    ("Grave", "Ground", "Fill", grave),
    ("Cargo", "Ground", "Fill", cargo),
    ("Well", "Ground", "Fill", statue),
    ("Garden wall", "Ground", "Fill", wall((166, 160, 150), (116, 110, 104))),
    ("Temple wall", "Ground", "Fill", wall((222, 190, 140), (160, 124, 84))),
    ("Shrine stone", "Ground", "Fill", shrine_stone),
    ("Cactus", "Ground", "Fill", cactus),
    ("Bones", "Ground", "Fill", bones),
    ("Palm", "Ground", "Fill", leaves((70, 112, 48), (104, 150, 62), (150, 186, 88), 15, (132, 96, 58))),
    ("Rock", "Ground", "Fill", rock(*FOREST_ROCK)),
    ("Rock, lower left", "Ground", "CornerLL", rock(*FOREST_ROCK, CORNERS["CornerLL"])),
    ("Rock, lower right", "Ground", "CornerLR", rock(*FOREST_ROCK, CORNERS["CornerLR"])),
    ("Rock, upper left", "Ground", "CornerUL", rock(*FOREST_ROCK, CORNERS["CornerUL"])),
    ("Rock, upper right", "Ground", "CornerUR", rock(*FOREST_ROCK, CORNERS["CornerUR"])),
    ("Red rock", "Ground", "Fill", rock(*DESERT_ROCK)),
    ("Red rock, lower left", "Ground", "CornerLL", rock(*DESERT_ROCK, CORNERS["CornerLL"])),
    ("Red rock, lower right", "Ground", "CornerLR", rock(*DESERT_ROCK, CORNERS["CornerLR"])),
    ("Red rock, upper left", "Ground", "CornerUL", rock(*DESERT_ROCK, CORNERS["CornerUL"])),
    ("Red rock, upper right", "Ground", "CornerUR", rock(*DESERT_ROCK, CORNERS["CornerUR"])),
    # To break, to fear, to ride
    ("Barrier", "Breakable", "", barrier),
    ("Rubble", "BreakableTough", "", rubble),
    ("Thorns", "Dangerous", "", thorns),
    ("Spikes", "Dangerous2X", "", spikes),
    ("North", "SpeedNorth", "", arrow(0, -1)),
    ("South", "SpeedSouth", "", arrow(0, 1)),
    ("East", "SpeedEast", "", arrow(1, 0)),
    ("West", "SpeedWest", "", arrow(-1, 0)),
    # Loot crates, to be placed as objects
    ("Crate", "CrateRandom", "", crate((150, 106, 62))),
    ("Weapon crate", "CrateWeaponGuaranteed", "", crate((176, 62, 54))),
    ("Gear crate", "CrateGearGuaranteed", "", crate((58, 110, 168))),
    ("Heart crate", "CrateHeartGuaranteed", "", crate((206, 84, 130))),
    ("Rune crate", "CrateRuneGuaranteed", "", crate((122, 76, 168))),
    ("Epic weapon crate", "CrateWeaponGuaranteedEpic", "", crate((196, 52, 44), GOLD)),
    ("Epic gear crate", "CrateGearGuaranteedEpic", "", crate((44, 96, 180), GOLD)),
]

NUMBERS = {name: number for number, (name, *_) in enumerate(TILES)}
KINDS = {name: kind for name, kind, *_ in TILES}
SOLID = {name: solid for name, _, solid, _ in TILES}


def pictures():
    for name, _, _, draw in TILES:
        picture = Picture(SIZE, SIZE)
        draw(picture, seeded(name))
        yield picture


def save(folder):
    rows = -(-len(TILES) // COLUMNS)
    sheet = Picture(COLUMNS * SIZE, rows * SIZE)
    for i, picture in enumerate(pictures()):
        sheet.paste(picture, i % COLUMNS * SIZE, i // COLUMNS * SIZE)
    sheet.save(f"{folder}/tiles.png")
    tiles = []
    for number, (name, kind, solid, _) in enumerate(TILES):
        properties = [{"name": "Name", "type": "string", "value": name}]
        if solid:
            properties.insert(0, {"name": "Collision", "type": "string", "value": solid})
        tiles.append({"id": number, "type": kind, "properties": properties})
    head = {
        "type": "tileset",
        "version": "1.10",
        "tiledversion": "1.10.2",
        "name": "tiles",
        "image": "tiles.png",
        "imagewidth": COLUMNS * SIZE,
        "imageheight": rows * SIZE,
        "tilewidth": SIZE,
        "tileheight": SIZE,
        "tilecount": len(TILES),
        "columns": COLUMNS,
        "margin": 0,
        "spacing": 0,
    }
    with open(f"{folder}/tiles.tsj", "w") as file:
        file.write(
            json.dumps(head)[:-1]
            + ',\n "tiles": [\n'
            + ",\n".join("  " + json.dumps(t) for t in tiles)
            + "]}\n"
        )


if __name__ == "__main__":
    import sys

    save(sys.argv[1])
