"""At night a ghost walks through the village. He leaves pictures of himself behind."""

from Engine import Object

from sample import day
from sample.assets import make
from sample.people import Walker, places

ENTRY = {"group": "people", "en": "A ghost in the night", "zh": "夜半幽灵", "place": (13, 7, -5), "turn": (12, 8)}

ghosts = []  # the one of this night
hour = {}


def show():
    """He comes with the night, which begins at once."""
    hour["before"], day.clock["goal"] = day.clock["goal"], day.MIDNIGHT
    if day.clock["hour"] != day.MIDNIGHT:
        day.make(day.EVENING)


def leave():
    day.clock["goal"] = hour["before"]


def tick(frame, now):
    if day.is_night() and not ghosts:
        ghosts.append(come())
    elif ghosts and not day.is_night():
        Object.Destroy(ghosts.pop())


def come():
    """What leaves the pictures stands above him, and takes him along when it goes."""
    trace = make("effects/Afterimages.json")
    way = places("Right")
    ghost = Walker("Baker", way[31], way[32])
    ghost.body.transform.SetParent(trace.transform)
    ghost.walk(way[-1])
    return trace
