"""A person who can fight. MixAnimationMecanim plays the animations, as for the characters of the game."""

from stores import list_files
from VoskEngine import MixAnimationMecanim

from sample.people import Walker

CLIPS = [file[: -len(".json")] for file in list_files("Assets/Package/people/motions")]


class Fighter(Walker):
    def __init__(self, name, position, target):
        super().__init__(name, position, target)
        self.is_ready = False
        self.driver = self.body.AddComponent(MixAnimationMecanim)
        files = ["people/motions/%s.json" % clip for clip in CLIPS]
        self.driver.CreateAnimatorController(CLIPS, files, True, self.on_loaded)

    def on_loaded(self):
        """Called when the animations have loaded."""
        self.is_ready = True

    def update_animation(self):
        self.driver.Run() if self.is_walking else self.driver.Stand()
