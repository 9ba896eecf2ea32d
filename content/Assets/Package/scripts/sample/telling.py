"""Shows messages to the player at the bottom of the window: show_message("The ferry has left.")"""

import ui_api
from Engine import Color, Time, Vector2
from Engine.UI import Image

from sample.elements import add_element, add_label, create_canvas

EVERYWHERE = True  # also in the open world

SECONDS = 12  # the duration of a message in seconds

state = {"label": None, "explanation": {}, "message": "", "remaining": 0}


def show_message(message):
    """Shows a message for some seconds and prints it to the terminal."""
    print(message)
    update(message=message, remaining=SECONDS)


def show_explanation(explanation):
    """Shows an explanation until the next one. The argument contains the text in each language."""
    update(explanation=explanation, message="", remaining=0)


def tick(frame, now):
    if state["remaining"] > 0:
        state["remaining"] -= Time.get_unscaledDeltaTime()
        if state["remaining"] <= 0:
            update(message="")


def update(**texts):
    """Changes some of the texts and updates the label in the player's language."""
    state.update(texts)
    label = state["label"] = state["label"] or create()
    label.text = "\n".join(text for text in (state["explanation"].get(ui_api.language), state["message"]) if text)
    panel = label.transform.parent
    panel.sceneObject.SetActive(bool(label.text))
    panel.sizeDelta = Vector2(852, label.preferredHeight + 24)


def create():
    canvas = create_canvas("Messages", 30)
    panel = add_element(Image, canvas, Color(0.1, 0.1, 0.12, 0.75), Vector2(852, 0), Vector2(24, 24), corner=Vector2(0, 0))
    panel.raycastTarget = False
    label = add_label(panel, "", Color(1, 0.97, 0.9))
    label.fontSize = 21
    return label
