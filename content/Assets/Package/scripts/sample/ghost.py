"""A ghost walks through the village at night. He leaves images of himself behind."""

from Engine import Object

from sample import day
from sample.assets import instantiate
from sample.people import Walker, get_points

ENTRY = {"group": "people", "en": "A ghost in the night", "zh": "夜半幽灵", "position": (13, 7, -5), "rotation": (12, 8)}

ghosts = []  # the ghost of this night
state = {}


def show():
    """Moves the time forward to the night, in which the ghost appears."""
    state["previous_target"], day.clock["target"] = day.clock["target"], day.MIDNIGHT
    if day.clock["hour"] != day.MIDNIGHT:
        day.set_hour(day.EVENING)


def leave():
    day.clock["target"] = state["previous_target"]


def tick(frame, now):
    if day.is_night() and not ghosts:
        ghosts.append(create_ghost())
    elif ghosts and not day.is_night():
        Object.Destroy(ghosts.pop())


def create_ghost():
    """Creates the ghost as a child of the effect that draws the trail. Destroying the effect destroys both."""
    trail = instantiate("effects/Afterimages.json")
    path = get_points("Right")
    ghost = Walker("Baker", path[31], path[32])
    ghost.body.transform.SetParent(trail.transform)
    ghost.walk_to(path[-1])
    return trail
