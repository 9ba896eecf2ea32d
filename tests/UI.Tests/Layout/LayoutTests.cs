/*
 * Checks the positions and sizes that row, column and grid layouts, size fitters and layout
 * elements give to RectTransforms. The tests build a tree below the shared root with
 * CreateElement, change it, and let Frame.Run or LayoutPass.Rebuild update the layout. Left and
 * Top then convert the results to distances from the parent's upper left corner, so the expected
 * numbers can be added up by hand. Positions and sizes read before such an update are still the
 * old ones.
 */
using Engine;
using Engine.UI;
using EngineTests;

namespace UITests;

public sealed class LayoutTests : EngineTest
{
    /// <summary>
    /// Has no parent, so its size comes from its sizeDelta unless a SizeFitter on it sets the size.
    /// </summary>
    readonly RectTransform root;

    public LayoutTests()
    {
        new SceneObject("Canvas").AddComponent<Canvas>();
        root = CreateElement(null, 300f, 100f);
    }

    /// <summary>
    /// The minimum widths and two gaps add up to 50 + 10 + 20 + 20 = 100, the preferred widths to
    /// 170. At 300 the flexible element gets the 130 left over, 80 + 130 = 210. At 130 it gets 30
    /// more than its minimum. At 60 it stays at its minimum of 10 and the row overflows.
    /// </summary>
    [Theory]
    // With enough space, the remainder goes to the flexible element, or is left free.
    [InlineData(300f, 0f, "0+50 60+80 150+20")]
    [InlineData(300f, 1f, "0+50 60+210 280+20")]
    // With too little space, the elements with a smaller minimum shrink.
    [InlineData(130f, 0f, "0+50 60+40 110+20")]
    [InlineData(60f, 1f, "0+50 60+10 80+20")]
    public void RowDistributesWidthAmongChildren(float width, float flexible, string expected)
    {
        RowLayout row = root.sceneObject.AddComponent<RowLayout>();
        (row.spacing, row.childAlignment) = (10f, Alignment.UpperLeft);
        CreateElement(root, 50f, 30f);
        LayoutElement flexibleElement = CreateElement(root, 0f, 0f).sceneObject.AddComponent<LayoutElement>();
        (flexibleElement.minWidth, flexibleElement.preferredWidth, flexibleElement.flexibleWidth) = (10f, 80f, flexible);
        CreateElement(root, 20f, 30f);
        root.sizeDelta = new(width, 100f);
        Frame.Run(0.0);
        // Each child is written as its left edge, a plus sign and its width, both rounded.
        Assert.Equal(expected, string.Join(' ', Children().Select(c => $"{Left(c):0}+{c.rect.width:0}")));
    }

    [Theory]
    [InlineData("outer layout is disabled")]
    [InlineData("row is removed")]
    public void RowIsUpdatedIfOuterLayoutChanges(string change)
    {
        ColumnLayout column = root.sceneObject.AddComponent<ColumnLayout>();
        RectTransform row = CreateElement(root, 200f, 50f);
        // With left alignment, the second element moves by the full 30 that the first one grows.
        // Centred content would move by only a part of it.
        row.sceneObject.AddComponent<RowLayout>().childAlignment = Alignment.UpperLeft;
        RectTransform first = CreateElement(row, 50f, 30f),
            second = CreateElement(row, 50f, 30f);
        Frame.Run(0.0);
        float previousX = second.localPosition.x;
        // The size changes while the column still controls the row, and the column is taken away
        // before the next frame. The row must be updated nevertheless.
        first.sizeDelta = new(80f, 30f);
        if (change == "row is removed")
            row.SetParent(root.parent);
        else
            column.enabled = false;
        Frame.Run(0.0);
        Assert.Equal(previousX + 30f, second.localPosition.x, 0.01f);
    }

    [Fact]
    public void ColumnUpdatesWhenChildrenChange()
    {
        // The padding takes 10 on the left and right and 20 above and below, so the children are
        // 300 - 20 = 280 wide. The tops are 20, 20 + 30 + 5 = 55 and 55 + 40 + 5 = 100, and the
        // height is 100 + 50 + 20 = 170.
        ColumnLayout column = root.sceneObject.AddComponent<ColumnLayout>();
        SizeFitter fitter = root.sceneObject.AddComponent<SizeFitter>();
        (column.spacing, column.padding, column.fillAcross) = (5f, new(10f, 20f, 10f, 20f), true);
        fitter.verticalFit = FitMode.PreferredSize;
        RectTransform[] elements = [CreateElement(root, 50f, 30f), CreateElement(root, 50f, 40f), CreateElement(root, 50f, 50f)];
        Assert.Equal("20 55 100 of 170", DescribeLayout());
        Assert.All(Children(), child => Assert.Equal(280f, child.rect.width));

        elements[1].sceneObject.SetActive(false);
        Assert.Equal("20 55 of 125", DescribeLayout());
        elements[1].sceneObject.SetActive(true);
        // The order of heights is now 50, 30, 40, which moves the second top to 20 + 50 + 5 = 75.
        elements[2].siblingIndex = 0;
        Assert.Equal("20 75 110 of 170", DescribeLayout());
        elements[0].sizeDelta = new(50f, 60f);
        Assert.Equal("20 75 140 of 200", DescribeLayout());
        elements[0].SetParent(null);
        Assert.Equal("20 75 of 135", DescribeLayout());
        // The element remains an active child, so Children would still list it. Only the height is
        // compared: 20 + 50 + 20 = 90.
        elements[1].sceneObject.AddComponent<LayoutElement>().ignoreLayout = true;
        Assert.Equal(90f, Height());
        Engine.Object.Destroy(elements[2].sceneObject);
        Frame.Run(0.0);
        // Without any child that takes part, only the padding of 20 + 20 remains.
        Assert.Equal(40f, Height());

        string DescribeLayout()
        {
            // Must come before the tops are read, because Height runs the frame that updates them.
            float height = Height();
            return $"{string.Join(' ', Children().Select(c => $"{Top(c):0}"))} of {height:0}";
        }

        float Height()
        {
            Frame.Run(0.0);
            return root.rect.height;
        }
    }

    [Fact]
    public void LayoutUpdatesWhenElementsAreDisabled()
    {
        root.sceneObject.AddComponent<GridLayout>().cellSize = new(40f, 20f);
        // This object already has a RectTransform.
        CanvasGroup first = new SceneObject("Group").AddComponent<CanvasGroup>();
        first.rectTransform.SetParent(root);
        RectTransform second = CreateElement(root, 0f, 0f);
        SizeFitter fitter = second.sceneObject.AddComponent<SizeFitter>();
        // The fitter on the cell overrides the height from the grid, so the cell is 5 high instead
        // of 20. Once the fitter is disabled, the grid's height must return.
        fitter.verticalFit = FitMode.MinSize;
        second.sceneObject.AddComponent<LayoutElement>().minHeight = 5f;
        Frame.Run(0.0);
        Assert.Equal((40f, 5f), (Left(second), second.rect.height));
        fitter.enabled = false;
        Frame.Run(0.0);
        Assert.Equal(20f, second.rect.height);
        // The inactive group gives up the first cell, so the second element moves from 40 to 0.
        first.sceneObject.SetActive(false);
        Frame.Run(0.0);
        Assert.Equal(0f, Left(second));
    }

    [Fact]
    public void NestedLayoutGetsPreferredSize()
    {
        root.sceneObject.AddComponent<ColumnLayout>();
        RectTransform inner = CreateElement(root, 0f, 0f);
        GridLayout grid = inner.sceneObject.AddComponent<GridLayout>();
        (grid.cellSize, grid.spacing, grid.columns) = (new(40f, 20f), new(4f, 6f), 3);
        for (int i = 0; i < 7; i++)
            CreateElement(inner, 1f, 1f);
        RectTransform last = CreateElement(root, 10f, 10f);

        // A caller that needs the result immediately can rebuild the layout without waiting for the frame.
        LayoutPass.Rebuild(root);
        Assert.Equal(new Vector2(128f, 72f), inner.rect.size);
        Assert.Equal(72f, Top(last), 3);
        Assert.Equal(new Vector2(44f, 26f), new(Left((RectTransform)inner.GetChild(4)), Top((RectTransform)inner.GetChild(4))));

        (grid.columns, grid.rows) = (0, 2);
        Frame.Run(0.0);
        Assert.Equal(new Vector2(172f, 46f), inner.rect.size);
        Assert.Equal(new Vector2(88f, 0f), new(Left((RectTransform)inner.GetChild(4)), Top((RectTransform)inner.GetChild(4))));
    }

    /// <summary>Tests a list of cards. Each card is a plain image with a stretched row on it.</summary>
    [Fact]
    public void StretchedLayoutUpdatesWhenParentIsResized()
    {
        root.sceneObject.AddComponent<RowLayout>();
        RectTransform card = CreateElement(root, 0f, 0f);
        card.sceneObject.AddComponent<LayoutElement>().flexibleWidth = 1f;
        // With the stretched anchors below, the -20 means 20 less than the width of the card. The
        // card has no layout group of its own, so the row must react to the card's new size within
        // the same frame.
        RectTransform row = CreateElement(card, -20f, 0f);
        (row.anchorMin, row.anchorMax) = (Vector2.zero, Vector2.one);
        row.sceneObject.AddComponent<RowLayout>();
        RectTransform last = CreateElement(row, 0f, 0f);
        last.sceneObject.AddComponent<LayoutElement>().flexibleWidth = 1f;
        foreach (float width in (float[])[300f, 500f, 200f])
        {
            root.sizeDelta = new(width, 100f);
            Frame.Run(0.0);
            Assert.Equal(width - 20f, last.rect.width);
        }
    }

    [Fact]
    public void FittedPanelWithStretchedChildKeepsSize()
    {
        root.sceneObject.AddComponent<ColumnLayout>().padding = new(10f, 10f, 10f, 10f);
        root.sceneObject.AddComponent<SizeFitter>().verticalFit = FitMode.PreferredSize;
        // The anchors span the root, which is 100 high at first, so this element starts with a
        // height of 100. The column then adds 10 + 100 + 30 + 10 = 150. If the element kept
        // following the root, the two would enlarge each other with every update.
        RectTransform back = CreateElement(root, 0f, 0f);
        (back.anchorMin, back.anchorMax) = (Vector2.zero, Vector2.one);
        RectTransform line = CreateElement(root, 50f, 30f);
        foreach (float height in (float[])[30f, 40f, 30f])
        {
            line.sizeDelta = new(50f, height);
            Frame.Run(0.0);
            Assert.Equal((120f + height, 100f), (root.rect.height, back.rect.height));
        }
    }

    [Fact]
    public void ThrowingElementDoesNotAffectOtherLayouts()
    {
        // The throwing element goes on the middle row, so that rows on both sides of it show
        // whether the update continues. The middle row keeps its old width of 100.
        RectTransform[] rows = [CreateElement(null, 100f, 20f), CreateElement(null, 100f, 20f), CreateElement(null, 100f, 20f)];
        foreach (RectTransform row in rows)
        {
            row.sceneObject.AddComponent<SizeFitter>().horizontalFit = FitMode.PreferredSize;
            row.sceneObject.AddComponent<LayoutElement>().preferredWidth = 50f;
        }
        rows[1].sceneObject.AddComponent<ThrowingImage>();
        Frame.Run(0.0);
        Assert.Equal([50f, 100f, 50f], rows.Select(row => row.rect.width));
        Assert.Contains("no idea", TakeProblem());
    }

    sealed class ThrowingImage : Image
    {
        public override int layoutPriority => throw new InvalidOperationException("no idea");
    }

    /// <summary>
    /// Lists the active direct children in sibling order, including those that ignore the layout.
    /// </summary>
    IEnumerable<RectTransform> Children() =>
        Enumerable.Range(0, root.childCount).Select(i => (RectTransform)root.GetChild(i)).Where(c => c.sceneObject.activeSelf);

    /// <summary>
    /// Adds the child's own left edge to its position, so the result does not depend on the pivots.
    /// Scale and rotation are not considered. For a parent 300 wide and a child 50 wide at -125,
    /// both with centred pivots, it is -125 - 25 + 150 = 0.
    /// </summary>
    static float Left(RectTransform child) => child.localPosition.x + child.rect.xMin - ((RectTransform)child.parent!).rect.xMin;

    /// <summary>
    /// Counts downwards from the parent's upper edge, so lower elements have larger values.
    /// </summary>
    static float Top(RectTransform child) => ((RectTransform)child.parent!).rect.yMax - child.localPosition.y - child.rect.yMax;

    static RectTransform CreateElement(RectTransform? parent, float width, float height)
    {
        var element = (RectTransform)new SceneObject("Element").AddComponent(typeof(RectTransform));
        // The size is set after the parent. It equals the resulting size only while the anchors
        // coincide. With stretched anchors it is added to the size of the parent.
        element.SetParent(parent, worldPositionStays: false);
        element.sizeDelta = new(width, height);
        return element;
    }
}
