"""A tour of the camera movements. Press T to start or end it.

Each movement is a camera mode that starts at the current view of the camera.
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

from sample.cameras import add_travelers, get_camera_manager
from sample.coroutines import is_running, run, stop
from sample.messages import show_message
from sample.picking import find_ground

ENTRY = {"group": "stories", "en": "Camera tour", "zh": "镜头之旅", "key": "T"}

UP = Vector3(0, 1, 0)

state = {"steps": None, "travelers": []}


def show():
    state.update(travelers=add_travelers(), field_of_view=Camera.get_main().fieldOfView)
    state["steps"] = run(run_tour(get_camera_manager(), Camera.get_main().transform, *state["travelers"]))


def is_over():
    return not is_running(state["steps"])


def leave():
    stop(state["steps"])
    get_camera_manager().ClearMode()
    Camera.get_main().fieldOfView = state["field_of_view"]  # Some modes change the field of view.
    while state["travelers"]:
        Object.Destroy(state["travelers"].pop().body)


def run_tour(manager, camera, first, second):
    """Runs the tour. Each yield returns the seconds until the next step."""
    show_message("The camera follows a person and shakes when something heavy falls.")
    first.walk_to(find_ground(30, 13))
    manager.AddMode(CameraSandBoxMoveMode(first.body, Vector3(35, 0, 0), Vector3(0, -4.5, 6), 0.06, False))
    yield 4
    mode = CameraShakeMode()
    mode.modeName = "Shake"
    manager.AddPostMode(mode)
    shake = first.body.AddComponent(CameraShake)
    shake.duration, shake.shakeCounts, shake.shakeDistance = 1.5, 9, 0.3
    yield 3

    show_message("The camera keeps two people in view.")
    second.walk_to(find_ground(36, 12))
    corners = Vector3(5, 5, -5), Vector3(40, 5, 25)
    tuning = [6, 0.6, 0.6, 0.4, 1, 0.4, 0.3, 0.3]
    manager.AddMode(
        CameraDynamicMode([first.body, second.body], Vector3(22, 15, -9), *corners, Vector3(1, 0, 0), Vector3(0, 0, 1), tuning)
    )
    yield 5

    show_message("The camera looks down on a person and returns.")
    manager.AddMode(CameraAltarOpt(1.5, first.body.transform, 9))
    yield 3
    manager.ChangeModeState(CameraModeState.BeforeExit)
    yield 2

    show_message("The camera moves sideways, zooms in and returns.")
    manager.AddMode(CameraTransverseOpt(2, 6))
    yield 3
    manager.AddMode(CameraScaleMode([camera.position, second.body.transform.position + UP], [60, 30], 2, Vector3(0, 0, 0), 4))
    yield 3
    manager.ChangeModeState(CameraModeState.BeforeExit)
    yield 2

    show_message("The camera turns like it does with a gamepad stick.")
    position, angles = camera.position, camera.eulerAngles
    mode = CameraManualMode(
        position, angles, second.body.transform.position, [3, 40, 20, 6], [30, 30, 70, 30, 8, 25, 25, 1], 0.4
    )
    manager.AddMode(mode)
    end = Time.get_time() + 3
    while Time.get_time() < end:
        mode.UpdateRotate(Vector3(-0.4, 0.1, 0))
        yield 0

    show_message("The camera follows a path from a script.")
    manager.AddMode(CameraHangUpMode())
    rails = [camera.position + Vector3(3 * i, 2 * sin(i), 2 * i) for i in range(1, 4)]
    camera.TweenPath(rails, 3, PathKind.CatmullRom, Ease.InOutSine)
    yield 3

    show_message("The camera fades to black and moves to a distant place.")
    views = [camera.eulerAngles, Vector3(8, 60, 0)], [Vector3(0, -6, 9), Vector3(14, -3, 8)]
    story = PlotMoveMode(first.body, find_ground(66, 60) + UP * 4, *views, 3, Ease.InOutQuad, True, None, None)
    manager.AddMode(story)
    yield 2
    story.SetLeaveBlacking()
    yield 5
    manager.AddMode(CameraSetPositionMode(find_ground(30, 30) + UP * 12, Vector3(40, 200, 0), True))
    show_message("The tour is over.")
    yield 1
    leave()  # returns the camera to the player
