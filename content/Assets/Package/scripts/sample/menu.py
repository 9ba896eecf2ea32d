"""Press Escape, or the button in the upper right corner, to open the menu. Press it again to return from an entry.

The entries come from the scripts: see menu_entries.py.
"""

import ui_api
from Engine import Camera, Input, KeyCode, Vector2
from Engine.Events import EventSystem
from Engine.Tweens import Ease, PathKind
from Engine.UI import Alignment, Button, Image
from vosk_math import Vector3

from sample import title
from sample.chinese import EXPLANATIONS
from sample.elements import MARK, PAPER, SHADE, add_box, add_element, add_label, create_canvas, make_button
from sample.menu_entries import get_entries, handle_keys, is_running, leave_open_world_for, running, start, stop
from sample.messages import show_explanation

EVERYWHERE = True  # also in the open world

GROUPS = "people", "nature", "stories", "screens", "services", "tools"
ROW_HEIGHT, ROW_DISTANCE = 46, 52  # the height of a row, and the distance between rows
FLIGHT = 1.5  # the duration of a camera flight in seconds
MAX_FLIGHT_DISTANCE = 150  # the distance in meters from which the camera jumps instead of flying
MAX_RISE = 12  # the maximum height in meters that a flight rises above its ends, to pass over the houses

state = {"menu": None, "visited": None, "start": None, "flight": None, "was_running": False}


def begin():
    canvas = create_canvas("Menu", 40)
    menu_button = add_element(Image, canvas, PAPER, Vector2(130, 52), Vector2(-24, -24), corner=Vector2(1, 1))
    make_button(menu_button, press)
    state.update(canvas=canvas, menu_label=add_label(menu_button, ui_api.text("menu")))


def tick(frame, now):
    # GetKeyDown ignores the key while the player types into a text field.
    if any(typed.key == KeyCode.Escape and not typed.isRepeated for typed in Input.get_keystrokes()):
        press()
    if handle_keys():
        title.fade_out()
        if state["menu"]:
            state["menu"].close()  # The menu would cover the scene.
    if state["menu"] and state["menu"].is_open():
        state["menu"].follow_keys()
    return_when_finished()


def return_when_finished():
    """Returns the player when the visited script has ended automatically."""
    script = state["visited"]
    was_running, state["was_running"] = state["was_running"], is_running(script)
    if was_running and not state["was_running"] and script in running:  # The player did not end it with its key.
        go_back()


def press():
    """Returns from the visited entry, ends scenes that were started with a key, or opens or closes the menu."""
    menu = state["menu"] = state["menu"] or Menu(state["canvas"])
    scenes = [script for script in running if hasattr(script, "is_over") and is_running(script)]
    if state["visited"]:
        menu.open(go_back())
    elif scenes:  # started with their keys
        for script in scenes:
            stop(script)
    elif menu.is_open():
        menu.close()
    else:
        menu.open()


def visit(script):
    """Moves the camera to the position of an entry, and starts its script there."""
    state["menu"].close()
    leave_open_world_for(script)
    if not (state["flight"] and state["flight"].isAlive):  # During a return flight, keep the original start position.
        camera = state["camera"] = Camera.get_main()
        state["start"], state["field_of_view"] = (camera.transform.position, camera.transform.eulerAngles), camera.fieldOfView
    state["visited"] = script
    title.fade_out()
    show_explanation(describe(script))
    if "position" in script.ENTRY:
        position, angles = Vector3(*script.ENTRY["position"]), Vector3(*script.ENTRY["rotation"], 0)
        state["flight"] = fly(Camera.get_main(), position, angles, lambda: start(script))
    else:
        start(script)
    state["menu_label"].text = ui_api.text("back")  # The player may have just changed the language.


def describe(script):
    """Returns the explanation of an entry in each language. The English text is the first paragraph of the script."""
    name = script.__name__.replace(".", "/")
    english = (script.__doc__ or "").partition("\n\n")[0].replace("\n", " ")
    texts = {"en": english, "zh": EXPLANATIONS.get(name.rpartition("/")[2], english)}
    return {language: f"<b>{name}.py</b>  {text}" for language, text in texts.items()}


def go_back():
    """Returns the camera to where the visit started, and returns the visited script. The open world has its own camera, so the
    current camera may be a different one."""
    script, state["visited"] = state["visited"], None
    state["menu_label"].text = ui_api.text("menu")
    show_explanation({})
    stop(script)
    state["camera"].fieldOfView = state["field_of_view"]  # Some scripts change the field of view.
    state["flight"] = fly(state["camera"], *state["start"])
    return script


def fly(camera, position, angles, on_arrival=None):
    """Flies to a position in an arc. The longer the flight, the higher the arc."""
    camera = camera.transform
    camera.KillTweens()
    start_position = camera.position
    length = (position - start_position).magnitude
    duration = FLIGHT if length < MAX_FLIGHT_DISTANCE else 0
    path = [start_position + (position - start_position) * fraction for fraction in (0.2, 0.8)]
    for point in path:
        point.y = max(start_position.y, position.y) + min(MAX_RISE, length / 3)
    camera.TweenRotation(angles, duration, Ease.InOutCubic, True)
    return camera.TweenPath([*path, position], duration, PathKind.CatmullRom, Ease.InOutCubic, True, on_arrival)


class Menu:
    """The menu panel: groups on the left, the entries of the selected group on the right."""

    def __init__(self, canvas):
        max_entries = max(len(get_entries(group)) for group in GROUPS)
        self.panel = add_element(
            Image, canvas, SHADE, Vector2(800, ROW_DISTANCE * max_entries + 26), Vector2(-24, -84), corner=Vector2(1, 1)
        )
        self.group, self.scripts = GROUPS[0], []
        self.groups = [self.add_row(i, 16, 170, lambda group=group: self.choose(group)) for i, group in enumerate(GROUPS)]
        self.rows = [self.add_row(i, 202, 582, lambda i=i: visit(self.scripts[i])) for i in range(max_entries)]
        self.notes = [add_label(row, "") for row, _ in self.rows]
        for note in self.notes:
            note.alignment = Alignment.MiddleRight
        self.close()

    def add_row(self, index, x, width, on_click):
        row = add_box(self.panel, x, 16 + index * ROW_DISTANCE, width, ROW_HEIGHT)
        make_button(row, on_click)
        return row, add_label(row, "")

    def is_open(self):
        return self.panel.sceneObject.activeSelf

    def open(self, script=None):
        """Opens the menu. The arrow keys start from the entry of the given script, or from the selected group."""
        self.panel.sceneObject.SetActive(True)
        self.choose(script.ENTRY["group"] if script else self.group)
        row, _ = self.rows[self.scripts.index(script)] if script else self.groups[GROUPS.index(self.group)]
        row.GetComponent(Button).Select()

    def close(self):
        self.panel.sceneObject.SetActive(False)

    def choose(self, group):
        """Shows the entries of a group."""
        self.group, self.scripts = group, get_entries(group)
        for (row, text), name in zip(self.groups, GROUPS):
            row.color, text.text = MARK if name == group else PAPER, ui_api.text(name)
        for i, (row, text) in enumerate(self.rows):
            row.sceneObject.SetActive(i < len(self.scripts))
            if i < len(self.scripts):
                self.fill(row, text, self.notes[i], self.scripts[i])

    def fill(self, row, text, note, script):
        missing = script.missing() if hasattr(script, "missing") else None
        text.text = script.ENTRY[ui_api.language]
        note.text = ui_api.text("missing") + ui_api.text(missing) if missing else script.ENTRY.get("key", "")
        row.GetComponent(Button).interactable = not missing

    def follow_keys(self):
        """Shows the entries of the group that the player selects with the arrow keys."""
        selected = EventSystem.get_current().selected
        for (row, _), group in zip(self.groups, GROUPS):
            if row.sceneObject is selected and group != self.group:
                self.choose(group)
