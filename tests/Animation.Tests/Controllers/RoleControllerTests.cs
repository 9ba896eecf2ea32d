/*
 * Loads the role controller from the content of the game and drives it with parameters and
 * triggers as the game would, checking names, states, callbacks and the looping of spells. The
 * constructor puts an override controller around it that swaps each clip for a rotation of 0.5 s,
 * so the tests can reckon with known lengths. The tests then set parameters, call Evaluate with a
 * long enough time, and use AssertPlays to see where a layer has come to rest. A new animator is
 * built for each test, because xUnit creates a new instance of the class for each one.
 */
using Engine;
using EngineTests;
using VoskEngine;
using static AnimationTests.TestCharacters;

namespace AnimationTests.Controllers;

/// <summary>Tests the animator controller that all characters use, with the commands of the game.</summary>
public class RoleControllerTests : EngineTest
{
    const string Path = "Assets/Content/Actor/Animator/RoleAnimator2/RoleAnimator2.controller";

    /// <summary>
    /// Index of the layer in the controller asset, as are the two below. Reordering the layers
    /// there breaks these tests.
    /// </summary>
    const int Base = 0;
    const int Spell = 1;
    const int Hit = 2;

    readonly Animator animator;

    public RoleControllerTests()
    {
        AnimatorControllerBase role = Resources.Load<AnimatorControllerBase>(Path)!;
        var overrides = new AnimatorOverrideController(role);
        overrides.ApplyOverrides(
            overrides
                .GetOverrides()
                .Select(pair => pair with { replacement = RotatingClip(0.5f, 0f, 10f, pair.original.isLooping) })
        );
        animator = CreateAnimator(overrides);
    }

    /// <summary>
    /// During a fade the old state still counts as the current one, so the name alone would not
    /// show that the layer has settled.
    /// </summary>
    void AssertPlays(int layer, string state) =>
        Assert.True(
            animator.GetCurrentState(layer).IsName(state) && !animator.IsInTransition(layer),
            $"layer {layer} does not play {state}"
        );

    [Fact]
    public void RoleControllerHasAllRequiredNames()
    {
        string[] clips =
        [
            .. ((AnimatorOverrideController)animator.controller!).GetOverrides().Select(pair => pair.original.name),
        ];
        // Clips without a file of their own are told apart by name, so two with the same name
        // could not be overridden separately.
        Assert.Equal(clips.Length, clips.Distinct().Count());
        string[] spellTypes = ["Atk", "Psv", "Act", "Utr", "Born"];
        // Gives 25 names from "Atk0Loop" to "Born4Loop". Each also needs a partner such as
        // "Atk0LoopEnd". Except leaves the missing names, which the failure message then shows,
        // while extra clips are allowed.
        string[] loops = [.. spellTypes.SelectMany(spellType => Enumerable.Range(0, 5).Select(i => $"{spellType}{i}Loop"))];
        Assert.Empty(loops.Concat(loops.Select(loop => loop + "End")).Except(clips));
        Assert.Empty(((string[])["StateHit", "StateHit1", "StateHit2", "StateDie"]).Except(clips));

        string[] spells = ["Attack", "PassiveSpell", "ActiveSpell", "UtrSpell", "BornSpell"];
        string[] requiredParameters =
        [
            .. (string[])["isBattle", "inSpell", "actionSelect", "toState", "StateLoopEnd", "isRun", "MoveState", "IdleState"],
            .. (string[])["State", "SpellSpeed", "atk", "psv", "act", "utr", "born"],
            .. spells.SelectMany(spell => (string[])[$"{spell}Loop", $"{spell}LoopEnd"]),
        ];
        Assert.Empty(requiredParameters.Except(animator.parameters.Select(parameter => parameter.name)));

        string[] states =
        [
            "Move",
            "Dodge",
            "Switch",
            "BattleIdlePlane",
            "BattleIdleGrass",
            "BattleIdleFire",
            "BattleIdleRiver",
            "BattleIdleIce",
        ];
        Assert.All(states, state => Assert.True(animator.HasState(Base, state), state));
        Assert.All(["Empty", "Atk4LoopEnd", "Utr2Start"], state => Assert.True(animator.HasState(Spell, state), state));
        Assert.All(["Empty", "Hit0", "Hit1", "Hit2"], state => Assert.True(animator.HasState(Hit, state), state));
    }

    /// <summary>
    /// States 1 and 11 hold until StateLoopEnd is set, while 2 and 15 return to the start pose by
    /// themselves.
    /// </summary>
    [Theory]
    [InlineData(1, true)]
    [InlineData(2, false)]
    [InlineData(11, true)]
    [InlineData(15, false)]
    public void RoleStatesEndAutomaticallyOrByTrigger(int state, bool needsEnd)
    {
        animator.SetInteger("State", state);
        animator.SetTrigger("toState");
        // A step of zero takes the transition without moving time on, so the target can still be
        // seen as the next state.
        animator.Evaluate(0f);
        Assert.True(animator.GetNextState(Base).IsName($"State{state}"));
        animator.Evaluate(3f);
        if (needsEnd)
        {
            AssertPlays(Base, $"State{state}");
            animator.SetTrigger("StateLoopEnd");
            animator.Evaluate(0f);
            // Leaving the loop must lead through a state with one clip, whose length of 0.5 s
            // comes from the constructor, and not straight back to the start pose.
            Assert.Equal(0.5f, Assert.Single(animator.GetNextClips(Base)).length);
            animator.Evaluate(3f);
        }
        AssertPlays(Base, "StartPose");
    }

    [Fact]
    public void StateCallbacksAreInvokedInOrder()
    {
        List<string> events = [];
        foreach (BaseStateBehaviour reporter in animator.GetBehaviours<BaseStateBehaviour>())
        {
            reporter.notityStateExit = (_, state, _) => events.Add(state.IsName("State2") ? "State2 has ended" : "another state");
            // The callback gets a hash, so the machine is recognised by hashing its full path,
            // including the parent "Spell".
            reporter.notifyStateMachineEnter = (_, machine) =>
                events.Add(machine == Animator.StringToHash("Spell.Atk") ? "an attack" : "a state of the role");
        }
        animator.SetInteger("State", 2);
        animator.SetTrigger("toState");
        animator.Evaluate(3f);
        animator.SetTrigger("atk");
        animator.Evaluate(3f);
        // Entering the machine is told before the exit of the state that is being left, and State2
        // has ended by itself before the attack begins.
        Assert.Equal(["a state of the role", "another state", "State2 has ended", "an attack"], events);
    }

    [Fact]
    public void DeathStateDoesNotEnd()
    {
        animator.SetInteger("State", 6);
        animator.SetTrigger("toState");
        // This is 60 times the length of the clip, so an automatic exit would have happened long
        // before.
        animator.Evaluate(30f);
        AssertPlays(Base, "StateDie");
    }

    [Fact]
    public void SpellsLoopUntilEndedAndClearTheirTriggers()
    {
        AssertPlays(Spell, "Empty");
        // The number in actionSelect picks the spell, here Act3. Both it and the loop flag must be
        // set before the trigger, which is used up by the next evaluation.
        animator.SetBool("ActiveSpellLoop", true);
        animator.SetInteger("actionSelect", 3);
        animator.SetTrigger("act");
        animator.Evaluate(5f);
        AssertPlays(Spell, "Act3Loop");
        // With a spell speed of 0 the end clip stands still, so even 5 s do not finish it. Setting
        // the speed back to 1 lets the layer return to "Empty".
        animator.SetFloat("SpellSpeed", 0f);
        animator.SetTrigger("ActiveSpellLoopEnd");
        animator.Evaluate(5f);
        AssertPlays(Spell, "Act3LoopEnd");
        animator.SetFloat("SpellSpeed", 1f);
        animator.Evaluate(5f);
        AssertPlays(Spell, "Empty");

        // Without a loop, only the end clip is played. Its trigger may also be set, and must not affect the next spell.
        animator.SetBool("ActiveSpellLoop", false);
        animator.SetTrigger("act");
        // Is shorter than the end clip of 0.5 s, so the layer must still be playing it.
        animator.Evaluate(0.2f);
        AssertPlays(Spell, "Act3LoopEnd");
        animator.SetTrigger("ActiveSpellLoopEnd");
        animator.Evaluate(5f);
        animator.SetBool("ActiveSpellLoop", true);
        animator.SetTrigger("act");
        // If the end trigger set above were still pending, it would push this spell out of its
        // loop.
        animator.Evaluate(5f);
        AssertPlays(Spell, "Act3Loop");
    }
}
