"""Takes a picture of the window and saves it in the data folder."""

import os

from Engine import Application, ScreenCapture, Time

from sample.telling import tell

ENTRY = {"group": "tools", "en": "Take a picture", "zh": "拍照"}
EVERYWHERE = True  # also in the wide land

state = {"due": None}  # at what time of the game it is taken


def show():
    state["due"] = Time.get_time() + 1


def tick(frame, now):
    if state["due"] and now >= state["due"]:
        state["due"] = None
        path = os.path.join(Application.get_persistentDataPath(), "village.png")
        ScreenCapture.Save(path)
        tell("The picture has been saved as " + path)
