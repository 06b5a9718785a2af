"""Puts onto a map what belongs to every level: starts, crates, places worth a visit."""
import math

from land import BUILT, CLEAR
from tileset import KINDS

SPREAD = 1.6  # how far the districts are pulled apart
CRATES_BETWEEN = 240  # at most

# The mobs of all maps live in the same places, so each map has glades there.
MOBS = [
    (-90, -6), (-81, 28), (-74, -36), (-74, -17), (-68, 39), (-60, 25), (-57, -11), (-54, 68), (-48, -26),
    (-45, -77), (-33, 69), (-31, 2), (-30, -45), (-29, 34), (-26, -86), (-26, 86), (-25, 18), (-23, 49),
    (-22, -70), (-21, -19), (-7, 27), (-5, -43), (-1, -12), (-1, 44), (4, 89), (5, -90), (5, -27), (13, 55),
    (14, 27), (17, -38), (21, -54), (21, -9), (24, 43), (25, -74), (27, 7), (28, -26), (31, 62), (34, -41),
    (34, 22), (45, -12), (47, -65), (49, 50), (55, 4), (57, 71), (58, -48), (58, 23), (62, 40), (64, -17),
    (72, -37), (79, 35), (86, -18), (91, 0),
]

CRATES = {  # by the use of a building
    "home": ("Crate", "Gear crate", "Heart crate"),
    "smithy": ("Weapon crate",),
    "chapel": ("Rune crate",),
    "hunter": ("Weapon crate",),
    "hermit": ("Epic gear crate",),
    "barn": ("Crate", "Weapon crate"),
    "mill": ("Epic weapon crate",),
    "store": ("Gear crate", "Crate"),
    "temple": ("Epic gear crate", "Weapon crate", "Rune crate", "Gear crate", "Epic weapon crate"),
}


def room(land, x, y, reach):
    """Whether open land with nothing on it lies around a tile."""
    return all(
        land.is_free(i, j)
        and not land.standing_at(i, j)
        and not land.is_taken(i, j, BUILT)
        and KINDS[land.ground_at(i, j)] in ("Ground", "Ice", "Caramel")
        for i in range(x - reach, x + reach + 1)
        for j in range(y - reach, y + reach + 1)
    )


def nearest_room(land, x, y, reach, far_from=(), distance=0, prizes=()):
    """The closest such tile, away from some others."""
    for spot in sorted(land.tiles(x - 20, y - 20, 41, 41), key=lambda spot: math.dist(spot, (x, y))):
        if (
            math.hypot(*spot) < land.reach
            and all(math.dist(spot, other) >= distance for other in far_from)
            and all(math.dist(spot, prize) >= 11 for prize in prizes)
            and room(land, *spot, reach)
        ):
            return spot
    raise ValueError(f"{land.name}: no room near {x},{y}")


def glades(land):
    for x, y in MOBS:
        land.fill(x - 3, y - 3, 7, 7, take=CLEAR)


def around(x, y, radius, turn):
    return round(x + radius * math.cos(turn)), round(y + radius * math.sin(turn))


def furnish(land, place, epic, places, mobs=(), solo_id=1, team_id=2):
    """`epic` are the crates worth a fight: (x, y, tile, group). These and the places to visit count as their
    districts are drawn; `place` says where that is."""
    high = land.layer("Loot High", Min=3, Max=5, Chance=50)
    medium = land.layer("Loot Medium", Min=30, Chance=65)
    low = land.layer("Loot Low")
    crates = []

    def crate(layer, spot, tile, name=""):
        crates.append(spot)
        land.object(layer, *spot, tile=tile, name=name)

    for x, y, tile, group in epic:
        x, y = place(x, y)
        crate(high, (x, y) if land.is_free(x, y) else nearest_room(land, x, y, 1), tile, group)
    prizes = list(crates)
    for i, (x, y, use) in enumerate(land.spots):
        crate(medium, (x, y), CRATES[use][i % len(CRATES[use])])

    levels = []
    for name, mode, teams, members, number in (("solo", 0, 10, 1, solo_id), ("team", 1, 6, 3, team_id)):
        starts, near, shrines = land.layer("Starts"), land.layer("Loot Low"), land.layer("Shrines")
        taken = []
        for i in range(teams):
            # A ring; where it gets crowded, two start within
            inner = 2 if teams > 8 else 0
            radius, turn = (20, i / inner) if i < inner else (land.reach - 8, (i - inner) / (teams - inner))
            spot = around(0, 0, radius, 0.3 + math.tau * turn)
            x, y = nearest_room(land, *spot, 1, taken, 19, prizes)
            taken.append((x, y))
            points = [(x + 0.5, y + 0.5), (x - 0.5, y - 0.5), (x + 1.5, y - 0.5)][:members]
            land.object(starts, *points[0], line=points if members > 1 else None)
            for tile in ["Weapon crate"] * members + ["Crate"]:  # nobody fights with fists for long
                spot = around(x, y, 6, math.tau * land.rng.random())
                crate(near, nearest_room(land, *spot, 1, crates + [(x, y)], 3), tile)
        for x, y in land.shrines:
            land.object(shrines, x, y, "KeyShrine")
            for pad in [(x, y - 5)] if members == 1 else [(x - 5, y - 2), (x + 5, y - 2)]:
                land.object(shrines, *pad, "Pad", box=(4, 2))
        levels.append(land.group(name, [starts, near, shrines], Id=number, GameMode=mode))

    candidates = [spot for spot in land.tiles() if math.hypot(*spot) < land.reach + 3]
    land.rng.shuffle(candidates)
    scattered = 0
    for spot in candidates:
        if scattered == CRATES_BETWEEN:
            break
        if room(land, *spot, 1) and all(math.dist(spot, other) >= 7 for other in crates):
            kinds = ("Crate", "Crate", "Gear crate", "Crate", "Weapon crate")
            crate(low if scattered % 3 == 0 else medium, spot, kinds[scattered % 5])
            scattered += 1

    visits, homes = land.layer("Places"), land.layer("Mobs")
    for x, y in places:
        land.object(visits, *(c + 0.5 for c in nearest_room(land, *place(x, y), 2)))
    for x, y in mobs:
        land.object(homes, x + 0.5, y + 0.5)
    return [high, medium, low, visits] + ([homes] if mobs else []) + levels
