"""The camera shows a fight over a shoulder, and then from the side."""

from Engine import Camera, Object
from vosk_math import Quaternion, Vector3
from VoskEngine import CameraCinemachineMode, CombatCameraHelper

from sample import duel
from sample.fighter import Fighter
from sample.picking import ground
from sample.steps import run, stop
from sample.travellers import camera_manager

ENTRY = {"group": "stories", "en": "A fight, from two sides", "zh": "战斗镜头", "place": (8, 9, -8), "turn": (20, 25)}

PLACE = 16, 1.5  # on the grass, where nobody walks by
HEADING = 330  # degrees: where the first fighter looks
SHOT = "cameras/Duel.json|{}||0|1||1|0|0"  # as an animation gives it: the file, the view, and how it follows

fight = {"people": [], "steps": None}


def show():
    fight["steps"] = run(fight_on())


def leave():
    stop(fight["steps"])
    if fight["people"]:
        helper().ResetCinemaCamera(fight["people"][0])
    camera_manager().ClearMode()
    remove_people()


def remove_people():
    while fight["people"]:
        Object.Destroy(fight["people"].pop())


def helper():
    camera = Camera.get_main().sceneObject
    return camera.GetComponent(CombatCameraHelper) or camera.AddComponent(CombatCameraHelper)


def fight_on():
    """One fight after the other. Each yield says after how many seconds it goes on."""
    place, half = ground(*PLACE), Quaternion.Euler(0, HEADING, 0) * Vector3(0, 0, duel.REACH / 2)
    mode = CameraCinemachineMode(Camera.get_main())
    helper().CreateDefaultCamera(place + Vector3(-2, 3, -7), Quaternion.Euler(15, 15, 0), HEADING, place)
    while True:
        fighters = Fighter("Smith", place - half, place), Fighter("Weaver", place + half, place)
        one, other = fight["people"] = [fighter.body for fighter in fighters]
        mode.UpdateArgs(SHOT.format("Over the shoulder"), place, [other], one)
        camera_manager().AddMode(mode)
        while not all(fighter.is_ready for fighter in fighters):
            yield 0
        for step, pause in enumerate(duel.fight(*fighters)):
            if step == 4:  # after the first blow
                mode.UpdateArgs(SHOT.format("Side"), place, [other], one)
                mode.LoadAndSetActiveCam()
            yield pause
        yield 4
        remove_people()
