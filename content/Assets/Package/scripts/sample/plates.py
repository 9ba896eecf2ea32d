"""The names of villagers float over their heads while you are near and can see them."""

import ui_api
from Engine import Camera, LayerMask, Object, Ray, Resources, SceneObject, Vector2
from Engine.UI import Canvas, CanvasMode, Label
from vosk_math import Vector3
from VoskEngine import UIHeadInfoComp

from sample import fog
from sample.elements import fit
from sample.picking import look
from sample.villagers import people

ENTRY = {"group": "people", "en": "Names over their heads", "zh": "头顶名牌", "place": (20.3, 5.5, 0), "turn": (5, 8)}

CHINESE = {"Farmer": "农夫", "Weaver": "织女", "Smith": "铁匠", "Baker": "面包师"}
MARGINS = [80.0, 80.0, 60.0, 20.0]  # left, right, upper, lower
HEIGHT = 1.86  # metres
NEAR = 18

screen = None
heads = []  # the components that hold the plates
shown = {"language": None}  # that of the names


def tick(frame, now):
    if not screen:
        begin_screen()
    for person in people[len(heads) :]:
        heads.append(add(person.body))
    for head in heads:
        if head.fogTextureData is not fog.land:
            head.fogTextureData = fog.land
    if shown["language"] != ui_api.language:
        shown["language"] = ui_api.language
        for head in heads:
            write_name(head.UIprefab, head._name)
    # The nearest plate comes last, and so lies over the others.
    eye = Camera.get_main().transform.position
    away = {head: (head.transform.position - eye).magnitude for head in heads}
    for place, head in enumerate(sorted(heads, key=lambda head: -away[head])):
        if head.enabled != (away[head] < NEAR and is_seen(head, eye)):
            head.enabled = not head.enabled
        if head.UIprefab.siblingIndex != place:
            head.UIprefab.siblingIndex = place
    make_room(sorted((head for head in heads if head.enabled), key=lambda head: away[head]), min(1, 10 * frame))


def make_room(nearest_first, step):
    """A plate that would cover that of somebody nearer glides up to where there is room, by a step of the way."""
    taken = []  # how high each plate is, and from where to where it goes
    for head in nearest_first:
        plate, size = head.UIprefab.localPosition, head.UIprefab.sizeDelta
        own = y = plate.y - head.UIHeadInfoPosOffeset
        left, right = plate.x - size.x / 2, plate.x + size.x / 2
        for other, start, end in sorted(taken):
            if start < right and left < end and abs(other - y) < size.y:
                y = other + size.y
        taken.append((y, left, right))
        head.UIHeadInfoPosOffeset += (y - own - head.UIHeadInfoPosOffeset) * step


def is_seen(head, eye):
    """Nothing stands before it."""
    way = head.transform.position + Vector3(0, HEIGHT, 0) - eye
    hit = look(Ray(eye, way))
    return not hit or hit.distance > way.magnitude - 0.5


def begin_screen():
    global screen
    screen = SceneObject("Plates").AddComponent(Canvas)
    screen.sceneObject.layer = LayerMask.NameToLayer("UI")
    screen.renderMode = CanvasMode.Camera  # that of the UI
    screen.pixelPerfect = False  # so that they glide with their figures
    fit(screen)


def add(body):
    head = SceneObject("ui_head").transform
    head.SetParent(body.transform, False)
    head.localPosition = Vector3(0, HEIGHT, 0)
    plate = Object.Instantiate(Resources.Load("ui/plate.json", SceneObject), screen.transform).transform
    name = body.name.replace("(Clone)", "")
    write_name(plate, name)
    info = body.AddComponent(UIHeadInfoComp)
    info.SetParam(name, plate, 0.0, "npc_info_in", "npc_info_out", MARGINS, fog.land)
    return info


def write_name(plate, name):
    label = plate.Find("Name").GetComponent(Label)
    label.text = CHINESE.get(name, name) if ui_api.language == "zh" else name
    plate.sizeDelta = Vector2(label.preferredWidth + 20, 40)
