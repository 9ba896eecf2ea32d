"""A star of chalk on the grass by the well. It is painted onto whatever lies there.

It is a decal. Only the deferred way to render has decals: see night.py.
"""

from math import atan2, hypot, pi

from Engine import Material, Object, Shader
from vosk_math import Vector3

from sample import night, quality
from sample.picking import ground
from sample.pictures import paint
from sample.shapes import add_thing, make_box

ENTRY = {"group": "nature", "en": "A ring of chalk", "zh": "粉笔圈", "place": (18, 10, -3), "turn": (40, 32)}

FINENESS = 128  # texels along a side

chalk = {}


def missing():
    return "quality" if quality.shown["level"] == quality.LOW else None


def show():
    night.render_deferred("chalk", True)
    material = Material(Shader.Find("Objects/Decal"))
    material.SetTexture("_BaseMap", paint(FINENESS, lambda x, y: 1, star))
    decal = chalk["decal"] = add_thing("Chalk", make_box(1), material)
    decal.transform.position = ground(21, 1.5)
    decal.transform.localScale = Vector3(6.5, 2, 6.5)  # what lies in this box is painted


def leave():
    Object.Destroy(chalk["decal"])
    night.render_deferred("chalk", False)


def star(x, y):
    """How much chalk is there. Its edges are as soft as the picture is fine."""
    away, angle = hypot(x, y), atan2(y, x) / pi * 4
    ring = min(away - 0.9, 0.97 - away)
    ray = min(away - 0.55, 0.86 - 0.6 * abs(angle - round(angle)) - away)
    return 0.8 * max(0, min(1, 0.5 + FINENESS / 2 * max(ring, ray)))
