"""Somebody goes wherever one clicks, around whatever is in his way."""

from Engine import Object, TouchPhase
from VoskEngine import InputManager

from sample.people import Walker
from sample.picking import LEFT, ground

ENTRY = {"group": "people", "en": "Go where I click", "zh": "指哪走哪", "place": (18, 10, -3), "turn": (30, 25)}

GOING = 3  # a number of our own to listen under

walkers = []


def show():
    walkers.append(Walker("Baker", ground(19.5, 2.5), ground(15, 0)))
    InputManager.AddMouseListener(GOING, LEFT, go)


def leave():
    InputManager.RemoveMouseListener(GOING)
    Object.Destroy(walkers.pop().body)


def go(listener, button, elements, pointer, point, target, phase):
    """Hears of each click: which elements of the screen lie there, and what in the scene."""
    if phase == TouchPhase.Began and target and not elements:
        walkers[0].walk(point)
