"""Press L to visit an open world of 2 x 2 km and fly four kilometers over it. Press L again to return to the village.

The terrain is not part of the scene. The heights and colors of each tile load from files when the camera comes near.
"""

from Ambrix.AssetBundles import AssetSystem
from Engine import Camera, SceneLook, SceneManager
from Engine.Rendering import Volume
from Engine.Tweens import Ease, PathKind
from Engine.UI import Canvas
from vosk_math import Vector3

import sample

ENTRY = {"group": "nature", "en": "Visit the open world", "zh": "探索开放世界", "key": "L"}
EVERYWHERE = True  # also in the open world

FLIGHT_PATH = [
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
FLIGHT_TIME = 100  # seconds

state = {"scene": None, "is_requested": False, "flight": None, "last_position": None}
disabled_objects = {}  # the objects that were disabled in each scene
paused_ticks = []


def begin():
    SceneManager.add_SceneLoaded(on_scene_loaded)


def show():
    state["is_requested"] = True
    if not state["scene"]:
        state["scene"] = AssetSystem.LoadSceneAsync("scenes/WideLand.json", True)
        state["scene"].Completed += on_wide_land_loaded
    elif "WideLand" in disabled_objects:
        travel(to_wide_land=True)


def leave():
    state["is_requested"] = False
    if is_active():
        travel(to_wide_land=False)


def on_wide_land_loaded(scene):
    """Switches to the open world when it has loaded, unless the player has returned in the meantime."""
    if state["is_requested"]:
        travel(to_wide_land=True)
    else:
        disable_scene(SceneManager.GetSceneByName("WideLand"))


def is_active():
    return SceneManager.get_activeScene().name == "WideLand"


def on_scene_loaded(scene, mode):
    """Disables scenes of the village that finish loading while the player is in the open world."""
    if is_active():
        disable_scene(scene)


def travel(to_wide_land):
    """Switches between the village and the open world. The objects of the scenes that the player leaves are disabled."""
    sample.offers.stop_local_scripts()
    Camera.get_main().transform.KillTweens()  # Cancel a flight to a menu entry.
    for scene in get_scenes(of_wide_land=not to_wide_land):
        disable_scene(scene)
    for scene in get_scenes(of_wide_land=to_wide_land):
        enable_scene(scene)
    SceneManager.SetActiveScene(SceneManager.GetSceneByName("WideLand" if to_wide_land else "Sample"))
    if to_wide_land:
        # Scripts only run in the open world if they define EVERYWHERE.
        paused_ticks[:] = [function for function in sample.ticks if "EVERYWHERE" not in function.__globals__]
        sample.ticks[:] = [function for function in sample.ticks if function not in paused_ticks]
        start_flight()
    else:
        sample.ticks += paused_ticks


def get_scenes(of_wide_land):
    """Returns the open scenes of the open world or of the village. The start scene has no name and always stays enabled."""
    open_scenes = [SceneManager.GetSceneAt(index) for index in range(SceneManager.get_sceneCount())]
    return [scene for scene in open_scenes if scene.name and (scene.name == "WideLand") == of_wide_land]


def disable_scene(scene):
    objects = disabled_objects[scene.name] = []
    for item in scene.GetRootObjects():
        # Disabling a cutscene's player ends the cutscene and removes its characters.
        if item.activeSelf and not is_everywhere(item):
            item.SetActive(False)
            objects.append(item)


def enable_scene(scene):
    for item in disabled_objects.get(scene.name, []):
        if item.Exists():
            item.SetActive(True)


def is_everywhere(item):
    """Returns whether an object is needed in all scenes: the user interface and the volumes for the time of day and the
    weather."""
    return (
        item.name == "UICamera" or item.GetComponent(Canvas) or item.GetComponent(Volume) and not item.GetComponent(SceneLook)
    )


def start_flight():
    start, *path = [Vector3(*position) for position in FLIGHT_PATH]
    camera = Camera.get_main().transform
    camera.position = state["last_position"] = start
    camera.LookAt(path[0])
    state["flight"] = camera.TweenPath(path, FLIGHT_TIME, PathKind.CatmullRom, Ease.Linear)


def tick(frame, now):
    """Turns the camera in its direction of movement."""
    if state["flight"] and state["flight"].isAlive:
        camera = Camera.get_main().transform
        movement, state["last_position"] = camera.position - state["last_position"], camera.position
        if movement.magnitude > 0:
            camera.LookAt(camera.position + movement.normalized + Vector3(0, -0.08, 0))
