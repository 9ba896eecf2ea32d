"""A click tells what lies under the pointer."""

from Engine import Camera, Input, MeshCollider, MeshFilter, Physics, Ray, SceneObject, Vector2
from Engine.Events import EventSystem
from vosk_math import Vector3


def begin():
    """Lets rays hit whatever the village is made of."""
    for shown in SceneObject.FindComponents(MeshFilter):
        if not shown.sceneObject.GetComponent(MeshCollider):
            shown.sceneObject.AddComponent(MeshCollider)


def tick(frame, now):
    camera = Camera.get_main()
    if camera and Input.GetMouseButtonDown(0):
        pointer = Input.get_mousePosition()
        if EventSystem.get_current().RaycastAll(Vector2(pointer.x, pointer.y)):
            return  # it is meant for the menu
        hit = look(camera.ScreenPointToRay(pointer))
        print("Nothing but air." if hit is None else "{}, {:.1f} m away".format(path(hit.transform), hit.distance))


def look(ray):
    """What a ray hits first, or None."""
    found = {}
    return found["out"] if Physics.Raycast(ray, found) else None


def ground(x, z):
    """The point of the village's surface there, roofs included."""
    hit = look(Ray(Vector3(x, 100, z), Vector3(0, -1, 0)))
    return hit.point if hit else Vector3(x, 0, z)


def path(transform):
    return path(transform.parent) + "/" + transform.name if transform.parent else transform.name
