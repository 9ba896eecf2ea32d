/*
 * Drives EffectObject directly, without templates or EffectManager: a helper builds a particle
 * object, the test wraps it, usually with a script callback, advances time and reads what was
 * recorded. Ends are noticed by EffectObjectManager.Update, which checks at intervals of real
 * time, so tests use RunAndWaitForCheck where an end could be noticed. An end adds one 'called' to
 * the record, while Destroy adds none. Objects for the garbage collection tests are built in
 * separate methods, so that no local variable keeps them alive.
 */
using System.Runtime.CompilerServices;
using Engine;
using VoskEngine;
using Object = Engine.Object;

namespace GameTests.Effects;

/// <summary>Tests that scripts are notified when their effects end, whatever the cause.</summary>
public sealed class EffectObjectTests : EffectTest
{
    [Fact]
    public void NonLoopingEffectEndsAndCanPlayAgain() =>
        RunWithPython(() =>
        {
            var callback = new ScriptCallback();
            var effect = new EffectObject(CreateParticles(loops: false), false, callback.Function);
            // The reported life time is the emission duration of 0.5 s, without the 0.25 s that a
            // particle lives. The effect has not ended after 0.25 s, but has after 1.25 s.
            Assert.Equal(0.5f, effect.GetLifeTime());
            RunAndWaitForCheck(0.25);
            Assert.Equal("[]", callback.ReceivedArguments);
            RunAndWaitForCheck(1);
            Assert.True(effect.isEnd);
            Assert.Equal("['called']", callback.ReceivedArguments);
            // Play resets isEnd and arms the callback again, which is why a second end is
            // recorded.
            effect.Play();
            RunAndWaitForCheck(0.25);
            Assert.False(effect.isEnd);
            RunAndWaitForCheck(1);
            Assert.Equal("['called', 'called']", callback.ReceivedArguments);
            effect.Destroy();
        });

    [Fact]
    public void EffectCanBeActivatedAfterCreation() =>
        RunWithPython(() =>
        {
            var callback = new ScriptCallback();
            SceneObject effectObject = CreateParticles(loops: true);
            effectObject.SetActive(false);
            var effect = new EffectObject(effectObject, false, callback.Function);
            effect.SetEffectActive(true);
            RunAndWaitForCheck(1);
            Assert.Equal((true, "[]"), (effect.isLoop, callback.ReceivedArguments));
            effect.Destroy();
        });

    /// <summary>
    /// The action text selects the steps below by its prefix, its suffix or a phrase in it, so a
    /// new case must be worded to match just the intended branches. "stopped twice" must give one
    /// callback and "stopped and played" none, because playing cancels the pending end.
    /// </summary>
    [Theory]
    [InlineData("nothing", false)]
    [InlineData("stopped", true)]
    [InlineData("stopped twice", true)]
    [InlineData("stopped and played", false)]
    [InlineData("stopped after its object has gone", true)]
    [InlineData("stopped while its object is switched off", true)]
    [InlineData("switched off while it fades", true)]
    [InlineData("switched off and on while it fades", true)]
    [InlineData("destroyed", false)]
    public void LoopingEffectEndsWhenStopped(string action, bool isExpectedToEnd) =>
        RunWithPython(() =>
        {
            var callback = new ScriptCallback();
            SceneObject effectObject = CreateParticles(loops: true);
            var owner = new SceneObject("Owner");
            effectObject.transform.SetParent(owner.transform);
            // The renderer has to exist before the object is wrapped, because the EffectObject
            // constructor supplies the LineEffectComp used below.
            effectObject.AddComponent<LineRenderer>();
            var effect = new EffectObject(effectObject, false, callback.Function);
            effectObject.GetComponent<LineEffectComp>()!.fadeOutTime = 0.5f;
            effect.SetEffectLineParam(Vector3.zero, Vector3.one, null);
            Run(1);
            if (action.Contains("gone"))
                Object.Destroy(owner);
            // Three actions contain "switched off"; the prefix limits this step to the one whose
            // object is inactive before Stop.
            if (action.Contains("switched off") && action.StartsWith("stopped"))
                owner.SetActive(false);
            if (!action.StartsWith("nothing") && !action.StartsWith("destroyed"))
                effect.Stop();
            if (action == "stopped twice")
                effect.Stop();
            if (action.StartsWith("switched"))
            {
                // After 0.25 s the line is halfway through its fade-out of 0.5 s, so the
                // deactivation interrupts it. The second SetActive call switches the owner on
                // again just for the "and on" case.
                Run(0.25);
                owner.SetActive(false);
                owner.SetActive(action.Contains("and on"));
            }
            if (action.EndsWith("played"))
                effect.Play();
            if (action == "destroyed")
                effect.Destroy();
            RunAndWaitForCheck(2);
            Assert.Equal((isExpectedToEnd ? "['called']" : "[]", isExpectedToEnd), (callback.ReceivedArguments, effect.isEnd));
            // Two points show that the line is drawn again. A fade-out that had continued would
            // have left it without points.
            if (action == "stopped and played")
                Assert.Equal(2, effectObject.GetComponent<LineRenderer>()!.positionCount);
            effect.Destroy();
        });

    [Fact]
    public void StoppedEffectEndsAfterFadeOutAnimation() =>
        RunWithPython(() =>
        {
            var callback = new ScriptCallback();
            SceneObject effectObject = CreateParticles(loops: true);
            effectObject.AddComponent<Animator>().controller = CreateFadingController();
            var effect = new EffectObject(effectObject, false, callback.Function);
            Run(0.5);
            effect.Stop();
            // The fade-out lasts 1 s from Stop. Halfway through, the particles still emit, as
            // their stop waits for the animation; after 1.5 s in total the effect has ended.
            RunAndWaitForCheck(0.5);
            Assert.True(effectObject.GetComponent<ParticleSystem>()!.isEmitting);
            RunAndWaitForCheck(1);
            Assert.Equal("['called']", callback.ReceivedArguments);

            // When the effect plays again, it starts in its first state, even if it was stopped just before.
            for (int i = 0; i < 2; i++)
            {
                // The second pass plays right after Stop, so a trigger that is still set must not
                // start the fade-out. The stop of the first pass is cancelled and adds no
                // callback.
                effect.Play();
                Run(0.5);
                Assert.True(effectObject.GetComponent<Animator>()!.GetCurrentState(0).IsName("Shown"));
                effect.Stop();
            }

            // Reactivation restarts the animation, so the fade-out would never reach its end.
            Run(0.25);
            effectObject.SetActive(false);
            effectObject.SetActive(true);
            // Just 0.5 s has passed since the last Stop, less than the fade-out of 1 s, so the end
            // must come from the deactivation and not from the animation.
            RunAndWaitForCheck(0.25);
            Assert.Equal("['called', 'called']", callback.ReceivedArguments);
            effect.Destroy();
        });

    [Fact]
    public void DestroyedEffectInvokesNoCallback() =>
        RunWithPython(() =>
        {
            var callback = new ScriptCallback();
            var effects = new EffectObject[2];
            for (int i = 0; i < 2; i++)
                effects[i] = new EffectObject(CreateParticles(loops: false), false, callback.Function);
            effects[0].Destroy();
            RunAndWaitForCheck(1);
            Assert.Equal("['called']", callback.ReceivedArguments);
            effects[1].Destroy();
        });

    /// <summary>An effect must end if its object was destroyed. Otherwise, a looping effect would be kept forever.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void EffectWithDestroyedObjectEndsAndIsReleased(bool isLooping) =>
        RunWithPython(() =>
        {
            var callback = new ScriptCallback();
            WeakReference effect = CreateDestroyedEffect(isLooping, callback);
            // No game time passes, so the end must follow from the missing object and not from the
            // elapsed duration.
            for (int i = 0; i < 3; i++)
                RunAndWaitForCheck(0);
            Assert.Equal("['called']", callback.ReceivedArguments);
            GC.Collect();
            Assert.False(effect.IsAlive);
        });

    [Fact]
    public void DestroyedEffectReleasesScriptCallback() =>
        RunWithPython(() =>
        {
            (EffectObject effect, WeakReference function) = CreateEffectWithCallback();
            effect.Destroy();
            GC.Collect();
            Assert.False(function.IsAlive);
            // The effect is kept alive up to here, so the function was freed because Destroy
            // dropped the reference, not because the whole effect was collected.
            GC.KeepAlive(effect);
        });

    [Fact]
    public void AttachedEffectFollowsAccordingToBindType()
    {
        Transform bone = new SceneObject("Bone").transform;
        SceneObject effectObject = CreateParticles(loops: true);
        var effect = new EffectObject(effectObject, false, null);
        bone.SetPositionAndRotation(new(1f, 2f, 3f), Quaternion.Euler(0f, 90f, 0f));
        // The bone has no child named "none", so the effect is attached to the bone itself.
        effect.SetEffectAttachTo(bone.sceneObject, "none", (int)(BindType.Position | BindType.Rotation));
        bone.position = new(4f, 2f, 3f);
        Run(Step);
        AssertNear(bone.position, effectObject.transform.position);
        AssertNear(Vector3.right, effectObject.transform.forward);
        effect.SetEffectDetach();
        bone.position = Vector3.zero;
        Run(Step);
        AssertNear(new(4f, 2f, 3f), effectObject.transform.position);
        effect.SetEffectPosition(Vector3.up);
        effect.SetEffectAttachTo(new("Other"), "none", (int)BindType.Position);
        // This attachment replaces the one to Other, and bind type 0 follows nothing. Both objects
        // are at the origin, so an effect that still followed one would be pulled away from (0, 1,
        // 0).
        effect.SetEffectAttachTo(bone.sceneObject, "Bone", 0);
        effect.SetEffectPosition(Vector3.up);
        Run(Step);
        AssertNear(Vector3.up, effectObject.transform.position);
        effect.SetEffectDirection(default);
        effect.SetEffectDirection(Vector3.back);
        AssertNear(Vector3.back, effectObject.transform.forward);
        effect.Destroy();
    }

    /// <summary>Runs game time, then waits until the next check for ended effects is due in real time.</summary>
    static void RunAndWaitForCheck(double seconds)
    {
        Run(seconds);
        // The check is throttled by the real clock, which simulated time does not advance, so the
        // loop sleeps through 0.11 s.
        for (double nextCheck = Time.realtimeSinceStartup + 0.11; Time.realtimeSinceStartup < nextCheck; Thread.Sleep(1)) { }
        EffectObjectManager.Update();
        Frame.Run(0.0);
    }

    static SceneObject CreateParticles(bool loops)
    {
        // The object stays inactive until the settings are made, so that the particles do not
        // start playing with default values.
        var effectObject = new SceneObject("Effect", active: false);
        ParticleSystem particles = effectObject.AddComponent<ParticleSystem>();
        particles.main.loop = loops;
        particles.main.duration = 0.5f;
        particles.main.lifetime = 0.25f;
        effectObject.SetActive(true);
        return effectObject;
    }

    /// <summary>Creates a controller that fades out for one second after the trigger "FadeOut".</summary>
    static AnimatorController CreateFadingController() =>
        new()
        {
            parameters = [new("FadeOut", AnimatorParameterKind.Trigger)],
            layers =
            [
                new()
                {
                    machine = new()
                    {
                        states =
                        [
                            new()
                            {
                                // Transitions refer to states by name, so the names must match.
                                // The first state is the initial one; the trigger leads to Fading,
                                // whose exit time of 1 means the full 1 s clip.
                                name = "Shown",
                                transitions = [new() { to = "Fading", conditions = [new() { parameter = "FadeOut" }] }],
                            },
                            new()
                            {
                                name = "Fading",
                                motion = new AnimationClip { length = 1f },
                                transitions = [new() { to = "Gone", exitTime = 1f }],
                                behaviours = [new BaseStateBehaviour()],
                            },
                            new() { name = "Gone" },
                        ],
                    },
                },
            ],
        };

    /// <summary>
    /// If this method were inlined, its local variable could stay in the caller's frame and keep
    /// the effect alive through the collection.
    /// </summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    static WeakReference CreateDestroyedEffect(bool loops, ScriptCallback callback)
    {
        SceneObject effectObject = CreateParticles(loops);
        var effect = new EffectObject(effectObject, false, callback.Function);
        Object.DestroyImmediate(effectObject);
        return new(effect);
    }

    [MethodImpl(MethodImplOptions.NoInlining)]
    static (EffectObject, WeakReference) CreateEffectWithCallback()
    {
        // The ScriptCallback goes out of scope with this method, which leaves the effect as the
        // holder of the function.
        Interpreter.Binding.PyObject function = new ScriptCallback().Function;
        return (new(CreateParticles(loops: true), false, function), new(function));
    }
}
