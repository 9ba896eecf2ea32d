"""Click on the ground. The baker walks there and avoids obstacles."""

from Engine import Object

from sample.people import Walker
from sample.picking import click_handlers, find_ground

ENTRY = {"group": "people", "en": "Click to walk", "zh": "指哪走哪", "position": (18, 10, -3), "rotation": (30, 25)}

walkers = []


def show():
    walkers.append(Walker("Baker", find_ground(19.5, 2.5), find_ground(15, 0)))
    click_handlers.append(on_click)


def leave():
    click_handlers.remove(on_click)
    Object.Destroy(walkers.pop().body)


def on_click(target, point):
    """Handles every click, so that no other script does."""
    walkers[0].walk_to(point)
    return True
