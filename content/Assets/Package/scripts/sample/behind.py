"""Blur the scene behind a screen, lay a veil over it, or make it dark or bright."""

from VoskPallad import UIManager

from sample.elements import sheet, slide, tick_box

ENTRY = {"group": "screens", "en": "The scene behind a screen", "zh": "界面背后的场景"}

screen = {}


def show():
    if not screen:
        make()
    screen["sheet"].sceneObject.SetActive(True)
    screen["blur"].isOn = True
    screen["blur"].Select()


def leave():
    screen["blur"].isOn = screen["veil"].isOn = False
    screen["brightness"].value = 1
    screen["sheet"].sceneObject.SetActive(False)


def make():
    screen["sheet"] = sheet("Behind", 130)
    screen["blur"] = tick_box(screen["sheet"], "Blur", 16, 16, 120, UIManager.SetGaussianBlur)
    screen["veil"] = tick_box(screen["sheet"], "Veil", 146, 16, 120, veil)
    screen["brightness"] = slide(screen["sheet"], "Brightness", 16, 68, 820, 2, UIManager.SetSceneBrightness)


def veil(does):
    UIManager.SetBackgroundGray(does, 1, 0.7 if does else 0, -1)
