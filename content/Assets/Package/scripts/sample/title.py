"""The name of the village. It is shown while the village loads and for some seconds after that. Its texts are in ui_api.py."""

from Engine import Object, Resources, SceneObject
from Engine.UI import Canvas, CanvasGroup

from sample.elements import fit_to_window

EVERYWHERE = True  # also in the open world

DURATION = 12  # the seconds for which the title covers the village

title = Object.Instantiate(Resources.Load("ui/title.json", SceneObject))
fit_to_window(title.GetComponent(Canvas))
age = 0  # the seconds for which the title has covered the village


def tick(frame, now):
    global title, age
    if not title:
        return
    age += frame
    title.GetComponent(CanvasGroup).alpha = min(DURATION - age, 1)
    if age > DURATION:
        Object.Destroy(title)
        title = None


def fade_out():
    """Fades the title out within a second."""
    global age
    age = max(age, DURATION - 1)
