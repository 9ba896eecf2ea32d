/*
 * Checks how playables blend their clips onto a character, raise clip events, and end together
 * with their graph. A typical test builds a tree of clips and mixers in the shared graph, attaches
 * its root to the animator through an AnimationOutput, advances it with graph.Evaluate, and then
 * reads the arm angle or the received events. xUnit creates a new instance of the class for each
 * test case, so the animator and the graph start fresh. Changed weights, masks and inputs are read
 * back after another evaluation, which AssertAngle does first.
 */
using Engine;
using Engine.Animation;
using Engine.Playables;
using EngineTests;

namespace AnimationTests.Playables;

public sealed class PlayableGraphTests : EngineTest
{
    /// <summary>
    /// The controller holds the arm at 10 degrees, so any weight that the graph leaves over pulls
    /// the result towards 10.
    /// </summary>
    readonly Animator animator = TestCharacters.CreateAnimator(
        TestCharacters.CreateController(new State { name = "Rest", motion = StaticClip(10f) })
    );
    readonly PlayableGraph graph = new("test") { clock = PlayableClock.Manual };

    [Fact]
    public void MixedClipsOverrideControllerUntilGraphIsDestroyed()
    {
        Frame.Run(0.1);
        Assert.Equal(10f, animator.ArmAngle(), 0.1f);
        var mixer = new Playable(graph, 2);
        var output = new AnimationOutput(graph, animator) { source = mixer };
        mixer.Connect(0, new ClipPlayable(graph, StaticClip(30f)), 0.25f);
        mixer.Connect(1, new ClipPlayable(graph, StaticClip(50f)), 0.75f);
        // The weights sum to 1 and leave nothing for the controller: 0.25 * 30 + 0.75 * 50 = 45.
        AssertAngle(45f);
        mixer.SetInputWeight(1, 0.25f); // the controller has the remaining weight
        AssertAngle(0.25f * 30f + 0.25f * 50f + 0.5f * 10f);
        mixer.SetInputWeight(0, 3f); // a sum above 1 is normalized
        mixer.SetInputWeight(1, 1f);
        // The sum 3 + 1 = 4 scales the weights to 0.75 and 0.25: 22.5 + 12.5 = 35.
        AssertAngle(35f);
        output.weight = 0.5f;
        // The output weight blends the finished mixer result with the controller: 0.5 * 35 + 0.5 *
        // 10 = 22.5.
        AssertAngle(22.5f);
        graph.Destroy();
        Frame.Run(0.1);
        Assert.Equal(10f, animator.ArmAngle(), 0.1f);
    }

    [Fact]
    public void LayersOverrideOrAddToLowerLayers()
    {
        var layers = new LayerMixerPlayable(graph, 2);
        _ = new AnimationOutput(graph, animator) { source = layers };
        // Time 1 is the end of the clip, where the arm is at 40 degrees. Its start angle of 20
        // matters once the layer is additive.
        var topClip = new ClipPlayable(graph, TestCharacters.RotatingClip(1f, 20f, 40f)) { time = 1 };
        layers.Connect(0, new ClipPlayable(graph, StaticClip(30f)), 1f);
        layers.Connect(1, topClip, 1f);
        AssertAngle(40f);
        layers.SetLayerMask(1, new() { bones = ["leg"] });
        AssertAngle(30f);
        layers.SetLayerMask(1, null);
        layers.SetLayerAdditive(1, true);
        // An additive layer contributes its difference from the start of the clip, 40 - 20, not
        // the full 40 degrees.
        AssertAngle(30f + 20f);
        // A controller can also be additive.
        AnimationClip additiveClip = TestCharacters.RotatingClip(1f, 20f, 40f);
        layers.Connect(
            1,
            new ControllerPlayable(graph, TestCharacters.CreateController(new State { name = "Up", motion = additiveClip })),
            1f
        );
        // The controller starts at its first pose, which would add 0, so one second must pass to
        // reach the 20 degree difference.
        graph.Evaluate(1);
        Assert.Equal(30f + 20f, animator.ArmAngle(), 0.1f);
        layers.Connect(1, topClip, 1f);
        // In a mixer, it is weighted like any other input.
        var mixer = new Playable(graph, 2);
        mixer.Connect(0, layers, 0.5f);
        mixer.Connect(1, new ClipPlayable(graph, StaticClip(10f)), 0.5f);
        var controller = new ControllerPlayable(
            graph,
            TestCharacters.CreateController(new State { name = "Up", motion = StaticClip(70f) })
        );
        _ = new AnimationOutput(graph, animator) { source = mixer };
        // The layers still give 30 + 20 = 50, so the mixer yields 0.5 * 50 + 0.5 * 10 = 30. With
        // the controller at 70 it yields 60.
        AssertAngle(30f);
        mixer.Connect(1, controller, 0.5f);
        AssertAngle(60f);
        graph.Destroy();
    }

    [Theory]
    [InlineData(0.05)]
    [InlineData(0.7)]
    public void EventsAreRaisedOncePerLoop(double step)
    {
        AnimationClip clip = TestCharacters.RotatingClip(
            0.5f,
            0f,
            10f,
            true,
            TestCharacters.EventAt(0f, "start"),
            TestCharacters.EventAt(0.5f, "end")
        );
        var playable = new ClipPlayable(graph, clip);
        _ = new AnimationOutput(graph, animator) { source = playable };
        // Half a step of tolerance keeps rounding errors from changing the number of steps: 28 of
        // 0.05 or 2 of 0.7, both 1.4 s in total. That passes 0, 0.5 and 1.0, where each loop
        // boundary raises "end" before "start". The step of 0.7 is longer than the clip, so one
        // evaluation must handle a complete loop.
        for (double time = 0; time < 1.4 - step / 2; time += step)
            graph.Evaluate(step);
        Assert.Equal(["start", "end", "start", "end", "start"], animator.ReceivedEvents());
        // Setting the time skips many loops without raising their events. The following step runs
        // from 0.1 to 0.2 within a loop, where no event lies.
        playable.time = 20.1;
        graph.Evaluate(0.1);
        Assert.Equal(5, animator.ReceivedEvents().Length);
        graph.Destroy();
    }

    [Fact]
    public void EventCallbackMayEvaluateGraph()
    {
        AnimationClip clip = TestCharacters.RotatingClip(
            1f,
            0f,
            0f,
            false,
            TestCharacters.EventAt(0.2f, "a"),
            TestCharacters.EventAt(0.3f, "b")
        );
        _ = new AnimationOutput(graph, animator) { source = new ClipPlayable(graph, clip) };
        animator.GetComponent<TestCharacters.EventListener>()!.onEvent = _ => graph.Evaluate(0.1);
        // This step passes both events, and the callback for "a" evaluates again before "b" has
        // been raised. Each event must still arrive once and in order.
        graph.Evaluate(0.5);
        Assert.Equal(["a", "b"], animator.ReceivedEvents());
        graph.Destroy();
    }

    [Fact]
    public void InactiveCharacterReceivesNoEvents()
    {
        AnimationClip clip = TestCharacters.RotatingClip(
            0.5f,
            0f,
            10f,
            true,
            TestCharacters.EventAt(0f, "start"),
            TestCharacters.EventAt(0.25f, "middle")
        );
        _ = new AnimationOutput(graph, animator) { source = new ClipPlayable(graph, clip) };
        graph.Evaluate(0.1);
        animator.sceneObject.SetActive(false);
        graph.Evaluate(0.2); // the next evaluation still raises events
        // Five steps of 0.2 are two full loops, so the clip is again at 0.3 within its loop. The
        // last step of 0.3 then crosses the loop start but not "middle", and events missed while
        // inactive are not delivered later.
        for (int i = 0; i < 5; i++)
            graph.Evaluate(0.2);
        Assert.Equal(["start", "middle"], animator.ReceivedEvents());
        animator.sceneObject.SetActive(true);
        graph.Evaluate(0.3);
        Assert.Equal(["start", "middle", "start"], animator.ReceivedEvents());
        graph.Destroy();
    }

    [Fact]
    public void ClipsWithZeroWeightRaiseNoEvents()
    {
        AnimationClip clip = TestCharacters.RotatingClip(0.5f, 0f, 10f, true, TestCharacters.EventAt(0.25f, "middle"));
        Playable mixer = new(graph, 1),
            innerMixer = new(graph, 1);
        innerMixer.Connect(0, new ClipPlayable(graph, clip), 1f);
        mixer.Connect(0, innerMixer, 0f);
        var output = new AnimationOutput(graph, animator) { source = mixer };
        // Each step of 0.5 is one full loop and passes "middle" once. The zero weight sits first
        // above the inner mixer and then on the output, so the weights along the whole path must
        // count, not just the clip's own.
        graph.Evaluate(0.5);
        output.weight = 0f;
        mixer.SetInputWeight(0, 1f);
        graph.Evaluate(0.5);
        Assert.Empty(animator.ReceivedEvents());
        output.weight = 1f;
        graph.Evaluate(0.5);
        Assert.Equal(["middle"], animator.ReceivedEvents());
        graph.Destroy();
    }

    [Fact]
    public void LoopWrapsWhenPlayedBackward()
    {
        var playable = new ClipPlayable(graph, TestCharacters.RotatingClip(1f, 0f, 10f, true)) { speed = -1 };
        _ = new AnimationOutput(graph, animator) { source = playable };
        graph.Evaluate(0.3);
        // Going back 0.3 s from 0 wraps to 0.7 s, where the arm is at 7 degrees.
        AssertAngle(7f);
        graph.Destroy();
    }

    [Fact]
    public void PlayableHasOneOutputAndNoCycles()
    {
        Playable a = new(graph, 1),
            b = new(graph, 1),
            c = new(graph, 1);
        a.Connect(0, b);
        // Connecting b to c takes it away from a, which keeps the structure a tree.
        c.Connect(0, b);
        Assert.Equal((null, b), (a.GetInput(0), c.GetInput(0)));
        // c already has b as its input, so this connection would close a loop.
        Assert.Throws<ArgumentException>(() => b.Connect(0, c));
        Assert.Throws<ArgumentException>(() => b.Connect(0, b));
        b.Destroy();
        Assert.Null(c.GetInput(0));
        Assert.Throws<ArgumentException>(() => c.Connect(0, b));
        graph.Destroy();
        Assert.False(a.exists || c.exists || graph.exists);
    }

    [Fact]
    public void GraphIsDestroyedWithItsLastTarget()
    {
        _ = new AnimationOutput(graph, animator) { source = new ClipPlayable(graph, StaticClip(30f)) };
        graph.Play();
        Engine.Object.Destroy(animator.sceneObject);
        Frame.Run(0.1);
        Frame.Run(0.1);
        Assert.False(graph.exists);
    }

    /// <summary>
    /// Evaluates without a time step, so changed weights take effect while the clips stay where
    /// they are.
    /// </summary>
    void AssertAngle(float expected)
    {
        graph.Evaluate();
        Assert.Equal(expected, animator.ArmAngle(), 0.3f);
    }

    static AnimationClip StaticClip(float angle) => TestCharacters.RotatingClip(1f, angle, angle);
}
