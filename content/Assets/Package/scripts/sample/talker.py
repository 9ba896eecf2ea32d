"""Somebody to talk to: a SimpleAnimator steers him, as it does the game's people who do not fight."""

from VoskEngine import SimpleAnimator

from sample.people import Person

CONTROLLER = "Assets/Content/Actor/Animator/SimpleAnimator/SimpleAnimator.controller"

# What he does, by the names of the controller's clips, and the files with the motions.
MOTIONS = {
    "Idle0": "StartPose",
    "Conversation0": "State1",
    "Conversation0End": "State1End",
    "Reaction0": "State9",
    "Reaction1": "State3",
    "Reaction2": "State7",
    "Reaction3": "State2",
}


class Talker(Person):
    def __init__(self, name, place, ahead):
        super().__init__(name, place, ahead)
        self.is_ready = False
        self.driver = self.body.AddComponent(SimpleAnimator)
        files = ["people/motions/%s.json" % motion for motion in MOTIONS.values()]
        self.driver.CreateAnimatorController(CONTROLLER, list(MOTIONS), files, True, self.begin)

    def begin(self):
        """The controller and the motions have been loaded."""
        self.is_ready = True
