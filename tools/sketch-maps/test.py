"""Test: a small yard with one of everything, for tests."""
import plans
from land import Land


def sketch():
    land = Land("Test", 40, "Grass")
    land.fill(-17, 13, 4, 4, standing="Garden wall")
    for i, corner in enumerate(("lower left", "lower right", "upper left", "upper right")):
        land.stand(-11 + 3 * i, 15, "Rock, " + corner)

    # One house in two parts that touch by a corner
    land.house(2, 12, plans.STY)
    land.house(8, 8, plans.STY)
    land.house(-17, 3, plans.COTTAGE, "Stone wall")

    land.fill(-8, 8, 4, 3, standing="Bush")
    land.heights(lambda x, y: -17 <= x <= -8 and -17 <= y <= -7, "", [(-14, -17, 3, 2)])
    land.fill(5, -17, 12, 7, "Shallow water")
    land.fill(8, -15, 6, 3, "Deep water")
    land.fill(5, -7, 4, 4, "Ice")
    land.fill(11, -7, 4, 4, "Mud")
    for i, way in enumerate(("North", "East", "South", "West")):
        land.stand(-2 + (0, 0, 3, 3)[i], (-11, -8, -8, -11)[i], way)
    land.stand(-6, 2, "Thorns")
    land.stand(-6, 5, "Spikes")
    land.fill(14, 3, 3, 1, standing="Barrier")
    land.fill(14, 6, 3, 1, standing="Rubble")

    for x, y in land.tiles():
        if x in (-20, 19) or y in (-20, 19):
            land.stand(x, y, "Rock")

    starts, places = land.layer("Starts"), land.layer("Places")
    land.object(starts, 0, 0, line=[(0, 0), (1, 0), (0, 1)])
    land.object(starts, 0, -15, line=[(0, -15), (1, -15), (0, -14)])
    land.object(places, -12, -12)
    land.object(places, 12, 0)

    high, medium, low = (
        land.layer("Loot High", Min=1, Max=1, Chance=50),
        land.layer("Loot Medium"),
        land.layer("Loot Low"),
    )
    land.object(high, -12, -10, tile="Epic weapon crate")
    land.object(high, 17, 4, tile="Epic gear crate")
    land.object(medium, 6, 14, tile="Weapon crate", name="sty")
    land.object(medium, 12, 10, tile="Gear crate", name="sty", Mace=50)
    land.object(low, -3, 2, tile="Crate")
    land.object(low, 3, -3, tile="Crate")

    shrines = land.layer("Shrines")
    land.object(shrines, 8, 6, "KeyShrine")
    land.object(shrines, 4, 4, "Pad", box=(4, 2))
    land.object(shrines, 12, 4, "Pad", box=(4, 2))
    return land, [land.group("small", [starts, places, high, medium, low, shrines], Id=100)]
