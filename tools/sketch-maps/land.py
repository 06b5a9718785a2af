"""A map while it is being drawn. Coordinates are the match's: whole tiles from the middle, y points up."""
import functools
import json
import math
import random

from tileset import KINDS, NUMBERS, SIZE, SOLID

FREE, CLEAR, BUILT = range(3)  # whether anything may grow on a tile, or a road run over it, or neither
WATER = ("Deep water", "Reef", "Shallow water")


@functools.lru_cache(None)
def chance(seed, x, y):
    return random.Random(f"{seed} {x} {y}").random()


def noise(seed, x, y, scale):
    """Smooth hills between 0 and 1, about `scale` tiles wide."""
    x, y = x / scale, y / scale
    i, j = math.floor(x), math.floor(y)
    u, v = ((3 - 2 * t) * t * t for t in (x - i, y - j))
    low = chance(seed, i, j) * (1 - u) + chance(seed, i + 1, j) * u
    high = chance(seed, i, j + 1) * (1 - u) + chance(seed, i + 1, j + 1) * u
    return low * (1 - v) + high * v


def near_line(points, x, y):
    """How far a point lies from a line of several corners."""
    best = 1e9
    for (ax, ay), (bx, by) in zip(points, points[1:]):
        length = (bx - ax) ** 2 + (by - ay) ** 2
        t = 0 if length == 0 else max(0, min(1, ((x - ax) * (bx - ax) + (y - ay) * (by - ay)) / length))
        best = min(best, math.hypot(x - ax - t * (bx - ax), y - ay - t * (by - ay)))
    return best


def pull_apart(districts, factor):
    """Makes room between districts: gives the function that says where a point goes. What belongs to a
    district moves with it, what lies between gives way."""

    def move(x, y):
        near = [(1 / (math.dist((x, y), center) + 0.1) ** 8, center) for center in districts]
        total = sum(weight for weight, _ in near)
        dx, dy = (sum(weight * center[axis] for weight, center in near) / total for axis in (0, 1))
        return round(x + (factor - 1) * dx), round(y + (factor - 1) * dy)

    return move


class Land:
    def __init__(self, name, size, ground, reach=57):
        self.name, self.size, self.half = name, size, size // 2
        self.start_at(0, 0)
        self.ground = [[ground] * size for _ in range(size)]
        self.standing = [[None] * size for _ in range(size)]
        self.taken = [[0] * size for _ in range(size)]  # FREE, CLEAR or BUILT
        self.rng = random.Random(name)
        self.shrines = []
        self.reach = reach  # how far from the middle there is something to find
        self.spots = []  # where buildings would like their crates: (x, y, kind of building)

    def start_at(self, x, y):
        """Brushes and questions count their coordinates from there. Objects always count from the middle."""
        self.x0, self.y0 = x + self.half, y + self.half

    def build(self, district, center, place):
        """Draws a district where its center has gone."""
        x, y = place(*center)
        self.start_at(x - center[0], y - center[1])
        district(self)
        self.start_at(0, 0)

    def on_map(self, x, y):
        return x + self.x0 - self.half, y + self.y0 - self.half

    def inside(self, x, y):
        return 0 <= x + self.x0 < self.size and 0 <= y + self.y0 < self.size

    def tiles(self, left=None, bottom=None, width=None, height=None):
        left = -self.x0 if left is None else int(left)
        bottom = -self.y0 if bottom is None else int(bottom)
        for y in range(bottom, bottom + int(height or self.size)):
            for x in range(left, left + int(width or self.size)):
                if self.inside(x, y):
                    yield x, y

    # What is there

    def ground_at(self, x, y):
        return self.ground[y + self.y0][x + self.x0] if self.inside(x, y) else "Deep water"

    def standing_at(self, x, y):
        return self.standing[y + self.y0][x + self.x0] if self.inside(x, y) else None

    def is_taken(self, x, y, how=CLEAR):
        return not self.inside(x, y) or self.taken[y + self.y0][x + self.x0] >= how

    def take(self, x, y, how=BUILT):
        if self.inside(x, y):
            self.taken[y + self.y0][x + self.x0] = max(how, self.taken[y + self.y0][x + self.x0])

    def is_solid(self, x, y):
        above = self.standing_at(x, y)
        return bool(SOLID[self.ground_at(x, y)] or above and SOLID[above])

    def is_free(self, x, y):
        """Dry ground that one can stand on without harm."""
        above = self.standing_at(x, y)
        kinds = (KINDS[self.ground_at(x, y)], above and KINDS[above])
        return (
            self.inside(x, y)
            and not self.is_solid(x, y)
            and "DeepWater" not in kinds
            and not (kinds[1] or "").startswith(("Breakable", "Dangerous"))
        )

    # Brushes

    def put(self, x, y, ground=None, standing=None, take=FREE):
        """Ground, and what stands on it: nothing unless named."""
        if self.inside(x, y):
            self.ground[y + self.y0][x + self.x0] = ground or self.ground_at(x, y)
            self.standing[y + self.y0][x + self.x0] = standing
            self.take(x, y, take)

    def stand(self, x, y, standing):
        if self.inside(x, y):
            self.standing[y + self.y0][x + self.x0] = standing

    def fill(self, left, bottom, width, height, ground=None, standing=None, take=BUILT):
        for x, y in self.tiles(left, bottom, width, height):
            self.put(x, y, ground, standing, take)

    def blob(self, cx, cy, radius, ground=None, standing=None, take=FREE, rough=0.25, over=None):
        """A round patch with an uneven shore."""
        for x, y in self.tiles(cx - radius * 1.5, cy - radius * 1.5, radius * 3 + 1, radius * 3 + 1):
            shape = (self.name, cx, cy)
            wobble = 1 + rough * (
                1.6 * noise(shape, x, y, max(3, radius / 3)) + 0.8 * noise(shape, x, y, 2) - 1.2
            )
            if math.hypot(x - cx, y - cy) <= radius * wobble and (
                over is None or self.ground_at(x, y) in over
            ):
                self.put(x, y, ground, standing, take)

    def road(self, points, ground="Path", width=3, rough=0.0, bridge="Planks", take=CLEAR):
        """Leads over water on a bridge and clears what grows on the way."""
        reach = width / 2
        xs, ys = [p[0] for p in points], [p[1] for p in points]
        for x, y in self.tiles(
            min(xs) - width,
            min(ys) - width,
            max(xs) - min(xs) + 2 * width + 1,
            max(ys) - min(ys) + 2 * width + 1,
        ):
            wobble = reach + rough * (noise((self.name, points[0]), x, y, 4) - 0.5)
            if near_line(points, x + 0.5, y + 0.5) <= wobble and not self.is_taken(x, y, BUILT):
                over_water = self.ground_at(x, y) in WATER
                self.put(x, y, bridge if over_water and bridge else ground, None, take)

    def scatter(self, standing, share, where, gap=1, on=None):
        """Grows something on a share of the free tiles, each `gap` tiles away from the next one."""
        spots = [(x, y) for x, y in self.tiles() if where(x, y)]
        self.rng.shuffle(spots)
        for x, y in spots[: int(len(spots) * share)]:
            if self.is_taken(x, y) or self.standing_at(x, y) or self.is_solid(x, y):
                continue
            if on and self.ground_at(x, y) not in on or not on and self.ground_at(x, y) in WATER:
                continue
            near = ((x + i, y + j) for i in range(-gap + 1, gap) for j in range(-gap + 1, gap))
            if gap > 1 and any(self.standing_at(*spot) for spot in near):
                continue
            self.stand(x, y, standing if isinstance(standing, str) else self.rng.choice(standing))

    def wall(self, left, bottom, width, height, standing, gates=()):
        """Encloses a yard. Gates are (x, y, width, height) on its outer edge. The wall is two tiles thick: bots
        get caught on the ends of thinner ones."""
        inner = {(x, y) for x, y in self.tiles(left + 2, bottom + 2, width - 4, height - 4)}
        for x, y in self.tiles(left, bottom, width, height):
            if (x, y) not in inner and not self.is_taken(x, y, BUILT) and self.ground_at(x, y) not in WATER:
                self.put(x, y, None, standing, BUILT)
        for x, y, across, up in gates:
            if across > up:
                gate = (x, min(y, bottom + height - 2), across, 2)
            else:
                gate = (min(x, left + width - 2), y, 2, up)
            for spot in self.tiles(*gate):
                if self.standing_at(*spot) == standing:
                    self.stand(*spot, None)

    def shrine(self, cx, cy, floor, stone="Shrine stone"):
        """A key shrine with room for its pads and for the loot that it throws out below."""
        for x, y in self.tiles(cx - 8, cy - 9, 16, 12):
            if math.hypot((x + 0.5 - cx) / 8, (y + 3 - cy) / 7) < 1.02:
                self.put(x, y, floor, None, BUILT)
        self.fill(cx - 2, cy - 3, 4, 4, standing=stone)
        self.shrines.append(self.on_map(cx, cy))

    def house(
        self,
        left,
        bottom,
        plan,
        wall="Timber wall",
        floor="Wooden floor",
        mirrored=False,
        use="house",
        yard=None,
    ):
        """Builds a plan, drawn as it looks from above:  # wall  . floor  D door  t table  s shelf  w straw
        o crate. The blank tiles of the plan stay as they are. A yard of two tiles around stays free."""
        rows = [row[::-1] if mirrored else row for row in plan]
        width = max(map(len, rows))
        margin = 2
        for x, y in self.tiles(left - margin, bottom - margin, width + 2 * margin, len(rows) + 2 * margin):
            if x in (left - margin, left + width + 1) and y in (bottom - margin, bottom + len(rows) + 1):
                continue
            if self.is_taken(x, y):
                continue
            self.put(x, y, yard if self.ground_at(x, y) not in WATER else None, None, CLEAR)
        inside = {"t": "Table", "s": "Shelf", "w": "Straw", "D": "Door"}
        for j, row in enumerate(reversed(rows)):
            for i, mark in enumerate(row):
                if mark == " ":
                    continue
                self.put(left + i, bottom + j, wall if mark == "#" else floor, inside.get(mark), BUILT)
                if mark == "o":
                    self.spots.append((*self.on_map(left + i, bottom + j), use))

    def farmstead(self, x, y, plan, wall, yard=None):
        """A house on its own, on the nearest open land to there."""
        width, height = max(map(len, plan)) + 4, len(plan) + 4
        is_open = lambda x, y: self.is_free(x, y) and not self.standing_at(x, y) and not self.is_taken(x, y)
        left, bottom = min(
            (
                site
                for site in self.tiles(x - 30, y - 30, 60, 60)
                if all(is_open(*spot) for spot in self.tiles(*site, width, height))
            ),
            key=lambda site: math.dist(site, (x, y)),
        )
        self.house(left + 2, bottom + 2, plan, wall, mirrored=x > 0, use="home", yard=yard)

    def heights(self, inside, style, ramps, ground="Grass"):
        """Raises a plateau where inside(x, y) holds. One gets up where a ramp, (x, y, width, height), crosses
        the cliff, and down from everywhere."""
        prefix = "Red " if style == "red" else ""
        cliff, edge, ramp = (
            prefix + n if prefix else n.capitalize() for n in ("cliff", "cliff edge", "ramp")
        )
        top = {(x, y) for x, y in self.tiles() if inside(x, y)}
        for x, y in top:  # room to land
            for i, j in self.tiles(x - 3, y - 3, 7, 7):
                self.put(i, j, None, None, CLEAR)
        for x, y in top:
            self.put(x, y, ground)
            self.taken[y + self.y0][x + self.x0] = FREE
            around = [(x + i, y + j) in top for i in (-1, 0, 1) for j in (-1, 0, 1)]
            if not all(around) or (x, y - 2) not in top:  # the side towards us shows its face
                self.put(x, y, cliff, None, BUILT)
        for area in ramps:
            for x, y in self.tiles(*area):
                if self.ground_at(x, y) == cliff:
                    self.put(x, y, ramp, None, BUILT)
        for x, y in top:
            if self.ground_at(x, y) not in (cliff, ramp) and any(
                self.ground_at(x + i, y + j) == cliff for i, j in ((0, 1), (0, -1), (-1, 0), (1, 0))
            ):
                self.put(x, y, edge, None, BUILT)

    def round_off(self, growth, filler):
        """Leaves what grows only in clumps, and the land between only in ways, that are two tiles wide or more
        and don't touch by a corner. Bots get caught on single trees, in narrow gaps and in notches."""
        corners = [[(i - a, j - b) for i in (0, 1) for j in (0, 1)] for a in (0, 1) for b in (0, 1)]
        free = lambda x, y: not self.is_solid(x, y)

        def is_thin(x, y, belongs):
            return not any(all(belongs(x + i, y + j) for i, j in square) for square in corners)

        def is_notch(x, y):
            return any(
                self.is_solid(x + i, y) and self.is_solid(x, y + j) and free(x + i, y + j)
                for i in (-1, 1)
                for j in (-1, 1)
            )

        for _ in range(20):
            changes = 0
            for x, y in self.tiles():
                if self.standing_at(x, y) in growth:
                    change = is_thin(x, y, self.is_solid)
                    what = None
                else:
                    change = (
                        free(x, y)
                        and not self.is_taken(x, y)
                        and self.ground_at(x, y) not in WATER
                        and (is_thin(x, y, free) or is_notch(x, y))
                    )
                    what = filler
                if change:
                    self.stand(x, y, what)
                    changes += 1
            if not changes:
                break

    def reachable(self, x=0, y=0, blocked=()):
        """The free land that one can walk to from there, without squeezing through a diagonal gap."""
        seen, open_ = {(x, y)}, [(x, y)]
        while open_:
            x, y = open_.pop()
            for spot in ((x + 1, y), (x - 1, y), (x, y + 1), (x, y - 1)):
                if spot not in seen and spot not in blocked and self.is_free(*spot):
                    seen.add(spot)
                    open_.append(spot)
        return seen

    def close_pockets(self, standing):
        """Fills free land that nobody could walk to."""
        reach = self.reachable()
        for x, y in self.tiles():
            if self.is_free(x, y) and (x, y) not in reach:
                self.stand(x, y, standing)

    # Objects

    @staticmethod
    def layer(name, **properties):
        return {"name": name, "objects": [], "properties": as_properties(properties)}

    @staticmethod
    def group(name, layers, **properties):
        """A level, made of the land and these layers."""
        return {"name": name, "layers": layers, "properties": as_properties(properties)}

    def object(self, layer, x, y, kind="", name="", tile=None, line=None, box=None, **properties):
        """At any point. A crate is a tile, a pad a box of width and height, a team's start a line."""
        item = {
            "name": name,
            "type": kind,
            "x": (x + self.half) * SIZE,
            "y": (self.half - y) * SIZE,
            "width": 0,
            "height": 0,
            "rotation": 0,
            "visible": True,
        }
        if tile:
            x, y = math.floor(x), math.floor(y)
            item.update(
                x=(x + self.half) * SIZE,
                y=(self.half - y) * SIZE,
                gid=NUMBERS[tile] + 1,
                width=SIZE,
                height=SIZE,
            )
        elif line:
            item["polyline"] = [{"x": (i - x) * SIZE, "y": (y - j) * SIZE} for i, j in line]
        elif box:
            item.update(
                x=item["x"] - box[0] * SIZE / 2,
                y=item["y"] - box[1] * SIZE / 2,
                width=box[0] * SIZE,
                height=box[1] * SIZE,
            )
        else:
            item["point"] = True
        if properties:
            item["properties"] = as_properties(properties)
        layer["objects"].append(item)

    def save(self, folder, layers):
        """Layers of objects, or groups of them: {"name": ..., "objects" or "layers": [...]}."""
        numbers = {"layer": 0, "object": 0}

        def number(what):
            numbers[what] += 1
            return numbers[what]

        def finish(layer):
            layer = {
                "id": number("layer"),
                "name": layer["name"],
                "opacity": 1,
                "visible": True,
                "x": 0,
                "y": 0,
                "type": "group" if "layers" in layer else "objectgroup",
                **layer,
            }
            if "layers" in layer:
                layer["layers"] = [finish(part) for part in layer["layers"]]
            else:
                layer["draworder"] = "topdown"
                layer["objects"] = [{"id": number("object"), **item} for item in layer["objects"]]
            return layer

        def painted(name, rows):
            data = [0 if tile is None else NUMBERS[tile] + 1 for row in reversed(rows) for tile in row]
            return {
                "id": number("layer"),
                "name": name,
                "type": "tilelayer",
                "width": self.size,
                "height": self.size,
                "opacity": 1,
                "visible": True,
                "x": 0,
                "y": 0,
                "data": data,
            }

        layers = [painted("Ground", self.ground), painted("Standing", self.standing)] + [
            finish(l) for l in layers
        ]
        head = {
            "type": "map",
            "version": "1.10",
            "tiledversion": "1.10.2",
            "orientation": "orthogonal",
            "renderorder": "right-down",
            "infinite": False,
            "compressionlevel": -1,
            "width": self.size,
            "height": self.size,
            "tilewidth": SIZE,
            "tileheight": SIZE,
            "nextlayerid": numbers["layer"] + 1,
            "nextobjectid": numbers["object"] + 1,
            "tilesets": [{"firstgid": 1, "source": "tiles.tsj"}],
        }
        with open(f"{folder}/{self.name}.tmj", "w") as file:
            file.write(json.dumps(head)[:-1] + ',\n "layers": [' + ",".join(map(layer_text, layers)) + "]}\n")


def as_properties(values):
    types = {bool: "bool", int: "int", str: "string"}
    return [
        {"name": name, "type": types[type(value)], "value": value} for name, value in sorted(values.items())
    ]


def layer_text(layer, indent="\n  "):
    """JSON with one row of tiles or one object a line, so that a change can be read."""
    head = {key: value for key, value in layer.items() if key not in ("data", "objects", "layers")}
    text = indent + json.dumps(head)[:-1]
    if "data" in layer:
        width = layer["width"]
        rows = [layer["data"][i : i + width] for i in range(0, len(layer["data"]), width)]
        return (
            text
            + ', "data": ['
            + ",".join(indent + " " + json.dumps(row, separators=(",", ":"))[1:-1] for row in rows)
            + "]}"
        )
    if "objects" in layer:
        return (
            text + ', "objects": [' + ",".join(indent + " " + json.dumps(o) for o in layer["objects"]) + "]}"
        )
    return (
        text + ', "layers": [' + ",".join(layer_text(part, indent + " ") for part in layer["layers"]) + "]}"
    )
