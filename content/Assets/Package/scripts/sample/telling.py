"""A strip at the bottom of the window, by which scripts tell the player something: tell("The ferry has left.")"""

import ui_api
from Engine import Color, Time, Vector2
from Engine.UI import Image

from sample.elements import add, screen, write

EVERYWHERE = True  # also in the wide land

SECONDS = 12  # that news are seen

strip = {"label": None, "about": {}, "news": "", "left": 0}


def tell(news):
    """Others read it in the terminal."""
    print(news)
    show(news=news, left=SECONDS)


def explain(about):
    """Shows an explanation over the news until the next one comes. It is given in each language."""
    show(about=about, news="", left=0)


def tick(frame, now):
    if strip["left"] > 0:
        strip["left"] -= Time.get_unscaledDeltaTime()
        if strip["left"] <= 0:
            show(news="")


def show(**texts):
    """Changes some of the texts, and writes all in the player's present language."""
    strip.update(texts)
    label = strip["label"] = strip["label"] or make()
    label.text = "\n".join(text for text in (strip["about"].get(ui_api.language), strip["news"]) if text)
    paper = label.transform.parent
    paper.sceneObject.SetActive(bool(label.text))
    paper.sizeDelta = Vector2(852, label.preferredHeight + 24)


def make():
    paper = add(Image, screen("Telling", 30), Color(0.1, 0.1, 0.12, 0.75), Vector2(852, 0), Vector2(24, 24), corner=Vector2(0, 0))
    paper.raycastTarget = False
    label = write(paper, "", Color(1, 0.97, 0.9))
    label.fontSize = 21
    return label
