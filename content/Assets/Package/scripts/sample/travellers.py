"""Two people for cameras to look at, and what leads the main camera."""

from Engine import Camera
from VoskEngine import CameraManager

from sample.people import Walker
from sample.picking import ground


def add_travellers():
    one, other = ground(11, 2), ground(14, 4)
    return [Walker("Farmer", one, other), Walker("Weaver", other, one)]


def camera_manager():
    """It shows what the camera mode sees that was added last."""
    camera = Camera.get_main().sceneObject
    return camera.GetComponent(CameraManager) or camera.AddComponent(CameraManager)
