"""Two people of the village fight on its path, as the game's characters do: MixAnimationMecanim steers them. Who loses sinks into the
ground, and the next one comes."""

from itertools import cycle

from Engine import Object
from sample.villagers import PACE, Person, load, points
from stores import files_in
from VoskEngine import MixAnimationMecanim

WAVE, CHEER = 2, 4  # numbers of the role's states
REACH = 1.25  # metres between two who fight
MOTIONS = [file[: -len(".json")] for file in files_in("Assets/Package/people/motions")]

names = cycle(["Smith", "Weaver", "Farmer", "Baker"])
running = []  # the duel, and when it goes on


def begin():
    ways = load("Ways").transform
    sides = zip(points(ways.Find("Left")), points(ways.Find("Right")))
    path = [(left + right) * 0.5 for left, right in sides]
    running[:] = duels(path[24:35]), 0


def tick(frame, now):
    duel, later = running
    if now >= later:
        running[1] = now + (duel.send(frame) if later else next(duel))


def duels(path):
    """All that happens, step by step. Each yield says after how many seconds it goes on, and answers how long the last frame took."""
    middle = len(path) // 2
    ahead = path[middle + 1] - path[middle]
    meeting = path[middle] + ahead * (REACH / ahead.magnitude)
    winner = Fighter(next(names), path[middle], path[middle + 1])
    while True:
        other = Fighter(next(names), path[-1], path[-2])
        while not (winner.is_ready and other.is_ready):
            yield 0
        yield from other.walk(path[middle + 2 : -1][::-1] + [meeting])
        yield from fight(winner, other)
        winner, other = other, winner
        winner.driver.SetInBattle(False)
        winner.driver.JumpToState("StartPose", 0, 0.3)
        winner.driver.ToState(CHEER)
        while not other.is_gone:
            yield 0
        Object.Destroy(other.body)
        yield from winner.walk([path[middle]])
        winner.look(ahead)


def fight(one, two):
    for driver in (one.driver, two.driver):
        driver.ToState(WAVE)
    yield 2.5
    for driver in (one.driver, two.driver):
        driver.SetInBattle(True)
        driver.Stand()
    yield 1
    for attacker, victim, blow in ((one, two, 0), (two, one, 1), (one, two, 1)):
        attacker.driver.PlaySpell("atk", blow)
        yield 0.35
        victim.driver.ToSpellHitState()
        yield 1
    two.driver.PlaySpell("act", 0)  # goes on until it is ended
    yield 2.5
    two.driver.PlayActionEnd("act", 0)
    yield 0.2
    one.driver.PlayDeath(one.end)
    yield 1


class Fighter(Person):
    def __init__(self, name, place, ahead):
        super().__init__(name, place, ahead)
        self.is_ready = self.is_gone = False
        self.driver = self.body.AddComponent(MixAnimationMecanim)
        files = ["people/motions/%s.json" % motion for motion in MOTIONS]
        self.driver.CreateAnimatorController(MOTIONS, files, True, self.begin)

    def begin(self):
        self.is_ready = True

    def end(self):
        self.is_gone = True

    def walk(self, way):
        self.driver.Run()
        for place in way:
            left = place - self.body.transform.position
            while left.magnitude > 0.1:
                self.look(left)
                frame = yield 0
                self.body.transform.position += left * min(PACE * frame / left.magnitude, 1)
                left = place - self.body.transform.position
        self.driver.Stand()
