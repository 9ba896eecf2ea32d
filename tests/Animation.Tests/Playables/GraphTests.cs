/*
 * Checks how a playable graph poses a figure on top of its animator controller, and which
 * animation events the figure hears. Each test connects playables to an AnimationOutput, evaluates
 * the graph by hand and compares the angle of the arm or the list of events. The controller holds
 * the arm at 10 degrees, so its share in a result can be told from that of the clips. Most
 * expected values are weighted sums of constant angles.
 */
using Engine;
using Engine.Animation;
using Engine.Playables;
using EngineTests;

namespace AnimationTests.Playables;

public sealed class GraphTests : EngineTest
{
    readonly Animator animator = Figures.Make(Figures.Controller(new State { name = "Rest", motion = Still(10f) }));
    /// <summary>
    /// With the manual clock, time passes in the graph by the steps given to Evaluate, so the tests
    /// know exactly which events lie in a step.
    /// </summary>
    readonly PlayableGraph graph = new("test") { clock = PlayableClock.Manual };

    [Fact]
    public void WhatIsMixedLiesOverTheControllerUntilTheGraphEnds()
    {
        Frame.Run(0.1);
        Assert.Equal(10f, animator.ArmAngle(), 0.1f);
        var mixer = new Playable(graph, 2);
        var output = new AnimationOutput(graph, animator) { source = mixer };
        mixer.Connect(0, new ClipPlayable(graph, Still(30f)), 0.25f);
        mixer.Connect(1, new ClipPlayable(graph, Still(50f)), 0.75f);
        // The weights add up to 1 and leave nothing to the controller: 0.25 * 30 + 0.75 * 50 = 45.
        AssertAngle(45f);
        mixer.SetInputWeight(1, 0.25f); // the controller has the remaining weight
        AssertAngle(0.25f * 30f + 0.25f * 50f + 0.5f * 10f);
        mixer.SetInputWeight(0, 3f); // a sum above 1 is normalized
        mixer.SetInputWeight(1, 1f);
        // The weights 3 and 1 count as 0.75 and 0.25: 22.5 + 12.5 = 35.
        AssertAngle(35f);
        output.weight = 0.5f;
        // The output covers half of the controller: 0.5 * 35 + 0.5 * 10 = 22.5.
        AssertAngle(22.5f);
        graph.Destroy();
        Frame.Run(0.1);
        Assert.Equal(10f, animator.ArmAngle(), 0.1f);
    }

    [Fact]
    public void LayersCoverOrAddToWhatIsBelowThem()
    {
        var layers = new LayerMixerPlayable(graph, 2);
        _ = new AnimationOutput(graph, animator) { source = layers };
        // At time 1 the clip is at its end, 40 degrees, where it differs from its start by 20.
        var top = new ClipPlayable(graph, Figures.Turn(1f, 20f, 40f)) { time = 1 };
        layers.Connect(0, new ClipPlayable(graph, Still(30f)), 1f);
        layers.Connect(1, top, 1f);
        AssertAngle(40f);
        // The mask names another bone, so the arm keeps the 30 degrees of the layer below.
        layers.SetLayerMask(1, new() { bones = ["leg"] });
        AssertAngle(30f);
        layers.SetLayerMask(1, null);
        layers.SetLayerAdditive(1, true);
        // An additive layer adds the change since the first pose of the clip, 40 - 20, and not the
        // angle of 40 itself.
        AssertAngle(30f + 20f);
        // A controller can also be additive.
        AnimationClip up = Figures.Turn(1f, 20f, 40f);
        layers.Connect(1, new ControllerPlayable(graph, Figures.Controller(new State { name = "Up", motion = up })), 1f);
        // The controller begins at the start of its clip, so it takes this full second to reach
        // the same 20 degrees of change.
        graph.Evaluate(1);
        Assert.Equal(30f + 20f, animator.ArmAngle(), 0.1f);
        layers.Connect(1, top, 1f);
        // In a mixer, it is weighted like any other input.
        var mixer = new Playable(graph, 2);
        mixer.Connect(0, layers, 0.5f);
        mixer.Connect(1, new ClipPlayable(graph, Still(10f)), 0.5f);
        var controller = new ControllerPlayable(graph, Figures.Controller(new State { name = "Up", motion = Still(70f) }));
        _ = new AnimationOutput(graph, animator) { source = mixer };
        // The layers give 50 again, and half of this plus half of 10 is 30. With the controller at
        // 70 as second input, the result is 25 + 35 = 60.
        AssertAngle(30f);
        mixer.Connect(1, controller, 0.5f);
        AssertAngle(60f);
        graph.Destroy();
    }

    [Theory]
    [InlineData(0.05)]
    [InlineData(0.7)]
    public void EventsComeOnceForEachRound(double step)
    {
        AnimationClip clip = Figures.Turn(0.5f, 0f, 10f, true, Figures.At(0f, "start"), Figures.At(0.5f, "end"));
        var playable = new ClipPlayable(graph, clip);
        _ = new AnimationOutput(graph, animator) { source = playable };
        // Both step sizes end at 1.4 seconds, after 28 steps or 2. Taking off half a step keeps
        // rounding errors from adding or dropping one. The step of 0.7 is longer than a round of
        // 0.5, so a single evaluation has to raise events of two rounds.
        for (double time = 0; time < 1.4 - step / 2; time += step)
            graph.Evaluate(step);
        Assert.Equal(["start", "end", "start", "end", "start"], animator.Heard());
        // Setting the time is a jump: the rounds skipped raise nothing, and no event lies between
        // 20.1 and 20.2.
        playable.time = 20.1;
        graph.Evaluate(0.1);
        Assert.Equal(5, animator.Heard().Length);
        graph.Destroy();
    }

    [Fact]
    public void WhoeverHearsOfAnEventMayEvaluateTheGraph()
    {
        AnimationClip clip = Figures.Turn(1f, 0f, 0f, false, Figures.At(0.2f, "a"), Figures.At(0.3f, "b"));
        _ = new AnimationOutput(graph, animator) { source = new ClipPlayable(graph, clip) };
        // The step of 0.5 passes both events, and the reaction to "a" evaluates again before "b"
        // has been raised. Each must still be heard once and in order.
        animator.GetComponent<Figures.Listener>()!.react = _ => graph.Evaluate(0.1);
        graph.Evaluate(0.5);
        Assert.Equal(["a", "b"], animator.Heard());
        graph.Destroy();
    }

    [Fact]
    public void AFigureThatIsSwitchedOffHearsOfNothing()
    {
        AnimationClip clip = Figures.Turn(0.5f, 0f, 10f, true, Figures.At(0f, "start"), Figures.At(0.25f, "middle"));
        _ = new AnimationOutput(graph, animator) { source = new ClipPlayable(graph, clip) };
        graph.Evaluate(0.1);
        animator.sceneObject.SetActive(false);
        graph.Evaluate(0.2); // the next evaluation still raises events
        // These steps lead from 0.3 to 1.3 seconds past several events, which are lost and not
        // made up for later. The last step then reaches 1.6 and passes the start at 1.5.
        for (int i = 0; i < 5; i++)
            graph.Evaluate(0.2);
        Assert.Equal(["start", "middle"], animator.Heard());
        animator.sceneObject.SetActive(true);
        graph.Evaluate(0.3);
        Assert.Equal(["start", "middle", "start"], animator.Heard());
        graph.Destroy();
    }

    [Fact]
    public void AFigureHearsOnlyOfWhatShows()
    {
        AnimationClip clip = Figures.Turn(0.5f, 0f, 10f, true, Figures.At(0.25f, "middle"));
        Playable mixer = new(graph, 1),
            part = new(graph, 1);
        part.Connect(0, new ClipPlayable(graph, clip), 1f);
        // The clip has full weight in its own mixer, but that mixer has none in the next. What
        // counts is the weight along the whole way to the output. Each step of 0.5 passes the
        // event once, so one is heard only when no weight on the way is 0.
        mixer.Connect(0, part, 0f);
        var output = new AnimationOutput(graph, animator) { source = mixer };
        graph.Evaluate(0.5);
        output.weight = 0f;
        mixer.SetInputWeight(0, 1f);
        graph.Evaluate(0.5);
        Assert.Empty(animator.Heard());
        output.weight = 1f;
        graph.Evaluate(0.5);
        Assert.Equal(["middle"], animator.Heard());
        graph.Destroy();
    }

    [Fact]
    public void ALoopGoesRoundBackwardsToo()
    {
        var playable = new ClipPlayable(graph, Figures.Turn(1f, 0f, 10f, true)) { speed = -1 };
        _ = new AnimationOutput(graph, animator) { source = playable };
        graph.Evaluate(0.3);
        // Going back by 0.3 from 0 leads to 0.7 in the round before, which is 7 of 10 degrees.
        AssertAngle(7f);
        graph.Destroy();
    }

    [Fact]
    public void APlayableFeedsOneOtherAndNeverItself()
    {
        Playable a = new(graph, 1),
            b = new(graph, 1),
            c = new(graph, 1);
        a.Connect(0, b);
        // Connecting b to c takes it away from a, whose input becomes null.
        c.Connect(0, b);
        Assert.Equal((null, b), (a.GetInput(0), c.GetInput(0)));
        // As b already feeds c, this would close a circle, just as connecting b to itself would.
        Assert.Throws<ArgumentException>(() => b.Connect(0, c));
        Assert.Throws<ArgumentException>(() => b.Connect(0, b));
        b.Destroy();
        // Destroying a playable clears the input it was connected to, and it cannot be connected
        // again afterwards.
        Assert.Null(c.GetInput(0));
        Assert.Throws<ArgumentException>(() => c.Connect(0, b));
        graph.Destroy();
        Assert.False(a.exists || c.exists || graph.exists);
    }

    [Fact]
    public void AGraphEndsWithTheLastFigureThatItMoves()
    {
        _ = new AnimationOutput(graph, animator) { source = new ClipPlayable(graph, Still(30f)) };
        graph.Play();
        // The only output loses its animator here. The graph is not destroyed by the test and must
        // end by itself within the next frames.
        Engine.Object.Destroy(animator.sceneObject);
        Frame.Run(0.1);
        Frame.Run(0.1);
        Assert.False(graph.exists);
    }

    void AssertAngle(float expected)
    {
        // Evaluating without a step applies the latest weights and connections to the pose while
        // the clips stay where they are.
        graph.Evaluate();
        Assert.Equal(expected, animator.ArmAngle(), 0.3f);
    }

    /// <summary>
    /// Both angles are the same, so the pose does not depend on the time of the clip and shows the
    /// weights alone.
    /// </summary>
    static AnimationClip Still(float angle) => Figures.Turn(1f, angle, angle);
}
