"""Somebody by the well tries on one coat after the other. Now and then a cold wind freezes him for a moment."""

from itertools import cycle
from math import pi, sin

from Engine import Object, SkinnedMeshRenderer
from VoskEngine import CharacterMeshHelper, MaterialHelper
from vosk_math import Vector3

from sample.assets import make
from sample.people import Person, places
from sample.pictures import paint
from sample.steps import run, stop

ENTRY = {"group": "people", "en": "New coats, and frost", "zh": "换装与冰霜", "place": (17.5, 5.6, 1.5), "turn": (8, 15)}

ICE = "looks/Frozen.json"
FROST = "_Frost"  # how far it has spread, from 0 to 1

customer = {}


def show():
    one, other = places("Well")
    aside = Vector3(other.z - one.z, 0, one.x - other.x)
    place = one + (one - other) * 1.4 + aside
    person = Person("Farmer", place, place + aside)
    customer.update(body=person.body, steps=run(try_on(person)))


def leave():
    stop(customer["steps"])
    Object.Destroy(customer["body"])


def try_on(person):
    """All that happens, step by step. Each yield says after how many seconds it goes on."""
    dress, looks = person.body.AddComponent(CharacterMeshHelper), person.body.AddComponent(MaterialHelper)
    dots = paint(64, lambda x, y: 0.1, lambda x, y: 0.9 if sin(6 * pi * x) * sin(6 * pi * y) > 0.45 else 0)
    person.body.transform.Find("Shirt").GetComponent(SkinnedMeshRenderer).enabled = False
    for coat, gesture in cycle([("BlueCoat", 3), ("RedCoat", 7)]):
        model = make("people/clothes/%s.json" % coat)
        dress.CombineMesh(model, coat)
        Object.Destroy(model)  # its meshes are the figure's now
        if coat == "RedCoat":
            dress.CombineTexture("Coat", "_BaseMap", dots, False, 0, 1)
        looks.InitOriginalMaterial()  # after each change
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
