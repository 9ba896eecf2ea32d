"""A line at the bottom of the window, by which scripts tell the player something: tell("The ferry has left.")"""

from Engine import Color, Time, Vector2
from Engine.UI import Image

from sample.elements import add, screen, write

SECONDS = 12  # that it is seen

line = {"label": None, "left": 0}


def tell(text, source=""):
    """Others read it in the terminal."""
    print(text)
    if not line["label"]:
        paper = add(Image, screen("Telling", 30), Color(0.1, 0.1, 0.12, 0.75), Vector2(852, 76), Vector2(24, 24), corner=Vector2(0, 0))
        paper.raycastTarget = False
        line["label"] = write(paper, "", Color(1, 0.97, 0.9))
        line["label"].fontSize = 21
    line["label"].text = f"<b>{source}</b>  {text}" if source else text
    line["left"] = SECONDS
    show(True)


def tick(frame, now):
    if line["left"] > 0:
        line["left"] -= Time.get_unscaledDeltaTime()
        if line["left"] <= 0:
            show(False)


def show(is_seen):
    line["label"].transform.parent.sceneObject.SetActive(is_seen)
