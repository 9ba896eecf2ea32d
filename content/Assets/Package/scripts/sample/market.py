"""A market day, with stalls along the path and up to two thousand people. P begins and ends it.

They are drawn as one crowd, by components that need neither bones nor a controller. Most stand together and talk, others walk from stall
to stall.
"""

from heapq import heappop, heappush
from itertools import count
from math import atan2, cos, degrees, pi, sin
from random import Random

from Engine import Object
from VoskEngine import SandboxMoveComponent
from VoskPallad import AnimationInstance
from vosk_math import Vector3

from sample.assets import make
from sample.machine import is_drawn_by_processor
from sample.people import PACE

ENTRY = {"group": "people", "en": "A market day", "zh": "赶集的日子", "key": "P", "place": (13, 9, -6), "turn": (16, 35)}

NEWCOMERS = 40  # in each frame: nobody waits for the whole crowd
LOOKS = [name + cloth for name in ("Smith", "Farmer", "Baker", "Weaver") for cloth in ("", "2", "3")]
STAND, WALK, TALK = "StartPose", "Move", "State1"
GESTURES = {"State2": 2.4, "State3": 2, "State5": 3.2, "State7": 1.4, "State8": 1.6, "State9": 1.7}  # how long they take
FADE = 0.3

chance = Random(5)
order = count()
things = []  # the stalls and the people
turns = []  # who does something else next, and when
market = {"spots": None, "left": 0}  # where people stand, and how many are still to come


def show():
    stalls = make("people/market/Stalls.json")
    things.append(stalls)
    market["spots"] = spots([stalls.transform.GetChild(i) for i in range(stalls.transform.childCount)])
    market["left"] = 300 if is_drawn_by_processor() else 2000


def leave():
    market["left"] = 0
    turns.clear()
    while things:
        Object.Destroy(things.pop())


def tick(frame, now):
    for _ in range(min(NEWCOMERS, market["left"])):
        market["left"] -= 1
        heappush(turns, (now, next(order), come(*next(market["spots"]))))
    while turns and turns[0][0] <= now:
        _, number, person = heappop(turns)
        heappush(turns, (now + next(person), number, person))


def spots(stalls):
    """Places in rings around each other, the way that one looks there, and whether he stays."""
    while True:
        stall = chance.choice(stalls)
        middle = stall.position - stall.forward * chance.uniform(1.5, 17) + stall.right * chance.gauss(0, 3)
        size, turn = chance.choice((2, 2, 3, 3, 4)), chance.uniform(0, 2 * pi)
        for i in range(size):
            angle = turn + i * 2 * pi / size
            out = Vector3(sin(angle), 0, cos(angle)) * (0.34 + size * 0.09)
            yield middle + out, out * -1, stalls if chance.random() < 0.25 else None


def come(place, ahead, stalls):
    body = make("people/crowd/" + chance.choice(LOOKS) + ".json")
    things.append(body)
    legs = body.AddComponent(SandboxMoveComponent)
    legs.SetPosition(place)  # the nearest one where somebody can stand
    body.transform.eulerAngles = Vector3(0, degrees(atan2(ahead.x, ahead.z)), 0)
    figure = body.GetComponent(AnimationInstance)
    return stroll(figure, legs, stalls) if stalls else talk(figure)


def talk(figure):
    """What somebody does who stands with others. Each yield says for how many seconds."""
    while True:
        figure.CrossFade(chance.choice((STAND, TALK)), FADE)
        yield chance.uniform(2, 16)
        gesture = chance.choice(list(GESTURES))
        figure.CrossFade(gesture, FADE)
        yield GESTURES[gesture]


def stroll(figure, legs, stalls):
    """He goes to a stall, and looks at it until it is time for the next one."""
    legs.SetSpeed(PACE)
    legs.SetMoveCallback(None, None, lambda place, ahead, arrived: figure.CrossFade(STAND, FADE))
    while True:
        stall = chance.choice(stalls)
        figure.CrossFade(WALK, FADE)
        legs.MoveToPosition(stall.position - stall.forward * chance.uniform(1.3, 4.5) + stall.right * chance.uniform(-2, 2), 0.2)
        yield chance.uniform(15, 40)
