"""The camera shows a fight, first over a shoulder and then from the side."""

from Engine import Camera, Object
from vosk_math import Quaternion, Vector3
from VoskEngine import CameraCinemachineMode, CombatCameraHelper

from sample import duel
from sample.fighter import Fighter
from sample.picking import find_ground
from sample.steps import run, stop
from sample.travellers import get_camera_manager

ENTRY = {"group": "stories", "en": "A fight from two angles", "zh": "战斗镜头", "position": (8, 9, -8), "rotation": (20, 25)}

POSITION = 16, 1.5  # on the grass, away from the other people
HEADING = 330  # the direction of the first fighter in degrees
SHOT = "cameras/Duel.json|{}||0|1||1|0|0"  # the format of animation events: the file, the view and the options for following

state = {"people": [], "steps": None}


def show():
    state["steps"] = run(run_fights())


def leave():
    stop(state["steps"])
    if state["people"]:
        get_camera_helper().ResetCinemaCamera(state["people"][0])
    get_camera_manager().ClearMode()
    remove_people()


def remove_people():
    while state["people"]:
        Object.Destroy(state["people"].pop())


def get_camera_helper():
    camera = Camera.get_main().sceneObject
    return camera.GetComponent(CombatCameraHelper) or camera.AddComponent(CombatCameraHelper)


def run_fights():
    """Runs one fight after another. Each yield returns the seconds until the next step."""
    center, offset = find_ground(*POSITION), Quaternion.Euler(0, HEADING, 0) * Vector3(0, 0, duel.FIGHT_DISTANCE / 2)
    mode = CameraCinemachineMode(Camera.get_main())
    get_camera_helper().CreateDefaultCamera(center + Vector3(-2, 3, -7), Quaternion.Euler(15, 15, 0), HEADING, center)
    while True:
        fighters = Fighter("Smith", center - offset, center), Fighter("Weaver", center + offset, center)
        first, second = state["people"] = [fighter.body for fighter in fighters]
        mode.UpdateArgs(SHOT.format("Over the shoulder"), center, [second], first)
        get_camera_manager().AddMode(mode)
        while not all(fighter.is_ready for fighter in fighters):
            yield 0
        for step, pause in enumerate(duel.fight(*fighters)):
            if step == 4:  # after the first attack
                mode.UpdateArgs(SHOT.format("Side"), center, [second], first)
                mode.LoadAndSetActiveCam()
            yield pause
        yield 4
        remove_people()
