"""Puts onto a map what belongs to every level: starts, crates, places worth a visit."""
import math

from land import BUILT, CLEAR
from tileset import KINDS

# The mobs of all maps live in the same places, so each map has glades there.
MOBS = [
    (-48, -16), (-43, 19), (-35, 6), (-33, -7), (-32, 31), (-18, 0), (-16, -19), (-12, 17), (-10, -43),
    (-9, 41), (-1, -12), (0, -52), (5, -24), (12, -46), (13, 35), (17, -17), (33, 4), (34, -26), (35, -13),
    (50, -12), (52, 17),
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
            math.hypot(*spot) < 57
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


def furnish(land, epic, places, mobs=(), solo_id=1, team_id=2):
    """`epic` are the crates worth a fight: (x, y, tile, group)."""
    high = land.layer("Loot High", Min=3, Max=5, Chance=50)
    medium = land.layer("Loot Medium", Min=30, Chance=65)
    low = land.layer("Loot Low")
    crates = []

    def crate(layer, spot, tile, name=""):
        crates.append(spot)
        land.object(layer, *spot, tile=tile, name=name)

    for x, y, tile, group in epic:
        crate(high, (x, y) if land.is_free(x, y) else nearest_room(land, x, y, 1), tile, group)
    prizes = list(crates)
    for i, (x, y, use) in enumerate(land.spots):
        crate(medium, (x, y), CRATES[use][i % len(CRATES[use])])

    levels = []
    for name, mode, teams, members, number in (("solo", 0, 10, 1, solo_id), ("team", 1, 6, 3, team_id)):
        starts, near, shrines = land.layer("Starts"), land.layer("Loot Low"), land.layer("Shrines")
        taken = []
        for i in range(teams):
            x, y = nearest_room(land, *around(0, 0, 47, 0.3 + math.tau * i / teams), 1, taken, 19, prizes)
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

    candidates = [spot for spot in land.tiles() if math.hypot(*spot) < 60]
    land.rng.shuffle(candidates)
    scattered = 0
    for spot in candidates:
        if scattered < 54 and room(land, *spot, 1) and all(math.dist(spot, other) >= 7 for other in crates):
            kinds = ("Crate", "Crate", "Gear crate", "Crate", "Weapon crate")
            crate(low if scattered % 3 == 0 else medium, spot, kinds[scattered % 5])
            scattered += 1

    visits, homes = land.layer("Places"), land.layer("Mobs")
    for x, y in places:
        land.object(visits, *(c + 0.5 for c in nearest_room(land, x, y, 2)))
    for x, y in mobs:
        land.object(homes, x + 0.5, y + 0.5)
    return [high, medium, low, visits] + ([homes] if mobs else []) + levels
