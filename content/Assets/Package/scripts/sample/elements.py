"""What the screens of the sample are made of."""

from Engine import Color, SceneObject, Vector2
from Engine.UI import Button, Label

INK, PAPER, SHADE, MARK = Color(0.16, 0.13, 0.1), Color(0.95, 0.91, 0.82), Color(0.84, 0.78, 0.66), Color(0.9, 0.62, 0.42)


def add(kind, parent, colour, size, place, corner=Vector2(0.5, 0.5)):
    element = SceneObject(kind.__name__).AddComponent(kind)
    element.color = colour
    box = element.rectTransform
    box.SetParent(parent.transform, False)
    box.anchorMin = box.anchorMax = box.pivot = corner
    box.sizeDelta, box.anchoredPosition = size, place
    return element


def write(element, text, colour=INK):
    label = add(Label, element, colour, Vector2(-24, 0), Vector2(0, 0))
    label.rectTransform.anchorMin, label.rectTransform.anchorMax = Vector2(0, 0), Vector2(1, 1)
    label.text, label.fontSize, label.alignment = text, 24, 3  # in the middle of the left side
    label.raycastTarget = False
    return label


def button(element):
    return element.sceneObject.AddComponent(Button)
