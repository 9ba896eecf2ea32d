"""In the evening the balloons come down. Once they have landed a notification says so, whatever the player is doing meanwhile."""

from Engine import Ray
from QSDK import Push, PushContent, RepeatNotification
from vosk_math import Vector3

from sample import day
from sample.balloons import balloons
from sample.picking import look

DURATION = 20  # seconds
SPOTS = ((-20, 13), (-50, 25), (-36, 20))  # meadows by the lake
BASKET = 1.71  # how far below its middle a balloon of size 1 begins

places = []  # where the balloons end up
state = {"down": 0, "clock": None}  # from 0, in the air, to 1; the wind that is left moves the balloons by their own clock


def tick(frame, now):
    before = state["down"]
    down = state["down"] = max(0, min(1, before + (frame if day.clock["goal"] != day.MORNING else -frame) / DURATION))
    state["clock"] = now if state["clock"] is None else state["clock"] + frame * (1 - down)
    if down and not places:
        places.extend(lowest(balloon, *spot) for balloon, spot in zip(balloons, SPOTS))
    for balloon, place in zip(balloons, places):
        balloon.drift(state["clock"])
        body = balloon.body.transform
        body.position = Vector3.Lerp(body.position, place, down * down * (3 - 2 * down))
    if before < down == 1:
        tell()


def lowest(balloon, x, z):
    """Where a balloon stands on the ground. The way down begins below those that are still in the air."""
    below = look(Ray(Vector3(x, 9, z), Vector3(0, -1, 0)))
    return below.point + Vector3(0, BASKET * balloon.body.transform.localScale.y, 0)


def tell():
    content = PushContent("Vosk", "The balloons have landed.")
    content.Identifier = "balloons"
    soon = RepeatNotification.CreateIntervalRepeat(content, 1, False)
    Push.get_Service().SendNotification(soon, lambda result, name: print("Balloons:", result.Message))
