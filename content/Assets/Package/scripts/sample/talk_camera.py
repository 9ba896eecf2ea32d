"""The camera frames two people who talk: a rig in the scene carries it."""

from Engine import Camera, Object, SceneObject
from VoskEngine import CameraComp

from sample.travellers import add_travellers

ENTRY = {"group": "stories", "en": "Two who talk, well framed", "zh": "对话镜头", "place": (8, 9, -8), "turn": (20, 25)}

things = []
view = {}


def show():
    """The rig has the parts that a CameraComp looks for by their names."""
    view["angle"] = Camera.get_main().fieldOfView
    camera = Camera.get_main().transform
    rig, rotation = SceneObject("Rig"), SceneObject("rotation")
    rotation.transform.SetParent(rig.transform, False)
    for name in "StartPoint", "EndPoint", "tran":
        SceneObject(name).transform.SetParent(rotation.transform, False)
    rig.transform.position, rotation.transform.rotation = camera.position, camera.rotation
    camera.SetParent(rotation.transform.Find("tran"))
    people = [person.body for person in add_travellers()]
    rig.AddComponent(CameraComp).EnterDialogueMode(people, 2.0, 35.0, 6.0, 15.0, False)
    things.extend([rig, *people])


def leave():
    Camera.get_main().transform.SetParent(None)
    Camera.get_main().fieldOfView = view["angle"]  # the rig has come near
    while things:
        Object.Destroy(things.pop())
