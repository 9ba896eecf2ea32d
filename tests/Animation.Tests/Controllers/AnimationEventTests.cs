/*
 * Plays small generated clips in an Animator and compares the texts gathered by ReceivedEvents
 * with an expected order or count. The log keeps growing during a test, so later assertions skip
 * the entries that were already checked. StateRecorder behaviours write "+name" and "-name" to the
 * same log when a state is entered and left. Most tests pass exact time steps to Evaluate; those
 * about activation and long pauses run whole frames instead.
 */
using Engine;
using Engine.Animation;
using EngineTests;
using static AnimationTests.TestCharacters;

namespace AnimationTests.Controllers;

/// <summary>Tests that animation events are raised exactly once each time that playback passes them.</summary>
public class AnimationEventTests : EngineTest
{
    [Theory]
    [InlineData(1f / 240f, 1f)]
    [InlineData(1f / 60f, 1f)]
    [InlineData(1f / 7f, 1f)]
    [InlineData(2.75f, 1f)]
    [InlineData(0.05f, 3f)]
    [InlineData(0.1f, 0.5f)]
    // Frames end exactly on events.
    [InlineData(0.25f, 1f)]
    public void EventsAreRaisedOncePerLoopAtAnyFrameRate(float frame, float speed)
    {
        AnimationClip clip = RotatingClip(
            0.5f,
            0f,
            90f,
            true,
            EventAt(0f, "start"),
            EventAt(0.25f, "middle"),
            EventAt(0.5f, "end")
        );
        Animator animator = CreateAnimator(CreateController(new State { name = "Turn", motion = clip }));
        animator.speed = speed;
        // The time is summed rather than assumed, because the last frame may go well past 5.4 s
        // and the expected counts must include that excess.
        double playedSeconds = 0;
        while (playedSeconds < 5.4)
        {
            animator.Evaluate(frame);
            playedSeconds += frame;
        }
        double loops = playedSeconds * speed / 0.5;
        // An event at position n of the loop is passed at n, n + 1, n + 2 and so on. With frames
        // of 0.25 s, 5.5 s are played, which is 11 loops: 12 starts, 11 middles and 11 ends. The
        // small tolerance counts an event on which the last frame ends, despite rounding.
        int ExpectedCount(double normalizedTime) => (int)Math.Floor(loops - normalizedTime + 1e-3) + 1;
        var eventCounts = animator.ReceivedEvents().CountBy(text => text).ToDictionary();
        Assert.Equal(
            (ExpectedCount(0), ExpectedCount(0.5), ExpectedCount(1)),
            (eventCounts["start"], eventCounts["middle"], eventCounts["end"])
        );
    }

    [Fact]
    public void EventsAreRaisedInOrderOnlyIfPlayed()
    {
        // The events are added out of time order, so the expected sequence also proves that they
        // are raised by time and not by position in the list.
        AnimationClip first = RotatingClip(1f, 0f, 90f, false, EventAt(1f, "a1"), EventAt(0.5f, "a.5"), EventAt(0f, "a0"));
        AnimationClip second = RotatingClip(1f, 90f, 0f, false, EventAt(0f, "b0"), EventAt(0.3f, "b.3"), EventAt(0.9f, "b.9"));
        Animator animator = CreateAnimator(
            CreateController(
                new State
                {
                    name = "A",
                    motion = first,
                    transitions =
                    [
                        new()
                        {
                            // B starts at 0.8 s and the fade lasts until 1.2 s. The event "b.3"
                            // therefore falls at 1.1 s, after "a1" at 1 s, and both clips must be
                            // merged on one time line within a single evaluation.
                            to = "B",
                            exitTime = 0.8f,
                            duration = 0.4f,
                        },
                    ],
                },
                new State { name = "B", motion = second }
            )
        );
        // The first state ends while it fades out, 0.2 s after the second one starts.
        animator.Evaluate(5f);
        Assert.Equal(["a0", "a.5", "b0", "a1", "b.3", "b.9"], animator.ReceivedEvents());

        // A jump skips the events before its target.
        animator.Play("B", 0, 0.5f);
        // This step ends at 0.6 and passes no event; the next one passes 0.9. The six entries of
        // the first part are skipped in the assertion.
        animator.Evaluate(0.1f);
        animator.Evaluate(0.5f);
        Assert.Equal("b.9", animator.ReceivedEvents()[6..].Single());
        // A clip that starts at its last pose is at its end.
        animator.Play("A", 0, 1f);
        animator.Evaluate(0f);
        animator.Evaluate(1f);
        Assert.Equal("a1", animator.ReceivedEvents()[7]);
    }

    [Fact]
    public void StateExitIsReportedBeforeNextEnter()
    {
        Animator animator = CreateAnimator(
            CreateController(StateWithoutBlend("A", "B", 0.7f), StateWithoutBlend("B", "A", 0.9f))
        );
        // The steps grow from 3.7 ms to about 1.1 s. Short ones spend many evaluations in a state,
        // while long ones enter and leave a state within one evaluation, and the order must hold
        // for both.
        for (int i = 1; i < 300; i++)
            animator.Evaluate(i * 0.0037f);
        string[] events = animator.ReceivedEvents();
        Assert.True(events.Length > 300);
        // One round through both states writes four entries, so the index modulo 4 determines the
        // expected text.
        Assert.All(events.Index(), item => Assert.Equal(new[] { "+A", "-A", "+B", "-B" }[item.Index % 4], item.Item));

        static State StateWithoutBlend(string name, string next, float length) =>
            new()
            {
                name = name,
                motion = RotatingClip(length, 0f, 90f),
                transitions =
                [
                    new()
                    {
                        // The exit time is a fraction of the clip: the state of 0.7 s is left
                        // after 0.539 s and the one of 0.9 s after 0.693 s.
                        to = next,
                        exitTime = 0.77f,
                        duration = 0f,
                    },
                ],
                behaviours = [new StateRecorder { title = name }],
            };
    }

    /// <summary>Deactivating a character must report the exit of its current state, because scripts may wait for it.</summary>
    [Fact]
    public void StateExitIsReportedWhenCharacterIsDeactivated()
    {
        var state = new State
        {
            name = "A",
            motion = RotatingClip(1f, 0f, 90f),
            behaviours = [new StateRecorder { title = "A" }],
        };
        Animator animator = CreateAnimator(CreateController(state));
        Frame.Run(0.1);
        Assert.Equal(["+A"], animator.ReceivedEvents());
        // Disabling only the component does not leave the state, so nothing is logged until the
        // whole object is deactivated.
        animator.enabled = false;
        Assert.Equal(["+A"], animator.ReceivedEvents());
        animator.enabled = true;
        animator.sceneObject.SetActive(false);
        // The exit is reported during SetActive itself, before another frame runs.
        Assert.Equal(["+A", "-A"], animator.ReceivedEvents());
        animator.sceneObject.SetActive(true);
        // The state is entered anew after reactivation, which the next frame reports.
        Frame.Run(0.1);
        Assert.Equal(["+A", "-A", "+A"], animator.ReceivedEvents());
    }

    [Fact]
    public void LoopEventsRepeatInOrderDespiteInvalidSpeeds()
    {
        AnimationClip clip = RotatingClip(1f, 0f, 90f, true, EventAt(0f, "start"), EventAt(1f, "end"));
        Animator animator = CreateAnimator(CreateController(new State { name = "Turn", motion = clip }));
        animator.Evaluate(2.5f);
        // At each loop boundary the end of the old iteration comes before the start of the new
        // one. Two and a half loops pass the start three times and the end twice.
        Assert.Equal(["start", "end", "start", "end", "start"], animator.ReceivedEvents());
        animator.Play("Turn", 0, 0.5f);
        // Playing backwards from 0.5 to -1.5 crosses two loop boundaries, each with a start and an
        // end event. Only their number is checked.
        animator.Evaluate(-2f);
        Assert.Equal(4, animator.ReceivedEvents()[5..].Length);

        // A clip with a single pose has one iteration.
        AnimationClip pose = RotatingClip(0f, 0f, 0f, true, EventAt(0f, "pose"));
        Animator poseAnimator = CreateAnimator(CreateController(new State { name = "Pose", motion = pose }));
        poseAnimator.Evaluate(0.1f);
        poseAnimator.Evaluate(0.1f);
        Assert.Equal(["pose"], poseAnimator.ReceivedEvents());

        // These calls only need to return.
        foreach (float invalidValue in (float[])[1e9f, 1e30f, float.PositiveInfinity, float.NaN])
        {
            animator.speed = 1f;
            animator.Play("Turn", 0, invalidValue);
            animator.Evaluate(0.1f);
            animator.speed = invalidValue;
            animator.Evaluate(0.1f);
        }
        // A normal speed and start time must be enough to recover from the values above: half of
        // the clip gives 45 of 90 degrees.
        animator.speed = 1f;
        animator.Play("Turn", 0, 0f);
        animator.Evaluate(0.5f);
        Assert.Equal(45f, animator.ArmAngle(), 0.1f);
    }

    /// <summary>
    /// After a long pause, the events of only one loop of the clip may be raised, not those of all loops that were missed.
    /// </summary>
    [Fact]
    public void EventsDoNotAccumulateDuringLongPause()
    {
        Animator animator = CreateAnimator(
            CreateController(new State { name = "Walk", motion = RotatingClip(0.5f, 0f, 0f, true, EventAt(0.25f, "step")) })
        );
        animator.updateMode = AnimatorUpdateMode.UnscaledTime;
        // The pause spans 1200 loops of the clip of 0.5 s.
        Frame.Run(600.0);
        Assert.Equal(["step"], animator.ReceivedEvents());
    }

    [Fact]
    public void EventMayPlayAnotherStateOrDestroyCharacter()
    {
        AnimationClip first = RotatingClip(1f, 0f, 90f, false, EventAt(0.2f, "jump"), EventAt(0.4f, "lost"));
        Animator animator = CreateAnimator(
            CreateController(
                new State { name = "A", motion = first },
                new State { name = "B", motion = RotatingClip(1f, 5f, 5f, false, EventAt(0f, "b")) }
            )
        );
        EventListener listener = animator.GetComponent<EventListener>()!;
        // The listener runs inside Evaluate and calls Evaluate again. The outer call must then
        // drop the rest of its step: "lost" at 0.4 s is not raised although the step reaches 0.9
        // s, and the arm keeps the 5 degrees of state B.
        listener.onEvent = text =>
        {
            // The nested evaluation raises "b" through this same listener, so without this check
            // it would play B again from within itself.
            if (text != "jump")
                return;
            animator.Play("B");
            animator.Evaluate(0f);
        };
        animator.Evaluate(0.9f);
        Assert.Equal(["jump", "b"], animator.ReceivedEvents());
        Assert.Equal(5f, animator.ArmAngle(), 0.1f);

        // A listener may also destroy the character.
        listener.onEvent = _ => Engine.Object.DestroyImmediate(animator.sceneObject);
        animator.Play("A", 0, 0f);
        animator.Evaluate(0.9f);
        // The count is read from the listener that was fetched earlier, since the character is
        // gone. Only one event was added to the two before it, so playback stopped at the
        // destruction.
        Assert.Equal(3, listener.events.Count);
    }

    [Fact]
    public void EventsOfBlendedClipsAreRaisedOncePerLoop()
    {
        var tree = new BlendTree
        {
            parameter = "speed",
            motions =
            [
                new() { motion = RotatingClip(1f, 0f, 0f, true, EventAt(0.5f, "walk")), place = 0f },
                new() { motion = RotatingClip(0.5f, 10f, 10f, true, EventAt(0.25f, "run")), place = 1f },
                new() { motion = RotatingClip(0.5f, 20f, 20f, true, EventAt(0.25f, "race")), place = 2f },
            ],
        };
        Animator animator = CreateAnimator(
            CreateController(
                [new("speed", AnimatorParameterKind.Float, 0.5f)],
                new StateMachine { states = [new() { name = "Go", motion = tree }] }
            )
        );
        // Half walk, half run: an iteration takes 0.75 s.
        for (int i = 0; i < 15; i++)
            animator.Evaluate(0.1f);
        // Both events lie in the middle of their clips, so they come together at 0.375 s and 1.125
        // s. The third clip has no weight at 0.5, and its event is not raised.
        Assert.Equal(["walk", "run", "walk", "run"], animator.ReceivedEvents());
        Assert.Equal(5f, animator.ArmAngle(), 0.1f);
        // A value above the last place is clamped to it, which leaves only the clip with 20
        // degrees.
        animator.SetFloat("speed", 5f);
        animator.Evaluate(0f);
        Assert.Equal(20f, animator.ArmAngle(), 0.1f);
    }

    [Fact]
    public void EventsCallPrivateMethodsAndLogMissingReceivers()
    {
        AnimationClip clip = RotatingClip(1f, 0f, 0f);
        clip.AddEvent(new() { functionName = "Nobody", time = 0.5f });
        clip.AddEvent(
            new()
            {
                functionName = "NobodyEither",
                time = 0.5f,
                requiresReceiver = false,
            }
        );
        clip.AddEvent(
            new()
            {
                functionName = "Count",
                time = 0.6f,
                floatParameter = 0.25f,
            }
        );
        // Without a time the event is at the start of the clip, and without a text the receiver
        // gets an empty one.
        clip.AddEvent(new() { functionName = "ReceiveEvent" });
        Animator animator = CreateAnimator(CreateController(new State { name = "A", motion = clip }));
        Counter counter = animator.sceneObject.AddComponent<Counter>();
        animator.Evaluate(1f);
        Assert.Equal([""], animator.ReceivedEvents());
        Assert.Equal(0.25f, counter.sum);
        // The comma tells this name from "NobodyEither", whose event does not require a receiver.
        Assert.Contains("Nobody,", TakeProblem());
    }

    /// <summary>
    /// Nothing calls Count directly: the event finds the private method by the name in
    /// functionName, so the two must be renamed together. The sum shows both that the float
    /// parameter arrived and that the call happened once.
    /// </summary>
    sealed class Counter : Component
    {
        public float sum;

        void Count(float value) => sum += value;
    }
}
