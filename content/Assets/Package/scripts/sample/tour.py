"""A tour that shows how the camera can move. T begins and ends it.

Each way is a camera mode, which begins wherever the one before has left the camera.
"""

from math import sin

from Engine import Camera, Object, Time
from Engine.Tweens import Ease, PathKind
from vosk_math import Vector3
from VoskEngine import (
    CameraAltarOpt,
    CameraDynamicMode,
    CameraHangUpMode,
    CameraManualMode,
    CameraModeState,
    CameraSandBoxMoveMode,
    CameraScaleMode,
    CameraSetPositionMode,
    CameraShake,
    CameraShakeMode,
    CameraTransverseOpt,
    PlotMoveMode,
)

from sample.picking import ground
from sample.steps import is_running, run, stop
from sample.telling import tell
from sample.travellers import add_travellers, camera_manager

ENTRY = {"group": "stories", "en": "A tour: how the camera moves", "zh": "镜头之旅", "key": "T"}

UP = Vector3(0, 1, 0)

tour = {"steps": None, "travellers": []}


def show():
    tour.update(travellers=add_travellers(), view=Camera.get_main().fieldOfView)
    tour["steps"] = run(go(camera_manager(), Camera.get_main().transform, *tour["travellers"]))


def is_over():
    return not is_running(tour["steps"])


def leave():
    stop(tour["steps"])
    camera_manager().ClearMode()
    Camera.get_main().fieldOfView = tour["view"]  # it has come near
    while tour["travellers"]:
        Object.Destroy(tour["travellers"].pop().body)


def go(manager, camera, one, other):
    """Each yield says for how many seconds something is seen."""
    tell("It follows somebody, and shakes when something heavy falls.")
    one.walk(ground(30, 13))
    manager.AddMode(CameraSandBoxMoveMode(one.body, Vector3(35, 0, 0), Vector3(0, -4.5, 6), 0.06, False))
    yield 4
    mode = CameraShakeMode()
    mode.modeName = "Shake"
    manager.AddPostMode(mode)
    shake = one.body.AddComponent(CameraShake)
    shake.duration, shake.shakeCounts, shake.shakeDistance = 1.5, 9, 0.3
    yield 3

    tell("It keeps two people in view.")
    other.walk(ground(36, 12))
    corners = Vector3(5, 5, -5), Vector3(40, 5, 25)
    tuning = [6, 0.6, 0.6, 0.4, 1, 0.4, 0.3, 0.3]
    manager.AddMode(CameraDynamicMode([one.body, other.body], Vector3(22, 15, -9), *corners, Vector3(1, 0, 0), Vector3(0, 0, 1), tuning))
    yield 5

    tell("It looks down on somebody, and comes back.")
    manager.AddMode(CameraAltarOpt(1.5, one.body.transform, 9))
    yield 3
    manager.ChangeModeState(CameraModeState.BeforeExit)
    yield 2

    tell("It slides to the side, comes near, and goes back.")
    manager.AddMode(CameraTransverseOpt(2, 6))
    yield 3
    manager.AddMode(CameraScaleMode([camera.position, other.body.transform.position + UP], [60, 30], 2, Vector3(0, 0, 0), 4))
    yield 3
    manager.ChangeModeState(CameraModeState.BeforeExit)
    yield 2

    tell("Somebody drags it, as with a stick.")
    place, angles = camera.position, camera.eulerAngles
    mode = CameraManualMode(place, angles, other.body.transform.position, [3, 40, 20, 6], [30, 30, 70, 30, 8, 25, 25, 1], 0.4)
    manager.AddMode(mode)
    end = Time.get_time() + 3
    while Time.get_time() < end:
        mode.UpdateRotate(Vector3(-0.4, 0.1, 0))
        yield 0

    tell("It rides on rails that a script lays.")
    manager.AddMode(CameraHangUpMode())
    rails = [camera.position + Vector3(3 * i, 2 * sin(i), 2 * i) for i in range(1, 4)]
    camera.TweenPath(rails, 3, PathKind.CatmullRom, Ease.InOutSine)
    yield 3

    tell("For a story it goes far away, through a black picture.")
    views = [camera.eulerAngles, Vector3(8, 60, 0)], [Vector3(0, -6, 9), Vector3(14, -3, 8)]
    story = PlotMoveMode(one.body, ground(66, 60) + UP * 4, *views, 3, Ease.InOutQuad, True, None, None)
    manager.AddMode(story)
    yield 2
    story.SetLeaveBlacking()
    yield 5
    manager.AddMode(CameraSetPositionMode(ground(30, 30) + UP * 12, Vector3(40, 200, 0), True))
    tell("Here the tour ends.")
    yield 1
    leave()  # the player moves the camera again
