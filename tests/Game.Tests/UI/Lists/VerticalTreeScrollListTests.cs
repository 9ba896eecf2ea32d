/*
 * Checks which rows a scrolling tree list renders, where it places them and how high its content
 * gets. xUnit builds a new instance for each test, so each starts with the three collapsed entries
 * set up by the constructor. The render callback adds each row's path to a shared list, and
 * PathsRenderedBy empties that list, runs one change and returns the paths it caused. Tests wait
 * for frames where destroyed objects or values set by scripts have to take effect.
 */
using Engine;
using Engine.UI;
using EngineTests;

namespace GameTests.Lists;

/// <summary>Tests a tree of three entries with four children each. A row takes 50 units.</summary>
public sealed class VerticalTreeScrollListTests : ListTest
{
    readonly VerticalTreeScrollList list;
    readonly List<string> renderedPaths = [];

    public VerticalTreeScrollListTests()
    {
        list = view.sceneObject.AddComponent<VerticalTreeScrollList>();
        (list._defaultHeight, list._redundancy) = (40, 0);
        // The path length gives the level: [1] gets four children, [1, 2] gets none, which ends
        // the tree there.
        list.SetSettingCallBack(entity => entity.SetNodeArr(entity.IndexArr.Length == 1 ? 4 : 0));
        list.InitData(3, (row, path, entity) => renderedPaths.Add(string.Join('.', path)), null);
    }

    [Fact]
    public void CopyOfTreeShowsOnlyItsOwnEntries()
    {
        SceneObject copy = Engine.Object.Instantiate(view.sceneObject, canvas.transform);
        copy.GetComponent<VerticalTreeScrollList>()!.InitData(1, null, null);
        InputSimulator.Wait(1);
        Assert.Equal(1 + 1, copy.GetComponent<ScrollView>()!.content!.childCount);
    }

    [Fact]
    public void StretchedRowsHaveWidthOfView()
    {
        foreach (RectTransform rect in (RectTransform[])[content, template])
        {
            (rect.anchorMin, rect.anchorMax) = (new(0f, 1f), Vector2.one);
            rect.sizeDelta = new(0f, 40f);
        }
        SceneObject copy = Engine.Object.Instantiate(view.sceneObject, canvas.transform);
        copy.GetComponent<VerticalTreeScrollList>()!.InitData(1, null, null);
        ((RectTransform)copy.transform).sizeDelta = new(150f, 160f);
        // No frame has passed, so the children copied from the original still come first. The
        // index equal to their count is the first row added by the copy's own InitData.
        Assert.Equal(150f, ((RectTransform)copy.GetComponent<ScrollView>()!.content!.GetChild(content.childCount)).rect.width);
    }

    [Fact]
    public void DestroyedRowIsReplaced()
    {
        Engine.Object.Destroy(ActiveItems()[1].sceneObject);
        Assert.Equal(["1"], PathsRenderedBy(() => InputSimulator.Wait(2)));
        Assert.Equal([0f, -50f, -100f], ActiveItems().Select(row => row.anchoredPosition.y));
    }

    /// <summary>The callback for new items may destroy the tree, for example because it closes the screen.</summary>
    [Fact]
    public void CreateCallbackMayDestroyTree()
    {
        // The missing row forces the list to create a new one, which raises the callback below.
        // The new row must not be rendered after that.
        Engine.Object.Destroy(ActiveItems()[0].sceneObject);
        list.OnCreateCallBack += (_, _) => Engine.Object.Destroy(view.sceneObject);
        Assert.Empty(PathsRenderedBy(() => InputSimulator.Wait(2)));
    }

    [Fact]
    public void EntriesExpandAndCollapse()
    {
        Assert.Equal(["0", "1", "2"], renderedPaths);
        Assert.Equal(150f, list.GetContentHeight());
        list.SetUnfoldIndexArr([1], isUnfold: true);
        // The view is 160 units high, so the rows starting at 0, 50, 100 and 150 are visible, the
        // last one partly.
        Assert.Equal(["0", "1", "1.0", "1.1"], PathsRenderedBy(list.RefreshDisplay));
        Assert.Equal(350f, list.GetContentHeight());
        Assert.Equal(["1.2"], PathsRenderedBy(() => list.SetPosY(50f)));
        // Row 0 fills 0 to 40, so at 45 only the gap below it is in view. Rendering it is
        // optional, but no other row may be rendered.
        Assert.Empty(PathsRenderedBy(() => list.SetPosY(45f).ToString()).Except(["0"]));

        // Changes by scripts are visible in the next frame.
        list.GetEntity([1])!.IsShow = false;
        list.GetEntity([2])!.ItemHeight = 70f;
        InputSimulator.Wait(30);
        // Hiding entry 1 hides its children too, which leaves (40 + 10) + (70 + 10).
        Assert.Equal(130f, list.GetContentHeight());
        Assert.Equal([40f, 70f], ActiveItems().Select(row => row.rect.height));
        list.ResetCount(1, isrefresh: false);
        Assert.Single(ActiveItems());

        // Entries without height are not visible, however many there are.
        (list._VerticalInterval, list._defaultHeight) = (0, 0);
        list.ResetCount(10_000, isrefresh: true);
        Assert.Single(ActiveItems());
    }

    [Fact]
    public void TreeScrollsToAnyEntry()
    {
        // Rows 0, 1 and 1.0 lie before 1.1, once entry 1 has been unfolded to reach it.
        Assert.Equal(3 * 50f, list.ShowToIndex([1, 1], 0f));
        Assert.True(list.GetEntity([1])!.IsUnfold);
        Assert.Equal(-list.GetPosY(), ActiveItems()[0].anchoredPosition.y);
        // For an entry that does not exist, the list scrolls to its end.
        Assert.Equal(350f - 160f, list.ShowToIndex([7, 1], 0f));
        Assert.Equal([1, 2], list.GetEntity([1, 2])!.IndexArr);
        Assert.All(
            (int[][])
                [
                    [],
                    [1, 9],
                    [1, 2, 0],
                    [-1],
                ],
            path => Assert.Null(list.GetEntity(path))
        );
        // Only the children of entry 1 are counted, as no other entry was unfolded: 3 + 4.
        Assert.Equal(7, list.GetAllEntity().Count);
    }

    [Theory]
    [InlineData(new[] { 1 }, new[] { 1, 2 }, false, true)]
    [InlineData(new[] { 1 }, new[] { 1, 2 }, true, false)]
    [InlineData(new[] { 1, 2 }, new[] { 1 }, false, false)]
    [InlineData(null, new[] { 1 }, false, false)]
    public void PathAffiliationIsDetermined(int[]? first, int[] second, bool isAll, bool expected) =>
        Assert.Equal(expected, list.CheckIndexArrAffiliation(first, second, isAll));

    [Fact]
    public void RenderCallbackMayChangeTree()
    {
        // Each row sets its height when it is rendered, and one of them shortens the list.
        list.InitData(
            30,
            (_, path, entity) =>
            {
                renderedPaths.Add(string.Join('.', path));
                entity.ItemHeight = 20f;
                // At 20 + 10 units a row, six rows would fit. Row 3 cuts the list to four while it
                // is being filled, so rendering has to stop there.
                if (path[0] == 3)
                    list.ResetCount(4, isrefresh: false);
            },
            null
        );
        Assert.Equal(["0", "1", "2", "3"], renderedPaths.TakeLast(4));
        Assert.Equal([0f, -30f, -60f, -90f], ActiveItems().Select(row => row.anchoredPosition.y));
    }

    string[] PathsRenderedBy(Action change)
    {
        renderedPaths.Clear();
        change();
        return [.. renderedPaths];
    }
}
