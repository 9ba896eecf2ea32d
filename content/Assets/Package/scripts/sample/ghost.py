"""In the night somebody walks through the village who leaves pictures of himself behind."""

from Ambrix.AssetBundles import AssetSystem
from Engine import Object, SceneObject

from sample import day
from sample.villagers import Walker, load, points

ENTRY = {"group": "people", "en": "A ghost in the night", "zh": "夜半幽灵", "place": (10, 8, -9), "turn": (12, 30)}

ghosts = []


def show():
    """It comes with the night."""
    day.clock["goal"] = day.MIDNIGHT


def leave():
    day.clock["goal"] = day.MORNING


def tick(frame, now):
    is_night = day.is_night()
    if is_night and not ghosts:
        ghosts.append(Ghost())
    elif ghosts and not is_night:
        Object.Destroy(ghosts.pop().trace)
    for ghost in ghosts:
        ghost.live(frame, now)


class Ghost(Walker):
    def __init__(self):
        super().__init__("Baker", points(load("Ways").transform.Find("Right")), 12)
        trace = AssetSystem.LoadAssetSync("effects/Afterimages.json", SceneObject).AssetObject
        self.trace = Object.Instantiate(trace)
        self.body.transform.SetParent(self.trace.transform)
