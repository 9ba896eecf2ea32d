"""A ring of chalk lies on the grass by the well: a decal, which is painted onto whatever is there.

Only the deferred way to render has decals: see night.py.
"""

from math import atan2, hypot, pi

from Engine import Material, Object, Shader
from vosk_math import Vector3

from sample import night, quality
from sample.picking import ground
from sample.pictures import paint
from sample.shapes import add_thing, make_box

ENTRY = {"group": "nature", "en": "A ring of chalk", "zh": "粉笔圈", "place": (18, 10, -3), "turn": (40, 32)}

chalk = {}


def missing():
    return "quality" if quality.shown["level"] == quality.LOW else None


def show():
    night.render_deferred("chalk", True)
    material = Material(Shader.Find("Objects/Decal"))
    material.SetTexture("_BaseMap", paint(128, lambda x, y: 1, star))
    decal = chalk["decal"] = add_thing("Chalk", make_box(1), material)
    decal.transform.position = ground(21, 1.5)
    decal.transform.localScale = Vector3(6.5, 2, 6.5)  # what lies in this box is painted


def leave():
    Object.Destroy(chalk["decal"])
    night.render_deferred("chalk", False)


def star(x, y):
    """How much chalk is there."""
    away, angle = hypot(x, y), atan2(y, x) / pi * 4
    return 0.8 if 0.9 < away < 0.97 or 0.55 < away < 0.86 - 0.6 * abs(angle - round(angle)) else 0
