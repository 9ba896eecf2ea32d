"""Somebody goes wherever one clicks, around whatever is in his way."""

from Engine import Animator, Object, TouchPhase
from VoskEngine import InputManager, SandboxMoveComponent

from sample.picking import LEFT, ground
from sample.villagers import PACE, load

ENTRY = {"group": "people", "en": "Go where I click", "zh": "指哪走哪", "place": (18, 10, -3), "turn": (30, 30)}

GOING = 3  # a number of our own to listen under

walker = {}


def show():
    body = walker["body"] = Object.Instantiate(load("Baker"))
    legs = walker["legs"] = body.AddComponent(SandboxMoveComponent)
    legs.SetPosition(ground(21, 1))
    legs.SetSpeed(PACE * 2)
    legs.SetMoveCallback(None, None, lambda place, ahead, arrived: walk(False))
    InputManager.AddMouseListener(GOING, LEFT, go)
    walk(False)


def leave():
    InputManager.RemoveMouseListener(GOING)
    Object.Destroy(walker["body"])


def go(listener, button, elements, pointer, point, target, phase):
    """Hears of each click: which elements of the screen lie there, and what in the scene."""
    if phase == TouchPhase.Began and target and not elements:
        walk(walker["legs"].MoveToPosition(point, 0.2))


def walk(does):
    animator = walker["body"].GetComponent(Animator)
    animator.SetBool("isRun", does)
    animator.Play("Move" if does else "StartPose", 0)
