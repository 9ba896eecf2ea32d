"""Takes a picture of what the window shows, and keeps it in the data folder."""

import os

from Engine import Application, ScreenCapture

from sample.steps import run
from sample.telling import tell

ENTRY = {"group": "tools", "en": "Take a picture", "zh": "拍照"}


def show():
    run(take())


def take():
    yield 1
    path = os.path.join(Application.get_persistentDataPath(), "village.png")
    ScreenCapture.Save(path)
    tell("The picture is " + path)
