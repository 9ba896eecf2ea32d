"""A person who can talk. SimpleAnimator plays the animations, as for the game's characters who do not fight."""

from VoskEngine import SimpleAnimator

from sample.people import Person

CONTROLLER = "Assets/Content/Actor/Animator/SimpleAnimator/SimpleAnimator.controller"

# the clip names of the controller and the animation files
CLIPS = {
    "Idle0": "StartPose",
    "Conversation0": "State1",
    "Conversation0End": "State1End",
    "Reaction0": "State9",
    "Reaction1": "State3",
    "Reaction2": "State7",
    "Reaction3": "State2",
}


class Talker(Person):
    def __init__(self, name, position, target):
        super().__init__(name, position, target)
        self.is_ready = False
        self.driver = self.body.AddComponent(SimpleAnimator)
        files = ["people/motions/%s.json" % clip for clip in CLIPS.values()]
        self.driver.CreateAnimatorController(CONTROLLER, list(CLIPS), files, True, self.on_loaded)

    def on_loaded(self):
        """Called when the controller and the animations have loaded."""
        self.is_ready = True
