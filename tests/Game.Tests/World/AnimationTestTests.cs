using Engine;
using Engine.UI;

namespace GameTests.World;

/// <summary>Tests the buttons with which the performance of crowds is measured.</summary>
public sealed class AnimationTestTests : UITest
{
    readonly SceneObject figure;
    readonly Mesh whole;

    public AnimationTestTests()
    {
        Vector3[] corners = [.. Enumerable.Range(0, 1200).Select(i => new Vector3(i, i % 3, 0f))];
        figure = new("figure");
        whole = new() { vertices = corners, triangles = [.. Enumerable.Range(0, corners.Length)] };
        figure.AddComponent<SkinnedMeshRenderer>().sharedMesh = whole;
    }

    static void Press(string text)
    {
        Button button = SceneObject
            .FindComponents<Button>()
            .Single(button => button.sceneObject.GetComponentInChildren<Label>()!.text == text);
        button.onClick.Invoke();
        Frame.Run(0.01);
    }

    static SkinnedMeshRenderer[] Figures() =>
        [.. SceneObject.FindComponents<SkinnedMeshRenderer>().Where(shown => shown.name == "figure(Clone)")];

    [Fact]
    public void FiguresComeAndGoAndLoseVertices()
    {
        AnimationTest test = new SceneObject("test").AddComponent<AnimationTest>();
        test.protos = [figure, new("other")];
        Frame.Run(0.01);
        Press("Inc");
        Assert.Equal(50, Figures().Length);
        foreach (int limit in (int[])[1000, 500, 300, 200, 100])
        {
            Press("simple mesh");
            Mesh cut = Assert.Single(Figures().Select(shown => shown.sharedMesh!).Distinct());
            Assert.Equal((limit, limit / 3 * 3), (cut.vertexCount, cut.triangles.Length));
        }
        Press("simple mesh");
        Assert.All(Figures(), shown => Assert.Same(whole, shown.sharedMesh));
        Press("Dec");
        Assert.Equal(40, Figures().Length);
        Press("ChangeModel 1");
        Assert.Empty(Figures());
        Press("Dec");
    }
}
