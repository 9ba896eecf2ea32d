"""The camera frames two people who talk on the pier."""

from Engine import Camera, Object, SceneObject
from vosk_math import Vector3
from VoskEngine import CameraComp

from sample.coroutines import run, stop
from sample.talker import Talker
from sample.villagers import talk

ENTRY = {"group": "stories", "en": "Film a conversation", "zh": "对话镜头", "position": (-8.9, 3.6, -13.3), "rotation": (8, 262)}

FIRST, SECOND = Vector3(-18.5, 0.7, -15.65), Vector3(-19.1, 0.7, -14.65)  # on the pier

objects = []
conversations = []  # the running steps of both people
state = {}


def show():
    """Creates the camera rig with the child objects that CameraComp finds by name."""
    state["field_of_view"] = Camera.get_main().fieldOfView
    camera = Camera.get_main().transform
    rig, rotation = SceneObject("Rig"), SceneObject("rotation")
    rotation.transform.SetParent(rig.transform, False)
    for name in "StartPoint", "EndPoint", "tran":
        SceneObject(name).transform.SetParent(rotation.transform, False)
    rig.transform.position, rotation.transform.rotation = camera.position, camera.rotation
    camera.SetParent(rotation.transform.Find("tran"))
    people = Talker("Farmer", FIRST, SECOND), Talker("Weaver", SECOND, FIRST)
    conversations.extend(run(talk(person, pause)) for person, pause in zip(people, (0, 3)))
    bodies = [person.body for person in people]
    rig.AddComponent(CameraComp).EnterDialogueMode(bodies, 2.0, 35.0, 3.2, 6.0, False)
    objects.extend([rig, *bodies])


def leave():
    Camera.get_main().transform.SetParent(None)
    Camera.get_main().fieldOfView = state["field_of_view"]  # The rig has changed the field of view.
    while conversations:
        stop(conversations.pop())
    while objects:
        Object.Destroy(objects.pop())
