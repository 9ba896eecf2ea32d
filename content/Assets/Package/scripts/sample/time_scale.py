"""Change the speed of time in the game, or pause it. The menu and the camera keep working."""

from Engine import Time

from sample.elements import add_checkbox, add_slider, create_panel

ENTRY = {"group": "tools", "en": "Change the speed of time", "zh": "时间快慢", "position": (20.3, 5.5, -1), "rotation": (-2, 8)}

state = {}


def show():
    if not state:
        create()
    state["panel"].sceneObject.SetActive(True)
    state["speed"].Select()


def leave():
    state["speed"].value, state["pause"].isOn = 1, False
    state["panel"].sceneObject.SetActive(False)


def create():
    state["panel"] = create_panel("Pace", 130)
    state["speed"] = add_slider(state["panel"], "Speed", 16, 16, 820, 3, update_time_scale)
    state["pause"] = add_checkbox(state["panel"], "Pause", 16, 68, 250, update_time_scale)


def update_time_scale(value):
    """Applies the speed slider and the pause checkbox."""
    Time.set_timeScale(0 if state["pause"].isOn else state["speed"].value)
