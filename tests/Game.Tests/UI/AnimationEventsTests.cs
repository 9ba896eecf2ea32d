/*
 * Checks that a die's label changes to random numbers after set_anim_start and keeps the given
 * result after set_result and show_result, until the next roll.
 */
using Engine;
using Engine.UI;
using EngineTests;

namespace GameTests;

public sealed class AnimationEventsTests : EngineTest
{
    [Fact]
    public void DiceShowsRandomValuesUntilResultIsSet()
    {
        Transform parent = new SceneObject("Die").transform;
        AnimationEvents die = parent.sceneObject.AddComponent<AnimationEvents>();
        // Each new object becomes the parent of the next, which gives the path
        // Die/dice_normal/dice/value to the label.
        foreach (string name in new[] { "dice_normal", "dice" })
        {
            Transform child = new SceneObject(name).transform;
            child.SetParent(parent);
            parent = child;
        }
        Label value = new SceneObject("value").AddComponent<Label>();
        value.transform.SetParent(parent);

        Frame.Run(0.1);
        Assert.Equal("", value.text);
        die.set_anim_start();
        Frame.Run(0.1);
        Assert.InRange(int.Parse(value.text), 0, 19);
        // The result is a word, so it cannot be confused with one of the random numbers.
        die.set_result("twenty");
        die.show_result();
        Frame.Run(0.1);
        Assert.Equal("twenty", value.text);
        // The same die can be rolled again.
        die.set_anim_start();
        Frame.Run(0.1);
        Assert.NotEqual("twenty", value.text);
    }
}
