using Engine;
using Engine.UI;
using EngineTests;

namespace UITests;

public sealed class LayoutTests : EngineTest
{
    readonly RectTransform top;

    public LayoutTests()
    {
        new SceneObject("Canvas").AddComponent<Canvas>();
        top = Make(null, 300f, 100f);
    }

    [Theory]
    // With enough space, the remainder goes to the flexible element, or is left free.
    [InlineData(300f, 0f, "0+50 60+80 150+20")]
    [InlineData(300f, 1f, "0+50 60+210 280+20")]
    // With too little space, the elements with a smaller minimum shrink.
    [InlineData(130f, 0f, "0+50 60+40 110+20")]
    [InlineData(60f, 1f, "0+50 60+10 80+20")]
    public void ARowSharesItsLength(float width, float flexible, string expected)
    {
        RowLayout row = top.sceneObject.AddComponent<RowLayout>();
        (row.spacing, row.childAlignment) = (10f, Alignment.UpperLeft);
        Make(top, 50f, 30f);
        LayoutElement wish = Make(top, 0f, 0f).sceneObject.AddComponent<LayoutElement>();
        (wish.minWidth, wish.preferredWidth, wish.flexibleWidth) = (10f, 80f, flexible);
        Make(top, 20f, 30f);
        top.sizeDelta = new(width, 100f);
        Frame.Run(0.0);
        Assert.Equal(expected, string.Join(' ', Children().Select(c => $"{Left(c):0}+{c.rect.width:0}")));
    }

    [Theory]
    [InlineData("outer layout is disabled")]
    [InlineData("row is removed")]
    public void ARowIsDoneWhateverBecomesOfTheLayoutAroundIt(string what)
    {
        ColumnLayout column = top.sceneObject.AddComponent<ColumnLayout>();
        RectTransform row = Make(top, 200f, 50f);
        row.sceneObject.AddComponent<RowLayout>().childAlignment = Alignment.UpperLeft;
        RectTransform first = Make(row, 50f, 30f),
            second = Make(row, 50f, 30f);
        Frame.Run(0.0);
        float former = second.localPosition.x;
        first.sizeDelta = new(80f, 30f);
        if (what == "row is removed")
            row.SetParent(top.parent);
        else
            column.enabled = false;
        Frame.Run(0.0);
        Assert.Equal(former + 30f, second.localPosition.x, 0.01f);
    }

    [Fact]
    public void AColumnFollowsWhatHappensToItsObjects()
    {
        ColumnLayout column = top.sceneObject.AddComponent<ColumnLayout>();
        SizeFitter fitter = top.sceneObject.AddComponent<SizeFitter>();
        (column.spacing, column.padding, column.fillAcross) = (5f, new(10f, 20f, 10f, 20f), true);
        fitter.verticalFit = FitMode.PreferredSize;
        RectTransform[] made = [Make(top, 50f, 30f), Make(top, 50f, 40f), Make(top, 50f, 50f)];
        Assert.Equal("20 55 100 of 170", Places());
        Assert.All(Children(), child => Assert.Equal(280f, child.rect.width));

        made[1].sceneObject.SetActive(false);
        Assert.Equal("20 55 of 125", Places());
        made[1].sceneObject.SetActive(true);
        made[2].siblingIndex = 0;
        Assert.Equal("20 75 110 of 170", Places());
        made[0].sizeDelta = new(50f, 60f);
        Assert.Equal("20 75 140 of 200", Places());
        made[0].SetParent(null);
        Assert.Equal("20 75 of 135", Places());
        made[1].sceneObject.AddComponent<LayoutElement>().ignoreLayout = true;
        Assert.Equal(90f, Height());
        Engine.Object.Destroy(made[2].sceneObject);
        Frame.Run(0.0);
        Assert.Equal(40f, Height());

        string Places()
        {
            float height = Height();
            return $"{string.Join(' ', Children().Select(c => $"{Top(c):0}"))} of {height:0}";
        }

        float Height()
        {
            Frame.Run(0.0);
            return top.rect.height;
        }
    }

    [Fact]
    public void ALayoutFollowsWhatIsSwitchedOff()
    {
        top.sceneObject.AddComponent<GridLayout>().cellSize = new(40f, 20f);
        // This object already has a RectTransform.
        CanvasGroup first = new SceneObject("Group").AddComponent<CanvasGroup>();
        first.rectTransform.SetParent(top);
        RectTransform second = Make(top, 0f, 0f);
        SizeFitter fitter = second.sceneObject.AddComponent<SizeFitter>();
        fitter.verticalFit = FitMode.MinSize;
        second.sceneObject.AddComponent<LayoutElement>().minHeight = 5f;
        Frame.Run(0.0);
        Assert.Equal((40f, 5f), (Left(second), second.rect.height));
        fitter.enabled = false;
        Frame.Run(0.0);
        Assert.Equal(20f, second.rect.height);
        first.sceneObject.SetActive(false);
        Frame.Run(0.0);
        Assert.Equal(0f, Left(second));
    }

    [Fact]
    public void ALayoutInALayoutTakesWhatItsObjectsNeed()
    {
        top.sceneObject.AddComponent<ColumnLayout>();
        RectTransform inner = Make(top, 0f, 0f);
        GridLayout grid = inner.sceneObject.AddComponent<GridLayout>();
        (grid.cellSize, grid.spacing, grid.columns) = (new(40f, 20f), new(4f, 6f), 3);
        for (int i = 0; i < 7; i++)
            Make(inner, 1f, 1f);
        RectTransform last = Make(top, 10f, 10f);

        // A caller that needs the result immediately can rebuild the layout without waiting for the frame.
        LayoutPass.Rebuild(top);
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
    public void ALayoutFollowsOneThatResizesWhatItStandsOn()
    {
        top.sceneObject.AddComponent<RowLayout>();
        RectTransform card = Make(top, 0f, 0f);
        card.sceneObject.AddComponent<LayoutElement>().flexibleWidth = 1f;
        RectTransform row = Make(card, -20f, 0f);
        (row.anchorMin, row.anchorMax) = (Vector2.zero, Vector2.one);
        row.sceneObject.AddComponent<RowLayout>();
        RectTransform last = Make(row, 0f, 0f);
        last.sceneObject.AddComponent<LayoutElement>().flexibleWidth = 1f;
        foreach (float width in (float[])[300f, 500f, 200f])
        {
            top.sizeDelta = new(width, 100f);
            Frame.Run(0.0);
            Assert.Equal(width - 20f, last.rect.width);
        }
    }

    [Fact]
    public void APanelThatFitsWhatStretchesInItDoesNotGrowWithEveryChange()
    {
        top.sceneObject.AddComponent<ColumnLayout>().padding = new(10f, 10f, 10f, 10f);
        top.sceneObject.AddComponent<SizeFitter>().verticalFit = FitMode.PreferredSize;
        RectTransform back = Make(top, 0f, 0f);
        (back.anchorMin, back.anchorMax) = (Vector2.zero, Vector2.one);
        RectTransform line = Make(top, 50f, 30f);
        foreach (float height in (float[])[30f, 40f, 30f])
        {
            line.sizeDelta = new(50f, height);
            Frame.Run(0.0);
            Assert.Equal((120f + height, 100f), (top.rect.height, back.rect.height));
        }
    }

    [Fact]
    public void AFaultyElementLeavesOtherLayoutsAlone()
    {
        RectTransform[] rows = [Make(null, 100f, 20f), Make(null, 100f, 20f), Make(null, 100f, 20f)];
        foreach (RectTransform row in rows)
        {
            row.sceneObject.AddComponent<SizeFitter>().horizontalFit = FitMode.PreferredSize;
            row.sceneObject.AddComponent<LayoutElement>().preferredWidth = 50f;
        }
        rows[1].sceneObject.AddComponent<Faulty>();
        Frame.Run(0.0);
        Assert.Equal([50f, 100f, 50f], rows.Select(row => row.rect.width));
        Assert.Contains("no idea", TakeProblem());
    }

    sealed class Faulty : Image
    {
        public override int layoutPriority => throw new InvalidOperationException("no idea");
    }

    IEnumerable<RectTransform> Children() =>
        Enumerable.Range(0, top.childCount).Select(i => (RectTransform)top.GetChild(i)).Where(c => c.sceneObject.activeSelf);

    static float Left(RectTransform child) => child.localPosition.x + child.rect.xMin - ((RectTransform)child.parent!).rect.xMin;

    static float Top(RectTransform child) => ((RectTransform)child.parent!).rect.yMax - child.localPosition.y - child.rect.yMax;

    static RectTransform Make(RectTransform? parent, float width, float height)
    {
        var made = (RectTransform)new SceneObject("Element").AddComponent(typeof(RectTransform));
        made.SetParent(parent, worldPositionStays: false);
        made.sizeDelta = new(width, height);
        return made;
    }
}
