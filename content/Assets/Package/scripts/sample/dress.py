"""A man by the well tries on one coat after another. Now and then a cold wind freezes him for a moment."""

from itertools import cycle
from math import pi, sin

from Engine import Object, SkinnedMeshRenderer
from VoskEngine import CharacterMeshHelper, MaterialHelper
from vosk_math import Vector3

from sample.assets import instantiate
from sample.people import Person, get_points
from sample.pictures import paint
from sample.steps import run, stop

ENTRY = {"group": "people", "en": "New coats, and frost", "zh": "换装与冰霜", "position": (17.5, 5.6, 1.5), "rotation": (8, 15)}

ICE = "looks/Frozen.json"
FROST = "_Frost"  # the shader property for the amount of frost, from 0 to 1

state = {}


def show():
    first, second = get_points("Well")
    offset = Vector3(second.z - first.z, 0, first.x - second.x)
    position = first + (first - second) * 1.4 + offset
    person = Person("Farmer", position, position + offset)
    state.update(body=person.body, steps=run(try_on(person)))


def leave():
    stop(state["steps"])
    Object.Destroy(state["body"])


def try_on(person):
    """Changes the coats. Each yield returns the seconds until the next step."""
    dress, looks = person.body.AddComponent(CharacterMeshHelper), person.body.AddComponent(MaterialHelper)
    dots = paint(64, lambda x, y: 0.1, lambda x, y: 0.9 if sin(6 * pi * x) * sin(6 * pi * y) > 0.45 else 0)
    person.body.transform.Find("Shirt").GetComponent(SkinnedMeshRenderer).enabled = False
    for coat, gesture in cycle([("BlueCoat", 3), ("RedCoat", 7)]):
        model = instantiate("people/clothes/%s.json" % coat)
        dress.CombineMesh(model, coat)
        Object.Destroy(model)  # The figure has its own copies of the meshes.
        if coat == "RedCoat":
            dress.CombineTexture("Coat", "_BaseMap", dots, False, 0, 1)
        looks.InitOriginalMaterial()  # required after each change of materials
        person.animator.SetInteger("State", gesture)
        person.animator.SetTrigger("toState")
        yield 5

        looks.ReplaceMaterial(ICE, True)
        looks.LerpMaterialParamFloat(FROST, 0, 1, 1.5, ICE)
        person.animator.speed = 0
        yield 4
        looks.LerpMaterialParamFloat(FROST, 1, 0, 1.5, ICE)
        yield 1.6
        looks.RemoveMaterial(ICE)
        person.animator.speed = 1
        yield 2
        dress.RemoveMesh(coat)
