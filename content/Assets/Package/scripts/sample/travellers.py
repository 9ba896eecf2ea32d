"""Two people for cameras to follow, and access to the manager of the main camera."""

from Engine import Camera
from VoskEngine import CameraManager

from sample.people import Walker
from sample.picking import find_ground


def add_travellers():
    first, second = find_ground(11, 2), find_ground(14, 4)
    return [Walker("Farmer", first, second), Walker("Weaver", second, first)]


def get_camera_manager():
    """Returns the camera manager, which shows the view of the camera mode that was added last. It is added to the camera if
    needed."""
    camera = Camera.get_main().sceneObject
    return camera.GetComponent(CameraManager) or camera.AddComponent(CameraManager)
