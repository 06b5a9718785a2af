#!/usr/bin/env python3
"""Sketches maps and draws their tile set:  sketch.py FOLDER [MAP...]

This made the first version of the maps in data/maps. Sketching a map again throws away what was painted
since."""
import importlib
import sys

import tileset

folder, names = sys.argv[1], sys.argv[2:]
tileset.save(folder)
for name in names:
    land, layers = importlib.import_module(name.lower()).sketch()
    land.save(folder, layers)
