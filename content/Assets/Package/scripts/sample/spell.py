"""Two people cast spells at each other. Press M for more.

The animation triggers the sounds and the light between the hands. This script moves the bolt to the target.
"""

from Engine import Object, Time
from VoskEngine import BattleModelShakeComponent, EffectObject

from sample.assets import instantiate
from sample.coroutines import is_running, run, stop
from sample.fighter import Fighter
from sample.picking import find_ground

ENTRY = {"group": "people", "en": "A spell", "zh": "施放法术", "key": "M", "position": (-10.2, 2.9, -11.9), "rotation": (8, 2)}

RELEASE_TIME = 1.1  # the seconds from the start of the animation until the spell leaves the hand
SPEED = 9  # meters per second
HAND, CHEST = "fx_point_atk", "fx_hit"  # bones

mages = []
effects = []  # the active effects
spells = [None]  # the running steps of both spells


def show():
    if not mages:
        first, second = find_ground(-12.2, -6), find_ground(-8.2, -7)
        mages[:] = Fighter("Weaver", first, second), Fighter("Smith", second, first)
        for mage in mages:
            mage.body.AddComponent(BattleModelShakeComponent)
    if not is_running(spells[0]):
        spells[0] = run(exchange_spells(*mages))


def is_over():
    """Returns True, so that each press of the key starts the spells again."""
    return True


def leave():
    stop(spells[0])
    while mages:
        Object.Destroy(mages.pop().body)
    while effects:
        effects.pop().Destroy()


def exchange_spells(first, second):
    yield from cast(first, second)
    yield 1.5
    yield from cast(second, first)


def cast(caster, target):
    """Casts a spell. Each yield returns the seconds until the next step; 0 continues in the next frame."""
    while not (caster.is_ready and target.is_ready):
        yield 0
    caster.driver.PlaySpell("psv", 0)
    yield RELEASE_TIME
    bolt = play("Bolt")
    position, target_bone = caster.driver.GetBoneTransform(HAND).position, target.driver.GetBoneTransform(CHEST)
    while True:
        bolt.SetEffectPosition(position)
        direction = target_bone.position - position
        step = SPEED * Time.get_deltaTime()
        if direction.magnitude <= step:
            break
        position += direction * (step / direction.magnitude)
        yield 0
    bolt.Stop()
    play("Burst").SetEffectPosition(target_bone.position)
    target.driver.playsound("EFT_Spell_Hit")
    target.driver.ToSpellHitState()
    target.body.GetComponent(BattleModelShakeComponent).ModelShake(0.12, 0.04, 0.06, 3)


def play(name):
    """Starts an effect that is destroyed when it has finished."""
    effect = EffectObject(instantiate("effects/spell/%s.json" % name), False, lambda: remove_effect(effect))
    effects.append(effect)
    return effect


def remove_effect(effect):
    effects.remove(effect)
    effect.Destroy()
