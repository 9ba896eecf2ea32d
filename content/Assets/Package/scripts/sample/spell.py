"""M lets one of two people by the camp fire cast a spell at the other.

The motion itself calls for the light between the hands and for the sounds. What flies from there to the other one is up to this script.
"""

from Ambrix.AssetBundles import AssetSystem
from Engine import Input, KeyCode, Object, SceneObject
from sample.duel import Fighter
from sample.picking import ground
from VoskEngine import BattleModelShakeComponent, EffectObject
from vosk_math import Vector3

THROW = 1.1  # seconds from the beginning of the motion until the spell leaves the hand
SPEED = 9  # metres a second
HAND, BREAST = "fx_point_atk", "fx_hit"  # bones

mages = []
spells = []


def begin():
    one, other = ground(-12, -8.5), ground(-6, -7.5)
    mages[:] = Fighter("Weaver", one, other), Fighter("Smith", other, one)
    for mage in mages:
        mage.body.AddComponent(BattleModelShakeComponent)


def tick(frame, now):
    if Input.GetKeyDown(KeyCode.M):
        cast()
    for spell in spells[:]:
        try:
            spell.send(frame)
        except StopIteration:
            spells.remove(spell)


def cast():
    if not spells and all(mage.is_ready for mage in mages):
        spells.append(flight(*mages))
        next(spells[0])
        mages.reverse()


def flight(caster, target):
    """A spell step by step. Each yield waits for the next frame and answers how long it is."""
    caster.driver.PlaySpell("psv", 0)
    yield from wait(THROW)
    if not caster.driver.inSpell:
        return  # it was broken off
    bolt, light = show("Bolt"), SceneObject.Find("Bolt(Clone)").transform.Find("Light").sceneObject
    place, goal = caster.driver.GetBoneTransform(HAND).position, target.driver.GetBoneTransform(BREAST)
    while True:
        bolt.SetEffectPosition(place)
        way = goal.position - place
        step = SPEED * (yield)
        if way.magnitude <= step:
            break
        place += way * (step / way.magnitude)
    bolt.Stop()
    show("Burst").SetEffectPosition(place + way)
    if target.body.Exists():
        target.driver.playsound("EFT_Spell_Hit")
        target.driver.ToSpellHitState()
        target.body.GetComponent(BattleModelShakeComponent).ModelShake(0.12, 0.04, 0.06, 3)
    yield from wait(0.15)
    light.SetActive(False)


def wait(seconds):
    while seconds > 0:
        seconds -= yield


def show(name):
    """An effect that goes when it has ended."""
    template = AssetSystem.LoadAssetSync("effects/spell/%s.json" % name, SceneObject).AssetObject
    effect = EffectObject(Object.Instantiate(template), False, lambda: effect.Destroy())
    return effect
