"""Two people cast spells at each other. Press M for more.

The motion itself calls for the light between the hands and for the sounds. What flies from there to the other one is up to this script.
"""

from Engine import Object, Time
from VoskEngine import BattleModelShakeComponent, EffectObject

from sample.assets import make
from sample.fighter import Fighter
from sample.picking import ground
from sample.steps import is_running, run, stop

ENTRY = {"group": "people", "en": "A spell", "zh": "施放法术", "key": "M", "place": (-10.2, 2.9, -11.9), "turn": (8, 2)}

THROW = 1.1  # seconds from the beginning of the motion until the spell leaves the hand
SPEED = 9  # metres a second
HAND, BREAST = "fx_point_atk", "fx_hit"  # bones

mages = []
effects = []  # what is in the air
spells = [None]  # the steps of the latest exchange


def show():
    if not mages:
        one, other = ground(-12.2, -6), ground(-8.2, -7)
        mages[:] = Fighter("Weaver", one, other), Fighter("Smith", other, one)
        for mage in mages:
            mage.body.AddComponent(BattleModelShakeComponent)
    if not is_running(spells[0]):
        spells[0] = run(exchange(*mages))


def is_over():
    """Each M starts another exchange."""
    return True


def leave():
    stop(spells[0])
    while mages:
        Object.Destroy(mages.pop().body)
    while effects:
        effects.pop().Destroy()


def exchange(one, other):
    yield from cast(one, other)
    yield 1.5
    yield from cast(other, one)


def cast(caster, target):
    """All that happens, step by step. Each yield says after how many seconds it goes on: after 0 with the next frame."""
    while not (caster.is_ready and target.is_ready):
        yield 0
    caster.driver.PlaySpell("psv", 0)
    yield THROW
    bolt = play("Bolt")
    place, goal = caster.driver.GetBoneTransform(HAND).position, target.driver.GetBoneTransform(BREAST)
    while True:
        bolt.SetEffectPosition(place)
        way = goal.position - place
        step = SPEED * Time.get_deltaTime()
        if way.magnitude <= step:
            break
        place += way * (step / way.magnitude)
        yield 0
    bolt.Stop()
    play("Burst").SetEffectPosition(goal.position)
    target.driver.playsound("EFT_Spell_Hit")
    target.driver.ToSpellHitState()
    target.body.GetComponent(BattleModelShakeComponent).ModelShake(0.12, 0.04, 0.06, 3)


def play(name):
    """An effect that goes when it has ended."""
    effect = EffectObject(make("effects/spell/%s.json" % name), False, lambda: end(effect))
    effects.append(effect)
    return effect


def end(effect):
    effects.remove(effect)
    effect.Destroy()
