"""How fast the time of the game passes. It can also stand still, while menus and the camera go on."""

from Engine import Time, Vector2
from Engine.UI import Image, UISlider, UIToggle

from sample.elements import INK, MARK, SHADE, add, put, sheet, write

ENTRY = {"group": "tools", "en": "Slower, faster, or at rest", "zh": "时间快慢", "place": (14, 6, -4), "turn": (8, 40)}

papers = []


def show():
    if not papers:
        papers.append(make())
    papers[0].sceneObject.SetActive(True)


def leave():
    papers[0].sceneObject.SetActive(False)
    Time.set_timeScale(1)


def make():
    paper = sheet("Pace", 78)
    track = put(paper, 16, 16, 560, 46)
    slider = track.sceneObject.AddComponent(UISlider)
    slider.handleRect = add(Image, track, INK, Vector2(14, 46), Vector2(0, 0)).rectTransform
    slider.maxValue, slider.value = 3, 1
    slider.onValueChanged.AddListener(Time.set_timeScale)
    write(track, "Speed")

    line = put(paper, 586, 16, 250, 46)
    write(line, "Pause")
    box = add(Image, line, SHADE, Vector2(28, 28), Vector2(-10, 0), corner=Vector2(1, 0.5))
    rest = line.sceneObject.AddComponent(UIToggle)
    rest.sel_go_list = [add(Image, box, MARK, Vector2(18, 18), Vector2(0, 0)).sceneObject]  # seen while it is on
    rest.ForceSet(False, False)
    rest.onValueChanged.AddListener(lambda rests: Time.set_timeScale(0 if rests else slider.value))
    return paper
