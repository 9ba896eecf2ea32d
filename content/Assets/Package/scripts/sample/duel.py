"""Two people fight on the path of the village. The winner waits for the next one."""

from itertools import cycle

from Engine import Object

from sample.fighter import Fighter
from sample.people import path_point
from sample.steps import run, stop

ENTRY = {"group": "people", "en": "A duel", "zh": "村中决斗", "place": (12.3, 5, -0.2), "turn": (9, 13)}

WAVE, CHEER = 2, 4  # numbers of the role's states
REACH = 1.25  # metres between two who fight

names = cycle(["Smith", "Weaver", "Farmer", "Baker"])
fighters = []
duel = []  # its steps, while there is one


def show():
    duel.append(run(fight_on(path_point(35)[0], path_point(40)[0])))


def leave():
    stop(duel.pop())
    while fighters:
        Object.Destroy(fighters.pop().body)


def fight_on(ring, gate):
    """All that happens, step by step. Each yield says after how many seconds it goes on."""
    ahead = (gate - ring).normalized
    winner = add_fighter(ring, gate)
    while True:
        other = add_fighter(gate, ring)
        while not (winner.is_ready and other.is_ready):
            yield 0
        other.walk(ring + ahead * REACH)
        while other.walks:
            yield 0
        yield from fight(winner, other)
        winner, other = other, winner
        winner.driver.SetInBattle(False)
        winner.driver.ToState(CHEER)
        yield 4  # meanwhile the other one sinks into the ground
        fighters.remove(other)
        Object.Destroy(other.body)
        winner.walk(ring)
        while winner.walks:
            yield 0
        winner.look(ahead)


def add_fighter(place, ahead):
    fighters.append(Fighter(next(names), place, ahead))
    return fighters[-1]


def fight(one, two):
    for driver in one.driver, two.driver:
        driver.ToState(WAVE)
    yield 2.5
    for driver in one.driver, two.driver:
        driver.SetInBattle(True)
        driver.Stand()
    yield 1
    for attacker, victim, blow in (one, two, 0), (two, one, 1), (one, two, 1), (two, one, 0):
        attacker.driver.PlaySpell("atk", blow)
        yield 0.35
        victim.driver.ToSpellHitState()
        yield 1
    one.driver.PlayDeath(None)
