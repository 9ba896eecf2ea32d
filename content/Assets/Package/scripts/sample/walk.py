"""Click on the ground: the baker walks there, around whatever is in her way."""

from Engine import Object

from sample.people import Walker
from sample.picking import ground, takers

ENTRY = {"group": "people", "en": "Go where I click", "zh": "指哪走哪", "place": (18, 10, -3), "turn": (30, 25)}

walkers = []


def show():
    walkers.append(Walker("Baker", ground(19.5, 2.5), ground(15, 0)))
    takers.append(go)


def leave():
    takers.remove(go)
    Object.Destroy(walkers.pop().body)


def go(target, point):
    """Hears of each click, and takes it."""
    walkers[0].walk(point)
    return True
