"""Somebody who can fight: a MixAnimationMecanim steers him, as it does the game's characters."""

from stores import files_in
from VoskEngine import MixAnimationMecanim, SandboxMoveComponent

from sample.villagers import PACE, Person

MOTIONS = [file[: -len(".json")] for file in files_in("Assets/Package/people/motions")]


class Fighter(Person):
    def __init__(self, name, place, ahead):
        super().__init__(name, place, ahead)
        self.is_ready = self.walks = False
        self.driver = self.body.AddComponent(MixAnimationMecanim)
        files = ["people/motions/%s.json" % motion for motion in MOTIONS]
        self.driver.CreateAnimatorController(MOTIONS, files, True, self.begin)
        self.legs = self.body.AddComponent(SandboxMoveComponent)
        self.legs.SetSpeed(PACE)
        self.legs.SetMoveCallback(None, None, self.arrive)

    def begin(self):
        """The motions have been loaded."""
        self.is_ready = True

    def walk(self, place):
        self.walks = True
        self.driver.Run()
        self.legs.MoveToPosition(place, 0.1)

    def arrive(self, place, ahead, arrived):
        self.walks = False
        self.driver.Stand()
