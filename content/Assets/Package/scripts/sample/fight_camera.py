"""The camera of a fight: first over a shoulder, then from the side. Both views come from a file, cameras/Duel.json."""

from Engine import Camera, Object
from vosk_math import Quaternion, Vector3
from VoskEngine import CameraCinemachineMode, CombatCameraHelper

from sample.steps import run, stop
from sample.travellers import add_travellers, camera_manager

ENTRY = {"group": "stories", "en": "A fight, from two sides", "zh": "战斗镜头", "place": (8, 9, -8), "turn": (20, 25)}

fight = {}


def show():
    fight["people"] = [person.body for person in add_travellers()]
    fight["steps"] = run(film(*fight["people"]))


def leave():
    stop(fight["steps"])
    helper().ResetCinemaCamera(fight["people"][0])
    camera_manager().ClearMode()
    for person in fight["people"]:
        Object.Destroy(person)


def helper():
    camera = Camera.get_main().sceneObject
    return camera.GetComponent(CombatCameraHelper) or camera.AddComponent(CombatCameraHelper)


def film(one, other):
    place = one.transform.position
    helper().CreateDefaultCamera(place + Vector3(0, 9, -12), Quaternion.Euler(35, 0, 0), 30, place)
    mode = CameraCinemachineMode(Camera.get_main())
    order = "cameras/Duel.json|{}||0|1||1|0|0"  # as an animation gives it: the file, the view, and how it follows
    mode.UpdateArgs(order.format("Over the shoulder"), place, [other], one)
    camera_manager().AddMode(mode)
    yield 4
    mode.UpdateArgs(order.format("Side"), place, [other], one)
    mode.LoadAndSetActiveCam()
