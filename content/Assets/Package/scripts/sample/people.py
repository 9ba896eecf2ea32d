"""What all people of the village can do: stand somewhere, look somewhere and walk."""

from math import atan2, degrees

from Engine import Animator
from VoskEngine import SandboxMoveComponent
from vosk_math import Vector3

from sample.assets import load, make

PACE = 1.15  # metres a second: what the feet of the motion "Move" do


def places(name):
    """Places that the village has for people: along both sides of its path, "Left" and "Right", and by the "Well"."""
    way = load("people/Ways.json").transform.Find(name)
    return [way.GetChild(i).localPosition for i in range(way.childCount)]


def path_point(number):
    """Returns a point in the middle of the village's path, and the direction of the path there."""
    here, ahead = ((places("Left")[i] + places("Right")[i]) * 0.5 for i in (number, number + 1))
    return here, (ahead - here).normalized


class Person:
    """Somebody with a name, such as "Smith", who looks towards another place."""

    def __init__(self, name, place, ahead):
        self.body = make("people/" + name + ".json")
        self.body.transform.position = place
        self.animator = self.body.GetComponent(Animator)
        self.look(ahead - place)

    def look(self, way):
        self.body.transform.eulerAngles = Vector3(0, degrees(atan2(way.x, way.z)), 0)


class Walker(Person):
    """Finds his way around whatever stands there."""

    def __init__(self, name, place, ahead):
        super().__init__(name, place, ahead)
        self.walks = False
        self.legs = self.body.AddComponent(SandboxMoveComponent)
        self.legs.SetSpeed(PACE)
        self.legs.SetMoveCallback(None, None, lambda place, ahead, arrived: self.move(False))

    def walk(self, place):
        self.move(True)
        self.legs.MoveToPosition(place, 0.2)

    def move(self, does):
        if does != self.walks:
            self.walks = does
            self.show_move()

    def show_move(self):
        self.animator.SetBool("isRun", self.walks)
        self.animator.Play("Move" if self.walks else "StartPose", 0)
