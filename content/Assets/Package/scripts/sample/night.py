"""The lamps of the village. day.py turns them on after dark.

In the evening the camera uses the deferred renderer, the second configuration of the pipeline, in which many lights cost
little. The street lamps then cast shadows, and the windows cast light with the pattern of their frames.
"""

from Engine import Camera, Color, Light, LightShadows, LightType, SceneObject
from NimbraRenderer import NimbraAdditionalCameraData
from vosk_math import Vector3

from sample.pictures import paint

FORWARD, DEFERRED = 0, 1  # indices of the configurations in content/pipeline/Pipeline.json
CANDLE = Color(1, 0.66, 0.34)

lamps = []
state = {"is_dark": False}
deferred_users = set()  # the scripts that currently need the deferred renderer


def begin():
    """Adds the lamps. Stores the camera, which cannot be found while the player is in the open world."""
    state["camera"] = Camera.get_main().GetComponent(NimbraAdditionalCameraData)
    add_lamps()


def set_lamps(is_dark):
    """Turns the lamps on or off."""
    if is_dark == state["is_dark"]:
        return
    state["is_dark"] = is_dark
    for lamp in lamps:
        lamp.sceneObject.SetActive(is_dark)
    render_deferred("night", is_dark)


def render_deferred(user, is_needed):
    """Uses the deferred renderer as long as any script needs it."""
    (deferred_users.add if is_needed else deferred_users.discard)(user)
    state["camera"].renderConfigIndex = DEFERRED if deferred_users else FORWARD


def add_lamps():
    window_pattern = paint(32, lambda x, y: 0.03 if min(abs(x), abs(y)) < 0.07 or max(abs(x), abs(y)) > 0.85 else 1)
    for item in get_children(SceneObject.Find("Things")):
        if item.name == "Lamp":
            lamps.append(item.sceneObject.GetComponentInChildren(Light))  # a point light
            lamps.append(add_spot_light(item.TransformPoint(Vector3(0, 3.3, 0)), Vector3(90, 0, 0), 130, 10, 22))
    for house in get_children(SceneObject.Find("Houses")):
        if house.name.startswith("House"):
            light = add_spot_light(house.TransformPoint(Vector3(-2, 2.2, 4.2)), Vector3(42, house.eulerAngles.y, 0), 80, 9, 30)
            light.cookie = window_pattern
            lamps.append(light)
    parent = SceneObject("Lamps").transform  # The parent object is disabled while the player is in the open world.
    for lamp in lamps:
        lamp.transform.SetParent(parent)
        lamp.sceneObject.SetActive(False)


def add_spot_light(position, angles, angle, range, intensity):
    light = SceneObject("Evening Light").AddComponent(Light)
    light.type, light.spotAngle, light.innerSpotAngle = LightType.Spot, angle, angle * 0.6
    light.color, light.range, light.intensity = CANDLE, range, intensity
    light.shadows, light.shadowNearPlane = LightShadows.Soft, 0.4  # The light starts outside the lamp's own housing.
    light.transform.position, light.transform.eulerAngles = position, angles
    return light


def get_children(item):
    return [item.transform.GetChild(i) for i in range(item.transform.childCount)]
