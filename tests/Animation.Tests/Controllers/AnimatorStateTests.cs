/*
 * Checks how an Animator selects states, times transitions and handles parameters, replaced clips
 * and faulty controllers. Each test builds a controller from states, advances it with Evaluate or
 * Frame.Run, and then reads the current state or the angle of the arm. States from StaticState
 * hold a fixed angle, so the angle reveals the weights of a blend. The character from
 * CreateRotatingAnimator turns at a steady rate, so there the angle measures played time. Problems
 * that the animator logs are read with TakeProblem.
 */
using Engine;
using Engine.Animation;
using EngineTests;
using static AnimationTests.TestCharacters;

namespace AnimationTests.Controllers;

public class AnimatorStateTests : EngineTest
{
    static AnimatorParameter Trigger(string name) => new(name, AnimatorParameterKind.Trigger);

    /// <summary>
    /// Start and end angle are equal, so the pose depends only on which states are active and with
    /// what weight, not on the time within the clip.
    /// </summary>
    static State StaticState(string name, float angle, params Transition[] transitions) =>
        new()
        {
            name = name,
            motion = RotatingClip(1f, angle, angle, true),
            transitions = transitions,
        };

    /// <summary>
    /// 0xCBF43926 is the standard check value of CRC-32 for the text "123456789", which ties the
    /// hash to that algorithm. The cast needs unchecked because the constant does not fit into an
    /// int.
    /// </summary>
    [Fact]
    public void StateHashesMatchContentFiles() =>
        Assert.Equal((unchecked((int)0xCBF43926), 0), (Animator.StringToHash("123456789"), Animator.StringToHash("")));

    /// <summary>
    /// Both layers wait for the same trigger. If the first layer cleared it at once, the second
    /// would stay in A; if it outlived the evaluation, the next one would lead both back to A.
    /// </summary>
    [Fact]
    public void TriggerStaysSetUntilAllLayersUseIt()
    {
        StateMachine CreateMachine(float angle) =>
            new()
            {
                states =
                [
                    StaticState(
                        "A",
                        0f,
                        new Transition
                        {
                            to = "B",
                            conditions = [new() { parameter = "go" }],
                            duration = 0f,
                        }
                    ),
                    // The state would be left immediately if the trigger were still set.
                    StaticState(
                        "B",
                        angle,
                        new Transition
                        {
                            to = "A",
                            conditions = [new() { parameter = "go" }],
                            duration = 0f,
                        }
                    ),
                ],
            };
        Animator animator = CreateAnimator(CreateController([Trigger("go")], CreateMachine(10f), CreateMachine(30f)));
        animator.updateMode = AnimatorUpdateMode.UnscaledTime;
        animator.SetTrigger("go");
        Assert.True(animator.GetCurrentState(0).IsName("A"));
        animator.Evaluate(0f);
        // A state answers to its short name as well as to its path, which begins with the name of
        // the layer.
        Assert.True(animator.GetCurrentState(0).IsName("Base Layer.B"));
        Assert.True(animator.GetCurrentState(1).IsName("Layer 1.B"));
        // The second layer replaces the pose of the first, so its 30 degrees show and not the 10
        // of the base layer.
        Assert.Equal(30f, animator.ArmAngle(), 0.1f);
        animator.Evaluate(1f);
        Assert.True(animator.GetCurrentState(0).IsName("B"));

        // A trigger that is reset before the next evaluation has no effect, so the state stays B.
        animator.SetTrigger("go");
        animator.ResetTrigger("go");
        animator.Evaluate(1f);
        Assert.True(animator.GetCurrentState(0).IsName("B"));
    }

    [Theory]
    [InlineData(0.01f)]
    [InlineData(0.35f)]
    [InlineData(2f)]
    public void TransitionsStartAtExitTimeAtAnyFrameRate(float frame)
    {
        Animator animator = CreateAnimator(
            CreateController(
                new State
                {
                    name = "A",
                    motion = RotatingClip(1f, 0f, 0f),
                    transitions =
                    [
                        new()
                        {
                            // The second state starts when the fade does, at 0.7 s, and not when
                            // the fade ends.
                            to = "B",
                            exitTime = 0.7f,
                            duration = 0.2f,
                        },
                    ],
                },
                new State
                {
                    name = "B",
                    speed = 2f,
                    motion = RotatingClip(1f, 0f, 0f),
                    transitions =
                    [
                        new()
                        {
                            // Exit times are fractions of the clip. At speed 2 the clip of 1 s
                            // ends after 0.5 s, so C starts at 1.2 s in total.
                            to = "C",
                            exitTime = 1f,
                            duration = 0f,
                        },
                    ],
                },
                new State { name = "C", motion = RotatingClip(100f, 0f, 100f) }
            )
        );
        // The last step is shortened so that every case plays 2 s in total: steps of 0.35 s run
        // five times and leave 0.25 s. The bound of 1e-6 keeps a rounding remainder from adding
        // another step.
        for (double remaining = 2; remaining > 1e-6; remaining -= frame)
            animator.Evaluate((float)Math.Min(frame, remaining));
        // 0.7 s in the first state, 0.5 s in the second.
        Assert.True(animator.GetCurrentState(0).IsName("C"));
        // C has played for 0.8 s of its 100 s. This holds only if the time left over at each
        // transition passes to the next state, even when one step of 2 s covers both transitions.
        Assert.Equal(0.008f, animator.GetCurrentState(0).normalizedTime, 1e-5f);
        Assert.Equal(0.8f, animator.ArmAngle(), 0.02f);
    }

    /// <summary>
    /// An evaluation without elapsed time must start a pending transition, because the game reads the duration of the next state
    /// immediately after it.
    /// </summary>
    [Fact]
    public void EvaluationWithZeroTimeStartsPendingTransition()
    {
        AnimationClip endClip = RotatingClip(0.8f, 0f, 90f);
        // No duration is given, so the default blend applies. The test relies on that blend taking
        // time: after a step of zero, "Loop" is still the current state and "End" the next one.
        var leave = new Transition { to = "End", conditions = [new() { parameter = "end" }] };
        Animator animator = CreateAnimator(
            CreateController(
                [Trigger("end")],
                new StateMachine { states = [StaticState("Loop", 0f, leave), new() { name = "End", motion = endClip }] }
            )
        );
        // Outside a transition there is no next state, and the list is empty.
        Assert.Empty(animator.GetNextClips(0));
        animator.SetTrigger("end");
        animator.Evaluate(0f);
        Assert.Equal([endClip], animator.GetNextClips(0));
        Assert.Equal((true, 0.8f), (animator.GetNextState(0).IsName("End"), animator.GetNextState(0).length));
        Assert.True(animator.GetCurrentState(0).IsName("Loop"));
    }

    [Fact]
    public void CrossFadeIsLinearAndCanBeInterrupted()
    {
        Animator animator = CreateAnimator(CreateController(StaticState("A", 0f), StaticState("B", 40f), StaticState("C", 80f)));
        animator.Evaluate(0.1f);
        animator.CrossFadeInFixedTime("B", 1f);
        animator.Evaluate(0.5f);
        Assert.Equal(20f, animator.ArmAngle(), 0.5f);
        // The interrupting fade starts from the blended pose, so a step of zero leaves the arm at
        // 20 degrees instead of jumping to 40.
        animator.CrossFadeInFixedTime("C", 1f);
        animator.Evaluate(0f);
        Assert.Equal(20f, animator.ArmAngle(), 0.5f);
        animator.Evaluate(0.25f);
        // The interrupted fade goes on below the new one. After another 0.25 s it has reached 30
        // degrees, and the new fade has weight 0.25, which gives 42.5.
        Assert.Equal(30f * 0.75f + 80f * 0.25f, animator.ArmAngle(), 1f);
        animator.Evaluate(0.75f);
        Assert.Equal(80f, animator.ArmAngle(), 0.1f);
        Assert.False(animator.IsInTransition(0));
    }

    [Fact]
    public void SubStateMachineSelectsEntryAndReportsEnterAndExit()
    {
        static StateRecorder CreateRecorder(string title) => new() { title = title };
        Condition EqualsCondition(string parameter, float value) =>
            new()
            {
                parameter = parameter,
                test = Test.Equals,
                value = value,
            };
        State CreateState(string name, params Transition[] transitions) =>
            new()
            {
                name = name,
                motion = RotatingClip(1f, 0f, 0f),
                behaviours = [CreateRecorder(name)],
                transitions = transitions,
            };
        // "Kick" is not the first state, so reaching it shows that the entry condition was used.
        // Its transition to "Exit" leaves the whole machine, and the root continues with its
        // default state.
        var attack = new StateMachine
        {
            name = "Attack",
            behaviours = [CreateRecorder("Base Layer.Attack")],
            entry = [new() { to = "Kick", conditions = [EqualsCondition("kind", 2)] }],
            states =
            [
                CreateState("Hit"),
                CreateState(
                    "Kick",
                    new Transition
                    {
                        to = "Exit",
                        exitTime = 1f,
                        duration = 0f,
                    }
                ),
            ],
        };
        // The default state is named explicitly and is not the first in the list, so the test
        // fails if the first state is simply taken.
        var root = new StateMachine
        {
            defaultState = "Rest",
            anyState =
            [
                new()
                {
                    // The target is a machine and not a state, so its entry transitions decide
                    // where playback continues.
                    to = "Attack",
                    conditions = [new() { parameter = "attack" }],
                    duration = 0f,
                },
            ],
            states = [CreateState("Unused"), CreateState("Rest")],
            machines = [attack],
        };
        Animator animator = CreateAnimator(CreateController([new("kind", AnimatorParameterKind.Int), Trigger("attack")], root));
        // The value must be set before the trigger is used, because the entry condition is tested
        // when the machine is entered.
        animator.SetInteger("kind", 2);
        animator.Evaluate(0.1f);
        animator.SetTrigger("attack");
        animator.Evaluate(0.1f);
        Assert.True(animator.GetCurrentState(0).IsName("Base Layer.Attack.Kick"));
        // This single step finishes the clip of 1 s, leaves the machine and enters "Rest" again.
        animator.Evaluate(2f);
        // The machine is entered before its first state and left after its last one, so its braces
        // enclose the entries of "Kick".
        string[] expectedEvents = ["+Rest", "-Rest", "{Base Layer.Attack", "+Kick", "-Kick", "}Base Layer.Attack", "+Rest"];
        Assert.Equal(expectedEvents, animator.ReceivedEvents());
        // The recorder that the animator returns is not the object stored in the controller, so
        // running a character does not write to the recorder of the shared definition.
        Assert.NotSame(animator.GetBehaviours<StateRecorder>()[0], root.states[0].behaviours[0]);
    }

    [Fact]
    public void EntryTransitionUsesAndConsumesTriggers()
    {
        Transition CreateTransition(string trigger, string to) => new() { to = to, conditions = [new() { parameter = trigger }] };
        State[] states =
        [
            StaticState("A", 0f, CreateTransition("again", "Exit")),
            StaticState("B", 0f, CreateTransition("again", "Exit")),
        ];
        // The machine names no default state, so the first one, A, is used when no entry condition
        // holds.
        var machine = new StateMachine { entry = [CreateTransition("second", "B")], states = states };
        Animator animator = CreateAnimator(CreateController([Trigger("second"), Trigger("again")], machine));
        // The trigger is set before the first evaluation and already decides the state in which
        // playback starts.
        animator.SetTrigger("second");
        animator.Evaluate(1f);
        Assert.True(animator.GetCurrentState(0).IsName("B"));
        // Leaving through "Exit" runs the entry transitions again. The trigger "second" was used
        // up by the first entry, so this time A is chosen; a trigger that was still set would lead
        // back to B.
        animator.SetTrigger("again");
        animator.Evaluate(1f);
        Assert.True(animator.GetCurrentState(0).IsName("A"));
    }

    [Fact]
    public void ReplacedClipsKeepStateTimeAndParameters()
    {
        AnimationClip original = RotatingClip(1f, 0f, 0f, true);
        AnimatorController controller = CreateController(
            [new("level", AnimatorParameterKind.Int)],
            new StateMachine { states = [StaticState("A", 0f), new() { name = "B", motion = original }] }
        );
        Animator animator = CreateAnimator(controller);
        animator.SetInteger("level", 3);
        animator.Play("B", 0, 0.25f);
        animator.Evaluate(0f);

        var overrides = new AnimatorOverrideController(controller);
        // Each clip of the base controller counts, whether it is replaced or not.
        Assert.Equal(2, overrides.overridesCount);
        overrides.ApplyOverrides([new(original, RotatingClip(2f, 0f, 80f, true))]);
        animator.controller = overrides;
        animator.Evaluate(0f);
        // The state keeps its normalized time, not its seconds: a quarter of the new clip of 2 s
        // gives 20 of 80 degrees, while 0.25 s would give only 10.
        Assert.Equal((0.25f, 2f), (animator.GetCurrentState(0).normalizedTime, animator.GetCurrentState(0).length));
        Assert.Equal(20f, animator.ArmAngle(), 0.1f);

        // An override controller that is based on another one starts with its clips, and can be changed while it runs.
        var nestedOverrides = new AnimatorOverrideController(overrides);
        animator.controller = nestedOverrides;
        animator.Evaluate(0f);
        Assert.Equal(20f, animator.ArmAngle(), 0.1f);
        // A null replacement returns to the original clip with its 0 degrees, not to the
        // replacement in the override controller below. The change reaches the running animator
        // without assigning the controller again.
        nestedOverrides.ApplyOverrides([new(original, null)]);
        animator.Evaluate(0f);
        Assert.Equal(0f, animator.ArmAngle(), 0.1f);

        // "level" now stands second in the list, so its value can survive only if parameters are
        // matched by name. State B does not exist here, and playback begins with C.
        animator.controller = CreateController(
            [new("other", AnimatorParameterKind.Int), new("level", AnimatorParameterKind.Int)],
            new StateMachine { states = [StaticState("C", 7f)] }
        );
        Assert.Equal(3, animator.GetInteger("level"));
        animator.Evaluate(0f);
        Assert.Equal(7f, animator.ArmAngle(), 0.1f);
    }

    [Fact]
    public void OnlyUnscaledAnimatorRunsAtZeroTimeScale()
    {
        Animator animator = CreateRotatingAnimator();
        Time.timeScale = 0f;
        // The time scale is static, so a failed assertion must not leave it at zero for the tests
        // that follow.
        try
        {
            Frame.Run(0.3);
            Assert.Equal(0f, animator.ArmAngle(), 0.1f);
            animator.updateMode = AnimatorUpdateMode.UnscaledTime;
            Frame.Run(0.3);
            // Only the second frame counts, at 10 degrees per second; the 0.3 s that passed while
            // the animator stood still are not made up.
            Assert.Equal(3f, animator.ArmAngle(), 0.1f);
        }
        finally
        {
            Time.timeScale = 1f;
        }
    }

    [Fact]
    public void StateSpeedIsAnimatorSpeedTimesParameter()
    {
        Animator animator = CreateRotatingAnimator();
        Frame.Run(0.25);
        // A factor of zero holds the pose at the 2.5 degrees reached so far. Doubling it then adds
        // 5 degrees per frame of 0.25 s.
        animator.SetFloat("pace", 0f);
        Frame.Run(0.25);
        Assert.Equal(2.5f, animator.ArmAngle(), 0.1f);
        animator.SetFloat("pace", 2f);
        Frame.Run(0.25);
        Assert.Equal(7.5f, animator.ArmAngle(), 0.1f);
        // The two factors multiply: -1 * 2 turns the arm back by 5 degrees, from 7.5 to 2.5.
        animator.speed = -1f;
        Frame.Run(0.25);
        Assert.Equal(2.5f, animator.ArmAngle(), 0.1f);
    }

    [Fact]
    public void StoppedAnimatorResumesAndReactivationRestarts()
    {
        Animator animator = CreateRotatingAnimator();
        animator.SetFloat("pace", 2f);
        Frame.Run(0.25);
        // Stopping keeps both pose and state time, so Play continues from 5 degrees, unlike the
        // reactivation below, which begins at time zero.
        animator.Stop();
        Frame.Run(0.25);
        Assert.False(animator.isPlaying);
        Assert.Equal(5f, animator.ArmAngle(), 0.1f);
        animator.Play();
        Frame.Run(0.25);
        Assert.Equal(10f, animator.ArmAngle(), 0.1f);

        animator.sceneObject.SetActive(false);
        animator.sceneObject.SetActive(true);
        // The parameters keep their values.
        Assert.Equal((0f, 2f), (animator.GetCurrentState(0).normalizedTime, animator.GetFloat("pace")));
    }

    /// <summary>Creates a character whose arm rotates by 10 degrees per second, multiplied by the parameter "pace".</summary>
    static Animator CreateRotatingAnimator()
    {
        var state = new State
        {
            name = "A",
            motion = RotatingClip(10f, 0f, 100f),
            speedParameter = "pace",
        };
        // The parameter starts at 1, so a test that does not set it gets the plain rate of the
        // clip.
        return CreateAnimator(
            CreateController([new("pace", AnimatorParameterKind.Float, 1f)], new StateMachine { states = [state] })
        );
    }

    [Fact]
    public void ControllerErrorsAreLoggedOnceAndRestPlays()
    {
        AnimationClip clip = RotatingClip(1f, 0f, 90f);
        // The character has no bones at these two paths. The clip also turns the arm, which must
        // still work.
        clip.SetPositions(["leg/foot", "tail"], new Vector3[2]);
        Animator animator = CreateAnimator(
            CreateController(
                [],
                new StateMachine
                {
                    defaultState = "Lost",
                    states =
                    [
                        new()
                        {
                            name = "A",
                            motion = clip,
                            transitions =
                            [
                                new() { to = "Gone" },
                                new() { to = "A", conditions = [new() { parameter = "none" }] },
                            ],
                        },
                    ],
                }
            )
        );
        // One evaluation has to report four separate problems, which are then taken in this order.
        animator.Evaluate(0.5f);
        Assert.Contains("\"Gone\" of a transition from Base Layer.A", TakeProblem());
        Assert.Contains("parameter \"none\"", TakeProblem());
        Assert.Contains("state \"Lost\" of Base Layer does not exist", TakeProblem());
        Assert.Contains("does not have 2 of them: leg/foot, tail", TakeProblem());
        // The only existing state plays in place of the missing default, and the faulty
        // transitions are not followed: half of the clip gives 45 degrees.
        Assert.Equal(45f, animator.ArmAngle(), 0.1f);

        // Calls with unknown names, hashes or layers log a problem and do not throw.
        animator.Play("Nowhere");
        Assert.Contains("no state \"Nowhere\"", TakeProblem());
        animator.CrossFadeInFixedTime(0, 0.1f, 0);
        Assert.Contains("no state with the hash 0 in layer 0", TakeProblem());
        animator.SetBool("none", true);
        Assert.Contains("no parameter \"none\"", TakeProblem());
        // A layer that does not exist yields the default value of the state information.
        Assert.Equal(default, animator.GetCurrentState(4));
        Assert.Contains("no layer 4", TakeProblem());

        // A second character with the same errors does not log them again.
        CreateAnimator(animator.controller!).Evaluate(0.1f);
        // Destroyed clips and bones are ignored. A destroyed controller leaves the character as it is.
        Engine.Object.DestroyImmediate(clip);
        // Clip, bone and controller disappear while the character is in use, with evaluations in
        // between that must not throw.
        Engine.Object.DestroyImmediate(animator.transform.GetChild(0).sceneObject);
        animator.Evaluate(0.1f);
        Engine.Object.DestroyImmediate(animator.controller);
        animator.Evaluate(0.1f);
        // Assert.Null looks at the reference itself, so the property must return a real null and
        // not the destroyed object.
        Assert.Null(animator.controller);
    }
}
