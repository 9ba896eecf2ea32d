"""The camera goes around a house.

Only this script moves it: it has a camera mode of its own.
"""

from Engine import Time
from vosk_math import Vector3
from VoskEngine import CameraModeState, CameraPythonMode, CameraUtils

from sample.travellers import camera_manager

ENTRY = {"group": "stories", "en": "Around a house", "zh": "绕屋一周", "place": (-4.4, 17, 3.6), "turn": (38, 50)}

CENTRE, UP = Vector3(8, 5, 14), Vector3(0, 1, 0)
SPEED = 20  # degrees in a second


def show():
    """The mode is asked for its view when it begins and in every frame."""
    mode = CameraPythonMode()
    mode.modeName = "Around"

    def enter(live):
        mode.CreateModeVirtualCamera()
        mode.modeVirtualCamera.UpdateVirtualCamera(live)
        mode.modeState = CameraModeState.Update

    def update(live):
        view, angle = mode.modeVirtualCamera.transform, SPEED * Time.get_deltaTime()
        view.position = CameraUtils.CalculateCamerRotateAroundPosition(live.position, CENTRE, UP, angle)
        view.eulerAngles = CameraUtils.CalculateCamerRotateAroundRotation(live.rotation, UP, angle)

    mode.enterCallback, mode.updateCallback = enter, update
    camera_manager().AddMode(mode)


def leave():
    camera_manager().ClearMode()
