/*
 * Sends script commands to a character and checks the resulting states, spell flags and death
 * callbacks. Character supplies half-second clips for the names that a test passes, and the
 * waiting times are chosen around that length. Run(seconds) advances time in steps of 1/32 second,
 * whereas character.Run() is the command to run. Many tests issue several commands without a frame
 * in between, because the result must not depend on when the animator is next updated.
 */
using System.Runtime.CompilerServices;
using Engine;
using Interpreter.Binding;
using VoskEngine;

namespace GameTests.Animation;

/// <summary>Tests the commands with which scripts control the animations of a character.</summary>
public sealed class MixAnimationMecanimTests : CharacterTest
{
    const int LocomotionLayer = 0;
    const int SpellLayer = 1;
    const int HitLayer = 2;

    [Fact]
    public void StandWaitsForStateEndButRunDoesNot()
    {
        MixAnimationMecanim character = Character("State1End");
        character.ToState(1);
        Run(1);
        character.ToStateEnd();
        // The end clip lasts 0.5 seconds and just 0.25 pass, so Stand has to be held back.
        // Running, in contrast, interrupts the clip at once.
        character.Stand();
        Run(0.25);
        Assert.True(IsPlaying(character, LocomotionLayer, "State1End"));
        character.Run();
        Assert.True(character.IsRun() && IsPlaying(character, LocomotionLayer, "Move"));
        Run(0.1);
        character.Stand();
        // No end clip is pending any more, so Stand takes effect without a wait.
        Assert.True(!character.IsRun() && IsPlaying(character, LocomotionLayer, "BattleIdlePlane"));

        // The character has already left the state.
        character.ToState(1);
        Run(0.25);
        character.Run();
        character.ToStateEnd();
        character.Stand();
        Assert.True(IsPlaying(character, LocomotionLayer, "BattleIdlePlane"));

        // This state ends automatically.
        character.ToState(2);
        Run(0.25);
        character.ToStateEnd();
        Assert.True(IsPlaying(character, LocomotionLayer, "State2"));

        // The end of a state takes longer if the character is slower.
        character.ToState(1);
        Run(1);
        // At half speed the clip of 0.5 seconds takes 1 second. At 0.75 seconds it is still
        // playing, although it would be over at full speed.
        character.SetAnimatorSpeed(0.5f);
        character.ToStateEnd();
        Run(0.75);
        character.Stand();
        Assert.True(IsPlaying(character, LocomotionLayer, "State1End"));
    }

    [Fact]
    public void StateIsRestoredAfterReactivation()
    {
        MixAnimationMecanim character = Character("State1Loop", "StateDie");
        // Performs an action while the character is inactive. The time before and after lets the
        // animator settle in its state.
        void DeactivateDuring(Action action)
        {
            Run(0.25);
            character.sceneObject.SetActive(false);
            action();
            character.sceneObject.SetActive(true);
            Run(0.25);
        }

        character.ToState(1);
        DeactivateDuring(() => { });
        Assert.True(IsPlaying(character, LocomotionLayer, "State1"));
        character.JumpToState("StartPose");
        DeactivateDuring(() => { });
        Assert.True(IsPlaying(character, LocomotionLayer, "StartPose"));

        character.PlayDeath(null, fall: false);
        DeactivateDuring(() => { });
        AnimatorStateInfo deathState = character.animator!.GetCurrentState(LocomotionLayer);
        // A death played again from the start would be at 0.25 / 0.5 = 0.5 after the reactivation.
        // A value of at least 1 shows that the character stays dead instead of dying twice.
        Assert.True(deathState.IsName("StateDie") && deathState.normalizedTime >= 1f);
        // A command given to the inactive character replaces the state that would otherwise be
        // restored.
        DeactivateDuring(() => character.Run());
        Assert.True(IsPlaying(character, LocomotionLayer, "Move"));
        character.PlayDeath(null, fall: false);
        DeactivateDuring(() => character.JumpToState("StartPose"));
        Assert.False(IsPlaying(character, LocomotionLayer, "StateDie"));
    }

    [Fact]
    public void HitPausesSpellUntilItEnds()
    {
        MixAnimationMecanim character = Character("StateHit1", "StateHit2");
        // There is no clip for hit 0, since only StateHit1 and StateHit2 are supplied, so the
        // command must not leave the empty state.
        character.ToSpellHitState(0);
        Assert.True(IsPlaying(character, HitLayer, "Empty"));
        character.SetFloat("SpellSpeed", 0.5f);
        character.RegisterStateHitEnd();
        character.RegisterStateHitEnd();
        character.AddAnimEvent("StateHit1", "somebody", 0.5f);
        character.ClearAnimEvent();
        // The second registration adds no further event, and ClearAnimEvent removes "somebody" but
        // keeps the event that ends the hit.
        Assert.All(["StateHit1", "StateHit2"], clip => Assert.Single(character.clipOverrides![clip]!.events));
        // The second hit arrives while the first still plays. The speed and update mode to restore
        // must then be those from before the first hit, not the paused values.
        for (int i = 1; i <= 2; i++)
        {
            character.ToSpellHitState(i);
            Assert.True(IsPlaying(character, HitLayer, $"Hit{i}"));
            Assert.Equal((0f, AnimatorUpdateMode.UnscaledTime), (SpellSpeed(character), character.animator!.updateMode));
            Run(0.25);
        }
        // A copy made during a hit must not inherit the temporary update mode.
        Assert.Equal(AnimatorUpdateMode.Normal, Engine.Object.Instantiate(character).animator!.updateMode);
        Run(1);
        Assert.True(IsPlaying(character, HitLayer, "Empty"));
        Assert.Equal((0.5f, AnimatorUpdateMode.Normal), (SpellSpeed(character), character.animator!.updateMode));
        character.ToSpellHitState(1);
        // Leaving the hit state by a jump means that the clip never reaches its end event, so the
        // settings have to be restored by the jump itself.
        character.JumpToState("Empty", HitLayer);
        Assert.Equal((0.5f, AnimatorUpdateMode.Normal), (SpellSpeed(character), character.animator.updateMode));
    }

    [Fact]
    public void SpellInterruptedByHitDoesNotPauseNext()
    {
        MixAnimationMecanim character = Character("StateHit");
        character.RegisterStateHitEnd();
        character.ToSpellHitState();
        character.PlaySpell("atk");
        // The new spell runs at normal speed immediately, while the hit continues to play on its
        // own layer until its clip ends.
        Assert.Equal((1f, AnimatorUpdateMode.Normal), (SpellSpeed(character), character.animator!.updateMode));
        Run(0.25);
        Assert.True(IsPlaying(character, HitLayer, "Hit0"));
        Run(1);
        Assert.True(IsPlaying(character, HitLayer, "Empty"));
    }

    [Fact]
    public void DeadCharacterDoesNotPlayHit()
    {
        MixAnimationMecanim character = Character("StateHit", "StateDie");
        character.deathStayTime = 0.2f;
        character.PlayDeath(null, fall: false);
        character.ToSpellHitState();
        Run(2);
        // The first hit came during the death, this one after the clip and the stay time are over.
        // Both are ignored until Stand revives the character.
        character.ToSpellHitState();
        Run(0.2);
        Assert.True(IsPlaying(character, HitLayer, "Empty"));
        character.Stand();
        character.ToSpellHitState();
        Assert.True(IsPlaying(character, HitLayer, "Hit0"));
    }

    [Fact]
    public void SpellPausedByHitLastsUntilItsClipEnds()
    {
        MixAnimationMecanim character = Character("StateHit", "Atk1LoopEnd");
        character.RegisterStateHitEnd();
        character.PlaySpell("atk");
        Run(0.25);
        character.ToSpellHitState();
        // The spell has played for 0.25 seconds and is paused for the 0.5 seconds of the hit. Of
        // the 0.65 seconds about 0.15 are left for it, so it stands near 0.4 and has not ended.
        Run(0.65);
        Assert.True(character.inSpell && !character.IsSpellEmpty());
        Run(0.5);
        Assert.True(!character.inSpell && character.IsSpellEmpty());
    }

    /// <summary>Deactivation restarts the animator, so the hit clip never reaches its end.</summary>
    [Fact]
    public void HitEndsWhenCharacterIsDeactivated()
    {
        MixAnimationMecanim character = Character("StateHit", "Atk0LoopEnd");
        character.RegisterStateHitEnd();
        character.ToSpellHitState();
        character.sceneObject.SetActive(false);
        character.ToSpellHitState();
        character.sceneObject.SetActive(true);
        character.Attack();
        Run(2);
        // An unfinished hit would hold the spell at speed 0, so the attack could not end if the
        // pause were still in force.
        Assert.True(character.IsSpellEmpty());
    }

    [Fact]
    public void DeactivationEndsSpellUnlessItHasNotStarted()
    {
        MixAnimationMecanim character = Character("Atk1LoopEnd", "Atk2Loop");
        character.PlaySpell("atk", 2);
        Run(0.25);
        character.sceneObject.SetActive(false);
        Assert.False(character.inSpell);
        character.PlaySpell("atk");
        // Time that passes while the character is inactive does not count towards the requested
        // spell, which starts with the activation.
        Run(2);
        character.sceneObject.SetActive(true);
        Run(0.25);
        Assert.True(character.inSpell && !character.IsSpellEmpty());
        Run(1);
        Assert.True(!character.inSpell && character.IsSpellEmpty());

        character.Attack(1);
        Run(0.1);
        // This spell was requested while the character was active, so deactivation ends it
        // although no frame has passed. Its clip loops and would otherwise still be playing below.
        character.PlaySpell("atk", 2);
        character.sceneObject.SetActive(false);
        character.sceneObject.SetActive(true);
        Run(0.5);
        Assert.True(!character.inSpell && character.IsSpellEmpty());
    }

    [Fact]
    public void SettingsChangedDuringHitApplyAfterwards()
    {
        MixAnimationMecanim character = Character("StateHit");
        character.RegisterStateHitEnd();
        character.ToSpellHitState();
        character.SetAnimatorUpdateMode((int)AnimatorUpdateMode.FixedStep);
        character.SetFloat("SpellSpeed", 2f);
        // During the hit the animator keeps the values of the pause. The new settings are
        // remembered and applied when the hit ends.
        Assert.Equal((AnimatorUpdateMode.UnscaledTime, 0f), (character.animator!.updateMode, SpellSpeed(character)));
        Run(1);
        Assert.Equal((AnimatorUpdateMode.FixedStep, 2f), (character.animator.updateMode, SpellSpeed(character)));

        // The new controller has no clips for hits.
        character.ToSpellHitState();
        AnimatorController role = Resources.Load<AnimatorController>(MixAnimationMecanim.originalControllerPath)!;
        // Replaces the controller in the middle of a hit. The clip with the end event is gone, so
        // the change itself has to lift the pause.
        character.OnAnimatorLoaded(new AnimatorOverrideController(role), null);
        Run(0.5);
        Assert.Equal((2f, true), (SpellSpeed(character), IsPlaying(character, 2, "Empty")));
    }

    [Fact]
    public void SpellsEndAutomaticallyOrByCommand()
    {
        MixAnimationMecanim character = Character("Atk1LoopEnd", "Atk2Loop", "Act3Loop", "Act3LoopEnd");
        character.PlaySpell("atk");
        Run(0.25);
        Assert.True(character.inSpell && !character.IsSpellEmpty());
        Run(0.5);
        Assert.False(character.inSpell);

        // A script freezes the attack for a moment.
        character.SetAnimatorSpeed(0f);
        // The end of a spell follows the progress of its clip, not the time since the command. The
        // frozen second is thus not counted, and the attack still needs its full 0.5 seconds
        // afterwards.
        character.PlaySpell("atk");
        // An unknown spell name is rejected and must leave the current spell untouched.
        Assert.Throws<ArgumentOutOfRangeException>(() => character.PlaySpell("none"));
        Run(1);
        character.SetAnimatorSpeed(1f);
        Run(0.25);
        Assert.True(character.inSpell);
        Run(0.5);
        Assert.False(character.inSpell);

        character.PlaySpell("act", 3);
        Run(2);
        Assert.True(character.inSpell && IsPlaying(character, SpellLayer, "Act3Loop"));
        // Neither the default variant nor variant 2 is the one that is playing, so both commands
        // are ignored.
        character.PlayActionEnd("act");
        character.PlayActionEnd("act", 2);
        Run(1);
        Assert.True(IsPlaying(character, SpellLayer, "Act3Loop"));
        character.PlayActionEnd("act", 3);
        Run(0.25);
        Assert.True(character.inSpell && IsPlaying(character, SpellLayer, "Act3LoopEnd"));
        Run(0.5);
        Assert.False(character.inSpell);

        character.PlaySpell("act", 3);
        Run(0.5);
        // Breaking skips the end clip, so the spell layer is empty without a further frame.
        character.BreakAction("act");
        Assert.True(!character.inSpell && character.IsSpellEmpty());

        character.PlaySpell("act", 3);
        character.Attack();
        Run(0.5);
        // The attack has already replaced the looping action, so this command must not bring back
        // its end clip.
        character.PlayActionEnd();
        Run(2);
        Assert.True(character.IsSpellEmpty());

        character.PlaySpell("atk", 2);
        Run(0.5);
        character.Attack();
        Run(2);
        Assert.True(character.IsSpellEmpty());

        character.PlaySpell("atk", 2);
        Run(0.5);
        // The break applies to the looping attack and must not swallow the spell that is started
        // right after it.
        character.BreakAction();
        character.PlaySpellRaw("atk", "AttackLoopEnd", 2);
        Run(0.1);
        Assert.False(character.IsSpellEmpty());
        Run(2);
        Assert.True(character.IsSpellEmpty());
    }

    [Fact]
    public void UnscaledSpellEndsOnTimeAtZeroTimeScale()
    {
        MixAnimationMecanim character = Character("Atk1LoopEnd");
        character.SetAnimatorUpdateMode((int)AnimatorUpdateMode.UnscaledTime);
        Time.timeScale = 0f;
        try
        {
            character.PlaySpell("atk");
            Run(0.25);
            Assert.True(character.inSpell);
            Run(0.5);
            Assert.False(character.inSpell);
        }
        finally
        {
            // The time scale is global and would otherwise stop the animations of other tests.
            Time.timeScale = 1f;
        }
    }

    [Fact]
    public void LastCommandOverridesEarlierOnes()
    {
        MixAnimationMecanim character = Character("Act0Loop", "Act0LoopEnd");
        character.PlaySpell("act", 0);
        // No frame has passed since the spell was requested, so the break has to withdraw the
        // request.
        character.BreakAction();
        Run(0.25);
        Assert.True(IsPlaying(character, SpellLayer, "Empty"));
        character.PlaySpell("act", 0);
        character.PlaySpell("atk", 0);
        Run(0.25);
        Assert.True(IsPlaying(character, SpellLayer, "Atk0LoopEnd"));
        character.PlaySpell("act", 0);
        character.PlayActionEnd();
        // The repeated start cancels the end that was requested before it, so the action is still
        // looping after a second.
        character.PlaySpell("act", 0);
        Run(1);
        Assert.True(IsPlaying(character, SpellLayer, "Act0Loop"));

        character.ToState(2);
        character.Run();
        Run(0.25);
        Assert.True(IsPlaying(character, LocomotionLayer, "Move"));
        character.ToState(1);
        Run(0.25);
        character.Run();
        character.ToStateEnd();
        // The earlier ToStateEnd belonged to state 1, which the character had already left. It
        // must not end state 11, whose name also begins with "State1".
        character.ToState(11);
        Run(1);
        Assert.True(IsPlaying(character, LocomotionLayer, "State11"));
    }

    [Theory]
    [InlineData(false, 0)]
    [InlineData(true, -1.5)]
    public void DeadCharacterSinksAndCallbackIsInvoked(bool fall, float expectedHeight) =>
        RunWithPython(() =>
        {
            var callback = new ScriptCallback();
            MixAnimationMecanim character = Character("StateDie");
            (character.deathStayTime, character.deathSinkTime) = (0.5f, 3f);
            character.PlayDeath(callback.Function, fall);
            // The clip takes 0.5 seconds and the stay time another 0.5, so at 0.9 seconds the body
            // has not begun to sink.
            Run(0.9);
            Assert.True(IsPlaying(character, LocomotionLayer, "StateDie"));
            Assert.Equal((0f, "[]"), (character.transform.position.y, callback.ReceivedArguments));
            // Clip, stay and sinking take 0.5 + 0.5 + 3 = 4 seconds in total, and 4.9 have passed
            // by the end.
            Run(4);
            Assert.Equal(expectedHeight, character.transform.position.y, 0.05f);
            Assert.Equal("['called']", callback.ReceivedArguments);
        });

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void DeactivationCompletesDeathImmediately(bool isActive) =>
        RunWithPython(() =>
        {
            var callback = new ScriptCallback();
            MixAnimationMecanim character = Character("StateDie");
            character.sceneObject.SetActive(isActive);
            // An inactive character cannot play its death, so the callback is due at once. An
            // active one calls it on deactivation. Either way there is exactly one call.
            character.PlayDeath(callback.Function);
            character.sceneObject.SetActive(false);
            Assert.Equal("['called']", callback.ReceivedArguments);
        });

    /// <summary>
    /// If the character is already destroyed, the callback for the end of its death must be called immediately. For example, a
    /// script may destroy the character when its path ends.
    /// </summary>
    [Fact]
    public void DestructionCompletesDeathImmediately() =>
        RunWithPython(() =>
        {
            var callback = new ScriptCallback();
            MixAnimationMecanim character = Character("StateDie");
            Engine.Object.Destroy(character.sceneObject);
            character.PlayDeath(callback.Function);
            Assert.Equal("['called']", callback.ReceivedArguments);
        });

    [Fact]
    public void DeathCallbackIsInvokedOncePerCall() =>
        RunWithPython(() =>
        {
            var callback = new ScriptCallback();
            MixAnimationMecanim character = Character("StateDie");
            character.isInited = false;
            character.PlayDeath(callback.Function);
            // The death requested before the character was ready is completed by its callback
            // alone and must not be played later.
            character.isInited = true;
            Assert.Equal("['called']", callback.ReceivedArguments);
            Run(0.5);
            Assert.False(IsPlaying(character, LocomotionLayer, "StateDie"));

            character.PlayDeath(callback.Function, fall: false);
            // A stopped death drops its callback, so this call adds nothing to the list.
            character.StopPlayDeath();
            for (int i = 0; i < 2; i++)
            {
                character.PlayDeath(callback.Function, fall: false);
                Run(0.25);
            }
            Assert.Equal("['called']", callback.ReceivedArguments);
            Run(2);
            // One call comes from the uninitialised character and one from each of the two
            // overlapping deaths, which makes three.
            Assert.Equal("['called', 'called', 'called']", callback.ReceivedArguments);
        });

    [Fact]
    public void DestroyedCharacterReleasesScriptCallback() =>
        RunWithPython(() =>
        {
            MixAnimationMecanim character = Character("StateDie");
            WeakReference function = PlayDeathWithCallback(character);
            Engine.Object.DestroyImmediate(character.sceneObject);
            GC.Collect();
            Assert.False(function.IsAlive);
            // Keeps the managed object reachable during the collection. The function can then be
            // collected only if the destroyed character has let go of it.
            GC.KeepAlive(character);
        });

    [Fact]
    public void JumpToUnknownStateIsIgnored()
    {
        MixAnimationMecanim character = Character();
        // Neither Move on layer 3 nor a state named Fly can be found. Both jumps have to leave the
        // current state as it is.
        character.JumpToState("Move", 3);
        character.JumpToState("Fly", 0, 0.2f);
        Assert.True(IsPlaying(character, LocomotionLayer, "StartPose"));
        character.JumpToState("Move");
        Assert.True(IsPlaying(character, LocomotionLayer, "Move"));
    }

    /// <summary>
    /// Must not be inlined, because a local variable in the frame of the test could keep the
    /// function alive during the collection.
    /// </summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    static WeakReference PlayDeathWithCallback(MixAnimationMecanim character)
    {
        PyObject function = new ScriptCallback().Function;
        character.PlayDeath(function);
        return new(function);
    }

    /// <summary>
    /// Reads the value in effect in the animator, which is 0 during a hit whatever was passed to
    /// SetFloat.
    /// </summary>
    static float SpellSpeed(MixAnimationMecanim character) => character.animator!.GetFloat("SpellSpeed");
}
