/*
 * Steps a playable graph by hand and checks clip ranges, end callbacks, animation events and
 * fades. The constructor connects the graph to an Animator on the object "Figure"; CreateClip or a
 * test then sets the source of that output, and Evaluate advances the graph by the given seconds.
 * Wrapper objects such as FlexibleClipPlayable stand in front of the engine's own nodes, called
 * Node here: GetHandle leads from wrapper to node, and the clip's time is read from the node at
 * input 0.
 */
using Engine;
using GameTests.Animation;
using VoskEngine.Animations;
using VoskEngine.Playables;
using Node = Engine.Playables.Playable;

namespace GameTests.Playables;

public sealed class PlayableTests : CharacterTest
{
    readonly PlayableGraph graph = PlayableGraph.Create("test");
    readonly AnimationPlayableOutput output;

    public PlayableTests()
    {
        graph.SetTimeUpdateMode(3);
        output = AnimationPlayableOutput.Create(graph, "out", new SceneObject("Figure").AddComponent<Animator>());
    }

    /// <summary>
    /// With a length of 2, the range 0.2 to 0.8 is 0.4 to 1.6 seconds. Time 1.7 is 0.1 too far, so
    /// a loop continues at 0.5 and a single run stays at 1.6. An empty range has only one possible
    /// time, even when looping.
    /// </summary>
    [Theory]
    [InlineData(0.2, 0.8, true, 1.7, 0.5)] // the overshoot is carried over to the next loop
    [InlineData(0.2, 0.8, false, 1.7, 1.6)]
    [InlineData(0.5, 0.5, true, 1.7, 1.0)]
    [InlineData(0.5, 0.5, false, 1.7, 1.0)]
    [InlineData(0.0, 1.0, true, 6.5, 0.5)]
    public void ClipTimeStaysInRange(double start, double end, bool isLooping, double time, double expected)
    {
        FlexibleClipPlayable clip = CreateClip(2f, start, end, isLooping);
        Node innerPlayable = clip.GetHandle().GetInput(0)!;
        Assert.Equal(start * 2, innerPlayable.time);
        innerPlayable.time = time;
        // Evaluating zero seconds applies the range to the time set above without advancing it.
        Evaluate(0);
        Assert.Equal(expected, innerPlayable.time, 1e-9);
        clip.SetPassedTime(0);
        Assert.Equal(start * 2, innerPlayable.time);
        graph.Destroy();
    }

    [Fact]
    public void InvalidRangeIsCorrectedAndLogged()
    {
        var behaviour = FlexibleClipPlayableBehaviour.Create(graph.GetHandle(), new(), 0, 1.5, 1, false).behaviour;
        Assert.Equal("SetPlayRange, end rate must less than 1, will be replace as 1! You're end:1.5", TakeProblem());
        behaviour.SetClip(new(), -0.2, -1, 1, false, false);
        Assert.Equal((0.0, 0.0), (behaviour.GetPlayStart(), behaviour.GetPlayEnd()));
        // One call logs two problems, and the one about the end is taken first.
        Assert.EndsWith("You're end:-1 ", TakeProblem());
        Assert.EndsWith("You're start:-0.2 ", TakeProblem());
        behaviour.SetClip(new(), 0.8, 0.5, 1, false, false);
        // A start behind the end is pulled back to the end; the end is kept.
        Assert.Equal((0.5, 0.5), (behaviour.GetPlayStart(), behaviour.GetPlayEnd()));
        Assert.EndsWith("You're start:0.8 end:0.5", TakeProblem());
        graph.Destroy();
    }

    [Fact]
    public void EndCallbackRunsOnceAndMaySetNextClip()
    {
        FlexibleClipPlayable clip = CreateClip(1f, 0, 1, loops: false);
        var callbacks = new List<string>();
        clip.SetEndCallback(() =>
        {
            callbacks.Add("first");
            // The new clip lasts 0.5 seconds and plays at double speed, so it ends after 0.25
            // seconds.
            clip.SetClip(new() { length = 0.5f }, 0, 1, 2, false);
            clip.SetEndCallback(() => callbacks.Add("second"));
        });
        Evaluate(0.9);
        Assert.Empty(callbacks);
        Evaluate(0.2);
        // The second clip is at 0.4 of 0.5 seconds here, so its callback must still be waiting.
        // The next step of 0.1 seconds takes it past its end.
        Evaluate(0.2);
        Assert.Equal(["first"], callbacks);
        Evaluate(0.1);
        Evaluate(0.1);
        Assert.Equal(["first", "second"], callbacks);
        graph.Destroy();
    }

    [Fact]
    public void EachLoopRaisesAllEvents()
    {
        EventCounter events = SceneObject.Find("Figure")!.AddComponent<EventCounter>();
        AnimationClip clip = new() { length = 0.5f, events = [new() { functionName = "Count" }] };
        output.SetSourcePlayable(FlexibleClipPlayable.Create(graph, clip, 0, 1, 1, needLoop: true));
        for (int i = 0; i < 7; i++)
            Evaluate(0.2);
        // The event has the default time 0. In 1.4 seconds the clip of 0.5 seconds starts at 0,
        // 0.5 and 1.0, which makes three events.
        Assert.Equal(3, events.count);
        graph.Destroy();
    }

    /// <summary>A clip that does not repeat stays in its last pose. An event at this pose must be raised only once.</summary>
    [Theory]
    [InlineData(false, 0.5f)]
    [InlineData(true, 0f)]
    public void NonLoopingClipRaisesEventsOnce(bool isLoop, float time)
    {
        EventCounter events = SceneObject.Find("Figure")!.AddComponent<EventCounter>();
        AnimationClip clip = new()
        {
            length = 0.5f,
            isLooping = isLoop,
            events = [new() { functionName = "Count", time = time }],
        };
        // The playable's needLoop decides, not the clip's isLooping: in the second case a repeat
        // would raise the event at time 0 again.
        output.SetSourcePlayable(FlexibleClipPlayable.Create(graph, clip, 0, 1, 1, needLoop: false));
        for (int i = 0; i < 7; i++)
            Evaluate(0.2);
        Assert.Equal(1, events.count);
        graph.Destroy();
    }

    /// <summary>Plays a part of a clip that lasts one second and has an event every tenth of a second.</summary>
    [Theory]
    [InlineData(0.25, 0.65, true, "3456345634563")]
    [InlineData(0.25, 0.65, false, "3456")]
    [InlineData(0.3, 0.6, true, "3456345634563")]
    [InlineData(0.3, 0.6, false, "3456")]
    public void OnlyEventsInsideRangeAreRaised(double start, double end, bool loops, string expected)
    {
        EventCounter events = SceneObject.Find("Figure")!.AddComponent<EventCounter>();
        AnimationClip clip = new()
        {
            events =
            [
                .. Enumerable
                    .Range(0, 10)
                    .Select(i => new AnimationEvent
                    {
                        functionName = "ReceiveEvent",
                        time = i / 10f,
                        stringParameter = $"{i}",
                    }),
            ],
        };
        output.SetSourcePlayable(FlexibleClipPlayable.Create(graph, clip, start, end, 1, loops));
        for (int i = 0; events.texts.Length < 13 && i < 100; i++)
            Evaluate(0.07);
        // A clip that does not loop yields only four digits in all 100 steps, so the slice must
        // not ask for 13.
        Assert.Equal(expected, events.texts[..Math.Min(13, events.texts.Length)]);
        graph.Destroy();
    }

    /// <summary>Tests many end times, because not every fraction of the length can be represented exactly.</summary>
    [Fact]
    public void EndCallbackSetAtEndRunsAndClipCanReverse()
    {
        for (int i = 1; i < 100; i++)
        {
            FlexibleClipPlayable clip = CreateClip(0.7f, 0, i / 100.0, loops: false);
            // One second passes every tested end, the last of which is at 0.693 seconds. The
            // callback is set only afterwards and must still run at the next evaluation.
            Evaluate(1);
            bool isCalled = false;
            clip.SetEndCallback(() => isCalled = true);
            Evaluate(0);
            Assert.True(isCalled, $"no callback for the end at {i} %");
            clip.SetSpeed(-1);
            Evaluate(0.005);
            // The clip runs back from its end at 0.007 * i. For i = 1 that is 0.007 - 0.005 =
            // 0.002, still inside the range.
            Assert.Equal(0.007 * i - 0.005, clip.GetHandle().GetInput(0)!.time, 1e-6);
        }
        graph.Destroy();
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void FadeKeepsTargetAndOwnsBothInputs(bool isInterrupted)
    {
        FlexibleClipPlayable source = CreateClip(1f, 0, 1, true),
            target = CreateClip(1f, 0, 1, true);
        // The curve leaves the range 0 to 1 on purpose. At 0.1, 0.25 and 0.5 of the fade it gives
        // -1, 0.5 and 3, which must become the weights 0, 0.5 and 1.
        var fade = TranslatePlayable.Create(graph, source, target, 1, rate => rate * 10f - 2f);
        output.SetSourcePlayable(fade);
        Node mixer = fade.GetHandle().GetInput(0)!;
        Assert.Null(fade.GetInput(0)); // the mixer has no wrapper object
        foreach (var (weight, step) in new[] { (0f, 0.1), (0.5f, 0.15), (1f, 0.25) })
        {
            Evaluate(step);
            Assert.Equal((weight, 1f - weight), (mixer.GetInputWeight(0), mixer.GetInputWeight(1)), AreNear);
        }
        if (!isInterrupted)
        {
            Evaluate(0.5);
            // The fade is complete after one second: the target takes the place of the mixer, and
            // the mixer and the source are destroyed.
            Assert.Equal((target, false, false), (fade.GetInput(0), mixer.exists, source.GetHandle().exists));
        }
        fade.Destroy();
        // Destroying the fade must also destroy the target, and the source and mixer if the fade
        // was still running.
        Assert.False(source.GetHandle().exists || target.GetHandle().exists || mixer.exists);
        Assert.Null(Playable.GetClsObj(target.GetHandle()));
        graph.Destroy();

        static bool AreNear((float, float) a, (float, float) b) =>
            MathF.Abs(a.Item1 - b.Item1) < 1e-4f && MathF.Abs(a.Item2 - b.Item2) < 1e-4f;
    }

    [Fact]
    public void FadeWithoutDurationEndsImmediately()
    {
        FlexibleClipPlayable source = CreateClip(1f, 0, 1, true),
            target = CreateClip(1f, 0, 1, true);
        var fade = TranslatePlayable.Create(graph, source, target, 0, null);
        // No evaluation is needed: with a duration of 0, Create already leaves only the target,
        // and the missing curve does no harm.
        Assert.Equal((false, target), (source.GetHandle().exists, fade.GetInput(0)));
        graph.Destroy();
    }

    FlexibleClipPlayable CreateClip(float length, double start, double end, bool loops)
    {
        var clip = FlexibleClipPlayable.Create(graph, new() { length = length }, start, end, 1, loops);
        // Replaces the previous source, so after several calls only the last clip is connected to
        // the output.
        output.SetSourcePlayable(clip);
        return clip;
    }

    /// <summary>
    /// Receives animation events on the object that holds the Animator. The methods are found by
    /// the functionName of an event, so they have no callers here and must keep their names.
    /// </summary>
    sealed class EventCounter : Component
    {
        public int count;
        public string texts = "";

        void Count(float value) => count++;

        void ReceiveEvent(string text) => texts += text;
    }

    void Evaluate(double seconds) => graph.GetHandle().Evaluate(seconds);
}
