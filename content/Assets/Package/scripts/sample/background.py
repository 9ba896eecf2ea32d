"""Blur the scene behind a screen, cover it with a gray veil, or make it darker or brighter."""

from VoskPallad import UIManager

from sample.elements import add_checkbox, add_slider, create_panel

ENTRY = {"group": "screens", "en": "The scene behind a screen", "zh": "界面背后的场景"}

state = {}


def show():
    if not state:
        create()
    state["panel"].sceneObject.SetActive(True)
    state["blur"].isOn = True
    state["blur"].Select()


def leave():
    state["blur"].isOn = state["veil"].isOn = False
    state["brightness"].value = 1
    state["panel"].sceneObject.SetActive(False)


def create():
    state["panel"] = create_panel("Behind", 130)
    state["blur"] = add_checkbox(state["panel"], "Blur", 16, 16, 120, UIManager.SetGaussianBlur)
    state["veil"] = add_checkbox(state["panel"], "Veil", 146, 16, 120, set_veil)
    state["brightness"] = add_slider(state["panel"], "Brightness", 16, 68, 820, 2, UIManager.SetSceneBrightness)


def set_veil(is_on):
    UIManager.SetBackgroundGray(is_on, 1, 0.7 if is_on else 0, -1)
