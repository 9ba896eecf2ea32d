"""Two villagers have met by the well and talk. Others walk along the path."""

from itertools import cycle

from sample.people import Walker, places
from sample.steps import run
from sample.talker import Talker

ENTRY = {"group": "people", "en": "A talk by the well", "zh": "井边闲谈", "place": (17.5, 5.6, 0.5), "turn": (6, 40)}

people = []


def begin():
    run(gather())


def gather():
    """One person each frame, so that the village is seen sooner."""
    one, other = places("Well")
    add(Talker("Smith", one, other), talk, 0)
    yield 0
    add(Talker("Baker", other, one), talk, 3)
    yield 0
    left, right = places("Left"), places("Right")
    add(Walker("Farmer", left[22], left[23]), stroll, left[23::8])
    yield 0
    add(Walker("Weaver", right[-40], right[-41]), stroll, right[-41::-8])


def add(person, life, *arguments):
    people.append(person)
    run(life(person, *arguments))


def talk(person, pause):
    """Each yield says after how many seconds it goes on."""
    while not person.is_ready:
        yield 0
    yield pause
    for answer in cycle(range(4)):
        person.driver.Conversation()
        yield 3
        person.driver.PlayLoopEnd()
        yield 2
        person.driver.Reaction(answer)
        yield 1


def stroll(person, way):
    """Goes from place to place, and back again at the end."""
    yield 1
    while True:
        for place in way:
            person.walk(place)
            while person.walks:
                yield 0.1
        way = way[::-1]
