"""In the evening a lantern shines through coloured glass, which colours its light on the ground."""

from Engine import Color, Object
from vosk_math import Vector3

from sample import day, night, quality
from sample.picking import ground
from sample.shapes import add_thing, coloured, make_box

ENTRY = {"group": "nature", "en": "Coloured glass", "zh": "彩色玻璃", "place": (16.5, 6.5, -5), "turn": (18, 0)}

things = []
hour = {}


def missing():
    return "quality" if quality.shown["level"] == quality.LOW else None


def show():
    hour["before"], day.clock["goal"] = day.clock["goal"], day.EVENING
    day.make(day.EVENING)
    place, box = ground(16.5, 3), make_box(1)
    for i, colour in enumerate(((0.9, 0.06, 0.04), (0.95, 0.7, 0.05), (0.05, 0.25, 0.95))):
        pane = add_thing("Pane", box, coloured(*colour, "Objects/Transparent", 0.9))
        pane.transform.position = place + Vector3(0.75 * (i - 1), 1.3, 0)
        pane.transform.localScale = Vector3(0.7, 1.4, 0.03)
        things.append(pane)
    lantern = night.hang(place + Vector3(0, 2.4, 1.6), Vector3(38, 180, 0), 85, 11, 50)
    lantern.color = Color.get_white()
    things.append(lantern.sceneObject)


def leave():
    day.clock["goal"] = hour["before"]
    while things:
        Object.Destroy(things.pop())
