"""Scratch the first postcard with the mouse, watch the second one tilt, and let the third one dissolve.

What has to be set up in files stands in ui/postcards/screen.json.
"""

from math import sin

from Engine import Object, Resources, SceneObject
from Engine.UI import Image
from vosk_math import Vector3
from VoskEngine import VoskTween
from ZAZ import EraseProgress

from sample.elements import key, put, sheet, write

ENTRY = {"group": "screens", "en": "Postcards to scratch and tilt", "zh": "刮刮明信片"}

cards = {}


def show():
    if not cards:
        make()
    cards["sheet"].sceneObject.SetActive(True)
    cards["dissolve"].Select()


def leave():
    cards["sheet"].sceneObject.SetActive(False)


def tick(frame, now):
    if cards:
        cards["Tilted"].transform.localEulerAngles = Vector3(25 * sin(now * 0.7), 50 * sin(now), 0)


def make():
    cards["sheet"] = sheet("Postcards", 300)
    screen = Object.Instantiate(Resources.Load("ui/postcards/screen.json", SceneObject), cards["sheet"].transform)
    for name in "Card", "Tilted", "Glowing":
        cards[name] = screen.transform.Find(name).sceneObject

    told = write(put(cards["sheet"], 16, 238, 200, 46), "Scratch here")
    progress = cards["Card"].GetComponent(EraseProgress)
    progress.OnProgress += lambda part: setattr(told, "text", f"{part:.0%} scratched")

    cards["dissolve"] = key(cards["sheet"], "Dissolve", 582, 238, 122, lambda: dissolve(1))
    key(cards["sheet"], "Return", 714, 238, 122, lambda: dissolve(0))


def dissolve(part):
    VoskTween.DoMaterialFloat(cards["Glowing"].GetComponent(Image).material, "_DissIntensity", part, 2)
