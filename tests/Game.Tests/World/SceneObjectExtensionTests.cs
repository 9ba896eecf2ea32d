/*
 * Exercises the extension methods of scene objects on a small skeleton: finding bones and nodes,
 * placing a head marker, changing and restoring layers, parsing colors and setting the transform.
 * The constructor builds the same tree for each test, with two objects called "hand" at different
 * depths, so the object that is found reveals the search order. Results of searches are compared
 * as paths from the root, which tells the two hands apart.
 */
using Engine;
using EngineTests;
using VoskPallad;

namespace GameTests.World;

/// <summary>Tests the extension methods of scene objects.</summary>
public sealed class SceneObjectExtensionTests : EngineTest
{
    readonly SceneObject character;

    public SceneObjectExtensionTests() =>
        character = CreateTree(
            "figure",
            CreateTree("left", CreateTree("arm", CreateTree("hand"))),
            CreateTree("right", CreateTree("hand"), CreateTree("foot"))
        );

    static SceneObject CreateTree(string name, params SceneObject[] children)
    {
        // Children are created before their parent, since they are arguments of the call, and are
        // attached here with their local pose unchanged.
        var sceneObject = new SceneObject(name);
        foreach (SceneObject child in children)
            child.transform.SetParent(sceneObject.transform, false);
        return sceneObject;
    }

    [Fact]
    public void BonesAreFoundBreadthFirstOrDepthFirst()
    {
        // The right hand is two levels below the root and the left one three. Searching level by
        // level finds the right one first, while going down the first branch finds the left one.
        Assert.Equal("figure/right/hand", PathOf(character.GetBoneTransform("hand")));
        Assert.Equal("figure/left/arm/hand", PathOf(character.FindBoneInChildrenDFS("hand")));
        Assert.Same(character.transform, character.GetBoneTransform("figure"));
        // Unlike GetBoneTransform, the depth-first search does not consider the object it starts
        // from.
        Assert.Null(character.FindBoneInChildrenDFS("figure"));
        Assert.Null(character.GetBoneTransform("Hand"));
        // Objects that are destroyed in this frame are ignored, because they would destroy anything that is attached to them.
        Engine.Object.Destroy(character.transform.Find("right")!.sceneObject);
        // No frame has run since the call to Destroy, so the right branch is still attached and
        // has to be skipped by the search itself.
        Assert.Equal("figure/left/arm/hand", PathOf(character.GetBoneTransform("hand")));
    }

    /// <summary>
    /// Each part of a path may lie at any depth below the previous one, so "left/hand" is found
    /// although "arm" is between them. The foot is not below the arm, a dot means the start itself,
    /// and an empty id finds nothing.
    /// </summary>
    [Theory]
    [InlineData("hand", "figure/right/hand")]
    [InlineData("left/hand", "figure/left/arm/hand")]
    [InlineData("arm/foot", null)]
    [InlineData(".", "figure")]
    [InlineData("", null)]
    public void NodesAreFoundByNameOrPath(string id, string? expectedPath)
    {
        Assert.Equal(expectedPath, PathOf(NodeExtend.FindChild(character.transform, id, false, true)));
        character.transform.Find("right")!.sceneObject.SetActive(false);
        // With the right branch inactive and the two flags swapped, a search for "hand" has to
        // move on to the left one. The other expected paths do not lead through that branch.
        string? expectedVisiblePath = expectedPath == "figure/right/hand" ? "figure/left/arm/hand" : expectedPath;
        Assert.Equal(expectedVisiblePath, PathOf(NodeExtend.FindChild(character.transform, id, true, false)));
    }

    [Fact]
    public void CharacterHasOneHeadMarker()
    {
        var scaledParent = new SceneObject("large");
        scaledParent.transform.localScale = new(2f, 2f, 2f);
        character.transform.SetParent(scaledParent.transform);
        character.transform.position = new(2f, 5f, 3f);
        // Without a collider there is no height to place a marker at, so none is created.
        character.SetGameObjectScaleAndUIHead(Vector3.one, 0.1f);
        Assert.Null(character.GetBoneTransform("ui_head"));
        character.AddComponent<BoxCollider>().size = new(1f, 2f, 1f);
        for (int i = 0; i < 2; i++)
            character.SetGameObjectScaleAndUIHead(new(3f, 3f, 3f), 0.1f);
        // The two calls must share one marker: the children are "left", "right" and "ui_head".
        Assert.Equal(3, character.transform.childCount);
        // The world scale is 2 * 3 = 6, so the collider is 12 units high. The margin of 0.1 is not
        // scaled, which gives 5 + 12 + 0.1 = 17.1.
        AssertNear(new(2f, 17.1f, 3f), character.GetBoneTransform("ui_head")!.position);
    }

    /// <summary>The model may be loaded while the character still grows from a size of 0.</summary>
    [Theory]
    [InlineData(0f)]
    [InlineData(0.01f)]
    public void HeadMarkerIsCorrectAfterCharacterGrows(float size)
    {
        character.AddComponent<BoxCollider>().size = new(1f, 2f, 1f);
        character.SetGameObjectScaleAndUIHead(Vector3.one * size, 0.1f);
        // The marker is placed while the character is tiny and checked at full size, where 2 + 0.1
        // is expected. A margin divided by the scale of 0.01 would end up at 2 + 10 = 12 instead.
        character.transform.localScale = Vector3.one;
        AssertNear(new(0f, 2.1f, 0f), character.GetBoneTransform("ui_head")!.position);
    }

    [Fact]
    public void LayersAreSetRecursivelyAndRestored()
    {
        SceneObject left = character.transform.Find("left")!.sceneObject;
        SceneObject arm = left.transform.Find("arm")!.sceneObject;
        SceneObject right = character.transform.Find("right")!.sceneObject;
        (left.layer, right.tag) = (16, "Effect");
        character.RecordGameObjectLayer(false);
        // The left branch keeps its special layer 16 while the arm below it is changed, and the
        // right one is spared because of its tag.
        character.SetLayerRecursively(7, "Effect");
        Assert.Equal([7, 16, 7, 0], [character.layer, left.layer, arm.layer, right.layer]);
        // Recording again without force must not replace the original layers by the temporary 7,
        // or the reset below would have no effect.
        character.RecordGameObjectLayer(false);
        // These two are attached after the layers were recorded. The coat has the temporary layer
        // and is reset to 0 with the character, while the glow keeps its own layer 5.
        var (coat, glow) = (new SceneObject("coat") { layer = 7 }, new SceneObject("glow") { layer = 5 });
        coat.transform.SetParent(character.transform);
        glow.transform.SetParent(coat.transform);
        character.ResetGameObjectLayer();
        Assert.Equal([0, 16, 0, 0], [character.layer, left.layer, arm.layer, right.layer]);
        Assert.Equal([0, 5], [coat.layer, glow.layer]);
        character.layer = 3;
        // Passing true replaces the existing record, so the reset returns to 3 and not to the
        // earlier 0.
        character.RecordGameObjectLayer(true);
        character.layer = 4;
        character.ResetGameObjectLayer();
        Assert.Equal(3, character.layer);
    }

    /// <summary>
    /// Short notation doubles each digit, so 8 becomes 0x88, and a missing alpha means opaque. Text
    /// that is neither a color name nor starts with # results in white.
    /// </summary>
    [Theory]
    [InlineData("#f008", 1f, 0f, 0f, 0x88)]
    [InlineData("#FF0000", 1f, 0f, 0f, 0xFF)]
    [InlineData("red", 1f, 0f, 0f, 0xFF)]
    [InlineData("f008", 1f, 1f, 1f, 0xFF)]
    public void HexColorParsesLabelColorFormats(string text, float r, float g, float b, int alpha) =>
        Assert.Equal(new Color(r, g, b, alpha / 255f), default(Color).HexColor(text));

    [Fact]
    public void TransformCanBeSetByComponents()
    {
        Transform transform = character.transform;
        Vector3 value = new(1f, 2f, 3f);
        character.SetGameObjectPos(1f, 2f, 3f);
        character.SetGameObjectScale(1f, 2f, 3f);
        character.SetGameObjectRotation(1f, 2f, 3f);
        Assert.All([transform.position, transform.localScale, transform.eulerAngles], actual => AssertNear(value, actual));
        character.SetGameObjectDir(1f, 2f, 3f);
        // The forward vector has length 1, so it is scaled by the length of the input before the
        // comparison.
        AssertNear(value, transform.forward * value.magnitude);
    }

    [Fact]
    public void ZeroDirectionIsIgnored()
    {
        // A first valid direction makes the check meaningful: the zero vector must keep this
        // heading and not restore the default one.
        character.SetGameObjectDir(1f, 0f, 0f);
        character.SetGameObjectDir(0f, 0f, 0f);
        AssertNear(Vector3.right, character.transform.forward);
    }

    /// <summary>
    /// A missing transform yields null, so failed searches can be compared directly with an
    /// expected path of null.
    /// </summary>
    static string? PathOf(Transform? transform) => transform?.sceneObject.GetRootPath();
}
