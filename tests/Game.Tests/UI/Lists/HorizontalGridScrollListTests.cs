/*
 * Tests the list component that scrolls vertically and numbers its items separately from its
 * entries. InitData takes the entry count, a callback that fills an item with an entry, and a
 * callback for each new item. ResetCount, SetPosY, ShowIndex and UpdateIndexItem then change what
 * is shown, and the tests compare the recorded entries and item positions. Rows start 10 units
 * below the top and are 50 apart, so entry i is at -10 - 50 * i. xUnit creates a new instance of
 * the class for each test, so the recorded lists start empty.
 */
using Engine;
using Engine.Events;
using Engine.UI;
using EngineTests;

namespace GameTests.Lists;

public sealed class HorizontalGridScrollListTests : ListTest
{
    readonly HorizontalGridScrollList list;
    readonly List<int> renderedEntries = [];
    readonly List<SceneObject> items = [];

    public HorizontalGridScrollListTests()
    {
        view.horizontal = false;
        list = view.sceneObject.AddComponent<HorizontalGridScrollList>();
        // AutoRow is set before InitSetting, after which RowCount is 5 for the view of 160 units,
        // even without data.
        list.AutoRow = true;
        list.InitSetting();
    }

    public override void Dispose()
    {
        // The time scale is global. Without this, a test that stops the time would also stop it
        // for later tests.
        Time.timeScale = 1f;
        base.Dispose();
    }

    [Fact]
    public void CopyOfListShowsOnlyItsOwnEntries()
    {
        list.InitData(5, null, null);
        list.PlayOverAnimation(1f, 1f, Vector2.zero, null);
        InputSimulator.Wait(1);
        // The copy includes the items of the original and its disabled view. InitData on the copy
        // must remove the five copied items and enable the view again.
        SceneObject copy = Engine.Object.Instantiate(view.sceneObject, canvas.transform);
        copy.GetComponent<HorizontalGridScrollList>()!.InitData(2, null, null);
        InputSimulator.Wait(1);
        // The original list is disabled until its items have slid in.
        Assert.Equal((false, true), (view.enabled, copy.GetComponent<ScrollView>()!.enabled));
        // The template is a child of the content as well, so it is counted in addition to the two
        // items.
        Assert.Equal(1 + 2, copy.GetComponent<ScrollView>()!.content!.childCount);
    }

    [Fact]
    public void DetachedItemReturnsOnReset()
    {
        list.InitData(3, null, (item, _) => items.Add(item));
        // ActiveItems looks only at children of the content, so an item left under the canvas
        // would be missing from the count.
        items[1].transform.SetParent(canvas.transform);
        list.ResetCount(3, isrefresh: true);
        Assert.Equal(3, ActiveItems().Length);
    }

    [Fact]
    public void SliderDragDoesNotAffectNextEntryOfItem()
    {
        template.sceneObject.AddComponent<UISlider>();
        // Maps an item number to the entry it shows at the moment. Five elements suffice because
        // the view needs five items for any scroll position.
        var entryOfItem = new int[5];
        list.InitData(
            20,
            (item, entry) => entryOfItem[item] = entry,
            (item, index) =>
                item.GetComponent<UISlider>()!.onValueChanged.AddListener(_ => renderedEntries.Add(entryOfItem[index]))
        );
        Vector3 itemPosition = ActiveItems()[0].position;
        InputSimulator.Point(itemPosition.x + 10f, itemPosition.y - 10f);
        InputSimulator.Press();
        InputSimulator.Point(itemPosition.x + 20f, itemPosition.y - 10f);
        // Scrolls by five rows during the drag, so the pressed item now shows another entry.
        list.SetPosY(10f + 5 * 50f);
        InputSimulator.Point(itemPosition.x + 30f, itemPosition.y - 10f);
        InputSimulator.Release();
        // The press and the first movement belong to entry 0. The movement after the scroll must
        // not change the entry that took over the item.
        Assert.Equal([0, 0], renderedEntries);
    }

    [Fact]
    public void DestroyedItemIsReplaced()
    {
        var createdItems = new Dictionary<int, SceneObject>();
        // Dictionary.Add throws on a key that is already present, so the replacement of item 2
        // must come with a new number. The fill callback must not receive the number of a
        // destroyed item.
        list.InitData(20, (item, _) => Assert.True(createdItems[item].Exists()), (item, index) => createdItems.Add(index, item));
        Engine.Object.Destroy(createdItems[2]);
        InputSimulator.Wait(2);
        Assert.Equal([-10f, -60f, -110f, -160f, -210f], ActiveItems().Select(item => item.anchoredPosition.y));
        list.SetPosY(300f);
        Assert.Equal(5, ActiveItems().Length);
    }

    /// <summary>The callback for new items may destroy the list, for example because it closes the screen.</summary>
    [Fact]
    public void CreateCallbackMayDestroyList()
    {
        list.InitData(20, RecordEntry, (_, _) => Engine.Object.Destroy(view.sceneObject));
        InputSimulator.Wait(1);
        // Creation comes before filling, so a list destroyed by the first callback must not fill
        // an item, neither during InitData nor in the next frame.
        Assert.Empty(renderedEntries);
    }

    [Fact]
    public void ItemsKeepEntriesDuringScrollAndResize()
    {
        Assert.Equal(5, list.RowCount);
        list.InitData(3, RecordEntry, (item, _) => items.Add(item));
        Assert.Equal([0, 1, 2], renderedEntries.Order());
        Assert.Equal(3, ActiveItems().Length);
        renderedEntries.Clear();
        list.ResetCount(20, isrefresh: false);
        // Without a refresh, entries 0 to 2 keep their items and are not rendered again. Only the
        // two rows that become visible are.
        Assert.Equal([3, 4], renderedEntries.Order());
        Assert.Equal(5, items.Count);
        list.ResetCount(3, isrefresh: false);
        Assert.Equal([3, 4], EntriesRenderedBy(() => list.ResetCount(20, isrefresh: false)));

        // Scroll by one row, back, to the end, and beyond the end. Text input for one entry must not continue in another one.
        EventSystem.current.selected = items[0];
        Assert.Equal([5], EntriesRenderedBy(() => list.SetPosY(10f + 50f)));
        Assert.Null(EventSystem.current.selected);
        Assert.Equal([0], EntriesRenderedBy(() => list.SetPosY(0f)));
        // The index is limited to the end of the list. There the offset is 10 + 20 * 50 - 160 =
        // 850, so the first visible row is (850 - 10) / 50 = 16.8, rounded down to 16.
        Assert.Equal([16, 17, 18, 19], EntriesRenderedBy(() => list.ShowIndex(1_000_000, 0f)));
        Assert.Equal(10f + 20 * 50f - 160f, list.GetContentPos().y);
        Assert.Equal([18], EntriesRenderedBy(() => list.UpdateIndexItem(18, is_immediately: true)));
        // Entry 0 is out of view at the end of the list, so there is no item to update.
        Assert.Empty(EntriesRenderedBy(() => list.UpdateIndexItem(0, is_immediately: true)));

        // No items of the longer list remain in a shorter one.
        list.ResetCount(2, isrefresh: false);
        Assert.Equal(0f, list.GetContentPos().y);
        Assert.Equal([-10f, -60f], ActiveItems().Select(item => item.anchoredPosition.y));
        list._IsCenter = true;
        InputSimulator.Wait(1);
        // The two rows take 10 + 2 * 50 = 110 of 160 units. Half of the remaining 50 moves each
        // item down by 25.
        Assert.Equal([-35f, -85f], ActiveItems().Select(item => item.anchoredPosition.y));
        list.ResetCount(0, isrefresh: true);
        Assert.Empty(ActiveItems());

        // A larger view shows more rows.
        view.rectTransform.sizeDelta = new(100f, 260f);
        list.ResetCount(20, isrefresh: true);
        InputSimulator.Wait(1);
        // 260 / 50 gives five whole rows and 160 / 50 gives three. In both cases two more items
        // are needed for rows that are partly visible.
        Assert.Equal(7, ActiveItems().Length);
    }

    [Fact]
    public void InactiveListsCanBeFilled()
    {
        Engine.Object.DestroyImmediate(list);
        // A component added to an inactive object is not initialized by the engine until
        // activation, so InitData has to work before that.
        view.sceneObject.SetActive(false);
        HorizontalGridScrollList grid = view.sceneObject.AddComponent<HorizontalGridScrollList>();
        grid.InitData(3, RecordEntry, null);
        view.sceneObject.SetActive(true);
        InputSimulator.Wait(1);
        Assert.Equal([-10f, -60f, -110f], ActiveItems().Select(item => item.anchoredPosition.y));
        Engine.Object.DestroyImmediate(grid);
        // The items of the destroyed grid remain in the content. Deactivating them keeps them out
        // of ActiveItems when the tree is checked.
        Array.ForEach(ActiveItems(), item => item.sceneObject.SetActive(false));

        view.sceneObject.SetActive(false);
        // The tree must move the anchor back to the top left corner, otherwise its item positions
        // would be relative to the centre.
        content.anchorMin = new(0.5f, 0.5f);
        VerticalTreeScrollList tree = view.sceneObject.AddComponent<VerticalTreeScrollList>();
        tree.InitData(3, null, null);
        view.sceneObject.SetActive(true);
        InputSimulator.Wait(1);
        Assert.Equal([0f, -180f], ActiveItems()[..2].Select(item => item.anchoredPosition.y));
        Assert.Equal(new Vector2(0f, 1f), content.anchorMin);
    }

    [Fact]
    public void TopMarginDoesNotReduceVisibleRows()
    {
        // The margin nearly equals the view height of 160. If it were subtracted when the rows are
        // counted, too few items would remain after scrolling past it.
        list._TopDeviation = 150;
        list.InitSetting();
        list.InitData(20, RecordEntry, null);
        Assert.Equal([10, 11, 12, 13, 14], EntriesRenderedBy(() => list.ShowIndex(10, 0f)));
    }

    [Fact]
    public void RenderCallbackMayChangeList()
    {
        bool isDone = false;
        list.InitData(20, ChangeOnce, null);
        Assert.Equal(3, ActiveItems().Length);
        // The interrupted pass must not go on with the longer list: the last three renderings
        // belong to the reset inside the callback.
        Assert.Equal([0, 1, 2], renderedEntries.TakeLast(3).Order());

        void ChangeOnce(int item, int entry)
        {
            RecordEntry(item, entry);
            if (!isDone)
            {
                // Set before the changes, because ResetCount calls this function again and would
                // otherwise recurse without end.
                isDone = true;
                list.SetPosY(500f);
                list.ResetCount(3, isrefresh: true);
            }
        }
    }

    [Fact]
    public void ItemsSlideInSequentially()
    {
        // The animation must run on unscaled time, otherwise the items would stay invisible and
        // the view disabled.
        Time.timeScale = 0f; // a menu is open
        (list.IsAutoOver, list.OverDelay, list.OverSustain) = (true, 0.05f, 0.2f);
        list.InitData(20, RecordEntry, (item, _) => items.Add(item));
        Assert.False(view.enabled);
        Assert.All(items, item => Assert.Equal(0f, item.GetComponent<CanvasGroup>()!.alpha));
        InputSimulator.Wait(5);
        float[] alphas = [.. ActiveItems().Select(item => item.sceneObject.GetComponent<CanvasGroup>()!.alpha)];
        Assert.Equal(alphas.OrderDescending(), alphas);
        // The items start one after another, so after five frames the first is ahead of the second
        // and the fifth has not started.
        Assert.True(alphas[0] > alphas[1] && alphas[4] == 0f);
        InputSimulator.Wait(30);
        AssertItemsAreInPlace();

        // The list gets shorter before all items have appeared. The remaining items are needed again later.
        list.ResetCount(20, isrefresh: true);
        InputSimulator.Wait(1);
        // Items 2 to 4 are dropped while still transparent. When they are used again without
        // animation, they must be opaque.
        list.ResetCount(2, isrefresh: true);
        InputSimulator.Wait(30);
        list.IsAutoOver = false;
        list.ResetCount(20, isrefresh: true);
        AssertItemsAreInPlace();
        list.IsAutoOver = true;

        // The items slide to the current scroll position.
        list.ResetCount(20, isrefresh: true);
        list.ShowIndex(10, 0f);
        InputSimulator.Wait(3);
        // Entry 10 belongs at -10 - 10 * 50 = -510. The tolerance of 45 is less than the row
        // distance, so a slide towards a neighbouring row would fail.
        Assert.Equal(-510f, items.Max(item => ((RectTransform)item.transform).anchoredPosition.y), 45f);
        // Updating an entry during the slide must not disturb the final positions.
        list.UpdateIndexItem(11, is_immediately: true);
        InputSimulator.Wait(30);
        Assert.Equal([-510f, -560f, -610f, -660f, -710f], ActiveItems().Select(item => item.anchoredPosition.y));
        list.SetPosY(0f);

        // The list is deactivated before the animation ends.
        list.ResetCount(20, isrefresh: true);
        InputSimulator.Wait(3);
        // Deactivation must finish the animation at once: the check follows without another frame.
        view.sceneObject.SetActive(false);
        view.sceneObject.SetActive(true);
        AssertItemsAreInPlace();
        // With no items there is no animation whose end could enable the view, so the reset has to
        // do it.
        list.ResetCount(0, isrefresh: true);
        Assert.True(view.enabled);
        list.ResetCount(20, isrefresh: true);
        InputSimulator.Wait(3);
        // The frames after the destruction must pass without an error from the unfinished
        // animation.
        Engine.Object.Destroy(view.sceneObject);
        InputSimulator.Wait(30);
    }

    [Fact]
    public void ClicksAndDragsAreReported()
    {
        template.sceneObject.AddComponent<UITrigger>();
        list.InitData(20, RecordEntry, null);
        // Puts entry 1 at the upper edge of the view, where the click lands. The callbacks are set
        // after the items exist and must still reach them.
        list.SetPosY(60f);
        var events = new List<string>();
        list.SetClickCallBack((item, entry) => events.Add($"{entry}"));
        list.SetTouchListCallBack(phase => events.Add($"{phase}"));
        Click(0f, 60f);
        Assert.Equal(["1"], events);
        Drag(0f, 0f, 0f, 30f);
        InputSimulator.Release();
        // Movement may be reported more than once, so repeated phases are merged. The exact
        // comparison also shows that the drag does not end in a click.
        Assert.Equal(["Began", "Moved", "Ended"], events.Skip(1).Distinct());
    }

    void RecordEntry(int item, int entry) => renderedEntries.Add(entry);

    /// <summary>
    /// Returns the entries rendered during the change itself, not in a later frame. Sorting makes
    /// the order irrelevant, but an entry rendered twice still appears twice.
    /// </summary>
    int[] EntriesRenderedBy(Action change)
    {
        renderedEntries.Clear();
        change();
        return [.. renderedEntries.Order()];
    }

    void AssertItemsAreInPlace()
    {
        Assert.True(view.enabled);
        Assert.Equal([-10f, -60f, -110f, -160f, -210f], ActiveItems().Select(item => item.anchoredPosition.y));
        Assert.All(items, item => Assert.Equal(1f, item.GetComponent<CanvasGroup>()!.alpha));
    }
}
