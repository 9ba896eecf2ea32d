"""What the screens of the sample are made of."""

from Engine import Color, SceneObject, Screen, Vector2
from Engine.UI import Alignment, Button, Canvas, Image, InputField, Label, RectMask, ScrollView, UISlider, UIToggle, UITrigger

INK, PAPER, SHADE, MARK = Color(0.16, 0.13, 0.1), Color(0.95, 0.91, 0.82), Color(0.84, 0.78, 0.66), Color(0.9, 0.62, 0.42)

canvases = []  # those that adapt to the size of the window
fields = []  # the text fields of all sheets


def screen(name, order):
    """A canvas whose texts can be read in small windows, too: there it has room for less. Those with higher orders cover the others."""
    canvas = SceneObject(name).AddComponent(Canvas)
    canvas.sortingOrder = order
    fit(canvas)
    return canvas


def fit(canvas):
    """Makes a canvas show more in large windows and keeps its texts legible in small ones."""
    canvases.append(canvas)
    fit_all()


def fit_all():
    """Adapts all canvases to the size of the window. Destroyed ones are dropped from the list."""
    canvases[:] = [canvas for canvas in canvases if canvas.Exists()]
    for canvas in canvases:
        canvas.referenceSize = Vector2(fitting(Screen.get_width(), 900, 1920), fitting(Screen.get_height(), 600, 1080))


Screen.add_SizeChanged(fit_all)


def fitting(pixels, least, most):
    return max(least, min(pixels / 0.75, most))


def add(kind, parent, colour, size, place, corner=Vector2(0.5, 0.5)):
    """An element that hangs on a corner of the one above it: (0, 0) is the lower left one, (1, 1) the upper right one."""
    element = SceneObject(kind.__name__).AddComponent(kind)
    element.color = colour
    box = element.rectTransform
    box.SetParent(parent.transform, False)
    box.anchorMin = box.anchorMax = box.pivot = corner
    box.sizeDelta, box.anchoredPosition = size, place
    return element


def write(element, text, colour=INK):
    """A text that fills an element."""
    label = add(Label, element, colour, Vector2(-24, 0), Vector2(0, 0))
    label.rectTransform.anchorMin, label.rectTransform.anchorMax = Vector2(0, 0), Vector2(1, 1)
    label.text, label.fontSize, label.alignment = text, 24, Alignment.MiddleLeft
    label.raycastTarget = False
    return label


def control(element, kind):
    """Makes a control of an element. The one that keys go to is marked."""
    made = element.sceneObject.AddComponent(kind)
    made.colors.selected = Color(0.98, 0.75, 0.58)
    return made


def button(element, act=None):
    made = control(element, Button)
    if act:
        made.onClick.AddListener(act)
    return made


def sheet(name, height=400):
    """A sheet on a screen of its own."""
    return add(Image, screen(name, 20), SHADE, Vector2(852, height), Vector2(24, -84), corner=Vector2(0, 1))


def put(parent, x, y, width, height, colour=PAPER, kind=Image):
    """An element so far to the right of a sheet's upper left corner, and so far below it."""
    return add(kind, parent, colour, Vector2(width, height), Vector2(x, -y), corner=Vector2(0, 1))


def text_field(parent, hint, x, y, width, height):
    """A field to write in. While its sheet is open, letters do not act as keys of the game."""
    field = put(parent, x, y, width, height).sceneObject.AddComponent(InputField)
    field.placeholder = write(field, hint, Color(0.5, 0.46, 0.4))
    fields.append(field)
    return field


def is_writing():
    """Returns whether a sheet with a text field is open."""
    return any(field.isActiveAndEnabled for field in fields)


def key(parent, text, x, y, width, act):
    """A button with a text."""
    face = put(parent, x, y, width, 46)
    write(face, text)
    return button(face, act)


def tick_box(parent, text, x, y, width, act):
    """A text with a box that is ticked while it is on. At first it is off."""
    line = put(parent, x, y, width, 46)
    write(line, text)
    box = add(Image, line, SHADE, Vector2(28, 28), Vector2(-10, 0), corner=Vector2(1, 0.5))
    toggle = control(line, UIToggle)
    toggle.sel_go_list = [add(Image, box, INK, Vector2(18, 18), Vector2(0, 0)).sceneObject]
    toggle.ForceSet(False, False)
    toggle.onValueChanged.AddListener(act)
    return toggle


def slide(parent, text, x, y, width, most, act):
    """A slider from 0 to most, which stands at 1. Its way begins behind the text."""
    line = put(parent, x, y, width, 46)
    write(line, text)
    way = put(line, 160, 17, width - 180, 12, colour=SHADE)
    slider = control(line, UISlider)
    slider.handleRect = add(Image, way, INK, Vector2(14, 34), Vector2(0, 0)).rectTransform
    slider.maxValue, slider.value = most, 1
    slider.onValueChanged.AddListener(act)
    return slider


def scroll_view(parent, x, y, width, height, row):
    """A place in which a list can be scrolled, with the template of its items, which has a text."""
    window = put(parent, x, y, width, height)
    window.sceneObject.AddComponent(RectMask)
    view = window.sceneObject.AddComponent(ScrollView)
    content = put(window, 0, 0, width, 0)
    content.raycastTarget = False
    view.content, view.horizontal = content.rectTransform, False
    item = put(content, 0, 0, *row, colour=SHADE)
    item.sceneObject.AddComponent(UITrigger)
    write(item, "").sceneObject.name = "Text"
    return view, item


def mark_by_keys(item):
    """An item of a list looks different while keys go to it."""
    trigger, face = item.GetComponent(UITrigger), item.GetComponent(Image)
    trigger.onSelect.AddListener(lambda event: setattr(face, "color", MARK))
    trigger.onDeSelect.AddListener(lambda event: setattr(face, "color", SHADE))


def text_of(item):
    return item.transform.Find("Text").sceneObject.GetComponent(Label)
