"""The name of the village: all that is seen until the village is there, and for a while over it. Its texts are in ui_api.py."""

from Engine import Object, Resources, SceneObject
from Engine.UI import Canvas, CanvasGroup

from sample.elements import fit

EVERYWHERE = True  # also in the wide land

SHOWN = 12  # seconds

title = Object.Instantiate(Resources.Load("ui/title.json", SceneObject))
fit(title.GetComponent(Canvas))
age = 0  # how long the name has been over the village


def tick(frame, now):
    global title, age
    if not title:
        return
    age += frame
    title.GetComponent(CanvasGroup).alpha = min(SHOWN - age, 1)
    if age > SHOWN:
        Object.Destroy(title)
        title = None


def leave():
    """There is something else to see."""
    global age
    age = max(age, SHOWN - 1)
