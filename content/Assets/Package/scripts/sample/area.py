"""The farmer walks past the well. You are told when he comes near it, and when he leaves."""

from Engine import CapsuleCollider, Object, SceneObject
from VoskEngine import TriggerManager

from sample.people import Walker, places
from sample.steps import run, stop
from sample.telling import tell

ENTRY = {"group": "people", "en": "Who comes to the well?", "zh": "谁来井边", "place": (15, 8, -3), "turn": (18, 40)}

NAMES = {1: "The farmer"}  # areas know people by numbers

area = {}


def show():
    well = SceneObject("Around the well")
    well.transform.position = places("Well")[0]
    TriggerManager.AddTrigger(
        well, 4.0, 4.0, lambda number: tell(f"{NAMES[number]} comes in."), lambda number: tell(f"{NAMES[number]} leaves.")
    )
    way = places("Left")
    farmer = Walker("Farmer", way[36], way[37])
    shape = SceneObject("1")
    shape.transform.SetParent(farmer.body.transform, False)
    shape.AddComponent(CapsuleCollider).height = 1.8
    area.update(things=[well, farmer.body], steps=run(go_by(farmer, [way[50], way[36]])))


def leave():
    stop(area["steps"])
    for thing in area["things"]:
        Object.Destroy(thing)


def go_by(farmer, way):
    while True:
        for place in way:
            farmer.walk(place)
            while farmer.walks:
                yield 0.1
