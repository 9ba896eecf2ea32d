/*
 * Builds small controllers from clips with events, advances them with Evaluate or whole frames,
 * and compares what the listener on the figure received with an order or a count worked out from
 * the clip times. The list returned by Heard keeps growing during a test, so later assertions skip
 * the entries that earlier steps have already checked. State behaviours report into the same list,
 * with "+" on entry and "-" on exit, which lets the tests check the order of state changes as
 * well. Some listeners call back into the animator or destroy it while it is still raising events.
 */
using Engine;
using Engine.Animation;
using EngineTests;
using static AnimationTests.Figures;

namespace AnimationTests.Controllers;

/// <summary>Tests that animation events are raised exactly once each time that playback passes them.</summary>
public class EventTests : EngineTest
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
    public void ComeOncePerRoundAtAnyFrameRate(float frame, float speed)
    {
        AnimationClip clip = Turn(0.5f, 0f, 90f, true, At(0f, "start"), At(0.25f, "middle"), At(0.5f, "end"));
        Animator animator = Make(Controller(new State { name = "Turn", motion = clip }));
        animator.speed = speed;
        // Adds up the same float steps that the animator gets, so that the expected counts follow
        // the time really played and not the nominal 5.4 s.
        double played = 0;
        while (played < 5.4)
        {
            animator.Evaluate(frame);
            played += frame;
        }
        double rounds = played * speed / 0.5;
        // Counts how often a place within the clip, given as a fraction of a round, has been
        // passed. Steps of 0.25 s stop at 5.5 s, which is 11 rounds: the start was passed 12
        // times, the middle and the end 11 times each. The small addend keeps a sum that lands
        // just below a whole round from losing one.
        int Passed(double place) => (int)Math.Floor(rounds - place + 1e-3) + 1;
        var heard = animator.Heard().CountBy(text => text).ToDictionary();
        Assert.Equal((Passed(0), Passed(0.5), Passed(1)), (heard["start"], heard["middle"], heard["end"]));
    }

    [Fact]
    public void ComeInOrderAndOnlyFromWhatIsPlayed()
    {
        // The events are added in the wrong order on purpose, since playback must sort them by
        // time.
        AnimationClip first = Turn(1f, 0f, 90f, false, At(1f, "a1"), At(0.5f, "a.5"), At(0f, "a0"));
        AnimationClip second = Turn(1f, 90f, 0f, false, At(0f, "b0"), At(0.3f, "b.3"), At(0.9f, "b.9"));
        Animator animator = Make(
            Controller(
                new State
                {
                    name = "A",
                    motion = first,
                    transitions =
                    [
                        new()
                        {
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
        Assert.Equal(["a0", "a.5", "b0", "a1", "b.3", "b.9"], animator.Heard());

        // A jump skips the events before its target.
        animator.Play("B", 0, 0.5f);
        animator.Evaluate(0.1f);
        animator.Evaluate(0.5f);
        Assert.Equal("b.9", animator.Heard()[6..].Single());
        // A clip that starts at its last pose is at its end.
        animator.Play("A", 0, 1f);
        animator.Evaluate(0f);
        animator.Evaluate(1f);
        Assert.Equal("a1", animator.Heard()[7]);
    }

    [Fact]
    public void TheEndOfAStateIsToldBeforeTheOneThatTakesItsPlaceAtOnce()
    {
        Animator animator = Make(Controller(Cut("A", "B", 0.7f), Cut("B", "A", 0.9f)));
        // The steps grow from 0.0037 s to about 1.1 s, longer than either clip. State changes thus
        // fall at many different points within a step, and a long step can both leave a state and
        // enter the next one.
        for (int i = 1; i < 300; i++)
            animator.Evaluate(i * 0.0037f);
        string[] heard = animator.Heard();
        Assert.True(heard.Length > 300);
        // The strict cycle of four proves both that no report is lost or doubled and that each
        // exit comes before the entry that follows it.
        Assert.All(heard.Index(), one => Assert.Equal(new[] { "+A", "-A", "+B", "-B" }[one.Index % 4], one.Item));

        static State Cut(string name, string next, float length) =>
            new()
            {
                name = name,
                motion = Turn(length, 0f, 90f),
                transitions =
                [
                    new()
                    {
                        to = next,
                        exitTime = 0.77f,
                        duration = 0f,
                    },
                ],
                behaviours = [new Reporter { title = name }],
            };
    }

    /// <summary>Scripts may wait for the exit event.</summary>
    [Fact]
    public void TheEndOfAStateIsToldWhenTheFigureIsHidden()
    {
        var state = new State
        {
            name = "A",
            motion = Turn(1f, 0f, 90f),
            behaviours = [new Reporter { title = "A" }],
        };
        Animator animator = Make(Controller(state));
        Frame.Run(0.1);
        Assert.Equal(["+A"], animator.Heard());
        // Disabling the component merely halts playback, so no exit may be told. Deactivating the
        // object ends the state at once, without waiting for a frame, and activating it again
        // enters the state anew.
        animator.enabled = false;
        Assert.Equal(["+A"], animator.Heard());
        animator.enabled = true;
        animator.sceneObject.SetActive(false);
        Assert.Equal(["+A", "-A"], animator.Heard());
        animator.sceneObject.SetActive(true);
        Frame.Run(0.1);
        Assert.Equal(["+A", "-A", "+A"], animator.Heard());
    }

    [Fact]
    public void OfALoopComeRoundByRoundHoweverFaultyTheNumbers()
    {
        AnimationClip clip = Turn(1f, 0f, 90f, true, At(0f, "start"), At(1f, "end"));
        Animator animator = Make(Controller(new State { name = "Turn", motion = clip }));
        // In 2.5 rounds the end of one round and the start of the next fall on the same moment,
        // and the end must come first.
        animator.Evaluate(2.5f);
        Assert.Equal(["start", "end", "start", "end", "start"], animator.Heard());
        animator.Play("Turn", 0, 0.5f);
        // Playing backwards from 0.5 to -1.5 crosses two round boundaries, each with a start and
        // an end, which makes four events.
        animator.Evaluate(-2f);
        Assert.Equal(4, animator.Heard()[5..].Length);

        // A clip with a single pose has one iteration.
        AnimationClip pose = Turn(0f, 0f, 0f, true, At(0f, "pose"));
        // A length of zero would otherwise give endless rounds or a division by zero, even though
        // the clip is marked as looping.
        Animator posed = Make(Controller(new State { name = "Pose", motion = pose }));
        posed.Evaluate(0.1f);
        posed.Evaluate(0.1f);
        Assert.Equal(["pose"], posed.Heard());

        // These calls only need to return.
        foreach (float fault in (float[])[1e9f, 1e30f, float.PositiveInfinity, float.NaN])
        {
            animator.speed = 1f;
            animator.Play("Turn", 0, fault);
            animator.Evaluate(0.1f);
            animator.speed = fault;
            animator.Evaluate(0.1f);
        }
        // Once speed and place are valid again, the animator must work as before: half of the 1 s
        // clip gives 45 degrees, with no leftover NaN.
        animator.speed = 1f;
        animator.Play("Turn", 0, 0f);
        animator.Evaluate(0.5f);
        Assert.Equal(45f, animator.ArmAngle(), 0.1f);
    }

    /// <summary>When the player returns to a paused game, only one round of events may arrive.</summary>
    [Fact]
    public void DoNotPileUpWhileTheProgramIsPaused()
    {
        Animator animator = Make(Controller(new State { name = "Walk", motion = Turn(0.5f, 0f, 0f, true, At(0.25f, "step")) }));
        animator.updateMode = AnimatorUpdateMode.UnscaledTime;
        // The 600 s span 1200 rounds of the 0.5 s clip, yet a single step may be heard.
        Frame.Run(600.0);
        Assert.Equal(["step"], animator.Heard());
    }

    [Fact]
    public void MayPlayAnotherState()
    {
        AnimationClip first = Turn(1f, 0f, 90f, false, At(0.2f, "jump"), At(0.4f, "lost"));
        Animator animator = Make(
            Controller(
                new State { name = "A", motion = first },
                new State { name = "B", motion = Turn(1f, 5f, 5f, false, At(0f, "b")) }
            )
        );
        Listener listener = animator.GetComponent<Listener>()!;
        // Calls the animator from inside its own Evaluate. The remaining events of the old state,
        // here "lost", must be dropped, "b" must come once, and the outer call must not overwrite
        // the new pose of 5 degrees.
        listener.react = text =>
        {
            if (text != "jump")
                return;
            animator.Play("B");
            animator.Evaluate(0f);
        };
        animator.Evaluate(0.9f);
        Assert.Equal(["jump", "b"], animator.Heard());
        Assert.Equal(5f, animator.ArmAngle(), 0.1f);

        // A listener may also destroy the character.
        listener.react = _ => Engine.Object.DestroyImmediate(animator.sceneObject);
        animator.Play("A", 0, 0f);
        animator.Evaluate(0.9f);
        Assert.Equal(3, listener.heard.Count);
    }

    [Fact]
    public void OfEveryClipInABlendComeOnce()
    {
        // Each event lies in the middle of its own clip, so in a blend with a common iteration the
        // events of walk and run fall together.
        var tree = new BlendTree
        {
            parameter = "speed",
            motions =
            [
                new() { motion = Turn(1f, 0f, 0f, true, At(0.5f, "walk")), place = 0f },
                new() { motion = Turn(0.5f, 10f, 10f, true, At(0.25f, "run")), place = 1f },
                new() { motion = Turn(0.5f, 20f, 20f, true, At(0.25f, "race")), place = 2f },
            ],
        };
        Animator animator = Make(
            Controller(
                [new("speed", AnimatorParameterKind.Float, 0.5f)],
                new StateMachine { states = [new() { name = "Go", motion = tree }] }
            )
        );
        // Half walk, half run: an iteration takes 0.75 s.
        for (int i = 0; i < 15; i++)
            animator.Evaluate(0.1f);
        Assert.Equal(["walk", "run", "walk", "run"], animator.Heard());
        Assert.Equal(5f, animator.ArmAngle(), 0.1f);
        // A value beyond the last place, 2, must give the last motion alone.
        animator.SetFloat("speed", 5f);
        animator.Evaluate(0f);
        Assert.Equal(20f, animator.ArmAngle(), 0.1f);
    }

    [Fact]
    public void ReachPrivateMethodsWithNumbersAndMissNobodySilently()
    {
        AnimationClip clip = Turn(1f, 0f, 0f);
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
        // Has neither a time nor a text, so it comes at the start of the clip and leaves one empty
        // entry in the list.
        clip.AddEvent(new() { functionName = "ReceiveEvent" });
        Animator animator = Make(Controller(new State { name = "A", motion = clip }));
        Counter counter = animator.sceneObject.AddComponent<Counter>();
        animator.Evaluate(1f);
        Assert.Equal([""], animator.Heard());
        Assert.Equal(0.25f, counter.sum);
        // The comma keeps this from matching "NobodyEither", whose event does not require a
        // receiver.
        Assert.Contains("Nobody,", TakeProblem());
    }

    sealed class Counter : Component
    {
        public float sum;

        /// <summary>
        /// Is private and found by its name alone. Adding rather than assigning makes a second call
        /// visible as 0.5.
        /// </summary>
        void Count(float value) => sum += value;
    }
}
