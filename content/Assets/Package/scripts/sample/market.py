"""A market day with stalls along the path and up to two thousand visitors. Press P to start or end it.

All people are drawn as one crowd, by components that need no bones or animator controllers. Most stand together and talk,
others walk from stall to stall.
"""

from heapq import heappop, heappush
from itertools import count
from math import atan2, cos, degrees, pi, sin
from random import Random

from Engine import Object
from VoskEngine import SandboxMoveComponent
from VoskPallad import AnimationInstance
from vosk_math import Vector3

from sample.assets import instantiate
from sample.machine import is_software_rendered
from sample.people import WALK_SPEED

ENTRY = {"group": "people", "en": "A market day", "zh": "赶集的日子", "key": "P", "position": (13, 9, -6), "rotation": (16, 35)}

ADDED_PER_FRAME = 40  # the number of people who are added per frame, so that no frame takes long
FIGURES = [name + variant for name in ("Smith", "Farmer", "Baker", "Weaver") for variant in ("", "2", "3")]
STAND, WALK, TALK = "StartPose", "Move", "State1"
# The gestures and their durations in seconds.
GESTURES = {"State2": 2.4, "State3": 2, "State5": 3.2, "State7": 1.4, "State8": 1.6, "State9": 1.7}
FADE_TIME = 0.3

random = Random(5)
sequence = count()
objects = []  # the stalls and the people
schedule = []  # a heap of the next times, sequence numbers and behavior generators of the people
market = {"positions": None, "remaining": 0}  # a generator of positions, and the number of people to add


def show():
    stalls = instantiate("people/market/Stalls.json")
    objects.append(stalls)
    market["positions"] = generate_positions([stalls.transform.GetChild(i) for i in range(stalls.transform.childCount)])
    market["remaining"] = 300 if is_software_rendered() else 2000


def leave():
    market["remaining"] = 0
    schedule.clear()
    while objects:
        Object.Destroy(objects.pop())


def tick(frame, now):
    for _ in range(min(ADDED_PER_FRAME, market["remaining"])):
        market["remaining"] -= 1
        heappush(schedule, (now, next(sequence), add_person(*next(market["positions"]))))
    while schedule and schedule[0][0] <= now:
        _, number, person = heappop(schedule)
        heappush(schedule, (now + next(person), number, person))


def generate_positions(stalls):
    """Yields positions in small groups. Each comes with the direction to the center of the group and, for people who walk
    around, the stalls."""
    while True:
        stall = random.choice(stalls)
        center = stall.position - stall.forward * random.uniform(1.5, 17) + stall.right * random.gauss(0, 3)
        size, start_angle = random.choice((2, 2, 3, 3, 4)), random.uniform(0, 2 * pi)
        for i in range(size):
            angle = start_angle + i * 2 * pi / size
            offset = Vector3(sin(angle), 0, cos(angle)) * (0.34 + size * 0.09)
            yield center + offset, offset * -1, stalls if random.random() < 0.25 else None


def add_person(position, direction, stalls):
    body = instantiate("people/crowd/" + random.choice(FIGURES) + ".json")
    objects.append(body)
    movement = body.AddComponent(SandboxMoveComponent)
    movement.SetPosition(position)  # the nearest walkable position
    body.transform.eulerAngles = Vector3(0, degrees(atan2(direction.x, direction.z)), 0)
    figure = body.GetComponent(AnimationInstance)
    return stroll(figure, movement, stalls) if stalls else talk(figure)


def talk(figure):
    """Lets a person talk in a group. Each yield returns the seconds until the next step."""
    while True:
        figure.CrossFade(random.choice((STAND, TALK)), FADE_TIME)
        yield random.uniform(2, 16)
        gesture = random.choice(list(GESTURES))
        figure.CrossFade(gesture, FADE_TIME)
        yield GESTURES[gesture]


def stroll(figure, movement, stalls):
    """Lets a person walk from stall to stall. Each yield returns the seconds until the next step."""
    movement.SetSpeed(WALK_SPEED)
    movement.SetMoveCallback(None, None, lambda position, direction, arrived: figure.CrossFade(STAND, FADE_TIME))
    while True:
        stall = random.choice(stalls)
        figure.CrossFade(WALK, FADE_TIME)
        movement.MoveToPosition(
            stall.position - stall.forward * random.uniform(1.3, 4.5) + stall.right * random.uniform(-2, 2), 0.2
        )
        yield random.uniform(15, 40)
