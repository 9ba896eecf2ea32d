/*
 * Checks that animation states survive when a model is deactivated and activated again. Most
 * checks send commands through a SimpleAnimator, pass the model through HideAndShow and then ask
 * which state plays on layer 0. One test uses the small controller built here, another loads the
 * controller from the content, and the last compares the loop times of two models with
 * AnimLoopOffset.
 */
using Engine;
using Engine.Animation;
using VoskEngine;

namespace GameTests.Animation;

/// <summary>Tests models outside fights. They are hidden and shown again, like the models of a map during a fight.</summary>
public sealed class SimpleAnimatorTests : CharacterTest
{
    static readonly AnimationClip motion = new() { length = 1f, isLooping = true };

    /// <summary>
    /// Shared by the models that CreateModel makes, so a test that needs other states assigns its
    /// own controller to its model instead of changing this one.
    /// </summary>
    static readonly AnimatorController controller = new()
    {
        parameters =
        [
            new() { name = "Move", kind = AnimatorParameterKind.Trigger },
            new() { name = "Idle", kind = AnimatorParameterKind.Trigger },
            new() { name = "moveState", kind = AnimatorParameterKind.Int },
            new() { name = "blend", kind = AnimatorParameterKind.Float },
        ],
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
                            // Idle leaves for Move on the trigger, but Move has no transition
                            // back. A model that plays Move after reactivation therefore did not
                            // get there by default, and the test returns to Idle with
                            // AnimatorPlay.
                            name = "Idle",
                            motion = motion,
                            transitions = [new() { to = "Move", conditions = [new() { parameter = "Move" }] }],
                        },
                        new() { name = "Move", motion = motion },
                    ],
                },
            },
        ],
    };

    static Animator CreateModel()
    {
        Animator animator = new SceneObject("Model").AddComponent<Animator>();
        animator.controller = controller;
        return animator;
    }

    /// <summary>
    /// Lets the model run before it is hidden, so that a state is there to restore, and again after
    /// it is shown, so that a wrong restart would become visible. No frame runs between the two
    /// SetActive calls.
    /// </summary>
    static void HideAndShow(Animator model)
    {
        Run(0.25);
        model.sceneObject.SetActive(false);
        model.sceneObject.SetActive(true);
        Run(0.25);
    }

    [Fact]
    public void StateIsRestoredAfterReactivation()
    {
        Animator model = CreateModel();
        SimpleAnimator driver = model.sceneObject.AddComponent<SimpleAnimator>();
        driver.Run();
        HideAndShow(model);
        Assert.True(IsPlaying(driver, 0, "Move"));
        driver.AnimatorPlay("Idle", 0, 0f);
        HideAndShow(model);
        Assert.True(IsPlaying(driver, 0, "Idle"));
    }

    /// <summary>
    /// The controller in the content supports all commands: looping clips play until they are ended, other clips return to idle.
    /// </summary>
    [Fact]
    public void ContentControllerSupportsAllCommands()
    {
        Animator model = CreateModel();
        model.controller = Resources.Load<AnimatorController>(
            "Assets/Content/Actor/Animator/SimpleAnimator/SimpleAnimator.controller"
        );
        // The rows run in order on one driver, and each starts in the state the previous row left.
        // For example, Stand(1) leaves Idle1, so the last Reaction ends in Idle1, while
        // Reaction(3) earlier ended in Idle0. PlayLoopEnd is also sent in Idle0 and Move0, where
        // it must change nothing.
        SimpleAnimator driver = model.sceneObject.AddComponent<SimpleAnimator>();
        (Action Command, string NextState, string FinalState)[] commands =
        [
            (() => driver.Run(1, 0.5f), "Move1", "Move1"),
            (() => driver.Reaction(3), "Reaction3", "Idle0"),
            (() => driver.Conversation(2), "Conversation2", "Conversation2"),
            (driver.PlayLoopEnd, "Conversation2End", "Idle0"),
            (driver.PlayLoopEnd, "Idle0", "Idle0"),
            (() => driver.Run(), "Move0", "Move0"),
            (driver.PlayLoopEnd, "Move0", "Move0"),
            (() => driver.Conversation(), "Conversation0", "Conversation0"),
            (() => driver.Stand(1), "Idle1", "Idle1"),
            (() => driver.Reaction(), "Reaction0", "Idle1"),
        ];
        foreach (var (command, nextState, finalState) in commands)
        {
            command();
            Run(0.25);
            Assert.True(IsPlaying(driver, 0, nextState), nextState);
            // Gives clips that do not loop time to end, so that the state checked after hiding is
            // the final one and not the one just entered.
            Run(3);
            HideAndShow(model);
            Assert.True(IsPlaying(driver, 0, finalState), $"{finalState} after {nextState}");
        }
    }

    [Fact]
    public void CopiesStartLoopsAtDifferentTimes()
    {
        Animator[] models = [CreateModel(), CreateModel()];
        foreach (Animator model in models)
        {
            model.sceneObject.AddComponent<AnimLoopOffset>();
            HideAndShow(model);
        }
        // Compares without a tolerance: any difference in normalized time passes.
        Assert.NotEqual(models[0].GetCurrentState(0).normalizedTime, models[1].GetCurrentState(0).normalizedTime);
    }
}
