"""Two people fight on the village path. The winner waits for the next opponent."""

from itertools import cycle

from Engine import Object

from sample.coroutines import run, stop
from sample.fighter import Fighter
from sample.people import get_path_point

ENTRY = {"group": "people", "en": "A duel", "zh": "村中决斗", "position": (14.1, 5.1, 0.7), "rotation": (9, 13)}

GREETING, CHEER = 2, 4  # the numbers of animation states
FIGHT_DISTANCE = 1.25  # the distance between the fighters in meters

names = cycle(["Smith", "Weaver", "Farmer", "Baker"])
fighters = []
duel = []  # the running steps of the duel


def show():
    duel.append(run(run_duels(get_path_point(37)[0], get_path_point(42)[0])))


def leave():
    stop(duel.pop())
    while fighters:
        Object.Destroy(fighters.pop().body)


def run_duels(arena, gate):
    """Runs one duel after another. Each yield returns the seconds until the next step."""
    direction = (gate - arena).normalized
    winner = add_fighter(arena, gate)
    while True:
        opponent = add_fighter(gate, arena)
        while not (winner.is_ready and opponent.is_ready):
            yield 0
        opponent.walk_to(arena + direction * FIGHT_DISTANCE)
        while opponent.is_walking:
            yield 0
        yield from fight(winner, opponent)
        winner, opponent = opponent, winner
        winner.driver.SetInBattle(False)
        winner.driver.ToState(CHEER)
        yield 4  # During this time the loser sinks into the ground.
        fighters.remove(opponent)
        Object.Destroy(opponent.body)
        winner.walk_to(arena)
        while winner.is_walking:
            yield 0
        winner.face(direction)


def add_fighter(position, direction):
    fighters.append(Fighter(next(names), position, direction))
    return fighters[-1]


def fight(first, second):
    for driver in first.driver, second.driver:
        driver.ToState(GREETING)
    yield 2.5
    for driver in first.driver, second.driver:
        driver.SetInBattle(True)
        driver.Stand()
    yield 1
    for attacker, victim, attack in (first, second, 0), (second, first, 1), (first, second, 1), (second, first, 0):
        attacker.driver.PlaySpell("atk", attack)
        yield 0.35
        victim.driver.ToSpellHitState()
        yield 1
    first.driver.PlayDeath(None)
