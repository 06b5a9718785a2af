"""Farm: an island village and what it lives on."""
import math

import plans
from furnish import MOBS, SPREAD, furnish, glades
from land import CLEAR, FREE, Land, near_line, noise, pull_apart

RIVER = [
    (20, 74), (17, 54), (24, 40), (20, 26), (27, 12), (22, -4), (27, -20), (20, -34), (25, -50), (22, -74),
]
FORDS = [(25, -27), (17, 46)]


def shore(x, y):
    """How far inland a tile lies."""
    edge = 65 * SPREAD + 3 * math.sin(5 * math.atan2(y, x) + 1) + 8 * (noise("shore", x, y, 18) - 0.5)
    return edge - math.hypot(x, y)


def sketch():
    land = Land("Farm", 2 * round(77 * SPREAD), "Deep water", 57 * SPREAD)
    for x, y in land.tiles():
        depth = shore(x, y)
        if max(abs(x + 0.5), abs(y + 0.5)) > land.half - 1:
            land.put(x, y, "Reef")
        elif depth > 0:
            meadow = noise("meadow", x, y, 9) + 0.3 * noise("tufts", x, y, 2)
            land.put(x, y, "Sand" if depth < 3 else "Meadow" if meadow > 0.88 else "Grass")
        elif depth > -2.5:
            land.put(x, y, "Shallow water")

    # The river parts the fields in the east from the rest. It runs deep in the middle.
    river, fords = ([place(*point) for point in points] for points in (RIVER, FORDS))
    for x, y in land.tiles(0):
        width = near_line(river, x + 0.5, y + 0.5) - 1.2 * noise("river", x, y, 5)
        if width < 3.4 and land.ground_at(x, y) != "Deep water":
            ford = any(abs(y - f) < 3.5 for _, f in fords)
            land.put(x, y, "Deep water" if width < 1.6 and not ford else "Shallow water")

    for district, center in DISTRICTS.items():
        land.build(district, center, place)
    roads(land)
    glades(land)
    for x, y, plan in (
        (-49, 82, plans.CABIN), (78, 44, plans.COTTAGE), (-40, -12, plans.COTTAGE), (24, -28, plans.CABIN),
        (-28, -64, plans.FARMHOUSE), (78, -20, plans.CABIN), (24, 66, plans.COTTAGE), (-44, 22, plans.CABIN),
    ):
        land.farmstead(x, y, plan, "Timber wall", "Path")

    # Woods and thickets in between
    inland = lambda x, y: shore(x, y) > 4 and land.ground_at(x, y) in ("Grass", "Meadow")
    land.scatter("Tree", 0.9, lambda x, y: inland(x, y) and noise("grove", x, y, 5) > 0.74)
    land.scatter("Bush", 0.6, lambda x, y: inland(x, y) and noise("thicket", x, y, 4) > 0.80)
    natural = ("Grass", "Meadow", "Sand", "Forest floor")
    land.scatter("Boulder", 0.9, lambda x, y: shore(x, y) > 0 and noise("rocks", x, y, 3) > 0.93, on=natural)
    land.scatter("Reeds", 0.3, lambda x, y: noise("reeds", x, y, 6) > 0.6, on=("Shallow water",))
    land.round_off(("Tree", "Pine", "Boulder"), "Tree")
    land.close_pockets("Tree")

    epic = [
        (-36, -29, "Epic weapon crate", "marsh"), (-30, -36, "Epic gear crate", "marsh"),
        (47, 39, "Epic weapon crate", "hill"), (-46, 21, "Epic gear crate", "forest"),
        (-29, 22, "Epic weapon crate", "forest"), (61, -45, "Epic gear crate", "pier"),
        (47, -58, "Epic weapon crate", "far pier"), (46, -39, "Epic gear crate", "ice"),
        (0, 55, "Epic weapon crate", "chapel"), (-9, -49, "Epic gear crate", "pigs"),
        (0, 8, "Epic weapon crate", "square"),
    ]
    places = [
        (0, -2), (0, 27), (-45, 22), (-45, 5), (-35, -24), (0, -30), (46, 1), (36, 29), (47, -36), (-20, 46),
        (8, -50),
    ]
    layers = furnish(land, place, epic, places, MOBS)
    return land, layers


def village(land):
    land.blob(0, 0, 16, "Cobble", rough=0.2)
    for x, y in ((-6, 4), (5, 4), (-6, -5), (5, -5)):
        land.fill(x, y, 2, 2, "Grass", "Tree", CLEAR)
    land.fill(-1, 4, 2, 2, standing="Well")
    for x, y in ((-4, -2), (3, -3), (-9, 1), (8, -1), (-3, -8), (2, 8)):  # market stalls
        land.fill(x, y, 2, 1, standing="Cargo")
    for x, y, plan, wall, flip in (
        (-8, 11, plans.INN, "Timber wall", False), (-25, 4, plans.FARMHOUSE, "Stone wall", True),
        (-22, -9, plans.COTTAGE, "Timber wall", False), (-12, -19, plans.CABIN, "Stone wall", True),
        (4, -18, plans.SMITHY, "Stone wall", False), (11, 6, plans.COTTAGE, "Stone wall", True),
        (11, -9, plans.COTTAGE, "Timber wall", False),
    ):
        land.house(
            x, y, plan, wall, mirrored=flip, use="smithy" if plan is plans.SMITHY else "home", yard="Cobble"
        )


def chapel(land):
    """North: the chapel in its graveyard, a shrine before the gate."""
    land.shrine(0, 33, "Cobble")
    land.house(-6, 40, plans.CHAPEL, "Stone wall", "Stone floor", use="chapel")
    land.wall(
        -18, 37, 33, 21, "Garden wall", ((-2, 37, 4, 1), (-18, 44, 1, 4), (14, 44, 1, 4), (-2, 57, 4, 1))
    )
    for x, y, what in ((14, 39, "Barrier"), (14, 40, "Barrier"), (14, 50, "Rubble"), (14, 51, "Rubble")):
        land.stand(x, y, what)
    for x in (-16, -13, -10, 8, 11):
        for y in range(39, 56, 3):
            if not 44 <= y <= 46:
                land.stand(x, y, "Grave")


def forest(land):
    """North-west: a wood that one gets lost in. Three clearings, thorns beside the trails."""
    inside = (
        lambda x, y: math.hypot((x + 38) / 21, (y - 30) / 19) + 0.3 * noise("edge", x, y, 6) < 1.1
        and shore(*land.on_map(x, y)) > 5
    )
    for x, y in land.tiles(-62, 8, 50, 48):
        if inside(x, y) and not land.is_taken(x, y):
            land.put(x, y, "Forest floor")
    land.house(-50, 27, plans.CABIN, "Timber wall", use="hunter")
    for cx, cy, radius in ((-45, 22, 4), (-28, 22, 4)):
        land.blob(cx, cy, radius, "Meadow", take=CLEAR)
    land.shrine(-32, 44, "Meadow")
    for trail in (
        [(-45, 22), (-38, 30), (-32, 40), (-20, 46)],
        [(-28, 22), (-38, 30), (-46, 38), (-44, 46)],
        [(-45, 22), (-58, 16)],
        [(-46, 38), (-47, 35)],
    ):
        land.road(trail, "Forest floor", 3, 1.5)
    for x, y in ((-52, 23), (-49, 23), (-40, 31)):  # the hunter's traps
        land.stand(x, y, "Spikes")
    land.scatter("Thorns", 0.5, lambda x, y: inside(x, y) and noise("thorns", x, y, 5) > 0.83)
    land.scatter("Pine", 0.9, lambda x, y: inside(x, y) and noise("pines", x, y, 3) > 0.5)
    land.scatter("Bush", 0.2, inside)


def orchard(land):
    """West: apple trees in rows behind a hedge."""
    land.house(-56, -12, plans.FARMHOUSE, "Timber wall", use="home")
    gates = ((-47, -2, 4, 1), (-31, 3, 1, 4), (-40, 12, 3, 1), (-56, -2, 3, 1), (-60, 4, 1, 3))
    land.wall(-60, -2, 29, 15, "Hedge", gates)
    for x in range(-57, -33, 5):
        for y in range(1, 10, 4):
            if not any(land.is_taken(*spot) for spot in land.tiles(x, y, 2, 2)):
                land.fill(x, y, 2, 2, standing="Apple tree")


def marsh(land):
    """South-west: shallow water, reeds to hide in, and a hut that only planks lead to."""
    land.blob(-35, -34, 17, "Shallow water", rough=0.35)
    for cx, cy, radius in ((-44, -28, 4), (-27, -42, 3), (-42, -43, 3)):
        land.blob(cx, cy, radius, "Deep water", over=("Shallow water",))
    land.blob(-35, -34, 6, "Grass", rough=0.2)
    for cx, cy, radius in ((-46, -37, 3), (-28, -27, 3), (-33, -46, 3), (-24, -35, 2)):
        land.blob(cx, cy, radius, "Mud", rough=0.5)
    land.house(-39, -37, plans.CABIN, "Timber wall", use="hermit")
    for planks in (
        [(-35, -38), (-35, -52)],
        [(-31, -34), (-16, -34)],
        [(-39, -34), (-54, -34)],
        [(-35, -30), (-35, -16)],
    ):
        land.road(planks, "Planks", 2)
    land.scatter(
        "Reeds",
        0.55,
        lambda x, y: math.hypot(x + 35, y + 34) < 20 and noise("marsh", x, y, 4) > 0.5,
        on=("Shallow water",),
    )


def pens(land):
    """South: barns, pens and haystacks."""
    land.house(-12, -38, plans.BARN, "Timber wall", use="barn")
    land.wall(-15, -58, 15, 15, "Fence", ((-9, -44, 3, 1), (-15, -51, 1, 2)))
    land.fill(-13, -56, 11, 11, "Mud", take=FREE)
    land.house(-12, -54, plans.STY, "Timber wall", use="barn")
    land.wall(2, -57, 16, 14, "Fence", ((7, -44, 3, 1), (17, -51, 1, 3)))
    land.house(8, -53, plans.STY, "Timber wall", mirrored=True, use="barn")
    for y in range(-41, -26, 4):
        for x in range(7, 17, 4):
            if not land.is_taken(x, y):
                land.fill(x, y, 2, 2, standing="Hay bale")


def corn(land):
    """East: corn stands high enough to hide whole teams."""
    land.house(34, 15, plans.BARN, "Timber wall", use="barn")
    for left, bottom, width, height in ((32, -9, 13, 9), (48, -9, 12, 9), (32, 4, 13, 8), (48, 4, 12, 14)):
        land.fill(left, bottom, width, height, "Field", take=FREE)
        for x, y in land.tiles(left, bottom, width, height):
            if (x - left) % 4 < 2 and shore(*land.on_map(x, y)) > 4:
                land.stand(x, y, "Corn")


def hill(land):
    """North-east: the windmill on its hill. Up by the ramps, down from everywhere."""
    top = lambda x, y: math.hypot((x + 0.5 - 40) / 12.5, (y + 0.5 - 37) / 9.5) < 1
    land.heights(top, "", [(36, 24, 4, 8), (24, 35, 8, 3), (41, 42, 3, 8)])
    land.house(35, 35, plans.MILL, "Stone wall", use="mill")
    land.scatter("Bush", 0.4, lambda x, y: top(x, y) and x > 47)


def harbour(land):
    """South-east: warehouses, cargo and piers, and the fish market on its ice."""
    land.blob(41, -38, 16, "Planks", rough=0.15, over=("Grass", "Meadow", "Sand"))
    land.shrine(49, -25, "Planks")
    land.house(28, -38, plans.STORE, "Timber wall", use="store")
    land.house(29, -51, plans.STORE, "Timber wall", use="store", mirrored=True)
    land.blob(47, -39, 4.5, "Ice", take=CLEAR)
    land.road([(50, -40), (64, -47)], "Planks", 4)
    land.road([(40, -46), (49, -62)], "Planks", 4)
    for x, y in ((42, -33), (42, -36), (43, -45), (46, -46), (38, -28), (52, -36), (47, -33), (36, -41)):
        if not land.is_taken(x, y):
            land.fill(x, y, 2, 2, standing="Cargo")


def roads(land):
    for points in (
        [(-17, 0), (-30, 1), (-45, -3)],
        [(17, 1), (30, 1), (46, 1), (60, 2)],
        [(0, -10), (0, -26), (-1, -44), (0, -58)],
        [(10, 20), (12, 30), (17, 31), (30, 31), (42, 26)],
        [(-10, 22), (-16, 30), (-20, 46), (-2, 59), (12, 56), (17, 46), (30, 48)],
        [(-12, 24), (-26, 14), (-30, 1), (-28, -14), (-14, -26), (0, -26), (14, -26), (30, -27)],
        [(30, -27), (46, -17), (46, 1), (46, 16)],
        [(0, -58), (12, -58), (30, -50), (40, -48)],
        [(-45, -3), (-50, -18), (-54, -34), (-44, -50), (-20, -56), (0, -58)],
        [(10, 20), (0, 23), (-10, 22), (-12, 24)],
    ):
        land.road([place(*point) for point in points], "Path", 3, 0.8)
    # Quick over the bridges, one way on each side
    for x, y in (place(24, 1), place(21, -27)):
        for side in (-5, 4):
            land.stand(x + side, y + 1, "West")
            land.stand(x + side, y - 1, "East")


DISTRICTS = {  # and around which point they are drawn
    village: (0, 0), chapel: (0, 45), forest: (-38, 30), orchard: (-46, 0), marsh: (-35, -34), pens: (0, -45),
    corn: (46, 0), hill: (40, 37), harbour: (44, -40),
}
place = pull_apart(DISTRICTS.values(), SPREAD)
