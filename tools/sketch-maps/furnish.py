"""Puts onto a map what belongs to every level: starts, crates, places worth a visit."""
import math

from land import CLEAR
from tileset import KINDS

# The mobs of all maps live in the same places, so each map has glades there.
MOBS = [(-48, -16), (-43, 19), (-35, 6), (-33, -7), (-32, 31), (-18, 0), (-16, -19), (-12, 17), (-10, -43), (-9, 41), (-1, -12),
        (0, -52), (5, -24), (12, -46), (13, 35), (17, -17), (33, 4), (34, -26), (35, -13), (50, -12), (52, 17)]

CRATES = {  # by the use of a building
    "home": ("Crate", "Gear crate", "Heart crate"), "smithy": ("Weapon crate",), "chapel": ("Rune crate",),
    "hunter": ("Weapon crate",), "hermit": ("Epic gear crate",), "barn": ("Crate", "Weapon crate"),
    "mill": ("Epic weapon crate",), "store": ("Gear crate", "Crate"), "temple": ("Epic gear crate", "Weapon crate", "Rune crate", "Gear crate", "Epic weapon crate"),
}


def room(land, x, y, reach, outdoors=True):
    """Whether free land with nothing on it lies around a tile."""
    return all(land.is_free(i, j) and not land.standing_at(i, j) and
               not (outdoors and KINDS[land.ground_at(i, j)] not in ("Ground", "Ice", "Caramel"))
               for i in range(x - reach, x + reach + 1) for j in range(y - reach, y + reach + 1))


def nearest_room(land, x, y, reach, far_from=(), distance=0, prizes=()):
    """The closest such tile, away from some others."""
    for spot in sorted(land.tiles(x - 20, y - 20, 41, 41), key=lambda spot: math.dist(spot, (x, y))):
        if math.hypot(*spot) < 57 and all(math.dist(spot, other) >= distance for other in far_from) and all(
                math.dist(spot, prize) >= 11 for prize in prizes) and room(land, *spot, reach):
            return spot
    raise ValueError(f"{land.name}: no room near {x},{y}")


def glades(land):
    for x, y in MOBS:
        land.fill(x - 3, y - 3, 7, 7, take=CLEAR)


def furnish(land, epic, places, mobs=(), solo_id=1, team_id=2):
    """`epic` are the crates worth a fight: (x, y, tile, group)."""
    epic = [((x, y) if land.is_free(x, y) else nearest_room(land, x, y, 1), tile, group) for x, y, tile, group in epic]
    crates = [spot[:2] for spot in land.spots] + [spot for spot, *_ in epic]

    high, medium, low = (land.layer("Loot High", Min=3, Max=5, Chance=50), land.layer("Loot Medium", Min=15, Chance=65),
                         land.layer("Loot Low", Min=25, Chance=80))
    for spot, tile, group in epic:
        land.object(high, *spot, tile=tile, name=group)
    for i, (x, y, use) in enumerate(land.spots):
        land.object(medium, x, y, tile=CRATES[use][i % len(CRATES[use])])

    def start_points(count, members, angle, radius):
        starts = []
        for i in range(count):
            turn = math.radians(angle + 360 * i / count)
            starts.append(nearest_room(land, round(radius * math.cos(turn)), round(radius * math.sin(turn)), 1, starts, 19,
                                       [spot for spot, *_ in epic]))
        return starts

    levels = []
    for name, count, members, angle, number in (("solo", 10, 1, 10, solo_id), ("team", 6, 3, 25, team_id)):
        layer, near = land.layer("Starts"), land.layer("Loot Low")
        starts = start_points(count, members, angle, 47)
        taken = list(crates)
        for x, y in starts:
            if members == 1:
                land.object(layer, x + 0.5, y + 0.5)
            else:
                land.object(layer, x + 0.5, y + 0.5, line=[(x + 0.5, y + 0.5), (x - 0.5, y - 0.5), (x + 1.5, y - 0.5)])
            for i in range(1 + members):  # nobody has to fight with fists for long
                turn = land.rng.random() * math.tau
                spot = nearest_room(land, round(x + 6 * math.cos(turn)), round(y + 6 * math.sin(turn)), 1, taken + [(x, y)], 3)
                taken.append(spot)
                land.object(near, *spot, tile="Weapon crate" if i < members else "Crate")
        crates += taken[len(crates):]
        shrines = land.layer("Shrines")
        for x, y in land.shrines:
            land.object(shrines, x, y, "KeyShrine")
            pads = [(x, y - 5)] if members == 1 else [(x - 5, y - 2), (x + 5, y - 2)]
            for pad in pads:
                land.object(shrines, *pad, "Pad", box=(4, 2))
        levels.append(land.group(name, [layer, near, shrines], Id=number, GameMode=0 if members == 1 else 1))

    candidates = [(x, y) for x, y in land.tiles() if math.hypot(x, y) < 60]
    land.rng.shuffle(candidates)
    scattered = []
    for x, y in candidates:
        if len(scattered) < 48 and room(land, x, y, 1) and all(math.hypot(x - i, y - j) >= 7 for i, j in crates):
            crates.append((x, y))
            scattered.append((x, y))
            land.object(low, x, y, tile=("Crate", "Crate", "Crate", "Gear crate", "Weapon crate")[len(scattered) % 5])

    visits, homes = land.layer("Places"), land.layer("Mobs")
    for x, y in places:
        land.object(visits, *(c + 0.5 for c in nearest_room(land, x, y, 2)))
    for x, y in mobs:
        land.object(homes, x + 0.5, y + 0.5)
    return [high, medium, low, visits] + ([homes] if mobs else []) + levels
