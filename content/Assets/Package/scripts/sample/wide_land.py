"""L leads to a land of 2 x 2 km and flies four kilometres over it. Another L leads back to the village.

The ground there is not in the scene. Its heights and its colours come from files, for each piece when the camera comes near.
"""

from Ambrix.AssetBundles import AssetSystem
from Engine import Camera, SceneLook, SceneManager
from Engine.Rendering import Volume
from Engine.Tweens import Ease, PathKind
from Engine.UI import Canvas
from vosk_math import Vector3

import sample

ENTRY = {"group": "nature", "en": "A wide land", "zh": "辽阔大地", "key": "L"}

WAY = [
    (690, 75, 250),
    (700, 38, 560),  # the lake
    (730, 40, 900),
    (850, 42, 1250),  # up the river
    (800, 46, 1550),
    (720, 66, 1850),
    (1050, 130, 1930),
    (1400, 125, 1750),  # the mountains
    (1560, 100, 1480),
    (1400, 95, 1180),  # down along the road
    (1230, 95, 930),
    (1090, 102, 700),  # the chapel
    (880, 50, 480),
]
SECONDS = 100

# The scripts that go on in the land. What others do in the village would be in vain there.
EVERYWHERE = ["sample." + name for name in ("flight", "menu", "plates", "quality", "signs", "sounds", "telling", "wide_land")]

scene = None
switched_off = {}  # what was seen of each scene when it was left
resting = []
flight = None


def tick(frame, now):
    if flight and flight.isAlive:
        look_ahead(Camera.get_main().transform)


def show():
    """Goes there, or back."""
    global scene
    if not scene:
        scene = AssetSystem.LoadSceneAsync("scenes/WideLand.json", True)
        scene.Completed += lambda loaded: travel("WideLand")
    elif switched_off:
        travel("WideLand")


def leave():
    if SceneManager.get_activeScene().name == "WideLand":
        travel("Sample")


def travel(name):
    """Of the scene that is left nothing is seen or done until one comes back."""
    here = SceneManager.get_activeScene()
    switched_off[here.name] = [thing for thing in here.GetRootObjects() if thing.activeSelf and not is_everywhere(thing)]
    for thing in switched_off[here.name]:
        thing.SetActive(False)
    for thing in switched_off.get(name, []):
        if thing.Exists():
            thing.SetActive(True)
    SceneManager.SetActiveScene(SceneManager.GetSceneByName(name))
    if name == "WideLand":
        resting[:] = [function for function in sample.ticks if function.__module__ not in EVERYWHERE]
        sample.ticks[:] = [function for function in sample.ticks if function not in resting]
        fly()
    else:
        sample.ticks += resting
        flight.Kill()


def is_everywhere(thing):
    """Menus, and what makes the hour and the weather."""
    return thing.name == "UICamera" or thing.GetComponent(Canvas) or thing.GetComponent(Volume) and not thing.GetComponent(SceneLook)


def fly():
    global flight
    start, *way = [Vector3(*place) for place in WAY]
    camera = Camera.get_main().transform
    camera.position = start
    camera.LookAt(way[0])
    flight = camera.TweenPath(way, SECONDS, PathKind.CatmullRom, Ease.Linear)


def look_ahead(camera):
    """Where it was a moment ago tells where it goes."""
    global last
    way = camera.position - last
    last = camera.position
    if way.magnitude > 0:
        camera.LookAt(camera.position + way.normalized + Vector3(0, -0.08, 0))


last = Vector3(*WAY[0])
