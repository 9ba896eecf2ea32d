"""By the well somebody tries on one coat after the other. Between them a cold wind catches him, and he freezes until it has passed."""

from itertools import cycle
from math import pi, sin

from Ambrix.AssetBundles import AssetSystem
from Engine import Object, SceneObject, SkinnedMeshRenderer
from sample.night import paint
from sample.villagers import Person, load, points
from VoskEngine import CharacterMeshHelper, MaterialHelper
from vosk_math import Vector3

COATS = ["BlueCoat", "RedCoat"]
ICE = "looks/Frozen.json"
FROST = "_Frost"  # how far it has spread, from 0 to 1
GESTURES = [3, 7]  # numbers of the role's states

customers = []


def begin():
    one, other = points(load("Ways").transform.Find("Well"))
    aside = Vector3(other.z - one.z, 0, one.x - other.x)
    place = one + (one - other) * 1.4 + aside
    customers[:] = [Customer("Farmer", place, place + aside)]


def tick(frame, now):
    for customer in customers:
        customer.live(frame, now)


class Customer(Person):
    def __init__(self, name, place, ahead):
        super().__init__(name, place, ahead)
        self.dress = self.body.AddComponent(CharacterMeshHelper)
        self.looks = self.body.AddComponent(MaterialHelper)
        self.worn = None
        self.steps, self.later = self.day(), 0

    def live(self, frame, now):
        if now >= self.later:
            self.later = now + next(self.steps)

    def day(self):
        """All that happens. Each yield says after how many seconds it goes on."""
        for i, coat in cycle(enumerate(COATS)):
            self.put_on(coat)
            if i:
                self.embroider()
            self.animator.SetInteger("State", GESTURES[i])
            self.animator.SetTrigger("toState")
            yield 5
            self.freeze()
            yield 4
            self.thaw()
            yield 3

    def put_on(self, coat):
        """It takes the place of the coat that he wears, or of his shirt."""
        if self.worn:
            self.dress.RemoveMesh(self.worn)
        model = Object.Instantiate(AssetSystem.LoadAssetSync("people/clothes/%s.json" % coat, SceneObject).AssetObject)
        self.dress.CombineMesh(model, coat)
        Object.Destroy(model)
        self.body.transform.Find("Shirt").GetComponent(SkinnedMeshRenderer).enabled = False
        self.worn = coat
        self.looks.InitOriginalMaterial()

    def embroider(self):
        dots = paint(64, lambda x, y: 0.1, lambda x, y: 0.9 if sin(6 * pi * x) * sin(6 * pi * y) > 0.45 else 0)
        self.dress.CombineTexture("Coat", "_BaseMap", dots, False, 0, 1)
        self.looks.InitOriginalMaterial()

    def freeze(self):
        self.looks.ReplaceMaterial(ICE, True)
        self.looks.LerpMaterialParamFloat(FROST, 0, 1, 1.5, ICE)
        self.animator.speed = 0

    def thaw(self):
        self.looks.LerpMaterialParamFloat(FROST, 1, 0, 1.5, ICE, True, self.wake)

    def wake(self):
        self.looks.RemoveMaterial(ICE)
        self.animator.speed = 1
