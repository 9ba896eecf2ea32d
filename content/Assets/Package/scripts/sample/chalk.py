"""A chalk star on the grass by the well. It covers whatever is on the ground there.

The star is a decal. Only the deferred renderer draws decals: see night.py.
"""

from math import atan2, hypot, pi

from Engine import Material, Object, Shader
from vosk_math import Vector3

from sample import night, quality
from sample.picking import find_ground
from sample.pictures import paint
from sample.shapes import add_object, make_box

ENTRY = {"group": "nature", "en": "A chalk star", "zh": "粉笔星", "position": (18, 10, -3), "rotation": (40, 32)}

RESOLUTION = 128  # texels per side

state = {}


def missing():
    return "quality" if quality.state["level"] == quality.LOW else None


def show():
    night.render_deferred("chalk", True)
    material = Material(Shader.Find("Objects/Decal"))
    material.SetTexture("_BaseMap", paint(RESOLUTION, lambda x, y: 1, star_opacity))
    decal = state["decal"] = add_object("Chalk", make_box(1), material)
    decal.transform.position = find_ground(21, 1.5)
    decal.transform.localScale = Vector3(6.5, 2, 6.5)  # the decal colors everything inside this box


def leave():
    Object.Destroy(state["decal"])
    night.render_deferred("chalk", False)


def star_opacity(x, y):
    """Returns the opacity of the chalk at a point of the texture. The soft edges are as wide as a texel."""
    distance, angle = hypot(x, y), atan2(y, x) / pi * 4
    ring = min(distance - 0.9, 0.97 - distance)
    ray = min(distance - 0.55, 0.86 - 0.6 * abs(angle - round(angle)) - distance)
    return 0.8 * max(0, min(1, 0.5 + RESOLUTION / 2 * max(ring, ray)))
