"""What a screen can do to the scene behind it: blur it, lay a veil over it, make it dark or bright."""

from VoskPallad import UIManager

from sample.elements import key, sheet, slide

ENTRY = {"group": "screens", "en": "The scene behind a screen", "zh": "界面背后的场景"}

screen = {}
is_on = {"Blur": False, "Veil": False}


def show():
    if not screen:
        make()
    screen["sheet"].sceneObject.SetActive(True)


def leave():
    blur(False)
    veil(False)
    screen["brightness"].value = 1
    screen["sheet"].sceneObject.SetActive(False)


def make():
    screen["sheet"] = sheet("Behind", 78)
    key(screen["sheet"], "Blur", 16, 16, 120, lambda: blur(not is_on["Blur"]))
    key(screen["sheet"], "Veil", 146, 16, 120, lambda: veil(not is_on["Veil"]))
    screen["brightness"] = slide(screen["sheet"], "Brightness", 276, 16, 560, 2, UIManager.SetSceneBrightness)


def blur(does):
    is_on["Blur"] = does
    UIManager.SetGaussianBlur(does)


def veil(does):
    is_on["Veil"] = does
    UIManager.SetBackgroundGray(does, 1, 0.7 if does else 0, -1)
