"""Escape, or the button in the upper right corner, opens a menu with all that the sample shows, and leads back from there.

The menu has an entry for each script of this folder that has one to offer:

    ENTRY = {"group": "people", "en": "A market day", "zh": "赶集", "key": "P", "place": (8, 4, -10), "turn": (12, 0)}

Whoever chooses it is taken to the place, looking so many degrees down and to the right, and the script's show() is called. On the way
back its leave() is called. The key calls them where the player is. Key, place and functions can be missing. Two more functions can help:
missing() names the text in ui_api.py for what it lacks, or None, and is_over() whether it has ended by itself.
"""

import sample
import ui_api
from Engine import Camera, Input, KeyCode, Vector2
from Engine.Events import EventSystem
from Engine.Tweens import Ease
from Engine.UI import Button, Image
from vosk_math import Vector3

from sample.elements import MARK, PAPER, SHADE, add, button, screen, write
from sample.telling import tell

GROUPS = "people", "nature", "stories", "screens", "services", "tools"
ROW, STEP = 46, 52  # how high a line is, and how far it is to the next one
FLIGHT = 1.5  # seconds
FAR = 150  # metres over which one does not fly

state = {"menu": None, "visited": None, "home": None, "way back": None}
running = set()  # scripts that have something to end


def begin():
    canvas = screen("Menu", 40)
    opener = add(Image, canvas, PAPER, Vector2(130, 52), Vector2(-24, -24), corner=Vector2(1, 1))
    button(opener, press)
    state.update(canvas=canvas, opener=write(opener, ui_api.text("menu")))


def tick(frame, now):
    if Input.GetKeyDown(KeyCode.Escape):
        press()
    for script in entries():
        if "key" in script.ENTRY and Input.GetKeyDown(getattr(KeyCode, script.ENTRY["key"])):
            stop(script) if is_running(script) else start(script)
    if state["menu"] and state["menu"].is_open():
        state["menu"].follow_keys()


def entries(group=None):
    offers = [script for script in sample.scripts if hasattr(script, "ENTRY")]
    return [script for script in offers if group in (None, script.ENTRY["group"])]


def press():
    """Leads back from what the player visits, and opens or closes the menu."""
    menu = state["menu"] = state["menu"] or Menu(state["canvas"])
    if state["visited"]:
        script = state["visited"]
        go_back()
        menu.open()
        menu.select(script)
    elif menu.is_open():
        menu.close()
    else:
        menu.open()


def visit(script):
    """Takes the player to what a script shows."""
    state["menu"].close()
    if not (state["way back"] and state["way back"].isAlive):
        camera = Camera.get_main().transform
        state["home"] = camera.position, camera.eulerAngles
    state["visited"] = script
    state["opener"].text = ui_api.text("back")
    if "place" in script.ENTRY:
        fly(Vector3(*script.ENTRY["place"]), Vector3(*script.ENTRY["turn"], 0))
    # The first lines of each script say what it shows.
    tell(script.__doc__.partition("\n\n")[0].replace("\n", " "), source=script.__name__.replace(".", "/") + ".py")
    if not is_running(script):
        start(script)


def go_back():
    script, state["visited"] = state["visited"], None
    state["opener"].text = ui_api.text("menu")
    if is_running(script):
        stop(script)
    state["way back"] = fly(*state["home"])


def is_running(script):
    return script in running and not (hasattr(script, "is_over") and script.is_over())


def start(script):
    if hasattr(script, "leave"):
        running.add(script)
    if hasattr(script, "show"):
        sample.attempt(script.show)


def stop(script):
    running.discard(script)
    sample.attempt(script.leave)


def fly(place, angles):
    camera = Camera.get_main().transform
    camera.KillTweens()
    seconds = FLIGHT if (place - camera.position).magnitude < FAR else 0
    camera.TweenRotation(angles, seconds, Ease.InOutCubic, True)
    return camera.TweenPosition(place, seconds, Ease.InOutCubic, True)


class Menu:
    """Groups at the left, and the entries of one of them at the right."""

    def __init__(self, canvas):
        longest = max(len(entries(group)) for group in GROUPS)
        size = Vector2(800, STEP * max(longest, len(GROUPS)) + 26)
        self.panel = add(Image, canvas, SHADE, size, Vector2(-24, -84), corner=Vector2(1, 1))
        self.group, self.scripts = GROUPS[0], []
        self.groups = [self.add_row(i, 16, 170, lambda group=group: self.choose(group)) for i, group in enumerate(GROUPS)]
        self.rows = [self.add_row(i, 202, 582, lambda i=i: visit(self.scripts[i])) for i in range(longest)]
        self.notes = [write(row, "") for row, _ in self.rows]
        for note in self.notes:
            note.alignment = 5  # at the right side
        self.close()

    def add_row(self, number, x, width, act):
        row = add(Image, self.panel, PAPER, Vector2(width, ROW), Vector2(x, -16 - number * STEP), corner=Vector2(0, 1))
        button(row, act)
        return row, write(row, "")

    def is_open(self):
        return self.panel.sceneObject.activeSelf

    def open(self):
        self.panel.sceneObject.SetActive(True)
        self.choose(self.group)
        self.groups[GROUPS.index(self.group)][0].GetComponent(Button).Select()

    def select(self, script):
        """Keys go on from there."""
        if script in self.scripts:
            self.rows[self.scripts.index(script)][0].GetComponent(Button).Select()

    def close(self):
        self.panel.sceneObject.SetActive(False)

    def choose(self, group):
        """Shows what a group has."""
        self.group, self.scripts = group, entries(group)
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
        """Whoever comes to a group by the arrow keys sees what it has."""
        selected = EventSystem.get_current().selected
        for (row, _), group in zip(self.groups, GROUPS):
            if row.sceneObject is selected and group != self.group:
                self.choose(group)

