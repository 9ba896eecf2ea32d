/*
 * Drives a small door controller and checks which callbacks reach scripts and C# code, and when.
 * The constructor leaves the door inactive, so a test can register callbacks or choose a state
 * before it calls SetActive. Time passes through Run or Frame.Run, and state changes and end
 * callbacks take effect there. The states are Closed, where the animator starts, Open, which does
 * not loop, and Locked inside the machine Lock.
 */
using Engine;
using VoskEngine;

namespace GameTests.Animation;

/// <summary>Tests the callbacks of an animator to scripts.</summary>
public sealed class AnimatorEventTests : CharacterTest
{
    readonly SceneObject door;
    readonly AnimatorEventExpand events;
    readonly Animator animator;

    /// <summary>
    /// Creates an inactive door whose animator has three states, one of them in a sub-state machine. Each clip lasts half a
    /// second.
    /// </summary>
    public AnimatorEventTests()
    {
        door = new("Door", active: false);
        events = door.AddComponent<AnimatorEventExpand>();
        animator = door.AddComponent<Animator>();
        animator.controller = new AnimatorController
        {
            layers =
            [
                new()
                {
                    name = "Base Layer",
                    machine = new()
                    {
                        states = [CreateState("Closed", isLooping: true), CreateState("Open", isLooping: false)],
                        machines =
                        [
                            new()
                            {
                                name = "Lock",
                                states = [CreateState("Locked", isLooping: true)],
                                behaviours = [CreateBehaviour],
                            },
                        ],
                    },
                },
            ],
        };
    }

    /// <summary>
    /// Creates a new behaviour on each access, so no two states or machines share an instance.
    /// </summary>
    static BaseStateBehaviour CreateBehaviour => new();

    static Engine.Animation.State CreateState(string name, bool isLooping) =>
        new()
        {
            name = name,
            motion = new AnimationClip
            {
                name = name,
                length = 0.5f,
                isLooping = isLooping,
            },
            behaviours = [CreateBehaviour],
        };

    [Fact]
    public void RegisteredStateCallbacksReceiveStateNames() =>
        RunWithPython(() =>
        {
            door.SetActive(true);
            ScriptCallback stateEntered = new(),
                stateExited = new(),
                machineEntered = new(),
                machineExited = new();
            AnimatorPythonCallback callback = animator.sceneObject.AddComponent<AnimatorPythonCallback>();
            callback.RegisterAnimatorStateChangeCallback(stateEntered.Function, stateExited.Function);
            callback.RegisterAnimatorStateMachineChangeCallback(machineEntered.Function, machineExited.Function);
            // Closed is left out on purpose: the test passes through it at the start and at the
            // end, and it must not show up in the recorded names.
            callback.InitStateHashs(["Open", "Locked"]);
            callback.InitStateMachineHashs(["Lock"]);
            callback.RegisterStateCallback();
            // The path is Closed, Open, Locked, Closed. Open and Locked are thus entered and left
            // once each, and Lock is entered with Locked and left with the return to Closed.
            foreach (string state in (string[])["Open", "Locked", "Closed"])
            {
                Run(0.25);
                animator.Play(state, 0);
            }
            Run(0.25);
            Assert.Equal(
                ("['Open', 'Locked']", "['Open', 'Locked']"),
                (stateEntered.ReceivedArguments, stateExited.ReceivedArguments)
            );
            Assert.Equal(("['Lock']", "['Lock']"), (machineEntered.ReceivedArguments, machineExited.ReceivedArguments));

            // A null function removes the callback for entering, so the next change to Open must
            // not extend the list.
            callback.RegisterAnimatorStateChangeCallback(null, stateExited.Function);
            animator.Play("Open", 0);
            Run(0.25);
            Assert.Equal("['Open', 'Locked']", stateEntered.ReceivedArguments);
        });

    [Fact]
    public void LayerChangesStateOncePerFrame()
    {
        door.SetActive(true);
        Run(0.1);
        // Three requests arrive within one frame. The first takes effect in the evaluation, Closed
        // is replaced by the later request for Locked, and Locked has to wait for the next frame.
        foreach (string state in (string[])["Open", "Closed", "Locked"])
            events.PlayAnim(state, 0, 0f);
        animator.Evaluate(0f);
        Assert.True(animator.IsInState("Open"));
        Frame.Run(Step);
        Assert.True(animator.IsInState("Locked"));
    }

    [Fact]
    public void EndCallbacksAreInvokedWhenClipEnds()
    {
        var calls = new List<string>();
        events.AutoContinue = true;
        // The last argument decides what happens if the state already has a callback. With true,
        // "second" is dropped because "first" is registered; with false, RegisterAgain is added
        // beside it.
        events.AddEndCallBack("Open", () => calls.Add("first"), true);
        events.AddEndCallBack("Open", () => calls.Add("second"), true);
        events.AddEndCallBack("Open", RegisterAgain, false);
        // The door is still inactive, so the state has to be remembered until the activation in
        // the next line.
        events.PlayAnim("Open", 0, -1f);
        door.SetActive(true);
        Run(1);
        Assert.Equal(["first", "again"], calls);
        events.PlayAnim("Open", 0, 0f);
        Run(1);
        // A callback is used up by its call. "first" is therefore missing from the second round,
        // while RegisterAgain has registered itself anew.
        Assert.Equal(["first", "again", "again"], calls);

        // No state has this name, so there is no clip end to wait for. The callback is not called
        // during the registration but in the next frame, so a script that waits for it does not
        // hang.
        events.AddEndCallBack("Opne", () => calls.Add("misspelt"), true);
        Assert.Equal(3, calls.Count);
        Frame.Run(Step);
        Assert.Equal("misspelt", calls[^1]);

        void RegisterAgain()
        {
            calls.Add("again");
            // Registers during the invocation of the callbacks. The new entry must wait for the
            // next end of the clip, or the calls would never stop.
            events.AddEndCallBack("Open", RegisterAgain, false);
        }
    }

    [Fact]
    public void OnlyLoopingStateContinuesAfterReactivation()
    {
        door.SetActive(true);
        events.AutoContinue = true;
        // Open does not loop, so the animator falls back to its initial state Closed after
        // reactivation. Locked loops and is resumed.
        foreach (var (state, expectedState) in (ReadOnlySpan<(string, string)>)[("Open", "Closed"), ("Locked", "Locked")])
        {
            events.PlayAnim(state, 0, 0f);
            Run(1);
            door.SetActive(false);
            door.SetActive(true);
            Run(0.1);
            Assert.True(animator.IsInState(expectedState), state);
        }
    }

    [Fact]
    public void StateSetOnInactiveModelPlaysAfterActivation()
    {
        door.AddComponent<SimpleAnimator>().AnimatorPlay("Open", 0, 0f);
        door.SetActive(true);
        Run(0.1);
        Assert.True(animator.IsInState("Open"));
    }
}

/// <summary>
/// Fixes the layer at 0, the one layer that the door's controller has.
/// </summary>
file static class AnimatorQueries
{
    public static bool IsInState(this Animator animator, string name) =>
        VoskPallad.AnimatorExtension.IsInState(animator, name, 0);
}
