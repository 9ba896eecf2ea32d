"""Escape, or the button in the upper right corner, opens a menu with all that the scripts offer, and leads back from there. See offers.py."""

import ui_api
from Engine import Camera, Input, KeyCode, Vector2
from Engine.Events import EventSystem
from Engine.Tweens import Ease, PathKind
from Engine.UI import Alignment, Button, Image
from vosk_math import Vector3

from sample import title
from sample.chinese import EXPLANATIONS
from sample.elements import MARK, PAPER, SHADE, add, button, put, screen, write
from sample.offers import be_where, follow_keys, is_running, offers, running, start, stop
from sample.telling import explain

EVERYWHERE = True  # also in the wide land

GROUPS = "people", "nature", "stories", "screens", "services", "tools"
ROW, STEP = 46, 52  # how high a line is, and how far it is to the next one
FLIGHT = 1.5  # seconds
FAR = 150  # metres over which one does not fly
ROOFS = 12  # metres that a long flight rises over its ends, so that it passes over the houses

state = {"menu": None, "visited": None, "home": None, "way": None, "runs": False}


def begin():
    canvas = screen("Menu", 40)
    opener = add(Image, canvas, PAPER, Vector2(130, 52), Vector2(-24, -24), corner=Vector2(1, 1))
    button(opener, press)
    state.update(canvas=canvas, opener=write(opener, ui_api.text("menu")))


def tick(frame, now):
    # Unlike GetKeyDown, this also sees the key while the player is writing.
    if any(typed.key == KeyCode.Escape and not typed.isRepeated for typed in Input.get_keystrokes()):
        press()
    if follow_keys():
        title.leave()
        if state["menu"]:
            state["menu"].close()  # it would cover what there is to see
    if state["menu"] and state["menu"].is_open():
        state["menu"].follow_keys()
    lead_back()


def lead_back():
    """Whoever visits something that ends by itself is led back then."""
    script = state["visited"]
    ran, state["runs"] = state["runs"], is_running(script)
    if ran and not state["runs"] and script in running:  # it was not ended by its key
        go_back()


def press():
    """Leads back from what the player visits, ends a story that a key has begun, or opens and closes the menu."""
    menu = state["menu"] = state["menu"] or Menu(state["canvas"])
    stories = [script for script in running if hasattr(script, "is_over") and is_running(script)]
    if state["visited"]:
        menu.open(go_back())
    elif stories:  # begun by their keys
        for script in stories:
            stop(script)
    elif menu.is_open():
        menu.close()
    else:
        menu.open()


def visit(script):
    """Takes the player to what a script shows, which begins when he is there."""
    state["menu"].close()
    be_where(script)
    if not (state["way"] and state["way"].isAlive):  # who is still on the way back has the same home
        camera = state["camera"] = Camera.get_main()
        state["home"], state["view"] = (camera.transform.position, camera.transform.eulerAngles), camera.fieldOfView
    state["visited"] = script
    title.leave()
    explain(describe(script))
    if "place" in script.ENTRY:
        state["way"] = fly(Camera.get_main(), Vector3(*script.ENTRY["place"]), Vector3(*script.ENTRY["turn"], 0), lambda: start(script))
    else:
        start(script)
    state["opener"].text = ui_api.text("back")  # in the language that the player may just have chosen


def describe(script):
    """Returns the explanation of an entry in each language. The first lines of its script are the English one."""
    name = script.__name__.replace(".", "/")
    english = (script.__doc__ or "").partition("\n\n")[0].replace("\n", " ")
    texts = {"en": english, "zh": EXPLANATIONS.get(name.rpartition("/")[2], english)}
    return {language: f"<b>{name}.py</b>  {text}" for language, text in texts.items()}


def go_back():
    """Answers from where. The player may have gone to the wide land or come from there since, which have a camera each."""
    script, state["visited"] = state["visited"], None
    state["opener"].text = ui_api.text("menu")
    explain({})
    stop(script)
    state["camera"].fieldOfView = state["view"]  # some scripts look closer
    state["way"] = fly(state["camera"], *state["home"])
    return script


def fly(camera, place, angles, arrive=None):
    """Flies over what stands between, the higher the longer the way is."""
    camera = camera.transform
    camera.KillTweens()
    home = camera.position
    length = (place - home).magnitude
    seconds = FLIGHT if length < FAR else 0
    way = [home + (place - home) * share for share in (0.2, 0.8)]
    for point in way:
        point.y = max(home.y, place.y) + min(ROOFS, length / 3)
    camera.TweenRotation(angles, seconds, Ease.InOutCubic, True)
    return camera.TweenPath([*way, place], seconds, PathKind.CatmullRom, Ease.InOutCubic, True, arrive)


class Menu:
    """Groups at the left, and the entries of one of them at the right."""

    def __init__(self, canvas):
        longest = max(len(offers(group)) for group in GROUPS)
        self.panel = add(Image, canvas, SHADE, Vector2(800, STEP * longest + 26), Vector2(-24, -84), corner=Vector2(1, 1))
        self.group, self.scripts = GROUPS[0], []
        self.groups = [self.add_row(i, 16, 170, lambda group=group: self.choose(group)) for i, group in enumerate(GROUPS)]
        self.rows = [self.add_row(i, 202, 582, lambda i=i: visit(self.scripts[i])) for i in range(longest)]
        self.notes = [write(row, "") for row, _ in self.rows]
        for note in self.notes:
            note.alignment = Alignment.MiddleRight
        self.close()

    def add_row(self, number, x, width, act):
        row = put(self.panel, x, 16 + number * STEP, width, ROW)
        button(row, act)
        return row, write(row, "")

    def is_open(self):
        return self.panel.sceneObject.activeSelf

    def open(self, script=None):
        """Keys go on from the entry of a script, or else from the groups."""
        self.panel.sceneObject.SetActive(True)
        self.choose(script.ENTRY["group"] if script else self.group)
        row, _ = self.rows[self.scripts.index(script)] if script else self.groups[GROUPS.index(self.group)]
        row.GetComponent(Button).Select()

    def close(self):
        self.panel.sceneObject.SetActive(False)

    def choose(self, group):
        """Shows what a group has."""
        self.group, self.scripts = group, offers(group)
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
