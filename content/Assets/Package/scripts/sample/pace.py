"""How fast the time of the game passes. It can also stand still, while menus and the camera go on."""

from Engine import Time, Vector2
from Engine.UI import Image, UIToggle

from sample.elements import MARK, SHADE, add, put, sheet, slide, write

ENTRY = {"group": "tools", "en": "Slower, faster, or at rest", "zh": "时间快慢", "place": (14, 6, -4), "turn": (8, 40)}

pace = {}


def show():
    if not pace:
        make()
    pace["sheet"].sceneObject.SetActive(True)


def leave():
    pace["speed"].value, pace["rest"].isOn = 1, False
    pace["sheet"].sceneObject.SetActive(False)


def make():
    pace["sheet"] = sheet("Pace", 78)
    pace["speed"] = slide(pace["sheet"], "Speed", 16, 16, 560, 3, change)

    line = put(pace["sheet"], 586, 16, 250, 46)
    write(line, "Pause")
    box = add(Image, line, SHADE, Vector2(28, 28), Vector2(-10, 0), corner=Vector2(1, 0.5))
    rest = pace["rest"] = line.sceneObject.AddComponent(UIToggle)
    rest.sel_go_list = [add(Image, box, MARK, Vector2(18, 18), Vector2(0, 0)).sceneObject]  # seen while it is on
    rest.ForceSet(False, False)
    rest.onValueChanged.AddListener(change)


def change(value):
    """Hears of both."""
    Time.set_timeScale(0 if pace["rest"].isOn else pace["speed"].value)
