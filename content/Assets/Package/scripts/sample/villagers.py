"""People of the village: some walk along its path, others have met by the well and talk."""

from math import atan2, degrees

from Ambrix.AssetBundles import AssetSystem
from Engine import Animator, Object, SceneObject
from vosk_math import Vector3

ENTRY = {"group": "people", "en": "A talk by the well", "zh": "井边闲谈", "place": (17.5, 5.6, 0.5), "turn": (6, 40)}

PACE = 1.15  # metres a second: what the feet of the motion "Move" do
GESTURES = [1, 9, 3, 7, 2, 8]  # numbers of the role's states; the first one goes on until it is ended

people = []


def begin():
    ways = load("Ways").transform
    left, right, well = (points(ways.Find(name)) for name in ("Left", "Right", "Well"))
    people.append(Walker("Farmer", left, 22))
    people.append(Walker("Weaver", right[::-1], 40))
    people.append(Talker("Smith", well[0], well[1], 0))
    people.append(Talker("Baker", well[1], well[0], 4))


def tick(frame, now):
    for person in people:
        person.live(frame, now)


def load(name):
    return AssetSystem.LoadAssetSync("people/" + name + ".json", SceneObject).AssetObject


def points(way):
    return [way.GetChild(i).localPosition for i in range(way.childCount)]


class Person:
    def __init__(self, name, place, ahead):
        self.body = Object.Instantiate(load(name))
        self.body.transform.position = place
        self.animator = self.body.GetComponent(Animator)
        self.look(ahead - place)

    def look(self, way):
        self.body.transform.eulerAngles = Vector3(0, degrees(atan2(way.x, way.z)), 0)


class Walker(Person):
    """Goes from point to point, and back again at the end."""

    def __init__(self, name, way, start):
        super().__init__(name, way[start], way[start + 1])
        self.way, self.next = way, start + 1
        self.animator.SetBool("isRun", True)
        self.animator.Play("Move", 0)

    def live(self, frame, now):
        place = self.body.transform.position
        way = self.way[self.next] - place
        if way.magnitude < 0.3:
            self.next += 1
            if self.next == len(self.way):
                self.way, self.next = self.way[::-1], 1
            return
        self.body.transform.position = place + way * (PACE * frame / way.magnitude)
        ahead = self.body.transform.forward
        self.look(ahead + way * (min(frame * 4, 1) / way.magnitude))


class Talker(Person):
    """Stands with somebody, and does something every few seconds."""

    def __init__(self, name, place, other, later):
        super().__init__(name, place, other)
        self.turn, self.later = 0, later

    def live(self, frame, now):
        turn = int(now + self.later) // 8
        if turn == self.turn:
            return
        self.turn = turn
        if self.animator.GetInteger("State") == GESTURES[0]:
            self.animator.SetTrigger("StateLoopEnd")
            self.animator.SetInteger("State", 0)
        else:
            self.animator.SetInteger("State", GESTURES[turn % len(GESTURES)])
            self.animator.SetTrigger("toState")
