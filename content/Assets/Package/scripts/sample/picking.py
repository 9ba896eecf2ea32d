"""Click on anything to see its name, and how far away it is."""

from Engine import Camera, MeshCollider, MeshFilter, Physics, Ray, SceneObject, TouchPhase
from vosk_math import Vector3
from VoskEngine import InputManager, ResourceManager

from sample.telling import tell

ENTRY = {"group": "tools", "en": "What is this? Click it", "zh": "点击识物", "place": (-21, 8, -28), "turn": (6, 45)}

PICKING, LEFT = 1, 0  # a number of our own to listen under, and the button of the mouse

# Functions of scripts that want to know of clicks: they get what was hit, and the point, and answer whether the click was meant for them.
takers = []


def begin():
    """Lets rays hit whatever the village is made of."""
    for shown in SceneObject.FindComponents(MeshFilter):
        if not shown.sceneObject.GetComponent(MeshCollider):
            shown.sceneObject.AddComponent(MeshCollider)
    ResourceManager.get_Instance()  # it hands the input to those who listen
    InputManager.AddMouseListener(PICKING, LEFT, hear)  # the client has one such function, which gets all clicks


def hear(listener, button, elements, pointer, point, target, phase):
    if phase != TouchPhase.Began or elements:
        return  # it goes on, or it is meant for the menu
    if not target:
        tell("There is nothing there.")
    elif not any(take(target, point) for take in takers):
        tell("{}, {:.1f} m away".format(path(target), (point - Camera.get_main().transform.position).magnitude))


def look(ray):
    """What a ray hits first, or None."""
    found = {}
    return found["out"] if Physics.Raycast(ray, found) else None


def ground(x, z, surface="Land/"):
    """The point of the land there, or of the water, below whatever stands or flies over it. "Land/Ground" is the land alone."""
    down = Vector3(0, -1, 0)
    hit = look(Ray(Vector3(x, 100, z), down))
    while hit and not path(hit.transform).startswith(surface):
        hit = look(Ray(hit.point + down * 0.01, down))
    return hit.point if hit else Vector3(x, 0, z)


def path(transform):
    return path(transform.parent) + "/" + transform.name if transform.parent else transform.name
