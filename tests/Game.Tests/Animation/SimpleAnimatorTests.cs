using Engine;
using Engine.Animation;
using VoskEngine;

namespace GameTests.Animation;

/// <summary>Models that do not fight are hidden and come back, as those of a map do during a fight.</summary>
public sealed class SimpleAnimatorTests : CharacterTest
{
    static readonly AnimationClip motion = new() { length = 1f, isLooping = true };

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

    static Animator Model()
    {
        var animator = new SceneObject("Model").AddComponent<Animator>();
        animator.controller = controller;
        return animator;
    }

    static void HideAndShow(Animator model)
    {
        Run(0.25);
        model.sceneObject.SetActive(false);
        model.sceneObject.SetActive(true);
        Run(0.25);
    }

    [Fact]
    public void WhoeverWasOnTheWayStillIs()
    {
        Animator model = Model();
        var driver = model.sceneObject.AddComponent<SimpleAnimator>();
        driver.Run();
        HideAndShow(model);
        Assert.True(Plays(driver, 0, "Move"));
        driver.AnimatorPlay("Idle", 0, 0f);
        HideAndShow(model);
        Assert.True(Plays(driver, 0, "Idle"));
    }

    [Fact]
    public void CopiesDoNotGetInStep()
    {
        Animator[] models = [Model(), Model()];
        foreach (Animator model in models)
        {
            model.sceneObject.AddComponent<AnimLoopOffset>();
            HideAndShow(model);
        }
        Assert.NotEqual(models[0].GetCurrentState(0).normalizedTime, models[1].GetCurrentState(0).normalizedTime);
    }
}
