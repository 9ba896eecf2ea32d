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
EVERYWHERE = True  # also in the wide land

WAY = [
    (690, 75, 250),
    (700, 38, 560),  # the lake
    (730, 40, 900),
    (850, 42, 1250),  # up the river
    (800, 48, 1480),
    (870, 80, 1640),
    (1090, 125, 1680),  # the mountains
    (1400, 125, 1620),
    (1660, 118, 1500),
    (1580, 118, 1280),
    (1400, 100, 1140),  # down along the road
    (1230, 95, 930),
    (1090, 102, 700),  # the chapel
    (890, 78, 480),
    (700, 60, 300),
]
SECONDS = 100

land = {"scene": None, "is wanted": False, "flight": None, "last": None}
switched_off = {}  # what was seen of each scene when it was left
resting = []


def show():
    land["is wanted"] = True
    if not land["scene"]:
        land["scene"] = AssetSystem.LoadSceneAsync("scenes/WideLand.json", True)
        land["scene"].Completed += arrive
    elif "WideLand" in switched_off:
        travel("WideLand")


def leave():
    land["is wanted"] = False
    if SceneManager.get_activeScene().name == "WideLand":
        travel("Sample")


def arrive(scene):
    """Who has gone back in the meantime stays there."""
    if land["is wanted"]:
        travel("WideLand")
    else:
        switch_off(SceneManager.GetSceneByName("WideLand"))


def travel(name):
    """Of the scene that is left nothing is seen or done until one comes back."""
    sample.offers.stop_all()
    Camera.get_main().transform.KillTweens()  # who is on the way to something does not arrive there
    switch_off(SceneManager.get_activeScene())
    for thing in switched_off.get(name, []):
        if thing.Exists():
            thing.SetActive(True)
    SceneManager.SetActiveScene(SceneManager.GetSceneByName(name))
    if name == "WideLand":
        # What scripts do in the village would be in vain here, unless they say EVERYWHERE.
        resting[:] = [function for function in sample.ticks if "EVERYWHERE" not in function.__globals__]
        sample.ticks[:] = [function for function in sample.ticks if function not in resting]
        fly()
    else:
        sample.ticks += resting


def switch_off(scene):
    things = switched_off[scene.name] = []
    for thing in scene.GetRootObjects():
        # What plays a story ends it here, and takes its people away.
        if thing.activeSelf and not is_everywhere(thing):
            thing.SetActive(False)
            things.append(thing)


def is_everywhere(thing):
    """Menus, and what makes the hour and the weather."""
    return thing.name == "UICamera" or thing.GetComponent(Canvas) or thing.GetComponent(Volume) and not thing.GetComponent(SceneLook)


def fly():
    start, *way = [Vector3(*place) for place in WAY]
    camera = Camera.get_main().transform
    camera.position = land["last"] = start
    camera.LookAt(way[0])
    land["flight"] = camera.TweenPath(way, SECONDS, PathKind.CatmullRom, Ease.Linear)


def tick(frame, now):
    """Where the camera was a moment ago tells where it looks."""
    if land["flight"] and land["flight"].isAlive:
        camera = Camera.get_main().transform
        way, land["last"] = camera.position - land["last"], camera.position
        if way.magnitude > 0:
            camera.LookAt(camera.position + way.normalized + Vector3(0, -0.08, 0))
