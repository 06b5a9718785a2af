"""Canyon: a desert of red rock, with room only where water, wind or people made some."""
import math

import plans
from furnish import SPREAD, furnish, glades
from land import BUILT, CLEAR, FREE, Land, near_line, noise, pull_apart

RIVER = [(-16, 80), (-17, 52), (-17, 34), (-20, 18), (-26, 2), (-22, -16), (-26, -32), (-18, -48), (-22, -80)]
ROCK = "Red rock"


def sketch():
    land = Land("Canyon", 2 * round(77 * SPREAD), "Red earth", 57 * SPREAD)
    for x, y in land.tiles():
        land.stand(x, y, ROCK)

    def carve(points, width, ground="Red earth"):
        land.road([place(*point) for point in points], ground, width, 2.5, take=FREE)

    # Hollows, and the canyons between the places
    for x, y in land.tiles():
        if math.hypot(x, y) < 60 * SPREAD and noise("hollow", x, y, 8) + 0.4 * noise("cave", x, y, 3) > 0.80:
            land.put(x, y)
    carve([(0, 0), (-2, 20), (2, 40)], 9)
    carve([(0, 0), (2, -20), (2, -44)], 9)
    carve([(0, 0), (20, 2), (46, 2)], 9)
    carve([(0, 0), (-24, 1), (-46, 0)], 9)
    carve([(2, 44), (20, 44), (40, 36), (46, 18), (46, 2), (44, -18), (42, -38), (24, -46), (2, -44)], 8)
    carve(
        [(2, 44), (-20, 46), (-38, 36), (-48, 18), (-46, 0), (-46, -20), (-38, -40), (-20, -46), (2, -44)], 8
    )
    carve([(8, 8), (24, 22), (36, 34)], 7)
    carve([(8, -8), (22, -22), (38, -34)], 7)
    carve([(-8, 10), (-22, 26), (-34, 32)], 7)
    carve([(-8, -10), (-24, -24), (-34, -36)], 7)

    # Where the canyons widen, somebody has put up a tent
    for x, y in ((70, 34), (-68, 27), (-65, -32), (71, -29), (3, -37), (2, 37)):
        land.blob(x, y, 9, "Sand")
        land.house(x - 3, y - 2, plans.TENT, "Clay wall", use="home", mirrored=x > 0)

    for district, center in DISTRICTS.items():
        land.build(district, center, place)
    river(land)
    glades(land)

    open_ = lambda x, y: math.hypot(x, y) < 62 * SPREAD
    natural = ("Red earth", "Sand", "Dust road")
    land.scatter("Dry bush", 0.6, lambda x, y: open_(x, y) and noise("brush", x, y, 4) > 0.74, on=natural)
    land.scatter("Cactus", 0.9, lambda x, y: open_(x, y) and noise("cactus", x, y, 3) > 0.93, on=natural)
    for x, y in land.tiles():
        if math.hypot(x, y) > 67 * SPREAD:
            land.put(x, y, "Red earth", ROCK)
    land.round_off((ROCK, "Cactus", "Palm"), ROCK)
    land.close_pockets(ROCK)

    epic = [
        (22, 20, "Epic weapon crate", "mesa"), (25, 22, "Epic gear crate", "mesa"),
        (43, -39, "Epic gear crate", "salt"), (-50, -8, "Epic weapon crate", "bones"),
        (6, -49, "Epic weapon crate", "tar"), (42, 38, "Epic gear crate", "maze"),
        (33, 46, "Epic weapon crate", "maze 2"), (-36, 40, "Epic weapon crate", "pueblo"),
        (-2, 56, "Epic gear crate", "mine"),
    ]
    places = [
        (0, -2), (0, 34), (-46, 4), (-40, 24), (-30, -28), (2, -38), (46, -8), (30, 30), (40, -30),
        (-14, 20), (20, -20),
    ]
    layers = furnish(land, place, epic, places, solo_id=3, team_id=4)
    return land, layers


def oasis(land):
    """The market at the water, in the middle of everything."""
    land.blob(0, 0, 16, "Sand", rough=0.3)
    land.blob(8, 7, 5, "Shallow water", rough=0.2, take=CLEAR)
    land.blob(8, 7, 2.5, "Deep water", rough=0.2)
    for x, y in ((2, 8), (4, 12), (10, 13), (14, 9), (13, 3), (7, 1), (3, 4), (-8, -9), (6, -10)):
        land.fill(x, y, 2, 2, None, "Palm", CLEAR)
    land.house(-14, 3, plans.TENT, "Clay wall", "Wooden floor", use="home")
    land.house(-12, -10, plans.TENT, "Clay wall", "Wooden floor", use="home", mirrored=True)
    land.house(6, -9, plans.COTTAGE, "Clay wall", use="home")
    for x, y in ((-5, 2), (-3, -4), (2, -3), (-6, -2)):
        land.fill(x, y, 2, 1, standing="Cargo")


def mine(land):
    """North: the miners' row, and the carts' way."""
    land.blob(2, 44, 14, "Dust road", rough=0.3)
    land.blob(-8, 50, 8, "Dust road")
    land.blob(14, 48, 8, "Dust road")
    land.shrine(2, 38, "Slabs")
    land.house(-9, 47, plans.ROW, "Clay wall", use="smithy")
    land.road([(16, 42), (38, 42)], "Planks", 4, take=BUILT)
    for x in range(18, 37, 6):
        land.stand(x, 43, "West")
        land.stand(x, 40, "East")


def pueblo(land):
    """North-west: clay houses on their rock."""
    top = lambda x, y: math.hypot((x + 0.5 + 37) / 13, (y + 0.5 - 34) / 11.5) < 1
    land.heights(top, "red", [(-39, 20, 4, 8), (-28, 31, 8, 3), (-54, 34, 8, 3)], "Dust road")
    land.house(-45, 34, plans.COTTAGE, "Clay wall", use="home")
    land.house(-34, 35, plans.COTTAGE, "Clay wall", use="home", mirrored=True)
    land.house(-44, 27, plans.STY, "Clay wall", use="home")


def bones(land):
    """West: what is left of giants. No cover but their ribs."""
    land.blob(-46, -2, 15, "Sand", rough=0.3)
    land.shrine(-47, 8, "Slabs")
    for x, y in ((-54, -10), (-50, -12), (-44, -12), (-40, -8), (-52, -5), (-42, -3), (-38, 2)):
        land.fill(x, y, 3, 1, standing="Bones")


def temple(land):
    """South-west: nobody prays here any more. Spikes guard what they left."""
    land.blob(-34, -40, 17, "Sand", rough=0.2)
    land.house(-46, -51, plans.TEMPLE, "Stone wall", "Slab floor", use="temple")
    for x, y in ((-40, -36), (-32, -36)):
        land.fill(x, y, 1, 3, standing="Temple wall")
    for x, y in ((-45, -35), (-44, -35), (-37, -34), (-36, -34), (-28, -35), (-27, -36)):
        land.stand(x, y, "Spikes")


def tar(land):
    """South: pits that hold whoever crosses them."""
    land.blob(4, -46, 15, "Red earth", rough=0.3)
    for x, y, radius in ((-4, -42, 4), (6, -50, 5), (12, -42, 3), (0, -54, 3)):
        land.blob(x, y, radius, "Tar", rough=0.5)


def salt(land):
    """South-east: a dry lake. The crust is as slippery as ice."""
    land.blob(42, -38, 16, "Sand", rough=0.2)
    land.blob(42, -38, 13, "Ice", rough=0.3)
    for x, y in ((36, -34), (48, -42), (40, -44), (46, -33), (34, -42)):
        land.blob(x, y, 1.5, None, ROCK)


def fort(land):
    """East: the old fort, its gates long open."""
    land.blob(46, 2, 16, "Dust road", rough=0.2)
    land.shrine(46, 9, "Slabs")
    land.house(34, 10, plans.TENT, "Stone wall", use="home")
    land.house(51, 10, plans.TENT, "Stone wall", use="smithy", mirrored=True)
    land.wall(32, -12, 28, 28, "Garden wall", ((32, 0, 1, 5), (59, 0, 1, 5), (44, -12, 5, 1), (44, 15, 5, 1)))
    land.house(35, -8, plans.FORT, "Stone wall", "Stone floor", use="store")
    land.house(48, -8, plans.FORT, "Stone wall", "Stone floor", use="smithy")


def maze(land):
    """North-east: gullies in which one hears the others before one sees them."""
    for x, y in land.tiles(26, 24, 34, 34):
        if math.hypot(x - 42, y - 40) < 17 and not land.is_taken(x, y):
            cell = (x // 7, y // 7)
            block = x % 7 < 4 and y % 7 < 4 and noise("maze", *cell, 1) > 0.15
            land.put(x, y, "Red earth", ROCK if block else None)


def mesa(land):
    """A table of rock between the canyons, with a prize on it."""
    top = lambda x, y: math.hypot((x + 0.5 - 23) / 9, (y + 0.5 - 21) / 8) < 1
    land.heights(top, "red", [(20, 12, 3, 6), (30, 20, 6, 3)], "Red earth")


def river(land):
    """Cuts the west off. Bridges are few and narrow."""
    bed = [place(*point) for point in RIVER]
    fords = [place(-22, -22)[1], place(-17, 44)[1]]
    for x, y in land.tiles(-68, None, 70):
        width = near_line(bed, x + 0.5, y + 0.5) - 1.5 * noise("river", x, y, 5)
        if width < 3 and not land.is_taken(x, y, BUILT):
            ford = any(abs(y - f) < 3 for f in fords)
            land.put(x, y, "Deep water" if width < 1.6 and not ford else "Shallow water")
    for x, y in (place(-18, 27), place(-25, 1), place(-18, -46)):
        land.road([(x - 11, y), (x + 11, y)], "Red earth", 3)


DISTRICTS = {  # and around which point they are drawn
    oasis: (0, 0), mine: (2, 44), pueblo: (-37, 34), bones: (-46, 0), temple: (-34, -40), tar: (4, -46),
    salt: (42, -38), fort: (46, 2), maze: (42, 40), mesa: (23, 21),
}
place = pull_apart(DISTRICTS.values(), SPREAD)
