/*
 * Drives the AnimationTest component through its on-screen buttons and counts the copies of a
 * prototype figure that it creates. Press finds a button by its label, invokes it and runs a
 * frame, and FindCopies then collects the clones in the scene. The presses build on each other,
 * because crowd size, mesh detail and model carry over from one to the next.
 */
using Engine;
using Engine.UI;

namespace GameTests.World;

/// <summary>Tests the buttons with which the performance of crowds is measured.</summary>
public sealed class AnimationTestTests : UITest
{
    readonly SceneObject character;
    readonly Mesh fullMesh;

    public AnimationTestTests()
    {
        // The 1200 vertices exceed the largest limit of 1000, so every detail step has something
        // to cut. Each run of three vertices forms one triangle.
        Vector3[] vertices = [.. Enumerable.Range(0, 1200).Select(i => new Vector3(i, i % 3, 0f))];
        character = new("figure");
        fullMesh = new() { vertices = vertices, triangles = [.. Enumerable.Range(0, vertices.Length)] };
        character.AddComponent<SkinnedMeshRenderer>().sharedMesh = fullMesh;
    }

    /// <summary>
    /// Single throws if no button or more than one has this text, so a wrong label fails the test
    /// here.
    /// </summary>
    static void Press(string text)
    {
        Button button = SceneObject
            .FindComponents<Button>()
            .Single(button => button.sceneObject.GetComponentInChildren<Label>()!.text == text);
        button.onClick.Invoke();
        Frame.Run(0.01);
    }

    /// <summary>
    /// Instantiate appends "(Clone)" to the name, which keeps the prototype itself out of the
    /// result.
    /// </summary>
    static SkinnedMeshRenderer[] FindCopies() =>
        [.. SceneObject.FindComponents<SkinnedMeshRenderer>().Where(renderer => renderer.name == "figure(Clone)")];

    [Fact]
    public void ButtonsChangeCrowdSizeAndMeshDetail()
    {
        AnimationTest test = new SceneObject("test").AddComponent<AnimationTest>();
        test.protos = [character, new("other")];
        Frame.Run(0.01);
        Press("Inc");
        Assert.Equal(50, FindCopies().Length);
        foreach (int limit in (int[])[1000, 500, 300, 200, 100])
        {
            Press("simple mesh");
            // All copies share one reduced mesh. Its index count is rounded down to whole
            // triangles: a limit of 500 leaves 500 / 3 * 3 = 498 indices.
            Mesh simplifiedMesh = Assert.Single(FindCopies().Select(renderer => renderer.sharedMesh!).Distinct());
            Assert.Equal((limit, limit / 3 * 3), (simplifiedMesh.vertexCount, simplifiedMesh.triangles.Length));
        }
        // The sixth press wraps around to the full mesh.
        Press("simple mesh");
        Assert.All(FindCopies(), renderer => Assert.Same(fullMesh, renderer.sharedMesh));
        Press("Dec");
        Assert.Equal(40, FindCopies().Length);
        Press("ChangeModel 1");
        Assert.Empty(FindCopies());
        Press("Dec");
    }
}
