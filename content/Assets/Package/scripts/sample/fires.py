"""A campfire by the lake and smoke above the chimneys."""

from math import sin

from Engine import Color, Light, LightType, SceneObject
from vosk_math import Vector3

from sample.assets import instantiate

ENTRY = {"group": "nature", "en": "Fire and smoke", "zh": "篝火与炊烟", "position": (-15, 3.6, -16), "rotation": (8, 5)}

lights = []


def begin():
    houses = SceneObject.Find("Houses").transform
    for i in range(0, houses.childCount, 2):
        chimney = houses.GetChild(i).Find("Chimney")
        if chimney:
            add_effect("ChimneySmoke", chimney.position)
    fire = add_effect("CampFire", SceneObject.Find("Fire Place").transform.position + Vector3(0, 0.15, 0))
    light = SceneObject("Firelight").AddComponent(Light)
    light.transform.position = fire.transform.position + Vector3(0, 0.7, 0)
    light.type, light.color, light.range = LightType.Point, Color(1, 0.74, 0.46), 12
    lights.append(light)


def tick(frame, now):
    for light in lights:
        light.intensity = 5 * flicker(now)


def flicker(now):
    """Returns the brightness of a fire relative to its average."""
    return 1 + 0.14 * sin(now * 11) + 0.12 * sin(now * 17.3) * sin(now * 3.1)


def add_effect(name, position):
    effect = instantiate("effects/%s.json" % name)
    effect.transform.position = position
    return effect
