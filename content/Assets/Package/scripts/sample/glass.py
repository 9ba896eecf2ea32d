"""In the evening, a lantern shines through stained glass and colors the ground."""

from Engine import Color, Object
from vosk_math import Vector3

from sample import day, night, quality
from sample.picking import find_ground
from sample.shapes import add_object, make_box, make_material

ENTRY = {"group": "nature", "en": "Stained glass", "zh": "彩色玻璃", "position": (16.5, 6.5, -5), "rotation": (18, 0)}

objects = []
state = {}


def missing():
    return "quality" if quality.state["level"] == quality.LOW else None


def show():
    state["previous_target"], day.clock["target"] = day.clock["target"], day.EVENING
    day.set_hour(day.EVENING)
    position, mesh = find_ground(16.5, 3), make_box(1)
    for i, color in enumerate(((0.9, 0.06, 0.04), (0.95, 0.7, 0.05), (0.05, 0.25, 0.95))):
        pane = add_object("Pane", mesh, make_material(*color, "Objects/Transparent", 0.9))
        pane.transform.position = position + Vector3(0.75 * (i - 1), 1.3, 0)
        pane.transform.localScale = Vector3(0.7, 1.4, 0.03)
        objects.append(pane)
    lantern = night.add_spot_light(position + Vector3(0, 2.4, 1.6), Vector3(38, 180, 0), 85, 11, 50)
    lantern.color = Color.get_white()
    objects.append(lantern.sceneObject)


def leave():
    day.clock["target"] = state["previous_target"]
    while objects:
        Object.Destroy(objects.pop())
