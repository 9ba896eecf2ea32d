/*
 * Plays spells, attacks and movement on a MixAnimationMecanim whose clips carry effect events, and
 * checks which particle systems exist, how they play and when they go. Effects are loaded
 * asynchronously, so a test first runs the clip past its event and then calls WaitForLoads before
 * it looks. An ended effect must leave neither a particle system nor a reference to its asset,
 * which is why both counts are compared with 0. The last test covers the camera shots that events
 * can start.
 */
using Engine;
using VoskEngine;
using Object = Engine.Object;

namespace GameTests.Effects;

/// <summary>Tests the effects that animation events of spells start. They last as long as the spell.</summary>
public sealed class SpellEffectTests : EffectTest
{
    [Fact]
    public void SpellEffectAppearsAtBoneNamedByClip()
    {
        MixAnimationMecanim character = CreateCaster();
        Transform hand = new SceneObject("Hand").transform;
        hand.SetParent(character.transform);
        hand.position = new(1f, 2f, 3f);
        character.SetAnimatorSpeed(2f);
        // The part after the bar names the transform that becomes the parent of the effect. It
        // must be a child of the character before the event fires.
        CastSpell(character, $"{Fire}|Hand");
        WaitForLoads();
        ParticleSystem fire = FindParticleSystems().Single();
        Assert.Equal((hand, 2f), (fire.transform.parent, fire.main.simulationSpeed));
        AssertNear(hand.position, fire.transform.position);
        // The speed must also reach an effect that is already playing, not just one that starts
        // later.
        character.SetAnimatorSpeed(1f);
        WaitForLoads();
        Assert.Equal(1f, fire.main.simulationSpeed);
        character.BreakAction();
        WaitForLoads();
        Assert.Equal((0, 0), (FindParticleSystems().Length, ReferenceCount(Fire)));
    }

    [Fact]
    public void UnscaledSpellEffectPlaysAtZeroTimeScale()
    {
        MixAnimationMecanim character = CreateCaster();
        character.SetAnimatorUpdateMode((int)AnimatorUpdateMode.UnscaledTime);
        Time.timeScale = 0f;
        CastSpell(character, Fire);
        WaitForLoads();
        // Scaled time does not advance here, so the particle system gets past 0 only if it runs on
        // unscaled time like its animator.
        Run(0.2);
        Assert.True(FindParticleSystems().Single().time > 0f);
        Time.timeScale = 1f;
    }

    [Fact]
    public void EffectSpeedFollowsAnimatorOutsideCombat()
    {
        // SimpleAnimator knows no spell, so the effect hangs on the model itself and takes its
        // speed from the Animator.
        var model = new SceneObject("Model");
        model.AddComponent<Animator>().speed = 2f;
        model.AddComponent<SimpleAnimator>().playeffect(Fire);
        WaitForLoads();
        ParticleSystem fire = FindParticleSystems().Single();
        Assert.Equal((model.transform, 2f), (fire.transform.parent, fire.main.simulationSpeed));
    }

    [Theory]
    [InlineData("canceled")]
    [InlineData("finished")]
    [InlineData("replaced by another spell")]
    [InlineData("ended by clip event")]
    [InlineData("caster destroyed")]
    public void SpellEffectsEndWithSpell(string endCause)
    {
        // In the second pass the spell ends before WaitForLoads is called. A load that finishes
        // after that must not bring the effect back or keep its asset referenced.
        foreach (bool endsWhileLoading in (bool[])[false, true])
        {
            MixAnimationMecanim character = CreateCaster();
            CastSpell(character, Fire);
            if (!endsWhileLoading)
                WaitForLoads();
            if (endCause == "canceled")
                character.BreakAction();
            else if (endCause == "finished")
                Run(1);
            else if (endCause == "replaced by another spell")
                character.PlaySpell("atk", 1);
            else if (endCause == "ended by clip event")
                character.playeffectend(Fire);
            else
                Object.Destroy(character.sceneObject);
            WaitForLoads();
            Assert.Equal((0, 0), (FindParticleSystems().Length, ReferenceCount(Fire)));
            Object.Destroy(character);
        }
    }

    /// <summary>
    /// The effects of an attack must end when the character dies or is deactivated, because the clip then does not reach its end.
    /// </summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void EffectsOfAttackEndOnDeathOrDeactivation(bool isKilled)
    {
        MixAnimationMecanim character = CreateCaster();
        character.AddAnimEvent("Atk0LoopEnd", "_playeffect", 0.05f, Fire);
        character.Attack();
        Run(0.2);
        WaitForLoads();
        Assert.Single(FindParticleSystems());
        if (isKilled)
            character.PlayDeath(null, fall: false);
        else
            character.sceneObject.SetActive(false);
        // A deactivated character must not resume the attack or its effects when it is active
        // again. For the killed one this call changes nothing.
        character.sceneObject.SetActive(true);
        WaitForLoads();
        Assert.Equal((true, 0), (character.IsSpellEmpty(), ReferenceCount(Fire)));

        // No frame runs between attack and death, so an attack that has only just been requested
        // must be dropped too.
        character.Attack();
        character.PlayDeath(null, fall: false);
        Run(0.2);
        Assert.True(character.IsSpellEmpty());
    }

    /// <summary>
    /// A canceled spell must start no more effects while it fades out. In the second case, it has faded out in the frame in which
    /// the clip starts an effect.
    /// </summary>
    [Theory]
    [InlineData(0.3f)]
    [InlineData(0.08f)]
    public void CanceledSpellStartsNoEffectsWhileFading(float seconds)
    {
        MixAnimationMecanim character = CreateCaster();
        character.AddAnimEvent("Atk0LoopEnd", "_playeffect", 0.2f, Fire);
        character.PlaySpell("atk", 0);
        Run(0.1);
        // The spell is canceled at 0.1 s and the event lies at 0.2 s. A fade of 0.3 s lasts until
        // 0.4 s, so the clip passes the event while fading. A fade of 0.08 s is over at 0.18 s,
        // right before the event.
        character.BreakAction(transitionTime: seconds);
        Run(0.5);
        WaitForLoads();
        Assert.Equal((0, 0), (FindParticleSystems().Length, ReferenceCount(Fire)));
    }

    [Fact]
    public void MovementClipStartsEffectsWithoutSpell()
    {
        MixAnimationMecanim character = Character("Move");
        character.AddAnimEvent("Move", "_playeffect", 0.2f, Fire);
        // This call starts the movement of the character, whereas the Run below is the inherited
        // helper that lets time pass.
        character.Run();
        Run(0.6);
        WaitForLoads();
        Assert.NotEmpty(FindParticleSystems());
    }

    /// <summary>An effect must be on the layer of its character, because the camera of a cut-in renders only one layer.</summary>
    [Fact]
    public void EffectUsesLayerOfCharacter()
    {
        MixAnimationMecanim character = CreateCaster();
        // The layer is set before the cast, because the effect takes it over when it is created.
        character.sceneObject.layer = 6;
        CastSpell(character, Fire);
        WaitForLoads();
        Assert.Equal(6, Assert.Single(FindParticleSystems()).sceneObject.layer);
    }

    /// <summary>A copy of a character must not contain the effects of its spell, because nothing would end them.</summary>
    [Fact]
    public void CopyOfCasterHasNoEffects()
    {
        MixAnimationMecanim character = CreateCaster();
        CastSpell(character, Fire);
        WaitForLoads();
        Assert.Single(FindParticleSystems());
        Object.Instantiate(character);
        Assert.Single(FindParticleSystems());
    }

    [Fact]
    public void UltimateSpellPlaysOnlyForcedEffects()
    {
        MixAnimationMecanim character = CreateCaster();
        character.PlaySpell("utr", 0);
        // SendMessage finds the method by its name, as an animation event does, and so needs no
        // clip with an event.
        character.sceneObject.SendMessage("_playeffect", Fire);
        character.playeffectforce(Spark);
        // Ending an effect by a name that is not playing must leave the others alone, so Spark
        // still has its reference below.
        character.playeffectend("something else");
        WaitForLoads();
        Assert.Equal((0, 1), (ReferenceCount(Fire), ReferenceCount(Spark)));
        // The next spell ends the forced effect of the previous one and accepts ordinary effects
        // again, so the two counts swap.
        character.PlaySpell("atk", 0);
        character.sceneObject.SendMessage("_playeffect", Fire);
        WaitForLoads();
        Assert.Equal((1, 0), (ReferenceCount(Fire), ReferenceCount(Spark)));
        character.ClearSpellState();
    }

    [Fact]
    public void CinemachineEventsStartShotsOnlyIfEnabled()
    {
        const string Shot = Spark + "|near||{0}|1||1|0|0";
        Camera camera = new SceneObject("Camera") { tag = "MainCamera" }.AddComponent<Camera>();
        MixAnimationMecanim character = CreateCaster();
        // Reports whether the event started a shot, and clears the mode so that the next call does
        // not see this shot. The camera may have no CameraManager yet, which counts as no shot.
        bool StartsShot(int isForced)
        {
            character.StartCinemachine(string.Format(Shot, isForced));
            bool isRunning = camera.GetComponent<CameraManager>() is { } manager && manager.IsRunningMode("Cinemachine");
            camera.GetComponent<CameraManager>()?.ClearMode();
            return isRunning;
        }
        // Cinema events are ignored until SetIgnoreCinemaEvent(false), and even a forced one does
        // not get through.
        Assert.False(StartsShot(1));
        character.SetIgnoreCinemaEvent(false);
        Assert.True(StartsShot(0));
        // With this global setting only forced shots start, until ResetGlobalCinemachine is
        // called. It is static and thus applies to all characters.
        MixAnimationMecanim.SetGlobalCinemachine(2);
        Assert.False(StartsShot(0));
        Assert.True(StartsShot(1));
        MixAnimationMecanim.ResetGlobalCinemachine();
        // Silence outranks force, so the same call that has just succeeded now fails.
        character.SetPlayEffectSilence(true);
        Assert.False(StartsShot(1));
        character.SetPlayEffectSilence(false);
        // Silence is off again, so it is the reset that makes the character ignore these events.
        character.ResetCinemaCamera();
        Assert.False(StartsShot(1));
    }

    /// <summary>
    /// PlaySpell("atk", 0) plays the first clip and PlaySpell("atk", 1) the second, which the
    /// replacement case needs.
    /// </summary>
    static MixAnimationMecanim CreateCaster() => Character("Atk0LoopEnd", "Atk1LoopEnd");

    /// <summary>Casts a spell whose clip starts an effect.</summary>
    static void CastSpell(MixAnimationMecanim character, string effect)
    {
        // The event lies at 0.05 s, so it has fired after 0.2 s. The effect may still be loading
        // then, and the caller decides whether to wait.
        character.AddAnimEvent("Atk0LoopEnd", "_playeffect", 0.05f, effect);
        character.PlaySpell("atk", 0);
        Run(0.2);
    }

    static ParticleSystem[] FindParticleSystems() => SceneObject.FindComponents<ParticleSystem>();
}
