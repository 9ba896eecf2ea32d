"""Villagers show their names above their heads when you are near and can see them."""

import ui_api
from Engine import Camera, LayerMask, Object, Ray, Resources, SceneObject, Vector2
from Engine.UI import Canvas, CanvasMode, Label
from vosk_math import Vector3
from VoskEngine import UIHeadInfoComp

from sample import fog
from sample.elements import fit_to_window
from sample.picking import cast_ray
from sample.villagers import people

ENTRY = {"group": "people", "en": "Names above their heads", "zh": "头顶名牌", "position": (20.3, 5.5, 0), "rotation": (5, 8)}

CHINESE = {"Farmer": "农夫", "Weaver": "织女", "Smith": "铁匠", "Baker": "面包师"}
MARGINS = [80.0, 80.0, 60.0, 20.0]  # the distances from the left, right, upper and lower edge of the screen
HEIGHT = 1.86  # meters
MAX_DISTANCE = 18

canvas = None
heads = []  # the components that position the nameplates
state = {"language": None}  # the current language of the names


def tick(frame, now):
    if not canvas:
        create_screen()
    for person in people[len(heads) :]:
        heads.append(add_plate(person.body))
    for head in heads:
        if head.fogTextureData is not fog.fog_map:
            head.fogTextureData = fog.fog_map
    if state["language"] != ui_api.language:
        state["language"] = ui_api.language
        for head in heads:
            set_name(head.UIprefab, head._name)
    # Sort the plates by distance, so that near plates cover distant ones.
    camera_position = Camera.get_main().transform.position
    distances = {head: (head.transform.position - camera_position).magnitude for head in heads}
    for index, head in enumerate(sorted(heads, key=lambda head: -distances[head])):
        if head.enabled != (distances[head] < MAX_DISTANCE and is_visible(head, camera_position)):
            head.enabled = not head.enabled
        if head.UIprefab.siblingIndex != index:
            head.UIprefab.siblingIndex = index
    avoid_overlaps(sorted((head for head in heads if head.enabled), key=lambda head: distances[head]), min(1, 10 * frame))


def avoid_overlaps(nearest_first, step):
    """Moves plates that would cover the plate of a nearer person upwards. "step" is the fraction of the distance to move in
    this frame."""
    placed = []  # the height, the left edge and the right edge of each placed plate
    for head in nearest_first:
        plate, size = head.UIprefab.localPosition, head.UIprefab.sizeDelta
        base_height = y = plate.y - head.UIHeadInfoPosOffeset
        left, right = plate.x - size.x / 2, plate.x + size.x / 2
        for other, start, end in sorted(placed):
            if start < right and left < end and abs(other - y) < size.y:
                y = other + size.y
        placed.append((y, left, right))
        head.UIHeadInfoPosOffeset += (y - base_height - head.UIHeadInfoPosOffeset) * step


def is_visible(head, camera_position):
    """Returns whether no object hides the head."""
    direction = head.transform.position + Vector3(0, HEIGHT, 0) - camera_position
    hit = cast_ray(Ray(camera_position, direction))
    return not hit or hit.distance > direction.magnitude - 0.5


def create_screen():
    global canvas
    canvas = SceneObject("Nameplates").AddComponent(Canvas)
    canvas.sceneObject.layer = LayerMask.NameToLayer("UI")
    canvas.renderMode = CanvasMode.Camera  # the camera of the user interface
    canvas.pixelPerfect = False  # Plates move smoothly with their figures.
    fit_to_window(canvas)


def add_plate(body):
    head = SceneObject("ui_head").transform
    head.SetParent(body.transform, False)
    head.localPosition = Vector3(0, HEIGHT, 0)
    plate = Object.Instantiate(Resources.Load("ui/plate.json", SceneObject), canvas.transform).transform
    name = body.name.replace("(Clone)", "")
    set_name(plate, name)
    plate_component = body.AddComponent(UIHeadInfoComp)
    plate_component.SetParam(name, plate, 0.0, "npc_info_in", "npc_info_out", MARGINS, fog.fog_map)
    return plate_component


def set_name(plate, name):
    label = plate.Find("Name").GetComponent(Label)
    label.text = CHINESE.get(name, name) if ui_api.language == "zh" else name
    plate.sizeDelta = Vector2(label.preferredWidth + 20, 40)
