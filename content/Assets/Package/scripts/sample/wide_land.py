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


def begin():
    SceneManager.add_SceneLoaded(come)


def show():
    land["is wanted"] = True
    if not land["scene"]:
        land["scene"] = AssetSystem.LoadSceneAsync("scenes/WideLand.json", True)
        land["scene"].Completed += arrive
    elif "WideLand" in switched_off:
        travel(to_land=True)


def leave():
    land["is wanted"] = False
    if is_there():
        travel(to_land=False)


def arrive(scene):
    """Who has gone back in the meantime stays there."""
    if land["is wanted"]:
        travel(to_land=True)
    else:
        switch_off(SceneManager.GetSceneByName("WideLand"))


def is_there():
    return SceneManager.get_activeScene().name == "WideLand"


def come(scene, mode):
    """What was still on its way to the village when that was left waits there."""
    if is_there():
        switch_off(scene)


def travel(to_land):
    """Of the scenes that are left, the village and what lies around it, nothing is seen or done until one comes back."""
    sample.offers.stop_all()
    Camera.get_main().transform.KillTweens()  # who is on the way to something does not arrive there
    for scene in scenes(of_land=not to_land):
        switch_off(scene)
    for scene in scenes(of_land=to_land):
        switch_on(scene)
    SceneManager.SetActiveScene(SceneManager.GetSceneByName("WideLand" if to_land else "Sample"))
    if to_land:
        # What scripts do in the village would be in vain here, unless they say EVERYWHERE.
        resting[:] = [function for function in sample.ticks if "EVERYWHERE" not in function.__globals__]
        sample.ticks[:] = [function for function in sample.ticks if function not in resting]
        fly()
    else:
        sample.ticks += resting


def scenes(of_land):
    """The open ones of the land, or those of the village. What came before both is in one without a name, and stays."""
    opened = [SceneManager.GetSceneAt(number) for number in range(SceneManager.get_sceneCount())]
    return [scene for scene in opened if scene.name and (scene.name == "WideLand") == of_land]


def switch_off(scene):
    things = switched_off[scene.name] = []
    for thing in scene.GetRootObjects():
        # What plays a story ends it here, and takes its people away.
        if thing.activeSelf and not is_everywhere(thing):
            thing.SetActive(False)
            things.append(thing)


def switch_on(scene):
    for thing in switched_off.get(scene.name, []):
        if thing.Exists():
            thing.SetActive(True)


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
