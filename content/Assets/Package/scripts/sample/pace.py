"""Change how fast the time of the game passes, or stop it. Menus and the camera go on."""

from Engine import Time

from sample.elements import sheet, slide, tick_box

ENTRY = {"group": "tools", "en": "Slower, faster, or at rest", "zh": "时间快慢", "place": (20.3, 5.5, -1), "turn": (-2, 8)}

pace = {}


def show():
    if not pace:
        make()
    pace["sheet"].sceneObject.SetActive(True)
    pace["speed"].Select()


def leave():
    pace["speed"].value, pace["rest"].isOn = 1, False
    pace["sheet"].sceneObject.SetActive(False)


def make():
    pace["sheet"] = sheet("Pace", 130)
    pace["speed"] = slide(pace["sheet"], "Speed", 16, 16, 820, 3, change)
    pace["rest"] = tick_box(pace["sheet"], "Pause", 16, 68, 250, change)


def change(value):
    """Hears of both."""
    Time.set_timeScale(0 if pace["rest"].isOn else pace["speed"].value)
