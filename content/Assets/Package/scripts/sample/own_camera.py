"""The camera circles a house.

This script controls the camera with its own camera mode.
"""

from Engine import Time
from vosk_math import Vector3
from VoskEngine import CameraModeState, CameraPythonMode, CameraUtils

from sample.travellers import get_camera_manager

ENTRY = {"group": "stories", "en": "Circle a house", "zh": "绕屋一周", "position": (-4.4, 17, 3.6), "rotation": (38, 50)}

CENTER, UP = Vector3(8, 5, 14), Vector3(0, 1, 0)
SPEED = 20  # degrees per second


def show():
    """Adds a camera mode that calculates the view in every frame."""
    mode = CameraPythonMode()
    mode.modeName = "Around"

    def enter(current_view):
        mode.CreateModeVirtualCamera()
        mode.modeVirtualCamera.UpdateVirtualCamera(current_view)
        mode.modeState = CameraModeState.Update

    def update(current_view):
        view, angle = mode.modeVirtualCamera.transform, SPEED * Time.get_deltaTime()
        view.position = CameraUtils.CalculateCamerRotateAroundPosition(current_view.position, CENTER, UP, angle)
        view.eulerAngles = CameraUtils.CalculateCamerRotateAroundRotation(current_view.rotation, UP, angle)

    mode.enterCallback, mode.updateCallback = enter, update
    get_camera_manager().AddMode(mode)


def leave():
    get_camera_manager().ClearMode()
