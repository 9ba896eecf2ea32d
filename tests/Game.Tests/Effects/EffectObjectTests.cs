using System.Runtime.CompilerServices;
using Engine;
using VoskEngine;
using Object = Engine.Object;

namespace GameTests.Effects;

/// <summary>Tests that scripts are notified when their effects end, whatever the cause.</summary>
public sealed class EffectObjectTests : EffectTest
{
    [Fact]
    public void WhatDoesNotLoopEndsByItselfAndCanPlayAgain() =>
        WithScripts(() =>
        {
            var note = new Note();
            var effect = new EffectObject(Make(loops: false), false, note.Function);
            Assert.Equal(0.5f, effect.GetLifeTime());
            Wait(0.25);
            Assert.Equal("[]", note.Heard);
            Wait(1);
            Assert.True(effect.isEnd);
            Assert.Equal("['called']", note.Heard);
            effect.Play();
            Wait(0.25);
            Assert.False(effect.isEnd);
            Wait(1);
            Assert.Equal("['called', 'called']", note.Heard);
            effect.Destroy();
        });

    [Fact]
    public void AnEffectCanBeSwitchedOnAfterItWasSetUp() =>
        WithScripts(() =>
        {
            var note = new Note();
            SceneObject made = Make(loops: true);
            made.SetActive(false);
            var effect = new EffectObject(made, false, note.Function);
            effect.SetEffectActive(true);
            Wait(1);
            Assert.Equal((true, "[]"), (effect.isLoop, note.Heard));
            effect.Destroy();
        });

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
    public void WhatLoopsEndsWhenItIsStopped(string what, bool ends) =>
        WithScripts(() =>
        {
            var note = new Note();
            SceneObject made = Make(loops: true);
            var owner = new SceneObject("Owner");
            made.transform.SetParent(owner.transform);
            made.AddComponent<LineRenderer>();
            var effect = new EffectObject(made, false, note.Function);
            made.GetComponent<LineEffectComp>()!.fadeOutTime = 0.5f;
            effect.SetEffectLineParam(Vector3.zero, Vector3.one, null);
            Run(1);
            if (what.Contains("gone"))
                Object.Destroy(owner);
            if (what.Contains("switched off") && what.StartsWith("stopped"))
                owner.SetActive(false);
            if (!what.StartsWith("nothing") && !what.StartsWith("destroyed"))
                effect.Stop();
            if (what == "stopped twice")
                effect.Stop();
            if (what.StartsWith("switched"))
            {
                Run(0.25);
                owner.SetActive(false);
                owner.SetActive(what.Contains("and on"));
            }
            if (what.EndsWith("played"))
                effect.Play();
            if (what == "destroyed")
                effect.Destroy();
            Wait(2);
            Assert.Equal((ends ? "['called']" : "[]", ends), (note.Heard, effect.isEnd));
            if (what == "stopped and played")
                Assert.Equal(2, made.GetComponent<LineRenderer>()!.positionCount);
            effect.Destroy();
        });

    [Fact]
    public void AnAnimationMayPlayItsEndFirst() =>
        WithScripts(() =>
        {
            var note = new Note();
            SceneObject made = Make(loops: true);
            made.AddComponent<Animator>().controller = FadingController();
            var effect = new EffectObject(made, false, note.Function);
            Run(0.5);
            effect.Stop();
            Wait(0.5);
            Assert.True(made.GetComponent<ParticleSystem>()!.isEmitting);
            Wait(1);
            Assert.Equal("['called']", note.Heard);

            // When the effect plays again, it starts in its first state, even if it was stopped just before.
            for (int i = 0; i < 2; i++)
            {
                effect.Play();
                Run(0.5);
                Assert.True(made.GetComponent<Animator>()!.GetCurrentState(0).IsName("Shown"));
                effect.Stop();
            }

            // Reactivation restarts the animation, so the fade-out would never reach its end.
            Run(0.25);
            made.SetActive(false);
            made.SetActive(true);
            Wait(0.25);
            Assert.Equal("['called', 'called']", note.Heard);
            effect.Destroy();
        });

    [Fact]
    public void AScriptMayDestroyOthersWhenItHearsOfAnEnd() =>
        WithScripts(() =>
        {
            var note = new Note();
            var effects = new EffectObject[2];
            for (int i = 0; i < 2; i++)
                effects[i] = new EffectObject(Make(loops: false), false, note.Function);
            effects[0].Destroy();
            Wait(1);
            Assert.Equal("['called']", note.Heard);
            effects[1].Destroy();
        });

    /// <summary>Nothing would stop a looping effect, and it would be kept forever.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void AnEffectThatGoesWithItsSceneEndsAndIsLetGo(bool loops) =>
        WithScripts(() =>
        {
            var note = new Note();
            WeakReference effect = Play(loops, note);
            for (int i = 0; i < 3; i++)
                Wait(0);
            Assert.Equal("['called']", note.Heard);
            GC.Collect();
            Assert.False(effect.IsAlive);
        });

    [Fact]
    public void TheDestroyedLetGoOfScripts() =>
        WithScripts(() =>
        {
            (EffectObject effect, WeakReference function) = Listened();
            effect.Destroy();
            GC.Collect();
            Assert.False(function.IsAlive);
            GC.KeepAlive(effect);
        });

    [Fact]
    public void AnEffectIsCarriedAsItsTypeSays()
    {
        Transform bone = new SceneObject("Bone").transform;
        SceneObject made = Make(loops: true);
        var effect = new EffectObject(made, false, null);
        bone.SetPositionAndRotation(new(1f, 2f, 3f), Quaternion.Euler(0f, 90f, 0f));
        effect.SetEffectAttachTo(bone.sceneObject, "none", (int)(BindType.Position | BindType.Rotation));
        bone.position = new(4f, 2f, 3f);
        Run(Step);
        AssertNear(bone.position, made.transform.position);
        AssertNear(Vector3.right, made.transform.forward);
        effect.SetEffectDetach();
        bone.position = Vector3.zero;
        Run(Step);
        AssertNear(new(4f, 2f, 3f), made.transform.position);
        effect.SetEffectPosition(Vector3.up);
        effect.SetEffectAttachTo(new("Other"), "none", (int)BindType.Position);
        effect.SetEffectAttachTo(bone.sceneObject, "Bone", 0);
        effect.SetEffectPosition(Vector3.up);
        Run(Step);
        AssertNear(Vector3.up, made.transform.position);
        effect.SetEffectDirection(default);
        effect.SetEffectDirection(Vector3.back);
        AssertNear(Vector3.back, made.transform.forward);
        effect.Destroy();
    }

    /// <summary>Runs game time, then waits until the next check for ended effects is due in real time.</summary>
    static void Wait(double seconds)
    {
        Run(seconds);
        for (double next = Time.realtimeSinceStartup + 0.11; Time.realtimeSinceStartup < next; Thread.Sleep(1)) { }
        EffectObjectManager.Update();
        Frame.Run(0.0);
    }

    static SceneObject Make(bool loops)
    {
        var made = new SceneObject("Effect", active: false);
        ParticleSystem particles = made.AddComponent<ParticleSystem>();
        particles.main.loop = loops;
        particles.main.duration = 0.5f;
        particles.main.lifetime = 0.25f;
        made.SetActive(true);
        return made;
    }

    /// <summary>Creates a controller that fades out for one second after the trigger "FadeOut".</summary>
    static AnimatorController FadingController() =>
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

    [MethodImpl(MethodImplOptions.NoInlining)]
    static WeakReference Play(bool loops, Note note)
    {
        SceneObject made = Make(loops);
        var effect = new EffectObject(made, false, note.Function);
        Object.DestroyImmediate(made);
        return new(effect);
    }

    [MethodImpl(MethodImplOptions.NoInlining)]
    static (EffectObject, WeakReference) Listened()
    {
        Interpreter.Binding.PyObject function = new Note().Function;
        return (new(Make(loops: true), false, function), new(function));
    }
}
