"""What the village has after dark: day.py switches it on.

In the evening the camera renders the deferred way, the second of the pipeline's configurations: there many lamps cost little. Street
lamps then throw shadows, windows throw their crosses onto the ground, and a lantern shines through coloured glass.
"""

from math import atan2, hypot, pi

from Engine import (
    Camera,
    Color,
    Light,
    LightShadows,
    LightType,
    Material,
    MeshFilter,
    MeshRenderer,
    SceneObject,
    Shader,
    Texture2D,
)
from NimbraRenderer import NimbraAdditionalCameraData
from vosk_math import Vector3

from sample.balloons import make_basket

FORWARD, DEFERRED = 0, 1  # places in the list of content/pipeline/Pipeline.json
CANDLE = Color(1, 0.66, 0.34)

box = make_basket()
box.vertices = [point * (1 / 0.32) for point in box.vertices]  # its sides are 1 long

evening = []  # the lamps and things of the evening, made when it first comes
panes = []


def light_up(dark):
    """Nothing happens when it is so already."""
    if dark == (bool(evening) and evening[0].activeSelf):
        return
    if not evening:
        build_evening()
    for thing in evening:
        thing.SetActive(dark)
    panes[0].SetColor("_EmissionColor", CANDLE if dark else Color.get_black())
    Camera.get_main().GetComponent(NimbraAdditionalCameraData).renderConfigIndex = DEFERRED if dark else FORWARD


def build_evening():
    cross = paint(32, lambda x, y: 0.03 if min(abs(x), abs(y)) < 0.07 or max(abs(x), abs(y)) > 0.85 else 1)
    things = SceneObject.Find("Things").transform
    for i in range(things.childCount):
        thing = things.GetChild(i)
        if thing.name == "Lamp":
            lamp(thing.TransformPoint(Vector3(0, 3.3, 0)), Vector3(90, 0, 0), 130, 10, 22)
    houses = SceneObject.Find("Houses").transform
    for i in range(houses.childCount):
        house = houses.GetChild(i)
        if house.name.startswith("House"):
            turn = house.eulerAngles.y
            light = lamp(house.TransformPoint(Vector3(-2, 2.2, 4.2)), Vector3(42, turn, 0), 80, 9, 30)
            light.cookie = cross
            panes[:] = [house.Find("Glass").GetComponent(MeshRenderer).sharedMaterial]
    stained_glass(Vector3(16.5, 0, 3))
    ring(Vector3(24, 0, 6.5))


def lamp(place, angles, width, reach, strength):
    light = SceneObject("Evening Light").AddComponent(Light)
    light.type, light.spotAngle, light.innerSpotAngle = LightType.Spot, width, width * 0.6
    light.color, light.range, light.intensity = CANDLE, reach, strength
    light.shadows, light.shadowNearPlane = LightShadows.Soft, 0.4  # its own housing throws none
    light.transform.position, light.transform.eulerAngles = place, angles
    evening.append(light.sceneObject)
    return light


def stained_glass(place):
    """Three coloured panes with a lantern behind them."""
    ground = ground_at(place)
    for i, colour in enumerate((Color(0.9, 0.06, 0.04, 0.9), Color(0.95, 0.7, 0.05, 0.9), Color(0.05, 0.25, 0.95, 0.9))):
        pane = SceneObject("Pane")
        pane.AddComponent(MeshFilter).sharedMesh = box
        glass = Material(Shader.Find("Objects/Transparent"))
        glass.color = colour
        pane.AddComponent(MeshRenderer).sharedMaterial = glass
        pane.transform.position = ground + Vector3(0.75 * (i - 1), 1.3, 0)
        pane.transform.localScale = Vector3(0.7, 1.4, 0.03)
        evening.append(pane)
    lamp(ground + Vector3(0, 2.4, 1.6), Vector3(38, 180, 0), 85, 11, 50).color = Color.get_white()


def ring(place):
    """A ring of chalk around the well: a decal, which only the deferred way shows."""
    chalk = Material(Shader.Find("Objects/Decal"))
    chalk.SetTexture("_BaseMap", paint(128, lambda x, y: 1, star))
    decal = SceneObject("Chalk")
    decal.AddComponent(MeshFilter).sharedMesh = box
    decal.AddComponent(MeshRenderer).sharedMaterial = chalk
    decal.transform.position = ground_at(place)
    decal.transform.localScale = Vector3(6.5, 2, 6.5)
    evening.append(decal)


def star(x, y):
    away, angle = hypot(x, y), atan2(y, x) / pi * 4
    return 0.8 if 0.9 < away < 0.97 or 0.55 < away < 0.86 - 0.6 * abs(angle - round(angle)) else 0


def paint(size, brightness, opacity=lambda x, y: 1):
    """A picture from functions of places between -1 and 1."""
    places = [(2 * (i + 0.5) / size) - 1 for i in range(size)]
    picture = Texture2D(size, size)
    picture.SetPixels([Color(*[brightness(x, y)] * 3, opacity(x, y)) for y in places for x in places])
    picture.Apply()
    return picture


def ground_at(place):
    """The place at the height of the nearest thing that stands on the ground."""
    things = SceneObject.Find("Things").transform
    feet = [things.GetChild(i).position for i in range(things.childCount)]
    nearest = min(feet, key=lambda foot: hypot(foot.x - place.x, foot.z - place.z))
    return Vector3(place.x, nearest.y, place.z)
