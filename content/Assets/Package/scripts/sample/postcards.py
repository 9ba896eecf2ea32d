"""Scratch the first postcard with the mouse, watch the second one tilt, and dissolve the third one.

The components with settings are in ui/postcards/screen.json.
"""

from math import sin

from Engine import Object, Resources, SceneObject
from Engine.UI import Image
from vosk_math import Vector3
from VoskEngine import VoskTween
from ZAZ import EraseProgress

from sample.elements import add_box, add_label, add_text_button, create_panel

ENTRY = {"group": "screens", "en": "Postcards to scratch and tilt", "zh": "刮刮明信片"}

cards = {}


def show():
    if not cards:
        create()
    cards["panel"].sceneObject.SetActive(True)
    cards["dissolve"].Select()


def leave():
    cards["panel"].sceneObject.SetActive(False)


def tick(frame, now):
    if cards:
        cards["Tilted"].transform.localEulerAngles = Vector3(25 * sin(now * 0.7), 50 * sin(now), 0)


def create():
    cards["panel"] = create_panel("Postcards", 300)
    screen = Object.Instantiate(Resources.Load("ui/postcards/screen.json", SceneObject), cards["panel"].transform)
    for name in "Card", "Tilted", "Glowing":
        cards[name] = screen.transform.Find(name).sceneObject

    progress_label = add_label(add_box(cards["panel"], 16, 238, 200, 46), "Scratch here")
    progress = cards["Card"].GetComponent(EraseProgress)
    progress.OnProgress += lambda fraction: setattr(progress_label, "text", f"{fraction:.0%} scratched")

    cards["dissolve"] = add_text_button(cards["panel"], "Dissolve", 582, 238, 122, lambda: dissolve(1))
    add_text_button(cards["panel"], "Return", 714, 238, 122, lambda: dissolve(0))


def dissolve(fraction):
    VoskTween.DoMaterialFloat(cards["Glowing"].GetComponent(Image).material, "_DissIntensity", fraction, 2)
