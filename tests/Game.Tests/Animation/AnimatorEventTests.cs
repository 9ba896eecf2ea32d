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
                        states = [State("Closed", isLooping: true), State("Open", isLooping: false)],
                        machines =
                        [
                            new()
                            {
                                name = "Lock",
                                states = [State("Locked", isLooping: true)],
                                behaviours = [Behaviour],
                            },
                        ],
                    },
                },
            ],
        };
    }

    static BaseStateBehaviour Behaviour => new();

    static Engine.Animation.State State(string name, bool isLooping) =>
        new()
        {
            name = name,
            motion = new AnimationClip
            {
                name = name,
                length = 0.5f,
                isLooping = isLooping,
            },
            behaviours = [Behaviour],
        };

    [Fact]
    public void ScriptsHearByNamesWhatTheyHaveAskedFor() =>
        WithScripts(() =>
        {
            door.SetActive(true);
            Note began = new(),
                ended = new(),
                entered = new(),
                left = new();
            AnimatorPythonCallback callback = animator.sceneObject.AddComponent<AnimatorPythonCallback>();
            callback.RegisterAnimatorStateChangeCallback(began.Function, ended.Function);
            callback.RegisterAnimatorStateMachineChangeCallback(entered.Function, left.Function);
            callback.InitStateHashs(["Open", "Locked"]);
            callback.InitStateMachineHashs(["Lock"]);
            callback.RegisterStateCallback();
            foreach (string state in (string[])["Open", "Locked", "Closed"])
            {
                Run(0.25);
                animator.Play(state, 0);
            }
            Run(0.25);
            Assert.Equal(("['Open', 'Locked']", "['Open', 'Locked']"), (began.Heard, ended.Heard));
            Assert.Equal(("['Lock']", "['Lock']"), (entered.Heard, left.Heard));

            callback.RegisterAnimatorStateChangeCallback(null, ended.Function);
            animator.Play("Open", 0);
            Run(0.25);
            Assert.Equal("['Open', 'Locked']", began.Heard);
        });

    [Fact]
    public void ALayerGetsOneStateAFrame()
    {
        door.SetActive(true);
        Run(0.1);
        foreach (string state in (string[])["Open", "Closed", "Locked"])
            events.PlayAnim(state, 0, 0f);
        animator.Evaluate(0f);
        Assert.True(animator.IsInState("Open"));
        Frame.Run(Step);
        Assert.True(animator.IsInState("Locked"));
    }

    [Fact]
    public void TheEndOfAClipIsToldToThoseWhoWait()
    {
        var heard = new List<string>();
        events.AutoContinue = true;
        events.AddEndCallBack("Open", () => heard.Add("first"), true);
        events.AddEndCallBack("Open", () => heard.Add("second"), true);
        events.AddEndCallBack("Open", Again, false);
        events.PlayAnim("Open", 0, -1f);
        door.SetActive(true);
        Run(1);
        Assert.Equal(["first", "again"], heard);
        events.PlayAnim("Open", 0, 0f);
        Run(1);
        Assert.Equal(["first", "again", "again"], heard);

        events.AddEndCallBack("Opne", () => heard.Add("misspelt"), true);
        Assert.Equal(3, heard.Count);
        Frame.Run(Step);
        Assert.Equal("misspelt", heard[^1]);

        void Again()
        {
            heard.Add("again");
            events.AddEndCallBack("Open", Again, false);
        }
    }

    [Fact]
    public void OnlyWhatGoesOnIsContinued()
    {
        door.SetActive(true);
        events.AutoContinue = true;
        foreach (var (state, later) in (ReadOnlySpan<(string, string)>)[("Open", "Closed"), ("Locked", "Locked")])
        {
            events.PlayAnim(state, 0, 0f);
            Run(1);
            door.SetActive(false);
            door.SetActive(true);
            Run(0.1);
            Assert.True(animator.IsInState(later), state);
        }
    }

    [Fact]
    public void AModelCanBeSetUpBeforeItIsSwitchedOn()
    {
        door.AddComponent<SimpleAnimator>().AnimatorPlay("Open", 0, 0f);
        door.SetActive(true);
        Run(0.1);
        Assert.True(animator.IsInState("Open"));
    }
}

file static class AnimatorQueries
{
    public static bool IsInState(this Animator animator, string name) =>
        VoskPallad.AnimatorExtension.IsInState(animator, name, 0);
}
