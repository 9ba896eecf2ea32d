"""What a screen can do to the scene behind it: blur it, take its colours away, make it dark or bright."""

from Engine import Vector2
from Engine.UI import Image, UISlider
from VoskPallad import UIManager

from sample.elements import INK, add, key, put, sheet, write

ENTRY = {"group": "screens", "en": "The scene behind a screen", "zh": "界面背后的场景"}

papers = []
switched = {"Blur": False, "Grey": False}


def show():
    if not papers:
        papers.append(make())
    papers[0].sceneObject.SetActive(True)


def leave():
    papers[0].sceneObject.SetActive(False)
    switched.update(Blur=False, Grey=False)
    UIManager.SetGaussianBlur(False)
    UIManager.SetBackgroundGray(False, 1, 0, -1)
    UIManager.SetSceneBrightness(1)


def make():
    paper = sheet("Behind", 78)
    key(paper, "Blur", 16, 16, 120, lambda: UIManager.SetGaussianBlur(switch("Blur")))
    key(paper, "Grey", 146, 16, 120, lambda: UIManager.SetBackgroundGray(switch("Grey"), 1, 0.7 if switched["Grey"] else 0, -1))
    track = put(paper, 276, 16, 560, 46)
    slider = track.sceneObject.AddComponent(UISlider)
    slider.handleRect = add(Image, track, INK, Vector2(14, 46), Vector2(0, 0)).rectTransform
    slider.maxValue, slider.value = 2, 1
    slider.onValueChanged.AddListener(UIManager.SetSceneBrightness)
    write(track, "Brightness")
    return paper


def switch(name):
    switched[name] = not switched[name]
    return switched[name]
