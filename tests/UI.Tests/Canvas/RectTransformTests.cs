/*
 * Checks how the rectangle and position of an element follow from its anchors, pivot, offsets and
 * parent. The constructor builds a parent of 400 x 200 units with a child for each test, and the
 * tests change one side and read the result on the other. With the centered pivot, the parent's
 * own coordinates run from (-200, -100) to (200, 100), which most expected values are based on.
 */
using Engine;
using Engine.UI;
using EngineTests;

namespace UITests;

public sealed class RectTransformTests : EngineTest
{
    readonly RectTransform parent;
    readonly RectTransform child;

    public RectTransformTests()
    {
        (parent, child) = (CreateRectTransform("Parent"), CreateRectTransform("Child"));
        parent.sizeDelta = new(400f, 200f);
        // Uses the parent's space directly, without converting the position the child had before.
        child.SetParent(parent, worldPositionStays: false);
    }

    [Fact]
    public void ElementFollowsAnchorsOfParent()
    {
        (child.anchorMin, child.anchorMax, child.pivot) = (new(0f, 1f), new(0.5f, 1f), new(0f, 1f));
        (child.anchoredPosition, child.sizeDelta) = (new(10f, -5f), new(0f, 30f));
        // The anchors span half of the parent width, so the child is 400 * 0.5 + 0 = 200 wide. Its
        // pivot is the top left corner, hence the rectangle below y = 0. The position is the
        // parent corner (-200, 100) plus (10, -5).
        Assert.Equal(new Rect(0f, -30f, 200f, 30f), child.rect);
        Assert.Equal(new Vector3(-190f, 95f, 0f), child.localPosition);

        parent.SetSizeWithCurrentAnchors(Axis.Horizontal, 600f);
        Assert.Equal(300f, child.rect.width);
        Assert.Equal(new Vector3(-290f, 95f, 0f), child.localPosition);

        // The parent's origin moves to its lower left corner, so the top left corner becomes (0,
        // 200). The local position changes, the anchored one does not.
        parent.pivot = Vector2.zero;
        Assert.Equal(new Vector3(10f, 195f, 0f), child.localPosition);
        Assert.Equal(new Vector2(10f, -5f), child.anchoredPosition);
    }

    [Fact]
    public void LocalAndAnchoredPositionMatch()
    {
        child.anchorMin = child.anchorMax = Vector2.zero;
        child.localPosition = new(0f, 0f, 3f);
        // The anchored position counts from the lower left corner of the parent: 0 - (-200) = 200
        // and 0 - (-100) = 100.
        Assert.Equal(new Vector2(200f, 100f), child.anchoredPosition);
        child.position = parent.TransformPoint(new(-200f, -100f, 0f));
        Assert.Equal(Vector2.zero, child.anchoredPosition);

        // The last position applies when the parent changes, even if it has not been read before.
        child.localPosition = new(-190f, -90f, 0f);
        // The position set before is (10, 10) from the corner, and the corner moves to x = -400,
        // which gives -390.
        parent.sizeDelta = new(800f, 200f);
        Assert.Equal(new Vector3(-390f, -90f, 0f), child.localPosition);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void ReparentingKeepsWorldOrAnchoredPosition(bool worldPositionStays)
    {
        child.anchorMin = child.anchorMax = Vector2.one;
        child.anchoredPosition = new(-20f, -20f);
        Vector3 worldPosition = child.position;
        RectTransform other = CreateRectTransform("Other");
        other.position = new(1000f, 0f, 0f);
        child.SetParent(other, worldPositionStays);
        // The child starts at (200 - 20, 100 - 20) = (180, 80). The new parent has its top right
        // corner at (1050, 50), so keeping the anchored position gives (1030, 30), and keeping the
        // world position gives (180 - 1050, 80 - 50) = (-870, 30).
        AssertNear(worldPositionStays ? worldPosition : new(1030f, 30f, 0f), child.position);
        AssertNear(worldPositionStays ? new(-870f, 30f, 0f) : new(-20f, -20f, 0f), child.anchoredPosition);
    }

    [Fact]
    public void CopyKeepsAnchoredRect()
    {
        (child.anchorMin, child.anchorMax) = (Vector2.zero, Vector2.one);
        (child.offsetMin, child.offsetMax) = (new(10f, 20f), new(-30f, -40f));
        SceneObject copy = Engine.Object.Instantiate(parent.sceneObject);
        var copied = (RectTransform)copy.transform.GetChild(0);
        // Stretched anchors subtract the offsets from the parent size: 400 - 10 - 30 = 360 and 200
        // - 20 - 40 = 140.
        Assert.Equal(new Rect(-180f, -70f, 360f, 140f), copied.rect);
        Assert.Equal(child.localPosition, copied.localPosition);

        copied.SetParent(CreateRectTransform("Small"), worldPositionStays: false);
        // The copy keeps its offsets rather than its size, so 100 x 100 units leave 60 x 40.
        Assert.Equal(new Vector2(60f, 40f), copied.rect.size);
    }

    [Fact]
    public void GraphicReplacesTransformWithRectTransform()
    {
        var plainObject = new SceneObject("Plain");
        plainObject.transform.position = new(5f, 6f, 7f);
        // The child is attached before the transform is replaced, to check that existing children
        // move to the new one.
        child.SetParent(plainObject.transform, worldPositionStays: false);
        TestGraphic image = plainObject.AddComponent<TestGraphic>();
        Assert.Equal(new Vector2(5f, 6f), image.rectTransform.anchoredPosition);
        Assert.Same(image.rectTransform, child.parent);
    }

    static RectTransform CreateRectTransform(string name) =>
        (RectTransform)new SceneObject(name).AddComponent(typeof(RectTransform));

    sealed class TestGraphic : Graphic;
}
