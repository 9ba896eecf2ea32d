"""A village by a lake, and whatever the other scripts of this folder do there.

A script takes part by the functions that it has, one or both: begin() runs once the village is there, tick(frame, now) every frame
from then on, with the length of the frame and the time of the game in seconds. One that fails is shown in the log and left out from
then on; the others go on. So a new file here, with these lines, is enough for a box that turns over the well:

    from sample.shapes import add_thing, coloured, make_box
    from vosk_math import Vector3


    def begin():
        global box
        box = add_thing("Box", make_box(1), coloured(0.9, 0.2, 0.1)).transform
        box.position = Vector3(21, 8, 5)


    def tick(frame, now):
        box.eulerAngles = Vector3(0, 90 * now, 0)

With an ENTRY a script stands in the menu: see offers.py. Those without one help the others.
"""

import sys
from importlib import import_module

import vosk_dlc
import xlog
from Ambrix import LogicConfig
from Ambrix.AssetBundles import AssetSystem
from Engine import SceneManager, Time
from stores import files_in

scripts = []
ticks = []


def begin(scene):
    if not scene.IsOk:
        xlog.error("The village cannot be shown.")
        return
    SceneManager.SetActiveScene(SceneManager.GetSceneByName("Sample"))
    for file in files_in("Assets/Package/scripts/sample"):
        if not file.startswith("_"):
            attempt(take_in, file[: -len(".py")])


def take_in(name):
    script = import_module("sample." + name)
    scripts.append(script)
    if hasattr(script, "begin"):
        script.begin()
    if hasattr(script, "tick"):
        ticks.append(script.tick)


def tick(frame, unscaled, now):
    """Runs every frame, with milliseconds: how long the frame lasts, in game time and on the clock, and what the clock says."""
    vosk_dlc.DownloaderTick()
    for function in ticks[:]:
        # One may have sent others to rest.
        if function in ticks and not attempt(function, frame / 1000, Time.get_time()):
            ticks.remove(function)


def attempt(function, *arguments):
    """Calls a function. What it raises is shown like any error that nobody catches."""
    try:
        function(*arguments)
        return True
    except Exception:
        sys.excepthook(*sys.exc_info())
        return False


def start():
    """Shows the village. A game of its own that only wants some of these scripts does without, as long as none of them needs it."""
    global scene
    import_module("sample.title")  # so that something is seen until the village is there
    # Loading goes on in the background. What it answers is held for as long as the scene is shown; scene.Release() gives it back.
    scene = AssetSystem.LoadSceneAsync("scenes/Sample.json", True)  # True: beside the open scenes, not in their place
    scene.Completed += begin
    LogicConfig.set_LogicTick(tick)
    LogicConfig.set_LogicDestroy(lambda: xlog.info("The village is left."))
