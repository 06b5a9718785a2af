#!/usr/bin/env python3
"""Sketches maps and draws their tile set.

This made the first version of the maps in data/maps. Sketching a map again throws away what was painted
since."""
import argparse
import importlib.util
import os

import tileset

MAPS = ("Farm", "Canyon", "Onboarding", "Test")

arguments = argparse.ArgumentParser(
    description=__doc__,
    epilog="A new map is a module here, named like the map in small letters, with a function sketch().",
    formatter_class=argparse.RawDescriptionHelpFormatter,
)
arguments.add_argument("folder", help="where tiles.tsj, tiles.png and the maps go; data/maps holds the game's")
arguments.add_argument("map", nargs="*", help="which maps to sketch, such as " + ", ".join(MAPS))
options = arguments.parse_args()
if not os.path.isdir(options.folder):
    arguments.error(f"there is no folder {options.folder}")
for name in options.map:
    if not importlib.util.find_spec(name.lower()):
        arguments.error(f"there is no sketch {name.lower()}.py")

tileset.save(options.folder)
for name in options.map:
    land, layers = importlib.import_module(name.lower()).sketch()
    land.save(options.folder, layers)
