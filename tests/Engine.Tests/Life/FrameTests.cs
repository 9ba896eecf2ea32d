using Engine;
using EngineTests.Objects;

namespace EngineTests.Life;

public class FrameTests : EngineTest
{
    [Fact]
    public void LayersHaveTheirPlacesInTheFrame()
    {
        var order = new List<string>();
        Witness witness = new SceneObject("o").AddComponent<Witness>();
        witness.reaction = order.Add;
        (FramePlace Place, string Name)[] places =
        [
            (Frame.Present, "present"),
            (Frame.Rendering, "draw"),
            (Frame.UIMeshes, "meshes"),
            (Frame.UILayout, "layout"),
            (Frame.Animation, "animate"),
            (Frame.Tweens, "tween"),
            (Frame.UIInput, "input"),
        ];
        var steps = places.Select(place => (place.Place, Step: (Action)(() => order.Add(place.Name)))).ToList();
        Action first = () => order.Add("first");
        foreach (var (place, step) in steps)
            place.Add(step);
        Frame.Rendering.Add(first, order: -1);
        Frame.Run(0.0);
        Assert.Equal("input start update tween animate late layout meshes first draw present", string.Join(" ", order));

        foreach (var (place, step) in steps)
            place.Remove(step);
        Frame.Rendering.Remove(first);
        order.Clear();
        Frame.Run(0.0);
        Assert.Equal("update late", string.Join(" ", order));
        witness.reaction = null;
    }
}
