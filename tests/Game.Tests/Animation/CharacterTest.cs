using Engine;
using EngineTests;
using Interpreter.Binding;
using Interpreter.Runtime;
using Tests.Scripts;
using VoskEngine;

namespace GameTests.Animation;

/// <summary>The base class for tests of components that control an animated model.</summary>
public abstract class CharacterTest : EngineTest
{
    protected const double Step = 1.0 / 32;

    /// <summary>Runs the test body with Python, so that scripts can be called.</summary>
    protected static void RunWithPython(Action body) =>
        Python.Run(() =>
        {
            MainThread.Claim();
            body();
        });

    public override void Dispose()
    {
        MainThread.Claim();
        base.Dispose();
        GC.SuppressFinalize(this);
    }

    /// <summary>Creates a character that has clips with the given names. Each clip lasts half a second.</summary>
    protected static MixAnimationMecanim Character(params string[] clips)
    {
        AnimatorController role = Resources.Load<AnimatorController>(MixAnimationMecanim.originalControllerPath)!;
        var controller = new AnimatorOverrideController(role);
        controller.ApplyOverrides(
            role.animationClips.Where(clip => clips.Contains(clip.name))
                .Select(clip => new ClipOverride(
                    clip,
                    new()
                    {
                        name = clip.name,
                        length = 0.5f,
                        isLooping = clip.isLooping,
                    }
                ))
        );
        var model = new SceneObject("Hero");
        model.AddComponent<Animator>().controller = controller;
        MixAnimationMecanim driver = model.AddComponent<MixAnimationMecanim>();
        driver.Setup();
        return driver;
    }

    protected static void Run(double seconds)
    {
        for (double time = 0; time < seconds; time += Step)
            Frame.Run(Step);
    }

    /// <summary>Returns whether a layer plays a state or fades to that state.</summary>
    protected static bool IsPlaying(ClipLoadingDriver driver, int layer, string state)
    {
        AnimatorStateInfo next = driver.animator!.GetNextState(layer);
        return (next == default ? driver.animator.GetCurrentState(layer) : next).IsName(state);
    }

    /// <summary>A script function that records its calls.</summary>
    protected sealed class ScriptCallback
    {
        static int count;
        readonly PyObject module = VAzaviz.CreateModule(
            $"callback{++count}",
            """
            calls = []
            def record(*arguments):
                calls.extend(arguments or ['called'])
            """
        );

        public PyObject Function => module.Get("record");

        /// <summary>Gets the arguments of all calls as a Python list. A call without arguments adds "called".</summary>
        public string ReceivedArguments => module.Get("calls").ToString()!;
    }
}
