"""Click anything to see its name and distance."""

from Engine import Camera, MeshCollider, MeshFilter, Physics, Ray, SceneObject, TouchPhase
from vosk_math import Vector3
from VoskEngine import InputManager, ResourceManager

from sample.messages import show_message

ENTRY = {"group": "tools", "en": "Click to identify", "zh": "点击识物", "position": (-21, 8, -28), "rotation": (6, 45)}

LISTENER_ID, LEFT_BUTTON = 1, 0  # the ID of this script's mouse listener, and the index of the left mouse button

# Functions that handle clicks. They get the clicked object and the clicked point, and return whether they have handled the
# click.
click_handlers = []


def begin():
    """Adds colliders to all meshes of the village, so that rays can hit them."""
    for mesh_filter in SceneObject.FindComponents(MeshFilter):
        if not mesh_filter.sceneObject.GetComponent(MeshCollider):
            mesh_filter.sceneObject.AddComponent(MeshCollider)
    ResourceManager.get_Instance()  # It dispatches the input to the listeners.
    # The client only has one such listener, which gets all clicks.
    InputManager.AddMouseListener(LISTENER_ID, LEFT_BUTTON, on_mouse)


def on_mouse(listener, button, elements, pointer, point, target, phase):
    if phase != TouchPhase.Began or elements:
        return  # The button is still pressed, or the click hit the user interface.
    if not target:
        show_message("There is nothing here.")
    elif not any(handle(target, point) for handle in click_handlers):
        show_message("{}, {:.1f} m away".format(get_path(target), (point - Camera.get_main().transform.position).magnitude))


def cast_ray(ray):
    """Returns the first hit of a ray, or None."""
    result = {}
    return result["out"] if Physics.Raycast(ray, result) else None


def find_ground(x, z, surface="Land/"):
    """Returns the highest point of the land or the water at a position, below any other objects. "Land/Ground" only finds the
    land."""
    down = Vector3(0, -1, 0)
    hit = cast_ray(Ray(Vector3(x, 100, z), down))
    while hit and not get_path(hit.transform).startswith(surface):
        hit = cast_ray(Ray(hit.point + down * 0.01, down))
    return hit.point if hit else Vector3(x, 0, z)


def get_path(transform):
    return get_path(transform.parent) + "/" + transform.name if transform.parent else transform.name
