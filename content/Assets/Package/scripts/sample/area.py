"""The farmer walks past the well. A message tells you when he arrives and when he leaves."""

from Engine import CapsuleCollider, Object, SceneObject
from VoskEngine import TriggerManager

from sample.people import Walker, get_points
from sample.steps import run, stop
from sample.telling import show_message

ENTRY = {"group": "people", "en": "Who is at the well?", "zh": "谁来井边", "position": (15, 8, -3), "rotation": (18, 40)}

NAMES = {1: "The farmer"}  # the names of the people by the IDs that the trigger reports

state = {}


def show():
    well = SceneObject("Around the well")
    well.transform.position = get_points("Well")[0]
    TriggerManager.AddTrigger(
        well,
        4.0,
        4.0,
        lambda person_id: show_message(f"{NAMES[person_id]} is at the well."),
        lambda person_id: show_message(f"{NAMES[person_id]} leaves the well."),
    )
    path = get_points("Left")
    farmer = Walker("Farmer", path[36], path[37])
    trigger_shape = SceneObject("1")
    trigger_shape.transform.SetParent(farmer.body.transform, False)
    trigger_shape.AddComponent(CapsuleCollider).height = 1.8
    state.update(objects=[well, farmer.body], steps=run(walk_between(farmer, [path[50], path[36]])))


def leave():
    stop(state["steps"])
    for item in state["objects"]:
        Object.Destroy(item)


def walk_between(farmer, path):
    while True:
        for position in path:
            farmer.walk_to(position)
            while farmer.is_walking:
                yield 0.1
