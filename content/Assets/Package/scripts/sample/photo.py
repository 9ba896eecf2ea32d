"""Takes a picture of the window and saves it in the data folder."""

import os

from Engine import Application, ScreenCapture, Time

from sample.telling import show_message

ENTRY = {"group": "tools", "en": "Take a picture", "zh": "拍照"}
EVERYWHERE = True  # also in the open world

state = {"capture_time": None}  # the game time at which the picture is taken


def show():
    state["capture_time"] = Time.get_time() + 1


def tick(frame, now):
    if state["capture_time"] and now >= state["capture_time"]:
        state["capture_time"] = None
        path = os.path.join(Application.get_persistentDataPath(), "village.png")
        ScreenCapture.Save(path)
        show_message("The picture was saved as " + path)
