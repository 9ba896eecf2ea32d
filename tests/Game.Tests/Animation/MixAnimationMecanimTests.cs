using System.Runtime.CompilerServices;
using Engine;
using Interpreter.Binding;
using VoskEngine;

namespace GameTests.Animation;

/// <summary>Tests the commands with which scripts control the animations of a character.</summary>
public sealed class MixAnimationMecanimTests : CharacterTest
{
    const int Loco = 0;
    const int Spell = 1;
    const int Hit = 2;

    [Fact]
    public void StandingWaitsForTheEndOfAStateAndMovingDoesNot()
    {
        MixAnimationMecanim hero = Character("State1End");
        hero.ToState(1);
        Run(1);
        hero.ToStateEnd();
        hero.Stand();
        Run(0.25);
        Assert.True(Plays(hero, Loco, "State1End"));
        hero.Run();
        Assert.True(hero.IsRun() && Plays(hero, Loco, "Move"));
        Run(0.1);
        hero.Stand();
        Assert.True(!hero.IsRun() && Plays(hero, Loco, "BattleIdlePlane"));

        // The character has already left the state.
        hero.ToState(1);
        Run(0.25);
        hero.Run();
        hero.ToStateEnd();
        hero.Stand();
        Assert.True(Plays(hero, Loco, "BattleIdlePlane"));

        // This state ends automatically.
        hero.ToState(2);
        Run(0.25);
        hero.ToStateEnd();
        Assert.True(Plays(hero, Loco, "State2"));

        // The end of a state takes longer if the character is slower.
        hero.ToState(1);
        Run(1);
        hero.SetAnimatorSpeed(0.5f);
        hero.ToStateEnd();
        Run(0.75);
        hero.Stand();
        Assert.True(Plays(hero, Loco, "State1End"));
    }

    [Fact]
    public void WhoeverIsHiddenInAStateIsStillInItAfterwards()
    {
        MixAnimationMecanim hero = Character("State1Loop", "StateDie");
        void Hide(Action meanwhile)
        {
            Run(0.25);
            hero.sceneObject.SetActive(false);
            meanwhile();
            hero.sceneObject.SetActive(true);
            Run(0.25);
        }

        hero.ToState(1);
        Hide(() => { });
        Assert.True(Plays(hero, Loco, "State1"));
        hero.JumpToState("StartPose");
        Hide(() => { });
        Assert.True(Plays(hero, Loco, "StartPose"));

        hero.PlayDeath(null, fall: false);
        Hide(() => { });
        AnimatorStateInfo lying = hero.animator!.GetCurrentState(Loco);
        Assert.True(lying.IsName("StateDie") && lying.normalizedTime >= 1f);
        Hide(() => hero.Run());
        Assert.True(Plays(hero, Loco, "Move"));
        hero.PlayDeath(null, fall: false);
        Hide(() => hero.JumpToState("StartPose"));
        Assert.False(Plays(hero, Loco, "StateDie"));
    }

    [Fact]
    public void AHitStopsTheSpellUntilItHasBeenPlayed()
    {
        MixAnimationMecanim hero = Character("StateHit1", "StateHit2");
        hero.ToSpellHitState(0);
        Assert.True(Plays(hero, Hit, "Empty"));
        hero.SetFloat("SpellSpeed", 0.5f);
        hero.RegisterStateHitEnd();
        hero.RegisterStateHitEnd();
        hero.AddAnimEvent("StateHit1", "somebody", 0.5f);
        hero.ClearAnimEvent();
        Assert.All(["StateHit1", "StateHit2"], clip => Assert.Single(hero.clipOverrides![clip]!.events));
        for (int i = 1; i <= 2; i++)
        {
            hero.ToSpellHitState(i);
            Assert.True(Plays(hero, Hit, $"Hit{i}"));
            Assert.Equal((0f, AnimatorUpdateMode.UnscaledTime), (SpeedOf(hero), hero.animator!.updateMode));
            Run(0.25);
        }
        Assert.Equal(AnimatorUpdateMode.Normal, Engine.Object.Instantiate(hero).animator!.updateMode);
        Run(1);
        Assert.True(Plays(hero, Hit, "Empty"));
        Assert.Equal((0.5f, AnimatorUpdateMode.Normal), (SpeedOf(hero), hero.animator!.updateMode));
        hero.ToSpellHitState(1);
        hero.JumpToState("Empty", Hit);
        Assert.Equal((0.5f, AnimatorUpdateMode.Normal), (SpeedOf(hero), hero.animator.updateMode));
    }

    [Fact]
    public void ASpellThatEndsDuringAHitDoesNotStopTheNextOne()
    {
        MixAnimationMecanim hero = Character("StateHit");
        hero.RegisterStateHitEnd();
        hero.ToSpellHitState();
        hero.PlaySpell("atk");
        Assert.Equal((1f, AnimatorUpdateMode.Normal), (SpeedOf(hero), hero.animator!.updateMode));
        Run(0.25);
        Assert.True(Plays(hero, Hit, "Hit0"));
        Run(1);
        Assert.True(Plays(hero, Hit, "Empty"));
    }

    [Fact]
    public void TheDeadDoNotStandUpToBeHit()
    {
        MixAnimationMecanim hero = Character("StateHit", "StateDie");
        hero.deathStayTime = 0.2f;
        hero.PlayDeath(null, fall: false);
        hero.ToSpellHitState();
        Run(2);
        hero.ToSpellHitState();
        Run(0.2);
        Assert.True(Plays(hero, Hit, "Empty"));
        hero.Stand();
        hero.ToSpellHitState();
        Assert.True(Plays(hero, Hit, "Hit0"));
    }

    [Fact]
    public void ASpellThatAHitHasHeldLastsUntilItsMotionEnds()
    {
        MixAnimationMecanim hero = Character("StateHit", "Atk1LoopEnd");
        hero.RegisterStateHitEnd();
        hero.PlaySpell("atk");
        Run(0.25);
        hero.ToSpellHitState();
        Run(0.65);
        Assert.True(hero.inSpell && !hero.IsSpellEmpty());
        Run(0.5);
        Assert.True(!hero.inSpell && hero.IsSpellEmpty());
    }

    /// <summary>Deactivation restarts the animator, so the hit clip never reaches its end.</summary>
    [Fact]
    public void AHitEndsWhenTheModelIsSwitchedOff()
    {
        MixAnimationMecanim hero = Character("StateHit", "Atk0LoopEnd");
        hero.RegisterStateHitEnd();
        hero.ToSpellHitState();
        hero.sceneObject.SetActive(false);
        hero.ToSpellHitState();
        hero.sceneObject.SetActive(true);
        hero.Attack();
        Run(2);
        Assert.True(hero.IsSpellEmpty());
    }

    [Fact]
    public void ASpellIsOverWhenTheModelIsSwitchedOffUnlessItHasNotBegun()
    {
        MixAnimationMecanim hero = Character("Atk1LoopEnd", "Atk2Loop");
        hero.PlaySpell("atk", 2);
        Run(0.25);
        hero.sceneObject.SetActive(false);
        Assert.False(hero.inSpell);
        hero.PlaySpell("atk");
        Run(2);
        hero.sceneObject.SetActive(true);
        Run(0.25);
        Assert.True(hero.inSpell && !hero.IsSpellEmpty());
        Run(1);
        Assert.True(!hero.inSpell && hero.IsSpellEmpty());

        hero.Attack(1);
        Run(0.1);
        hero.PlaySpell("atk", 2);
        hero.sceneObject.SetActive(false);
        hero.sceneObject.SetActive(true);
        Run(0.5);
        Assert.True(!hero.inSpell && hero.IsSpellEmpty());
    }

    [Fact]
    public void WhatIsSetDuringAHitHoldsAfterIt()
    {
        MixAnimationMecanim hero = Character("StateHit");
        hero.RegisterStateHitEnd();
        hero.ToSpellHitState();
        hero.SetAnimatorUpdateMode((int)AnimatorUpdateMode.FixedStep);
        hero.SetFloat("SpellSpeed", 2f);
        Assert.Equal((AnimatorUpdateMode.UnscaledTime, 0f), (hero.animator!.updateMode, SpeedOf(hero)));
        Run(1);
        Assert.Equal((AnimatorUpdateMode.FixedStep, 2f), (hero.animator.updateMode, SpeedOf(hero)));

        // The new controller has no clips for hits.
        hero.ToSpellHitState();
        AnimatorController role = Resources.Load<AnimatorController>(MixAnimationMecanim.originalControllerPath)!;
        hero.OnAnimatorLoaded(new AnimatorOverrideController(role), null);
        Run(0.5);
        Assert.Equal((2f, true), (SpeedOf(hero), Plays(hero, 2, "Empty")));
    }

    [Fact]
    public void SpellsEndByThemselvesOrWhenTheyAreTold()
    {
        MixAnimationMecanim hero = Character("Atk1LoopEnd", "Atk2Loop", "Act3Loop", "Act3LoopEnd");
        hero.PlaySpell("atk");
        Run(0.25);
        Assert.True(hero.inSpell && !hero.IsSpellEmpty());
        Run(0.5);
        Assert.False(hero.inSpell);

        // A script freezes the attack for a moment.
        hero.SetAnimatorSpeed(0f);
        hero.PlaySpell("atk");
        Assert.Throws<ArgumentOutOfRangeException>(() => hero.PlaySpell("none"));
        Run(1);
        hero.SetAnimatorSpeed(1f);
        Run(0.25);
        Assert.True(hero.inSpell);
        Run(0.5);
        Assert.False(hero.inSpell);

        hero.PlaySpell("act", 3);
        Run(2);
        Assert.True(hero.inSpell && Plays(hero, Spell, "Act3Loop"));
        hero.PlayActionEnd("act");
        hero.PlayActionEnd("act", 2);
        Run(1);
        Assert.True(Plays(hero, Spell, "Act3Loop"));
        hero.PlayActionEnd("act", 3);
        Run(0.25);
        Assert.True(hero.inSpell && Plays(hero, Spell, "Act3LoopEnd"));
        Run(0.5);
        Assert.False(hero.inSpell);

        hero.PlaySpell("act", 3);
        Run(0.5);
        hero.BreakAction("act");
        Assert.True(!hero.inSpell && hero.IsSpellEmpty());

        hero.PlaySpell("act", 3);
        hero.Attack();
        Run(0.5);
        hero.PlayActionEnd();
        Run(2);
        Assert.True(hero.IsSpellEmpty());

        hero.PlaySpell("atk", 2);
        Run(0.5);
        hero.Attack();
        Run(2);
        Assert.True(hero.IsSpellEmpty());

        hero.PlaySpell("atk", 2);
        Run(0.5);
        hero.BreakAction();
        hero.PlaySpellRaw("atk", "AttackLoopEnd", 2);
        Run(0.1);
        Assert.False(hero.IsSpellEmpty());
        Run(2);
        Assert.True(hero.IsSpellEmpty());
    }

    [Fact]
    public void ASpellForWhichTheGameStandsStillEndsAsSoonAsAnyOther()
    {
        MixAnimationMecanim hero = Character("Atk1LoopEnd");
        hero.SetAnimatorUpdateMode((int)AnimatorUpdateMode.UnscaledTime);
        Time.timeScale = 0f;
        try
        {
            hero.PlaySpell("atk");
            Run(0.25);
            Assert.True(hero.inSpell);
            Run(0.5);
            Assert.False(hero.inSpell);
        }
        finally
        {
            Time.timeScale = 1f;
        }
    }

    [Fact]
    public void WhatIsAskedForLastCounts()
    {
        MixAnimationMecanim hero = Character("Act0Loop", "Act0LoopEnd");
        hero.PlaySpell("act", 0);
        hero.BreakAction();
        Run(0.25);
        Assert.True(Plays(hero, Spell, "Empty"));
        hero.PlaySpell("act", 0);
        hero.PlaySpell("atk", 0);
        Run(0.25);
        Assert.True(Plays(hero, Spell, "Atk0LoopEnd"));
        hero.PlaySpell("act", 0);
        hero.PlayActionEnd();
        hero.PlaySpell("act", 0);
        Run(1);
        Assert.True(Plays(hero, Spell, "Act0Loop"));

        hero.ToState(2);
        hero.Run();
        Run(0.25);
        Assert.True(Plays(hero, Loco, "Move"));
        hero.ToState(1);
        Run(0.25);
        hero.Run();
        hero.ToStateEnd();
        hero.ToState(11);
        Run(1);
        Assert.True(Plays(hero, Loco, "State11"));
    }

    [Theory]
    [InlineData(false, 0)]
    [InlineData(true, -1.5)]
    public void TheDeadLieThereSinkAndAreReported(bool fall, float height) =>
        WithScripts(() =>
        {
            var note = new Note();
            MixAnimationMecanim hero = Character("StateDie");
            (hero.deathStayTime, hero.deathSinkTime) = (0.5f, 3f);
            hero.PlayDeath(note.Function, fall);
            Run(0.9);
            Assert.True(Plays(hero, Loco, "StateDie"));
            Assert.Equal((0f, "[]"), (hero.transform.position.y, note.Heard));
            Run(4);
            Assert.Equal(height, hero.transform.position.y, 0.05f);
            Assert.Equal("['called']", note.Heard);
        });

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void TheDeathOfOneThatIsSwitchedOffIsOverAtOnce(bool isDying) =>
        WithScripts(() =>
        {
            var note = new Note();
            MixAnimationMecanim hero = Character("StateDie");
            hero.sceneObject.SetActive(isDying);
            hero.PlayDeath(note.Function);
            hero.sceneObject.SetActive(false);
            Assert.Equal("['called']", note.Heard);
        });

    /// <summary>For example, a script may destroy the character when its path ends.</summary>
    [Fact]
    public void TheDeathOfOneWhoIsTakenAwayMeanwhileIsOverAtOnce() =>
        WithScripts(() =>
        {
            var note = new Note();
            MixAnimationMecanim hero = Character("StateDie");
            Engine.Object.Destroy(hero.sceneObject);
            hero.PlayDeath(note.Function);
            Assert.Equal("['called']", note.Heard);
        });

    [Fact]
    public void WhoeverWaitsForADeathIsToldOnce() =>
        WithScripts(() =>
        {
            var note = new Note();
            MixAnimationMecanim hero = Character("StateDie");
            hero.isInited = false;
            hero.PlayDeath(note.Function);
            hero.isInited = true;
            Assert.Equal("['called']", note.Heard);
            Run(0.5);
            Assert.False(Plays(hero, Loco, "StateDie"));

            hero.PlayDeath(note.Function, fall: false);
            hero.StopPlayDeath();
            for (int i = 0; i < 2; i++)
            {
                hero.PlayDeath(note.Function, fall: false);
                Run(0.25);
            }
            Assert.Equal("['called']", note.Heard);
            Run(2);
            Assert.Equal("['called', 'called', 'called']", note.Heard);
        });

    [Fact]
    public void TheDestroyedLetGoOfScripts() =>
        WithScripts(() =>
        {
            MixAnimationMecanim hero = Character("StateDie");
            WeakReference function = Bury(hero);
            Engine.Object.DestroyImmediate(hero.sceneObject);
            GC.Collect();
            Assert.False(function.IsAlive);
            GC.KeepAlive(hero);
        });

    [Fact]
    public void FaultyJumpsAreRefused()
    {
        MixAnimationMecanim hero = Character();
        hero.JumpToState("Move", 3);
        hero.JumpToState("Fly", 0, 0.2f);
        Assert.True(Plays(hero, Loco, "StartPose"));
        hero.JumpToState("Move");
        Assert.True(Plays(hero, Loco, "Move"));
    }

    [MethodImpl(MethodImplOptions.NoInlining)]
    static WeakReference Bury(MixAnimationMecanim hero)
    {
        PyObject function = new Note().Function;
        hero.PlayDeath(function);
        return new(function);
    }

    static float SpeedOf(MixAnimationMecanim hero) => hero.animator!.GetFloat("SpellSpeed");
}
