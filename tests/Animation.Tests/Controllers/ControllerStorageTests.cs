/*
 * Writes controllers and clips to their stored form and checks what comes back. The first test
 * judges the loaded controller by playing it, so a lost curve, event, behaviour or transition
 * shows up as a wrong pose or a missing event. It then stores an override controller and looks at
 * the text to see how clips are referred to. The second test feeds in two stored override
 * controllers that name each other and expects a logged problem instead of endless recursion.
 */
using System.Text;
using Engine;
using Engine.Animation;
using EngineTests;
using Tests;
using static AnimationTests.TestCharacters;

namespace AnimationTests.Controllers;

public class ControllerStorageTests : EngineTest
{
    /// <summary>
    /// The asset passes through its stored bytes, so the result shares nothing with the object in
    /// memory. IsType demands exactly T, and a derived or more general type fails.
    /// </summary>
    static T WriteAndRead<T>(Engine.Object asset, string path)
        where T : Engine.Object
    {
        byte[] text = StoredFile.Write(asset);
        return Assert.IsType<T>(AssetFormats.Load(path, text, typeof(T)));
    }

    [Fact]
    public void ControllersAndClipsRoundTripUnchanged()
    {
        AnimationClip clip = RotatingClip(2f, 0f, 90f, true, EventAt(0.5f, "step"));
        clip.name = "Go";
        clip.SetPositions(["arm"], [Vector3.zero, Vector3.one]);
        clip.SetCurve("", "", "layer", AnimationCurve.Linear(0f, 3f, 2f, 3f));
        AnimatorController controller = CreateController(
            [new("go", AnimatorParameterKind.Trigger)],
            new StateMachine
            {
                states =
                [
                    new() { name = "Rest", transitions = [new() { to = "Go", conditions = [new() { parameter = "go" }] }] },
                    new()
                    {
                        name = "Go",
                        motion = clip,
                        behaviours = [new StateRecorder { title = "go" }],
                    },
                ],
            }
        );
        // After 1 s of the 2 s clip everything is halfway: 90 degrees give 45 and the position is
        // (0.5, 0.5, 0.5). The layer curve is 3 at both ends, so it must read 3.
        Animator animator = CreateAnimator(WriteAndRead<AnimatorController>(controller, "a/Role.controller"));
        animator.SetTrigger("go");
        animator.Evaluate(1f);
        Assert.Equal(["+go", "step"], animator.ReceivedEvents());
        Assert.Equal(45f, animator.ArmAngle(), 0.1f);
        Assert.Equal((Vector3.one * 0.5f, 3), (animator.transform.GetChild(0).localPosition, animator.sceneObject.layer));

        // Clips without a separate file are identified by their names.
        AssetFormats.Written("a/Base.json", controller);
        var overrides = new AnimatorOverrideController(controller);
        AnimationClip replacement = RotatingClip(2f, 0f, 10f);
        // Of the two clips, the replacement gets a path of its own. The stored override must
        // therefore name the original as "Go" and the replacement by its file.
        AssetFormats.Written("a/Other.json", replacement);
        overrides.ApplyOverrides([new(clip, replacement)]);
        string text = Encoding.UTF8.GetString(StoredFile.Write(overrides));
        Assert.Contains("\"name\": \"Go\"", text);
        Assert.Contains("\"clip\": \"a/Other.json\"", text);
    }

    [Fact]
    public void OverrideControllersReferringToEachOtherLogError()
    {
        using var files = new TestFiles
        {
            { "a/One.json", """{ "Engine.AnimatorOverrideController": { "controller": "a/Two.json" } }""" },
            { "a/Two.json", """{ "Engine.AnimatorOverrideController": { "controller": "a/One.json" } }""" },
        };
        // The cycle is in the data itself, so both loading and playing have to come to an end. The
        // problem must be taken from the log here, as nothing is thrown.
        CreateAnimator(Resources.Load<AnimatorOverrideController>("a/One.json")!).Evaluate(1f);
        Assert.Contains("refers to itself", TakeProblem());
    }
}
