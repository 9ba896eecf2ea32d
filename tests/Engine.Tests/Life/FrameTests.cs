/*
 * Runs whole frames and compares the order in which component callbacks and the steps added to
 * frame stages write their names to one shared list. The stages are listed in reverse, so the
 * expected order cannot come from the order of adding.
 */
using Engine;
using EngineTests.Objects;

namespace EngineTests.Life;

public class FrameTests : EngineTest
{
    [Fact]
    public void FrameStepsRunInOrder()
    {
        var order = new List<string>();
        CallbackRecorder recorder = new SceneObject("o").AddComponent<CallbackRecorder>();
        recorder.onCall = order.Add;
        (FrameStage Stage, string Name)[] stages =
        [
            (Frame.Present, "present"),
            (Frame.Rendering, "draw"),
            (Frame.UIMeshes, "meshes"),
            (Frame.UILayout, "layout"),
            (Frame.Animation, "animate"),
            (Frame.Tweens, "tween"),
            (Frame.UIInput, "input"),
        ];
        var steps = stages.Select(stage => (stage.Stage, Step: (Action)(() => order.Add(stage.Name)))).ToList();
        Action first = () => order.Add("first");
        foreach (var (stage, step) in steps)
            stage.Add(step);
        // Added after "draw" to the same stage, yet it runs before it, because its order of -1 is
        // lower than the default.
        Frame.Rendering.Add(first, order: -1);
        Frame.Run(0.0);
        Assert.Equal("input start update tween animate late layout meshes first draw present", string.Join(" ", order));

        foreach (var (stage, step) in steps)
            stage.Remove(step);
        Frame.Rendering.Remove(first);
        order.Clear();
        Frame.Run(0.0);
        // "start" is missing because it runs once per component, in its first frame.
        Assert.Equal("update late", string.Join(" ", order));
        recorder.onCall = null;
    }
}
