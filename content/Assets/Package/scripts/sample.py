"""A village by a lake, over which balloons drift. W, A, S, D, Q and E move the camera, the arrow keys turn it."""

import vosk_dlc
import xlog
from Ambrix import LogicConfig
from Ambrix.AssetBundles import AssetSystem
from balloons import Balloon, paint
from Engine import Camera, Input, KeyCode, Space
from vosk_math import Vector3

balloons = []


def begin(scene):
    if not scene.IsOk:
        xlog.error("The village cannot be shown.")
        return
    balloons.append(Balloon(Vector3(-8, 16, -8), 2.6, paint(0.8, 0.13, 0.1)))
    balloons.append(Balloon(Vector3(6, 20, 4), 2.4, paint(0.1, 0.3, 0.65)))
    balloons.append(Balloon(Vector3(-16, 24, 20), 2.8, paint(0.9, 0.55, 0.08)))


def pressed(there, back):
    return Input.GetKey(there) - Input.GetKey(back)


def fly(camera, seconds):
    way = Vector3(pressed(KeyCode.D, KeyCode.A), pressed(KeyCode.E, KeyCode.Q), pressed(KeyCode.W, KeyCode.S))
    camera.Translate(way * 8 * seconds)
    camera.Rotate(Vector3(0, pressed(KeyCode.RightArrow, KeyCode.LeftArrow) * 60 * seconds, 0), Space.World)


def tick(frame, unscaled, now):
    """Runs every frame, with milliseconds: how long the frame lasts, in game time and on the clock, and what time it is."""
    vosk_dlc.DownloaderTick()
    for balloon in balloons:
        balloon.drift(now / 1000)
    camera = Camera.get_main()
    if camera:
        fly(camera.transform, frame / 1000)


# Loading goes on in the background. What it answers is held for as long as the scene is shown; scene.Release() gives it back.
scene = AssetSystem.LoadSceneAsync("scenes/Sample.json", True)  # True: beside the open scenes, not in their place
scene.Completed += begin

LogicConfig.set_LogicTick(tick)
LogicConfig.set_LogicDestroy(lambda: xlog.info("The balloons land."))
