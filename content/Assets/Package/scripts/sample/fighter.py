"""Somebody who can fight: a MixAnimationMecanim steers him, as it does the game's characters."""

from stores import files_in
from VoskEngine import MixAnimationMecanim

from sample.people import Walker

MOTIONS = [file[: -len(".json")] for file in files_in("Assets/Package/people/motions")]


class Fighter(Walker):
    def __init__(self, name, place, ahead):
        super().__init__(name, place, ahead)
        self.is_ready = False
        self.driver = self.body.AddComponent(MixAnimationMecanim)
        files = ["people/motions/%s.json" % motion for motion in MOTIONS]
        self.driver.CreateAnimatorController(MOTIONS, files, True, self.begin)

    def begin(self):
        """The motions have been loaded."""
        self.is_ready = True

    def show_move(self):
        self.driver.Run() if self.walks else self.driver.Stand()
