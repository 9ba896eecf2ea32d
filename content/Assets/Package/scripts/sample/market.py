"""P brings a market day: stalls along the way through the village, and two thousand people. Another P ends it.

Everybody is drawn as part of a crowd. Some walk from stall to stall over the village's ground; the others stand together, talk and
gesture, each in their own time.
"""

from heapq import heappop, heappush, nsmallest
from math import atan2, cos, degrees, inf, pi, sin
from random import Random

from Ambrix.AssetBundles import AssetSystem
from Engine import Camera, Input, KeyCode, Object, SceneObject
from sample import quality
from VoskEngine import SandboxMoveComponent
from VoskPallad import AnimationInstance
from vosk_math import Vector3

PEOPLE = 2000
WALKERS = 500
NEWCOMERS = 40  # in each frame: nobody waits for the whole crowd
PACE = 1.15  # metres a second: what the feet of the motion "Move" do
LOOKS = [name + cloth for name in ("Smith", "Farmer", "Baker", "Weaver") for cloth in ("", "2", "3")]
STAND, WALK, TALK = "StartPose", "Move", "State1"
GESTURES = {"State2": 2.4, "State3": 2, "State5": 3.2, "State7": 1.4, "State8": 1.6, "State9": 1.7}  # how long they take
FADE = 0.3

# Where the processor draws, it has time for those only who stand next to the camera.
SHOWN = 200
LOOK = 0.5  # seconds until they are chosen again

chance = Random(5)
market = None


def tick(frame, now):
    global market
    if Input.GetKeyDown(KeyCode.P):
        if market:
            market.end()
        market = None if market else Market()
    if market:
        market.live(now)


def load(name):
    return AssetSystem.LoadAssetSync("people/%s.json" % name, SceneObject).AssetObject


class Market:
    def __init__(self):
        self.looks = [load("crowd/" + name) for name in LOOKS]
        self.stalls = Object.Instantiate(load("market/Stalls"))
        rows = self.stalls.transform
        self.places = [rows.GetChild(i) for i in range(rows.childCount)]
        self.guide = SceneObject("Guide").AddComponent(SandboxMoveComponent)
        self.people = []
        self.turns = []  # who does something else next, and when
        self.spots = self.groups()
        self.look = 0 if quality.is_drawn_by_processor() else None  # when it is time to choose who is shown

    def groups(self):
        """Where people stand, and which way they look: around each other, and before the stalls."""
        while True:
            stall = chance.choice(self.places)
            away, aside = chance.uniform(1.2, 17), chance.gauss(0, 3)
            middle = stall.position + stall.forward * -away + stall.right * aside
            if away < 2:
                yield middle, stall.position - middle
                continue
            size, turn = chance.choice((2, 2, 3, 3, 4)), chance.uniform(0, 2 * pi)
            for i in range(size):
                angle = turn + i * 2 * pi / size
                out = Vector3(sin(angle), 0, cos(angle)) * (0.34 + size * 0.09)
                yield middle + out, out * -1

    def ground(self, place):
        """The nearest place where somebody can stand."""
        self.guide.SetPosition(place)
        return self.guide.transform.position

    def live(self, now):
        self.now = now
        for _ in range(min(NEWCOMERS, PEOPLE - len(self.people))):
            number = len(self.people)
            kind = Walker if number % (PEOPLE // WALKERS) == 0 else Stander
            person = kind(self, self.looks[number % len(self.looks)], *next(self.spots))
            self.people.append(person)
            person.begin()
        while self.turns and self.turns[0][0] < now:
            heappop(self.turns)[2].change()
        if self.look is not None and self.look <= now:
            self.look = now + LOOK
            self.show_nearest(Camera.get_main().transform)

    def show_nearest(self, eye):
        place, ahead = eye.position, eye.forward

        def distance(person):
            way = person.body.transform.position - place
            return way.magnitude if Vector3.Dot(way, ahead) > 0 else inf

        nearest = set(nsmallest(SHOWN, self.people, distance))
        for person in self.people:
            person.figure.visible = person in nearest

    def later(self, seconds, person):
        heappush(self.turns, (self.now + seconds, id(person), person))

    def end(self):
        for person in self.people:
            Object.Destroy(person.body)
        Object.Destroy(self.guide.sceneObject)
        Object.Destroy(self.stalls)


class Person:
    def __init__(self, market, look, place, ahead):
        self.market = market
        self.body = Object.Instantiate(look)
        self.body.transform.position = market.ground(place)
        self.body.transform.localScale = Vector3(1, 1, 1) * chance.uniform(0.92, 1.06)
        self.body.transform.eulerAngles = Vector3(0, degrees(atan2(ahead.x, ahead.z)), 0)
        self.figure = self.body.GetComponent(AnimationInstance)


class Stander(Person):
    """Stands with others, and does something every few seconds."""

    def begin(self):
        self.rest()
        self.figure.curFrame = chance.uniform(0, 80)

    def rest(self):
        self.rests = True
        self.figure.CrossFade(chance.choice((STAND, TALK)), FADE)
        self.market.later(chance.uniform(2, 16), self)

    def change(self):
        if not self.rests:
            self.rest()
            return
        self.rests = False
        gesture = chance.choice(list(GESTURES))
        self.figure.CrossFade(gesture, FADE)
        self.market.later(GESTURES[gesture], self)


class Walker(Person):
    """Goes from stall to stall, and looks at each for a while."""

    def begin(self):
        self.legs = self.body.AddComponent(SandboxMoveComponent)
        self.legs.SetSpeed(PACE)
        self.legs.SetMoveCallback(None, None, self.stop)
        self.change()
        self.figure.curFrame = chance.uniform(0, 30)

    def change(self):
        stall = chance.choice(self.market.places)
        goal = stall.position - stall.forward * chance.uniform(1.3, 4.5) + stall.right * chance.uniform(-2, 2)
        self.figure.CrossFade(WALK, FADE)
        self.legs.MoveToPosition(goal, 0.2)

    def stop(self, place, ahead, arrived):
        self.figure.CrossFade(STAND, FADE)
        self.market.later(chance.uniform(2, 12), self)
