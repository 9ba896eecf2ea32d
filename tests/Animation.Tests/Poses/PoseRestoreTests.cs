using Engine;
using Engine.Animation;
using EngineTests;
using static AnimationTests.TestCharacters;
using Object = Engine.Object;

namespace AnimationTests.Poses;

/// <summary>
/// Tests that an animated object returns to the state that other code set, once no clip animates it any more.
/// </summary>
public class PoseRestoreTests : EngineTest
{
    readonly AnimationClip clip = new();
    readonly Animator animator;
    readonly Transform arm;
    readonly Transform bowString;

    public PoseRestoreTests()
    {
        clip.SetPositions(["arm", "arm/string"], [new(5f, 0f, 0f), new(5f, 0f, 0f)]);
        clip.SetCurve("arm", "", "layer", AnimationCurve.Linear(0f, 4f, 1f, 4f));
        animator = CreateAnimator(CreateController(new State { name = "Empty" }, new State { name = "Action", motion = clip }));
        arm = animator.transform.GetChild(0);
        bowString = new SceneObject("string").transform;
        bowString.SetParent(arm);
    }

    sealed class Element : Transform;

    static (float, int) StateOf(Transform arm) => (arm.localPosition.x, arm.sceneObject.layer);

    void PlayState(string state)
    {
        animator.Play(state);
        animator.Evaluate(0.1f);
    }

    [Fact]
    public void ObjectReturnsToStateSetBetweenActions()
    {
        PlayState("Action");
        PlayState("Empty");
        Assert.Equal((0f, 0), StateOf(arm));
        (arm.localPosition, arm.sceneObject.layer) = (new(2f, 0f, 0f), 7);
        PlayState("Action");
        Assert.Equal((5f, 4), StateOf(arm));
        // Another part of the character has been replaced.
        animator.Rebind();
        animator.Evaluate(0.1f);
        PlayState("Empty");
        Assert.Equal((2f, 7), StateOf(arm));
    }

    /// <summary>
    /// A part that was detached from its character must not be changed any more. For example, a weapon may be thrown or given to
    /// another character.
    /// </summary>
    [Fact]
    public void DetachedObjectIsNotRestored()
    {
        PlayState("Action");
        arm.SetParent(null);
        (arm.localPosition, arm.sceneObject.layer) = (new(9f, 0f, 0f), 7);
        bowString.localPosition = arm.localPosition;
        foreach (string state in (string[])["Empty", "Action"])
        {
            PlayState(state);
            Assert.Equal((9f, 7), StateOf(arm));
            Assert.Equal(9f, bowString.localPosition.x);
        }
        arm.SetParent(animator.transform);
        PlayState("Empty");
        Assert.Equal((0f, 0), StateOf(arm));
        // The root of the character becomes another type of transform, such as an element of a screen.
        animator.sceneObject.AddComponent<Element>();
        PlayState("Action");
        Assert.Equal(5f, StateOf(arm).Item1);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void CopyMadeDuringActionIsRestored(bool usesController)
    {
        if (usesController)
            PlayState("Action");
        else
        {
            // Timelines add their poses in this way.
            animator.controller = null;
            animator.poseModifier = pose => pose.Add(clip, 0, 1f);
            animator.Evaluate(0.1f);
        }
        Animator copy = Object.Instantiate(animator);
        Transform copiedArm = copy.transform.GetChild(0);
        // A stopped animator keeps the pose of that moment.
        copy.Stop();
        Frame.Run(0.1);
        Assert.Equal((5f, 4), StateOf(copiedArm));
        copy.Evaluate(0.1f);
        Assert.Equal((0f, 0), StateOf(copiedArm));
        Assert.Equal((5f, 4), StateOf(arm));
    }
}
