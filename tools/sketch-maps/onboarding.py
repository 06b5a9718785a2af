"""Onboarding: the island where everybody plays their first match. It gets harder from south to north."""
import math

import plans
from furnish import nearest_room
from land import CLEAR, Land, noise


def shore(x, y):
    return 47 + 5 * (noise("cove", x, y, 11) - 0.5) - math.hypot(x, y)


def sketch():
    land = Land("Onboarding", 120, "Deep water")
    for x, y in land.tiles():
        depth = shore(x, y)
        if max(abs(x + 0.5), abs(y + 0.5)) > 59:
            land.put(x, y, "Reef")
        elif depth > 0:
            land.put(x, y, "Sand" if depth < 3 else "Meadow" if noise("meadow", x, y, 7) > 0.66 else "Grass")
        elif depth > -2.5:
            land.put(x, y, "Shallow water")

    # The landing: crates in reach, a house with one more
    land.house(-9, -31, plans.COTTAGE, "Timber wall", yard="Path")
    land.blob(0, -37, 5, "Meadow", take=CLEAR)
    # The pond on the way, the farms beside it
    land.blob(13, -16, 7, "Shallow water", rough=0.3)
    land.blob(14, -15, 3.5, "Deep water")
    land.house(-29, -15, plans.FARMHOUSE, "Stone wall", mirrored=True, yard="Path")
    land.house(24, -8, plans.BARN, "Timber wall", yard="Path")
    for x, y in land.tiles(-33, 0, 14, 12):
        land.put(x, y, "Field", "Corn" if x % 4 < 2 else None)
    # The village, where it ends
    land.blob(0, 15, 14, "Cobble", rough=0.2)
    land.shrine(0, 22, "Cobble")
    land.house(-16, 21, plans.COTTAGE, "Stone wall", yard="Cobble")
    land.house(10, 21, plans.CABIN, "Timber wall", yard="Cobble")
    land.house(-17, 9, plans.SMITHY, "Stone wall", use="smithy", yard="Cobble")
    land.house(10, 6, plans.COTTAGE, "Timber wall", yard="Cobble")
    for x, y in ((-5, 9), (4, 10), (-1, 5), (5, 4)):
        land.fill(x, y, 2, 1, standing="Cargo")
    for road in (
        [(0, -38), (-1, -24), (2, -10), (0, 2)],
        [(-1, -24), (-16, -18), (-24, -2), (-16, 6)],
        [(2, -10), (16, -5), (30, 4), (16, 16)],
        [(0, 32), (0, 40)],
        [(0, 32), (-24, 30), (-34, 16)],
        [(0, 32), (22, 30), (34, 14)],
    ):
        land.road(road, "Path", 3, 0.8)

    wild = lambda x, y: shore(x, y) > 4
    natural = ("Grass", "Meadow")
    land.scatter("Tree", 0.5, lambda x, y: wild(x, y) and noise("grove", x, y, 7) > 0.68, on=natural)
    land.scatter("Tree", 0.02, wild, 2, natural)
    land.scatter("Bush", 0.6, lambda x, y: wild(x, y) and noise("thicket", x, y, 4) > 0.78, on=natural)
    land.scatter("Reeds", 0.3, lambda x, y: noise("reeds", x, y, 6) > 0.6, on=("Shallow water",))
    land.close_pockets("Tree")

    # The newcomer's start, then the bots': patient ones close by, who leave when nobody comes
    starts = land.layer("Starts")
    spots = []
    for x, y, wait, leaves, kind in (
        (0, -37, 0, False, 0), (26, -33, 60, True, 2), (-27, -25, 60, True, 2), (-38, -8, 90, True, 3),
        (24, -14, 90, True, 4), (40, 4, 120, True, 3), (-24, 14, 120, True, 4), (0, 4, 150, False, 2),
        (28, 26, 150, True, 1), (-18, 36, 150, False, 1),
    ):
        spot = nearest_room(land, x, y, 1, spots, 19)
        spots.append(spot)
        land.object(
            starts,
            spot[0] + 0.5,
            spot[1] + 0.5,
            BotType=kind,
            WaitTime=wait,
            SelfDestructIfNotActivated=leaves,
        )

    low, medium = land.layer("Loot Low"), land.layer("Loot Medium")
    crates = []

    def crate(layer, x, y, tile):
        crates.append(nearest_room(land, x, y, 1, crates, 3))
        land.object(layer, *crates[-1], tile=tile)

    for x, y, tile in (
        (2, -33, "Weapon crate"), (-3, -32, "Crate"), (4, -27, "Gear crate"), (-5, -24, "Crate"),
        (3, -19, "Weapon crate"),
    ):
        crate(low, x, y, tile)
    for i, (x, y) in enumerate(spots[1:]):
        crate(low, x + 4, y + 2, ("Weapon crate", "Crate")[i % 2])
    for x, y, use in land.spots:
        land.object(medium, x, y, tile="Weapon crate" if use == "smithy" else "Gear crate")
    for turn in range(0, 360, 15):
        crate(
            low, round(29 * math.cos(math.radians(turn))), round(29 * math.sin(math.radians(turn))), "Crate"
        )

    places, shrines, storm = land.layer("Places"), land.layer("Shrines"), land.layer("Storm")
    for x, y in ((0, 2), (0, 15), (-24, -4), (20, 0), (0, 35)):
        land.object(places, *(c + 0.5 for c in nearest_room(land, x, y, 1)))
    land.object(shrines, 0, 22, "KeyShrine")
    land.object(shrines, 0, 17, "Pad", box=(4, 2))
    land.object(
        storm,
        0.5,
        0.5,
        line=[(0.5, 0.5), (0.5, -4.5), (0.5, 2.5), (0.5, 8.5), (0.5, 12.5), (0.5, 13.5), (0.5, 13.5)],
    )
    return land, [
        low,
        medium,
        places,
        land.group("solo", [starts, shrines, storm], Id=5, GameMode=0, Onboarding=True, CustomSeed=141),
    ]
