"""A village by a lake. Each script in this directory adds something to it.

A script can have two functions: begin() runs once when the village has loaded, and tick(frame, now) runs in every frame after
that. "frame" is the duration of the frame and "now" the game time, both in seconds. If a function fails, the error is logged
and that function is not called again. For example, a new file with these lines adds a box that rotates above the well:

    from sample.shapes import add_object, make_box, make_material
    from vosk_math import Vector3


    def begin():
        global box
        box = add_object("Box", make_box(1), make_material(0.9, 0.2, 0.1)).transform
        box.position = Vector3(21, 8, 5)


    def tick(frame, now):
        box.eulerAngles = Vector3(0, 90 * now, 0)

Scripts with an ENTRY are listed in the menu: see offers.py. The others contain shared functions.
"""

import sys
from importlib import import_module

import vosk_dlc
import xlog
from Ambrix import LogicConfig
from Ambrix.AssetBundles import AssetSystem
from Engine import SceneManager, Time
from stores import list_files

scripts = []
ticks = []


def begin(scene):
    if not scene.IsOk:
        xlog.error("The village cannot be loaded.")
        return
    SceneManager.SetActiveScene(SceneManager.GetSceneByName("Sample"))
    for file in list_files("Assets/Package/scripts/sample"):
        if not file.startswith("_"):
            call_safely(load_script, file[: -len(".py")])


def load_script(name):
    script = import_module("sample." + name)
    scripts.append(script)
    if hasattr(script, "begin"):
        script.begin()
    if hasattr(script, "tick"):
        ticks.append(script.tick)


def tick(frame, unscaled, now):
    """Runs in every frame. All arguments are in milliseconds: the game time and the real time since the last frame, and the
    total real time."""
    vosk_dlc.DownloaderTick()
    for function in ticks[:]:
        # An earlier function may have removed this one.
        if function in ticks and not call_safely(function, frame / 1000, Time.get_time()):
            ticks.remove(function)


def call_safely(function, *arguments):
    """Calls a function and returns whether it succeeded. Exceptions are logged."""
    try:
        function(*arguments)
        return True
    except Exception:
        sys.excepthook(*sys.exc_info())
        return False


def start():
    """Shows the village. Your own game can use single scripts without calling this function, except for scripts that need the
    village."""
    global scene
    import_module("sample.title")  # shows the title while the village loads
    # The scene loads in the background. Keep its handle as long as the scene is shown; scene.Release() unloads it.
    scene = AssetSystem.LoadSceneAsync("scenes/Sample.json", True)  # True keeps the other scenes open
    scene.Completed += begin
    LogicConfig.set_LogicTick(tick)
    LogicConfig.set_LogicDestroy(lambda: xlog.info("The village is closed."))
