"""Two villagers meet and talk by the well. Others walk along the path."""

from itertools import cycle

from sample.people import Walker, get_points
from sample.steps import run
from sample.talker import Talker

ENTRY = {"group": "people", "en": "A chat by the well", "zh": "井边闲谈", "position": (17.5, 5.6, 0.5), "rotation": (6, 40)}

people = []


def begin():
    run(add_people())


def add_people():
    """Adds one person per frame, so that the village appears sooner."""
    first, second = get_points("Well")
    add_person(Talker("Smith", first, second), talk, 0)
    yield 0
    add_person(Talker("Baker", second, first), talk, 3)
    yield 0
    left, right = get_points("Left"), get_points("Right")
    add_person(Walker("Farmer", left[22], left[23]), stroll, left[23::8])
    yield 0
    add_person(Walker("Weaver", right[-40], right[-41]), stroll, right[-41::-8])


def add_person(person, behavior, *arguments):
    people.append(person)
    run(behavior(person, *arguments))


def talk(person, delay):
    """Lets a person talk. Each yield returns the seconds until the next step."""
    while not person.is_ready:
        yield 0
    yield delay
    for reaction in cycle(range(4)):
        person.driver.Conversation()
        yield 3
        person.driver.PlayLoopEnd()
        yield 2
        person.driver.Reaction(reaction)
        yield 1


def stroll(person, path):
    """Lets a person walk along a path and back."""
    yield 1
    while True:
        for position in path:
            person.walk_to(position)
            while person.is_walking:
                yield 0.1
        path = path[::-1]
