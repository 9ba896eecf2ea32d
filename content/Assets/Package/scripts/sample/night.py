"""The lamps of the village, which day.py switches on after dark.

In the evening the camera renders the deferred way, the second of the pipeline's configurations: there many lamps cost little. Street
lamps then throw shadows, and windows throw their crosses onto the ground.
"""

from Engine import Camera, Color, Light, LightShadows, LightType, SceneObject
from NimbraRenderer import NimbraAdditionalCameraData
from vosk_math import Vector3

from sample.pictures import paint

FORWARD, DEFERRED = 0, 1  # places in the list of content/pipeline/Pipeline.json
CANDLE = Color(1, 0.66, 0.34)

lamps = []
state = {"dark": False}
wishes = set()  # who wants the deferred way


def begin():
    """Later the player may be in the wide land, where nothing of the village is found."""
    state["camera"] = Camera.get_main().GetComponent(NimbraAdditionalCameraData)
    hang_lamps()


def light_up(dark):
    """Nothing happens when it is so already."""
    if dark == state["dark"]:
        return
    state["dark"] = dark
    for lamp in lamps:
        lamp.sceneObject.SetActive(dark)
    render_deferred("night", dark)


def render_deferred(who, does):
    """The camera renders this way as long as anybody wants it."""
    (wishes.add if does else wishes.discard)(who)
    state["camera"].renderConfigIndex = DEFERRED if wishes else FORWARD


def hang_lamps():
    cross = paint(32, lambda x, y: 0.03 if min(abs(x), abs(y)) < 0.07 or max(abs(x), abs(y)) > 0.85 else 1)
    for thing in children(SceneObject.Find("Things")):
        if thing.name == "Lamp":
            lamps.append(thing.sceneObject.GetComponentInChildren(Light))  # shines to all sides
            lamps.append(hang(thing.TransformPoint(Vector3(0, 3.3, 0)), Vector3(90, 0, 0), 130, 10, 22))
    for house in children(SceneObject.Find("Houses")):
        if house.name.startswith("House"):
            light = hang(house.TransformPoint(Vector3(-2, 2.2, 4.2)), Vector3(42, house.eulerAngles.y, 0), 80, 9, 30)
            light.cookie = cross
            lamps.append(light)
    together = SceneObject("Lamps").transform  # what is off while the player is in the wide land
    for lamp in lamps:
        lamp.transform.SetParent(together)
        lamp.sceneObject.SetActive(False)


def hang(place, angles, width, reach, strength):
    light = SceneObject("Evening Light").AddComponent(Light)
    light.type, light.spotAngle, light.innerSpotAngle = LightType.Spot, width, width * 0.6
    light.color, light.range, light.intensity = CANDLE, reach, strength
    light.shadows, light.shadowNearPlane = LightShadows.Soft, 0.4  # its own housing throws none
    light.transform.position, light.transform.eulerAngles = place, angles
    return light


def children(thing):
    return [thing.transform.GetChild(i) for i in range(thing.transform.childCount)]
