"""
A menu, which the button in the upper right corner opens: where to go, how fast time passes, what the village owns, its
postcards, a wide land, and what to call the player.
"""

from Engine import Camera, Color, SceneObject, Time, Vector2, Vector4
from Engine.UI import (
    Canvas,
    ColumnLayout,
    Image,
    InputField,
    LayoutElement,
    RectMask,
    ScrollView,
    SizeFitter,
    UISlider,
    UIToggle,
    UITrigger,
)
from vosk_math import Vector3

from sample import inventory, postcards, wide_land
from sample.elements import INK, MARK, PAPER, SHADE, add, button, write

PLACES = {
    "渡口 The ferry": ((8, 4, -10), (12, 0, 0)),
    "From above": ((30, 60, 10), (75, 0, 0)),
    "The chapel": ((52, 12, 44), (10, 40, 0)),
    "The path": ((6, 3, 0), (5, 60, 0)),
    "The far side": ((70, 14, 80), (15, 220, 0)),
    "Over the roofs": ((20, 16, -12), (25, 15, 0)),
    "The lake": ((-14, 8, 24), (15, 90, 0)),
    "Among the trees": ((40, 5, 8), (4, 300, 0)),
}
ROW = 44


def begin():
    canvas = SceneObject("Menu").AddComponent(Canvas)
    canvas.sortingOrder = 10
    panel = add(Image, canvas, SHADE, Vector2(420, 0), Vector2(-24, -88), corner=Vector2(1, 1))
    panel.sceneObject.SetActive(False)
    opener = add(Image, canvas, PAPER, Vector2(130, 52), Vector2(-24, -24), corner=Vector2(1, 1))
    write(opener, "Menu")
    button(opener).onClick.AddListener(lambda: panel.sceneObject.SetActive(not panel.sceneObject.activeSelf))

    column = panel.sceneObject.AddComponent(ColumnLayout)
    column.spacing, column.padding, column.fillAcross = 12, Vector4(20, 20, 20, 20), True
    panel.sceneObject.AddComponent(SizeFitter).verticalFit = 2  # as high as what stands in it
    add_name(panel)
    add_speed(panel)
    add_pause(panel)
    add_places(panel)
    add_screen(panel, "What the village owns", inventory)
    add_screen(panel, "Postcards", postcards)
    add_screen(panel, "A wide land, and back", wide_land)


def add_name(panel):
    field = row(Image, panel, PAPER).sceneObject.AddComponent(InputField)
    field.placeholder = write(field, "Your name, 你的名字", Color(0.5, 0.46, 0.4))
    field.onSubmit.AddListener(lambda name: print(f"The village knows you as {name}."))


def add_speed(panel):
    track = row(Image, panel, PAPER)
    slider = track.sceneObject.AddComponent(UISlider)
    fill = add(Image, track, MARK, Vector2(0, 0), Vector2(0, 0))
    fill.rectTransform.anchorMin, fill.rectTransform.anchorMax = Vector2(0, 0), Vector2(1, 1)
    slider.fillRect = fill.rectTransform
    slider.handleRect = add(Image, track, INK, Vector2(14, ROW), Vector2(0, 0)).rectTransform
    slider.maxValue, slider.value = 3, 1
    slider.onValueChanged.AddListener(Time.set_timeScale)
    write(track, "Speed")


def add_pause(panel):
    line = row(Image, panel, PAPER)
    write(line, "Birds and people rest")
    toggle = line.sceneObject.AddComponent(UIToggle)
    box = add(Image, line, SHADE, Vector2(28, 28), Vector2(-10, 0), corner=Vector2(1, 0.5))
    toggle.sel_go_list = [add(Image, box, MARK, Vector2(18, 18), Vector2(0, 0)).sceneObject]
    toggle.ForceSet(False, False)
    toggle.onValueChanged.AddListener(lambda rest: Time.set_timeScale(0 if rest else 1))


def add_places(panel):
    """A list that is longer than its place."""
    window = row(Image, panel, PAPER, 5 * ROW)
    window.sceneObject.AddComponent(RectMask)
    view = window.sceneObject.AddComponent(ScrollView)
    places = add(Image, window, PAPER, Vector2(0, 0), Vector2(0, 0), corner=Vector2(0.5, 1))
    places.rectTransform.anchorMin, places.rectTransform.anchorMax = Vector2(0, 1), Vector2(1, 1)
    column = places.sceneObject.AddComponent(ColumnLayout)
    column.fillAcross = True
    places.sceneObject.AddComponent(SizeFitter).verticalFit = 2
    view.content, view.horizontal = places.rectTransform, False
    for name, view_point in PLACES.items():
        entry = row(Image, places, PAPER)
        write(entry, name)
        entry.sceneObject.AddComponent(UITrigger).onClick.AddEventListener(lambda event, to=view_point: go(*to))


def add_screen(panel, name, screen):
    line = row(Image, panel, PAPER)
    write(line, name)
    button(line).onClick.AddListener(lambda: (panel.sceneObject.SetActive(False), screen.open()))


def go(place, turn):
    camera = Camera.get_main().transform
    camera.position, camera.eulerAngles = Vector3(*place), Vector3(*turn)


def row(kind, panel, colour, height=ROW):
    element = add(kind, panel, colour, Vector2(380, height), Vector2(0, 0))
    element.sceneObject.AddComponent(LayoutElement).preferredHeight = height
    return element
