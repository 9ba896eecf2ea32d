"""Classes for the people of the village, who can stand, turn and walk."""

from math import atan2, degrees

from Engine import Animator
from VoskEngine import SandboxMoveComponent
from vosk_math import Vector3

from sample.assets import instantiate, load

WALK_SPEED = 1.15  # meters per second, matching the steps of the animation "Move"


def get_points(name):
    """Returns positions for people: "Left" and "Right" along the sides of the village path, or "Well" for those at the well."""
    parent = load("people/Ways.json").transform.Find(name)
    return [parent.GetChild(i).localPosition for i in range(parent.childCount)]


def get_path_point(index):
    """Returns a point in the middle of the village path, and the direction of the path there."""
    point, target = ((get_points("Left")[i] + get_points("Right")[i]) * 0.5 for i in (index, index + 1))
    return point, (target - point).normalized


class Person:
    """A person with a name, such as "Smith", who looks towards a target position."""

    def __init__(self, name, position, target):
        self.body = instantiate("people/" + name + ".json")
        self.body.transform.position = position
        self.animator = self.body.GetComponent(Animator)
        self.face(target - position)

    def face(self, direction):
        self.body.transform.eulerAngles = Vector3(0, degrees(atan2(direction.x, direction.z)), 0)


class Walker(Person):
    """A person who can walk and avoids obstacles."""

    def __init__(self, name, position, target):
        super().__init__(name, position, target)
        self.is_walking = False
        self.movement = self.body.AddComponent(SandboxMoveComponent)
        self.movement.SetSpeed(WALK_SPEED)
        self.movement.SetMoveCallback(None, None, lambda position, target, arrived: self.set_walking(False))

    def walk_to(self, position):
        self.set_walking(True)
        self.movement.MoveToPosition(position, 0.2)

    def set_walking(self, is_walking):
        if is_walking != self.is_walking:
            self.is_walking = is_walking
            self.update_animation()

    def update_animation(self):
        self.animator.SetBool("isRun", self.is_walking)
        self.animator.Play("Move" if self.is_walking else "StartPose", 0)
