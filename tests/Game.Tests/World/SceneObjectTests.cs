/*
 * Checks name searches, layers, colours, placement and the head marker of scene objects on a small
 * tree. The constructor builds the tree anew for each case, as xUnit creates a new instance every
 * time, so a test may destroy, hide or scale parts of it. Tree assembles the hierarchy, and Path
 * turns a found transform into its path from the root, which tells nodes with the same name apart.
 */
using Engine;
using EngineTests;
using VoskPallad;

namespace GameTests.World;

/// <summary>Tests the extension methods of scene objects.</summary>
public sealed class SceneObjectTests : EngineTest
{
    readonly SceneObject figure;

    /// <summary>
    /// The two hands tell the searches apart: the right one is two levels down and the left one
    /// three, but the left branch comes first.
    /// </summary>
    public SceneObjectTests() =>
        figure = Tree("figure", Tree("left", Tree("arm", Tree("hand"))), Tree("right", Tree("hand"), Tree("foot")));

    static SceneObject Tree(string name, params SceneObject[] below)
    {
        var made = new SceneObject(name);
        // Children are attached in argument order, on which the result of the depth-first search
        // depends.
        foreach (SceneObject child in below)
            child.transform.SetParent(made.transform, false);
        return made;
    }

    [Fact]
    public void BonesAreFoundNearestFirstOrBranchByBranch()
    {
        Assert.Equal("figure/right/hand", Path(figure.GetBoneTransform("hand")));
        Assert.Equal("figure/left/arm/hand", Path(figure.FindBoneInChildrenDFS("hand")));
        // The breadth-first search includes the figure itself, while the depth-first search begins
        // with its children.
        Assert.Same(figure.transform, figure.GetBoneTransform("figure"));
        Assert.Null(figure.FindBoneInChildrenDFS("figure"));
        Assert.Null(figure.GetBoneTransform("Hand"));
        // Objects that are destroyed in this frame are ignored, because they would destroy anything that is attached to them.
        Engine.Object.Destroy(figure.transform.Find("right")!.sceneObject);
        // No frame has run since Destroy, so the nearer hand has to be skipped because of its
        // pending destruction.
        Assert.Equal("figure/left/arm/hand", Path(figure.GetBoneTransform("hand")));
    }

    /// <summary>
    /// A path may leave out levels: left/hand matches although arm lies between them, while
    /// arm/foot fails because foot is in the other branch.
    /// </summary>
    [Theory]
    [InlineData("hand", "figure/right/hand")]
    [InlineData("left/hand", "figure/left/arm/hand")]
    [InlineData("arm/foot", null)]
    [InlineData(".", "figure")]
    [InlineData("", null)]
    public void NodesAreFoundByNamesAndPaths(string id, string? found)
    {
        Assert.Equal(found, Path(NodeExtend.FindChild(figure.transform, id, false, true)));
        figure.transform.Find("right")!.sceneObject.SetActive(false);
        // Hiding the right branch changes only the result that lay in it; the search then falls
        // back to the left hand.
        string? visible = found == "figure/right/hand" ? "figure/left/arm/hand" : found;
        Assert.Equal(visible, Path(NodeExtend.FindChild(figure.transform, id, true, false)));
    }

    [Fact]
    public void AFigureGetsOneMarkerOverItsHead()
    {
        var large = new SceneObject("large");
        large.transform.localScale = new(2f, 2f, 2f);
        figure.transform.SetParent(large.transform);
        figure.transform.position = new(2f, 5f, 3f);
        figure.SetGameObjectScaleAndUIHead(Vector3.one, 0.1f);
        // Without a collider there is no height to place the marker at, so none is created.
        Assert.Null(figure.GetBoneTransform("ui_head"));
        figure.AddComponent<BoxCollider>().size = new(1f, 2f, 1f);
        for (int i = 0; i < 2; i++)
            figure.SetGameObjectScaleAndUIHead(new(3f, 3f, 3f), 0.1f);
        // These are left, right and a single marker, although the method ran twice with a
        // collider.
        Assert.Equal(3, figure.transform.childCount);
        // The height is 5 for the position, plus 2 * 3 * 2 = 12 for the collider's full height
        // under both scales, plus 0.1, which is not scaled.
        AssertNear(new(2f, 17.1f, 3f), figure.GetBoneTransform("ui_head")!.position);
    }

    /// <summary>The model may be loaded while the character still grows from a size of 0.</summary>
    [Theory]
    [InlineData(0f)]
    [InlineData(0.01f)]
    public void TheMarkerOfAGrowingFigureIsOverItsHeadInTheEnd(float size)
    {
        figure.AddComponent<BoxCollider>().size = new(1f, 2f, 1f);
        figure.SetGameObjectScaleAndUIHead(Vector3.one * size, 0.1f);
        figure.transform.localScale = Vector3.one;
        // An offset converted to local units at size 0.01 would be 0.1 / 0.01 = 10 and end far
        // above 2.1; at size 0 the division has no usable result.
        AssertNear(new(0f, 2.1f, 0f), figure.GetBoneTransform("ui_head")!.position);
    }

    [Fact]
    public void LayersAreSetAndGoBack()
    {
        SceneObject left = figure.transform.Find("left")!.sceneObject;
        SceneObject arm = left.transform.Find("arm")!.sceneObject;
        SceneObject right = figure.transform.Find("right")!.sceneObject;
        (left.layer, right.tag) = (16, "Effect");
        figure.RecordGameObjectLayer(false);
        figure.SetLayerRecursively(7, "Effect");
        // The left node keeps layer 16 although its child arm changes, and the right node is left
        // out because of its tag.
        Assert.Equal([7, 16, 7, 0], [figure.layer, left.layer, arm.layer, right.layer]);
        // A second recording with false must not replace the first one, or the reset below would
        // restore 7.
        figure.RecordGameObjectLayer(false);
        var (coat, glow) = (new SceneObject("coat") { layer = 7 }, new SceneObject("glow") { layer = 5 });
        coat.transform.SetParent(figure.transform);
        glow.transform.SetParent(coat.transform);
        figure.ResetGameObjectLayer();
        Assert.Equal([0, 16, 0, 0], [figure.layer, left.layer, arm.layer, right.layer]);
        // The coat was added after the recording with the temporary layer 7, so it gets the
        // figure's 0. The glow has a layer of its own and keeps it.
        Assert.Equal([0, 5], [coat.layer, glow.layer]);
        figure.layer = 3;
        // With true, the new layer 3 replaces the recorded 0.
        figure.RecordGameObjectLayer(true);
        figure.layer = 4;
        figure.ResetGameObjectLayer();
        Assert.Equal(3, figure.layer);
    }

    /// <summary>
    /// Each digit of the short form is doubled, so 8 becomes 0x88. Text that has no # and is no
    /// colour name gives white, not the transparent black of the receiver.
    /// </summary>
    [Theory]
    [InlineData("#f008", 1f, 0f, 0f, 0x88)]
    [InlineData("#FF0000", 1f, 0f, 0f, 0xFF)]
    [InlineData("red", 1f, 0f, 0f, 0xFF)]
    [InlineData("f008", 1f, 1f, 1f, 0xFF)]
    public void ColoursAreReadAsLabelsReadThem(string text, float r, float g, float b, int alpha) =>
        Assert.Equal(new Color(r, g, b, alpha / 255f), default(Color).HexColor(text));

    [Fact]
    public void NumbersPlaceAnObjectAsVectorsDo()
    {
        Transform at = figure.transform;
        Vector3 value = new(1f, 2f, 3f);
        figure.SetGameObjectPos(1f, 2f, 3f);
        figure.SetGameObjectScale(1f, 2f, 3f);
        figure.SetGameObjectRotation(1f, 2f, 3f);
        Assert.All([at.position, at.localScale, at.eulerAngles], seen => AssertNear(value, seen));
        figure.SetGameObjectDir(1f, 2f, 3f);
        // The forward vector has length 1, so it is stretched to the length of the input before
        // the comparison.
        AssertNear(value, at.forward * value.magnitude);
    }

    [Fact]
    public void AZeroVectorIsNoDirection()
    {
        // Starting from a direction other than the default one shows that the zero vector keeps
        // the rotation instead of resetting it.
        figure.SetGameObjectDir(1f, 0f, 0f);
        figure.SetGameObjectDir(0f, 0f, 0f);
        AssertNear(Vector3.right, figure.transform.forward);
    }

    static string? Path(Transform? found) => found?.sceneObject.GetRootPath();
}
