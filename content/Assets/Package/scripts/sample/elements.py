"""Functions that create the user interface elements of the sample."""

from Engine import Color, SceneObject, Screen, Vector2
from Engine.UI import Alignment, Button, Canvas, Image, InputField, Label, RectMask, ScrollView, UISlider, UIToggle, UITrigger

INK, PAPER, SHADE, MARK = Color(0.16, 0.13, 0.1), Color(0.95, 0.91, 0.82), Color(0.84, 0.78, 0.66), Color(0.9, 0.62, 0.42)

canvases = []  # the canvases that adapt to the window size
text_fields = []  # all text fields


def create_canvas(name, order):
    """Creates a canvas that stays readable in small windows. Canvases with a higher order cover the others."""
    canvas = SceneObject(name).AddComponent(Canvas)
    canvas.sortingOrder = order
    fit_to_window(canvas)
    return canvas


def fit_to_window(canvas):
    """Makes a canvas show more in large windows and keeps its text readable in small ones."""
    canvases.append(canvas)
    fit_canvases()


def fit_canvases():
    """Adapts all canvases to the window size and removes destroyed ones from the list."""
    canvases[:] = [canvas for canvas in canvases if canvas.Exists()]
    for canvas in canvases:
        canvas.referenceSize = Vector2(clamp_size(Screen.get_width(), 900, 1920), clamp_size(Screen.get_height(), 600, 1080))


Screen.add_SizeChanged(fit_canvases)


def clamp_size(pixels, min_size, max_size):
    return max(min_size, min(pixels / 0.75, max_size))


def add_element(component_type, parent, color, size, position, corner=Vector2(0.5, 0.5)):
    """Adds an element to a parent. Its position is relative to a corner of the parent: (0, 0) is the lower left one, (1, 1) the
    upper right one."""
    element = SceneObject(component_type.__name__).AddComponent(component_type)
    element.color = color
    rect = element.rectTransform
    rect.SetParent(parent.transform, False)
    rect.anchorMin = rect.anchorMax = rect.pivot = corner
    rect.sizeDelta, rect.anchoredPosition = size, position
    return element


def add_label(element, text, color=INK):
    """Adds a label that fills an element."""
    label = add_element(Label, element, color, Vector2(-24, 0), Vector2(0, 0))
    label.rectTransform.anchorMin, label.rectTransform.anchorMax = Vector2(0, 0), Vector2(1, 1)
    label.text, label.fontSize, label.alignment = text, 24, Alignment.MiddleLeft
    label.raycastTarget = False
    return label


def add_control(element, component_type):
    """Turns an element into a control that is highlighted while it is selected."""
    control = element.sceneObject.AddComponent(component_type)
    control.colors.selected = Color(0.98, 0.75, 0.58)
    return control


def make_button(element, on_click=None):
    button = add_control(element, Button)
    if on_click:
        button.onClick.AddListener(on_click)
    return button


def create_panel(name, height=400):
    """Creates a panel on its own canvas."""
    return add_element(Image, create_canvas(name, 20), SHADE, Vector2(852, height), Vector2(24, -84), corner=Vector2(0, 1))


def add_box(parent, x, y, width, height, color=PAPER, component_type=Image):
    """Adds an element at an offset to the right and down from the parent's upper left corner."""
    return add_element(component_type, parent, color, Vector2(width, height), Vector2(x, -y), corner=Vector2(0, 1))


def add_text_field(parent, hint, x, y, width, height):
    """Adds a text field. While its panel is open, keys do not trigger actions of the game."""
    field = add_box(parent, x, y, width, height).sceneObject.AddComponent(InputField)
    field.placeholder = add_label(field, hint, Color(0.5, 0.46, 0.4))
    text_fields.append(field)
    return field


def is_text_field_open():
    """Returns whether a panel with a text field is open."""
    return any(field.isActiveAndEnabled for field in text_fields)


def add_text_button(parent, text, x, y, width, on_click):
    """Adds a button with a text."""
    background = add_box(parent, x, y, width, 46)
    add_label(background, text)
    return make_button(background, on_click)


def add_checkbox(parent, text, x, y, width, on_change):
    """Adds a checkbox with a text. It is off at first."""
    row = add_box(parent, x, y, width, 46)
    add_label(row, text)
    box = add_element(Image, row, SHADE, Vector2(28, 28), Vector2(-10, 0), corner=Vector2(1, 0.5))
    toggle = add_control(row, UIToggle)
    toggle.sel_go_list = [add_element(Image, box, INK, Vector2(18, 18), Vector2(0, 0)).sceneObject]
    toggle.ForceSet(False, False)
    toggle.onValueChanged.AddListener(on_change)
    return toggle


def add_slider(parent, text, x, y, width, max_value, on_change):
    """Adds a slider with a text. Its value ranges from 0 to max_value and is 1 at first."""
    row = add_box(parent, x, y, width, 46)
    add_label(row, text)
    track = add_box(row, 160, 17, width - 180, 12, color=SHADE)
    slider = add_control(row, UISlider)
    slider.handleRect = add_element(Image, track, INK, Vector2(14, 34), Vector2(0, 0)).rectTransform
    slider.maxValue, slider.value = max_value, 1
    slider.onValueChanged.AddListener(on_change)
    return slider


def add_scroll_view(parent, x, y, width, height, row):
    """Adds a scrollable list. Returns the scroll view and a template for its items, which have a label."""
    viewport = add_box(parent, x, y, width, height)
    viewport.sceneObject.AddComponent(RectMask)
    view = viewport.sceneObject.AddComponent(ScrollView)
    content = add_box(viewport, 0, 0, width, 0)
    content.raycastTarget = False
    view.content, view.horizontal = content.rectTransform, False
    item = add_box(content, 0, 0, *row, color=SHADE)
    item.sceneObject.AddComponent(UITrigger)
    add_label(item, "").sceneObject.name = "Text"
    return view, item


def highlight_when_selected(item):
    """Highlights a list item while it is selected by keys."""
    trigger, background = item.GetComponent(UITrigger), item.GetComponent(Image)
    trigger.onSelect.AddListener(lambda event: setattr(background, "color", MARK))
    trigger.onDeSelect.AddListener(lambda event: setattr(background, "color", SHADE))


def get_label(item):
    return item.transform.Find("Text").sceneObject.GetComponent(Label)
