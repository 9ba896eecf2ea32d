using Engine;
using Engine.Animation;
using EngineTests;
using static AnimationTests.Figures;
using Object = Engine.Object;

namespace AnimationTests.Poses;

/// <summary>
/// Tests that an animated object returns to the state that other code set, once no clip animates it any more.
/// </summary>
public class RestTests : EngineTest
{
    readonly AnimationClip clip = new();
    readonly Animator figure;
    readonly Transform arm;
    readonly Transform part;

    public RestTests()
    {
        clip.SetPositions(["arm", "arm/string"], [new(5f, 0f, 0f), new(5f, 0f, 0f)]);
        clip.SetCurve("arm", "", "layer", AnimationCurve.Linear(0f, 4f, 1f, 4f));
        figure = Make(Controller(new State { name = "Empty" }, new State { name = "Action", motion = clip }));
        arm = figure.transform.GetChild(0);
        part = new SceneObject("string").transform;
        part.SetParent(arm);
    }

    sealed class Element : Transform;

    static (float, int) Now(Transform arm) => (arm.localPosition.x, arm.sceneObject.layer);

    void Play(string state)
    {
        figure.Play(state);
        figure.Evaluate(0.1f);
    }

    [Fact]
    public void ToWhereOthersHavePutItSinceTheLastOne()
    {
        Play("Action");
        Play("Empty");
        Assert.Equal((0f, 0), Now(arm));
        (arm.localPosition, arm.sceneObject.layer) = (new(2f, 0f, 0f), 7);
        Play("Action");
        Assert.Equal((5f, 4), Now(arm));
        // Another part of the character has been replaced.
        figure.Rebind();
        figure.Evaluate(0.1f);
        Play("Empty");
        Assert.Equal((2f, 7), Now(arm));
    }

    /// <summary>Parts may be thrown or given to another character, such as a bow with its string.</summary>
    [Fact]
    public void ButNotWhatHasLeftTheFigure()
    {
        Play("Action");
        arm.SetParent(null);
        (arm.localPosition, arm.sceneObject.layer) = (new(9f, 0f, 0f), 7);
        part.localPosition = arm.localPosition;
        foreach (string state in (string[])["Empty", "Action"])
        {
            Play(state);
            Assert.Equal((9f, 7), Now(arm));
            Assert.Equal(9f, part.localPosition.x);
        }
        arm.SetParent(figure.transform);
        Play("Empty");
        Assert.Equal((0f, 0), Now(arm));
        // The root of the character becomes another type of transform, such as an element of a screen.
        figure.sceneObject.AddComponent<Element>();
        Play("Action");
        Assert.Equal(5f, Now(arm).Item1);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void AlsoOnACopyThatWasMadeInTheMiddleOfIt(bool isByController)
    {
        if (isByController)
            Play("Action");
        else
        {
            // Timelines add their poses in this way.
            figure.controller = null;
            figure.over = pose => pose.Add(clip, 0, 1f);
            figure.Evaluate(0.1f);
        }
        Animator copy = Object.Instantiate(figure);
        Transform own = copy.transform.GetChild(0);
        // A stopped animator keeps the pose of that moment.
        copy.Stop();
        Frame.Run(0.1);
        Assert.Equal((5f, 4), Now(own));
        copy.Evaluate(0.1f);
        Assert.Equal((0f, 0), Now(own));
        Assert.Equal((5f, 4), Now(arm));
    }
}
