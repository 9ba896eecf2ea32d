/*
 * Lets a MixAnimationMecanim cast, attack and move with effect events in its clips, and checks
 * that each effect sits in the right place, keeps the right pace and ends in time. Cast runs the
 * clip past its event, but the effect is there only after Settle, because its asset has to load
 * first. HoldersOf counts the references to that asset, so a test can tell an effect that has
 * ended from one that is merely out of sight. Camera shots started by events are checked at the
 * end.
 */
using Engine;
using VoskEngine;
using Object = Engine.Object;

namespace GameTests.Effects;

/// <summary>Tests the effects that animation events of spells start. They last as long as the spell.</summary>
public sealed class SpellTests : EffectTest
{
    [Fact]
    public void ASpellHasItsEffectsAtTheBonesThatItsClipNames()
    {
        MixAnimationMecanim hero = Caster();
        Transform hand = new SceneObject("Hand").transform;
        hand.SetParent(hero.transform);
        hand.position = new(1f, 2f, 3f);
        hero.SetAnimatorSpeed(2f);
        // The name behind the bar selects the hand, which was attached to the hero beforehand.
        // Without it, parent and position would not match below.
        Cast(hero, $"{Fire}|Hand");
        Settle();
        ParticleSystem fire = FindParticleSystems().Single();
        Assert.Equal((hand, 2f), (fire.transform.parent, fire.main.simulationSpeed));
        AssertNear(hand.position, fire.transform.position);
        // A change of pace during the spell must carry over to the effect that is already there.
        hero.SetAnimatorSpeed(1f);
        Settle();
        Assert.Equal(1f, fire.main.simulationSpeed);
        hero.BreakAction();
        Settle();
        Assert.Equal((0, 0), (FindParticleSystems().Length, HoldersOf(Fire)));
    }

    [Fact]
    public void WhoCastsASpellWhileTheGameStandsStillHasItsEffects()
    {
        MixAnimationMecanim hero = Caster();
        hero.SetAnimatorUpdateMode((int)AnimatorUpdateMode.UnscaledTime);
        Time.timeScale = 0f;
        Cast(hero, Fire);
        Settle();
        // The game time stands still, so the time of the particle system grows only if the effect
        // uses unscaled time, as its animator does.
        Run(0.2);
        Assert.True(FindParticleSystems().Single().time > 0f);
        Time.timeScale = 1f;
    }

    [Fact]
    public void TheEffectsOfAModelThatDoesNotFightKeepItsPace()
    {
        var model = new SceneObject("Model");
        model.AddComponent<Animator>().speed = 2f;
        // The model has no spell that could own the effect. Its parent is the model, and its pace
        // of 2 comes from the Animator.
        model.AddComponent<SimpleAnimator>().playeffect(Fire);
        Settle();
        ParticleSystem fire = FindParticleSystems().Single();
        Assert.Equal((model.transform, 2f), (fire.transform.parent, fire.main.simulationSpeed));
    }

    [Theory]
    [InlineData("canceled")]
    [InlineData("finished")]
    [InlineData("replaced by another spell")]
    [InlineData("ended by clip event")]
    [InlineData("caster destroyed")]
    public void NoEffectOutlivesItsSpell(string what)
    {
        // The second round skips the first Settle, so the spell ends while its effect may still be
        // loading. The late arrival must then be discarded and its asset released.
        foreach (bool late in (bool[])[false, true])
        {
            MixAnimationMecanim hero = Caster();
            Cast(hero, Fire);
            if (!late)
                Settle();
            if (what == "canceled")
                hero.BreakAction();
            else if (what == "finished")
                Run(1);
            else if (what == "replaced by another spell")
                hero.PlaySpell("atk", 1);
            else if (what == "ended by clip event")
                hero.playeffectend(Fire);
            else
                Object.Destroy(hero.sceneObject);
            Settle();
            Assert.Equal((0, 0), (FindParticleSystems().Length, HoldersOf(Fire)));
            Object.Destroy(hero);
        }
    }

    /// <summary>Without a spell, nothing else would end the effects, because the clip does not reach its end.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void WhoIsKilledOrSwitchedOffWhileHeAttacksWithoutASpellStopsAtOnce(bool isKilled)
    {
        MixAnimationMecanim hero = Caster();
        hero.AddAnimEvent("Atk0LoopEnd", "_playeffect", 0.05f, Fire);
        hero.Attack();
        Run(0.2);
        Settle();
        Assert.Single(FindParticleSystems());
        if (isKilled)
            hero.PlayDeath(null, fall: false);
        else
            hero.sceneObject.SetActive(false);
        // Being switched on again must not revive the attack. It matters only for the case that
        // was switched off.
        hero.sceneObject.SetActive(true);
        Settle();
        Assert.Equal((true, 0), (hero.IsSpellEmpty(), HoldersOf(Fire)));

        // The hero dies in the frame in which he attacks, before the clip has begun to play, and
        // even then nothing may be left of the attack.
        hero.Attack();
        hero.PlayDeath(null, fall: false);
        Run(0.2);
        Assert.True(hero.IsSpellEmpty());
    }

    /// <summary>The second case finishes fading in the frame in which the clip starts an effect.</summary>
    [Theory]
    [InlineData(0.3f)]
    [InlineData(0.08f)]
    public void ASpellThatIsBrokenOffHasNoMoreEffectsWhileItFadesAway(float seconds)
    {
        MixAnimationMecanim hero = Caster();
        hero.AddAnimEvent("Atk0LoopEnd", "_playeffect", 0.2f, Fire);
        hero.PlaySpell("atk", 0);
        Run(0.1);
        // The break comes at 0.1 s and the event at 0.2 s. Fading for 0.3 s reaches 0.4 s and so
        // passes the event, while fading for 0.08 s ends at 0.18 s, just ahead of it.
        hero.BreakAction(transitionTime: seconds);
        Run(0.5);
        Settle();
        Assert.Equal((0, 0), (FindParticleSystems().Length, HoldersOf(Fire)));
    }

    [Fact]
    public void WhoCastsNothingHasTheEffectsOfItsMotion()
    {
        MixAnimationMecanim hero = Character("Move");
        hero.AddAnimEvent("Move", "_playeffect", 0.2f, Fire);
        // Starts the motion of the hero. The next line calls the helper of the base class, which
        // runs frames for 0.6 s and so passes the event at 0.2 s.
        hero.Run();
        Run(0.6);
        Settle();
        Assert.NotEmpty(FindParticleSystems());
    }

    /// <summary>The camera of a cut-in renders only one layer.</summary>
    [Fact]
    public void AnEffectIsSeenWhereItsFigureIs()
    {
        MixAnimationMecanim hero = Caster();
        // Set before the cast, since the effect is expected to take the layer that the hero has at
        // its start.
        hero.sceneObject.layer = 6;
        Cast(hero, Fire);
        Settle();
        Assert.Equal(6, Assert.Single(FindParticleSystems()).sceneObject.layer);
    }

    /// <summary>Nothing would end the effects of the copy.</summary>
    [Fact]
    public void ACopyOfTheCasterHasNoneOfTheEffects()
    {
        MixAnimationMecanim hero = Caster();
        Cast(hero, Fire);
        Settle();
        Assert.Single(FindParticleSystems());
        // The whole figure is copied along with the component, including the children on which
        // effects hang, so the count would be 2 if they were kept.
        Object.Instantiate(hero);
        Assert.Single(FindParticleSystems());
    }

    [Fact]
    public void TheGreatestSpellsHaveOnlyTheEffectsThatInsist()
    {
        MixAnimationMecanim hero = Caster();
        hero.PlaySpell("utr", 0);
        // Calls the method by name as a clip event would, which spares the test a clip for this
        // spell.
        hero.sceneObject.SendMessage("_playeffect", Fire);
        hero.playeffectforce(Spark);
        // Only the named effect may end. Spark goes by another name and must survive this call.
        hero.playeffectend("something else");
        Settle();
        Assert.Equal((0, 1), (HoldersOf(Fire), HoldersOf(Spark)));
        // A new spell clears away what the last one left, even a forced effect, and lifts the
        // restriction on ordinary ones.
        hero.PlaySpell("atk", 0);
        hero.sceneObject.SendMessage("_playeffect", Fire);
        Settle();
        Assert.Equal((1, 0), (HoldersOf(Fire), HoldersOf(Spark)));
        hero.ClearSpellState();
    }

    [Fact]
    public void ShotsBeginWhenTheyAreWanted()
    {
        const string Shot = Spark + "|near||{0}|1||1|0|0";
        Camera camera = new SceneObject("Camera") { tag = "MainCamera" }.AddComponent<Camera>();
        MixAnimationMecanim hero = Caster();
        // Tells whether the event has begun a shot. ClearMode then removes it, or a later call
        // would find the mode still running and return true for a shot that never began.
        bool Begins(int insists)
        {
            hero.StartCinemachine(string.Format(Shot, insists));
            bool runs = camera.GetComponent<CameraManager>() is { } manager && manager.IsRunningMode("Cinemachine");
            camera.GetComponent<CameraManager>()?.ClearMode();
            return runs;
        }
        // At first the hero ignores such events, whether they insist or not. The next call turns
        // that off.
        Assert.False(Begins(1));
        hero.SetIgnoreCinemaEvent(false);
        Assert.True(Begins(0));
        // Now a shot must insist in order to begin. The setting is static, so it has to be reset
        // before other heroes are tested.
        MixAnimationMecanim.SetGlobalCinemachine(2);
        Assert.False(Begins(0));
        Assert.True(Begins(1));
        MixAnimationMecanim.ResetGlobalCinemachine();
        // A silenced hero begins no shot at all, not even one that insists.
        hero.SetPlayEffectSilence(true);
        Assert.False(Begins(1));
        hero.SetPlayEffectSilence(false);
        // The silence has been lifted, so the last failure comes from this reset, which puts the
        // hero back into ignoring events.
        hero.ResetCinemaCamera();
        Assert.False(Begins(1));
    }

    /// <summary>
    /// The two clips belong to the spells 0 and 1 of "atk". The second is there for the test that
    /// replaces one spell by another.
    /// </summary>
    static MixAnimationMecanim Caster() => Character("Atk0LoopEnd", "Atk1LoopEnd");

    /// <summary>Casts a spell whose clip starts an effect.</summary>
    static void Cast(MixAnimationMecanim hero, string effect)
    {
        // The event must be added before the spell starts. It fires at 0.05 s, well within the 0.2
        // s, while its asset may arrive later.
        hero.AddAnimEvent("Atk0LoopEnd", "_playeffect", 0.05f, effect);
        hero.PlaySpell("atk", 0);
        Run(0.2);
    }

    static ParticleSystem[] FindParticleSystems() => SceneObject.FindComponents<ParticleSystem>();
}
