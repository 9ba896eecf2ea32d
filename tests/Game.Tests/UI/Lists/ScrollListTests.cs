/*
 * Tests the vertical list, which creates items for visible entries and reuses them during
 * scrolling. Calls such as AddRange, Insert and ScrollToItem change the entries or the target, and
 * the items follow in the next simulated frame, so most tests change something, wait and then
 * compare. Items are 40 units high with a gap of 10 below a padding of 20, so entry i starts at 20
 * + 50 * i unless a test changes heights. The constructor records the callbacks of the list as
 * text, in the order in which they arrive.
 */
using System.Runtime.CompilerServices;
using Engine;
using Engine.Events;
using Engine.UI;
using EngineTests;
using VoskEngine;

namespace GameTests.Lists;

public sealed class ScrollListTests : ListTest
{
    readonly VerticalLayoutSettings layout = new()
    {
        paddingTop = 20f,
        paddingBottom = 30f,
        gap = 10f,
    };
    readonly VerticalScrollList list;
    readonly List<string> events = [];

    public ScrollListTests()
    {
        list = new(view, template.sceneObject, layout);
        list.onInitRender += (_, index) => events.Add($"created {index}");
        list.onItemBeforeReuse += item => events.Add($"reused {item.index}");
        // The last argument is false if the item still has the contents of this entry from an
        // earlier rendering.
        list.onRenderItem += (item, data, index, isFresh) => events.Add($"{(isFresh ? "rendered" : "restored")} {index} {data}");
    }

    [Fact]
    public void OnlyVisibleEntriesHaveItems()
    {
        list.AddRange(Enumerable.Range(100, 10));
        // AddRange creates nothing by itself. Therefore callbacks added after it, but before the
        // next frame, still see the first rendering.
        Assert.Empty(events);
        InputSimulator.Wait(1);
        Assert.Equal(["created 0", "rendered 0 100", "created 1", "rendered 1 101", "created 2", "rendered 2 102"], events);
        // Ten entries take 50 units each, without the gap after the last one: 20 + 500 - 10 + 30 =
        // 540.
        Assert.Equal(20f + 10 * 50f - 10f + 30f, list.ContentHeight);
        AssertVisible(0, 1, 2);

        // The first item is partly visible at the first position, and not visible at the second.
        events.Clear();
        list.ScrollToPosition(60f);
        InputSimulator.Wait(1);
        AssertVisible(0, 1, 2, 3);
        list.ScrollToPosition(75f);
        InputSimulator.Wait(1);
        // Item 0 is free at this point, yet a new item is created for entry 4, so that entry 0 can
        // get its old item back.
        Assert.Equal(["created 3", "rendered 3 103", "created 4", "rendered 4 104"], events);
        Assert.Equal((1, 4), (list.lastStartIndex, ActiveItems().Length));

        // An item that returns to its previous entry keeps its contents.
        events.Clear();
        list.ScrollToPosition(20f);
        InputSimulator.Wait(1);
        // The target is beyond the end and is limited to 540 - 160 = 380, where entries 7 to 9 are
        // visible.
        list.ScrollToPosition(430f);
        InputSimulator.Wait(1);
        Assert.Equal("restored 0 100", events[0]);
        Assert.Contains("reused 4", events);
        Assert.Equal(540f - 160f, content.anchoredPosition.y);
        AssertVisible(7, 8, 9);
        int itemCount = content.childCount;
        // Once enough items exist, further scrolling in either direction must not create more.
        for (int i = 0; i < 30; i++)
        {
            list.ScrollToItem(i % 10);
            InputSimulator.Wait(1);
        }
        Assert.Equal(itemCount, content.childCount);
    }

    [Fact]
    public void ArrowKeysReachAllEntries()
    {
        Add<Image>(0f, 0f, 40f, 16f, template).sceneObject.AddComponent<Button>();
        list.AddRange(Enumerable.Range(0, 10));
        InputSimulator.Wait(1);
        list.GetShowingItem(0)!.sceneObject.GetComponentInChildren<Button>()!.Select();
        // Few entries have items at a time, so moving the selection must also scroll the list and
        // bring up the item of the next entry.
        InputSimulator.Type([.. Enumerable.Repeat(KeyCode.DownArrow, 9)]);
        Assert.Equal(
            EventSystem.current.selected,
            list.GetShowingItem(9)?.sceneObject.GetComponentInChildren<Button>()?.sceneObject
        );
    }

    /// <summary>
    /// The entries of a list may be replaced while an item is pressed, because a server can send them again at any time.
    /// </summary>
    [Theory]
    [InlineData(100, 1)]
    [InlineData(200, 0)]
    public void PressDoesNotClickEntryThatReplacesPressedOne(int firstNewEntry, int expectedClicks)
    {
        int clickCount = 0;
        // The callback runs once per created item, so an item that is reused does not get a second
        // listener.
        list.onInitRender += (item, _) => item.sceneObject.AddComponent<Button>().onClick.AddListener(() => clickCount++);
        list.AddRange(Enumerable.Range(100, 10));
        InputSimulator.Wait(1);
        Vector3 itemPosition = ActiveItems()[1].position;
        InputSimulator.Point(itemPosition.x + 10f, itemPosition.y - 10f);
        InputSimulator.Press();
        list.Clear();
        list.AddRange(Enumerable.Range(firstNewEntry, 10));
        InputSimulator.Wait(1);
        InputSimulator.Release();
        Assert.Equal(expectedClicks, clickCount);
    }

    [Fact]
    public void ListAppearsWhenItsViewGetsSize()
    {
        view.rectTransform.sizeDelta = Vector2.zero;
        list.AddRange(Enumerable.Range(0, 20));
        // The view has no height yet, so the list must remember the target until it can show
        // items.
        list.ScrollToItem(19);
        InputSimulator.Wait(1);
        foreach (float height in (float[])[160f, 300f])
        {
            view.rectTransform.sizeDelta = new(100f, height);
            InputSimulator.Wait(1);
            // The list stays at its end when the view grows: with a content height of 1040 the
            // offset is 880 and then 740.
            Assert.Equal(list.ContentHeight - height, content.anchoredPosition.y);
        }
    }

    [Fact]
    public void VisibleItemsStayInPlaceWhenEntriesAreInsertedAbove()
    {
        list.AddRange(Enumerable.Range(0, 100));
        list.ScrollToItem(20);
        InputSimulator.Wait(1);
        RectTransform[] items = ActiveItems()[..3];
        float[] positions = [.. items.Select(item => item.position.y)];

        // The same applies while the player drags the list, and releasing it must not cause a fling.
        InputSimulator.Drag(128f, 100f, 128f, 80f);
        // Measures how far the items followed the pointer. The later checks use this as their
        // base.
        float dragDistance = positions[0] - items[0].position.y;
        // The new first entry lengthens the content above the visible items, so the scroll offset
        // must grow by the same amount, also for the drag in progress.
        list.Insert(0, -1);
        list.Add(100);
        InputSimulator.Wait(1);
        Assert.Equal(positions.Select(position => position - dragDistance), items.Select(item => item.position.y));
        InputSimulator.Point(128f, 70f);
        Assert.Equal(positions[0] - dragDistance - 10f, items[0].position.y, 0.1f);
        // The pointer rests before it is released. Movement afterwards could only come from the
        // change of the offset being taken for speed.
        InputSimulator.Wait(30);
        InputSimulator.Release();
        InputSimulator.Wait(30);
        Assert.Equal(positions[0] - dragDistance - 10f, items[0].position.y, 0.1f);
        list.RemoveAt(0);
        // Index 99 is below the visible entries, so its removal must not move them either.
        list.RemoveAt(99);
        InputSimulator.Wait(1);
        Assert.Equal(positions[0] - dragDistance - 10f, items[0].position.y, 0.1f);

        // A list that fits into the view cannot scroll.
        list.Clear();
        list.Add(1);
        InputSimulator.Wait(1);
        // Two entries need 20 + 90 + 30 = 140 of 160 units. Keeping the old item in place would
        // require an offset, which must stay 0 here.
        list.Insert(0, 0);
        InputSimulator.Wait(1);
        Assert.Equal(0f, content.anchoredPosition.y);
        AssertVisible(0, 1);
    }

    /// <summary>Whatever a script changes while items are rendered, the next frame shows them in the correct positions.</summary>
    [Theory]
    [InlineData("sort")]
    [InlineData("empty")]
    [InlineData("remove the first")]
    [InlineData("remove the last")]
    [InlineData("put in")]
    [InlineData("jump")]
    [InlineData("destroy the item")]
    public void RenderCallbackMayChangeList(string change)
    {
        list.AddRange(Enumerable.Range(0, 50));
        bool isDone = false;
        list.onRenderItem += (item, data, index, _) =>
        {
            if (isDone || index != 1)
                return;
            // Set before the change, because index 1 is rendered again after most of the changes
            // and must not trigger another one.
            isDone = true;
            int[] entries = list.GetDatasCopy<int>();
            switch (change)
            {
                case "sort":
                    list.Clear();
                    list.AddRange(entries.Reverse());
                    break;
                case "empty":
                    list.Clear();
                    break;
                case "remove the first":
                    list.RemoveAt(0);
                    break;
                case "remove the last":
                    // Leaves entries 0 and 1, so the entry being rendered becomes the last one.
                    while (list.ItemCount > 2)
                        list.RemoveAt(list.ItemCount - 1);
                    break;
                case "put in":
                    // Inserts at the index being rendered, so the current item belongs to index 2
                    // afterwards.
                    list.Insert(1, 1000);
                    break;
                case "jump":
                    list.ScrollToItem(30);
                    break;
                default:
                    Engine.Object.Destroy(item.sceneObject);
                    list.RemoveAt(index);
                    break;
            }
        };
        InputSimulator.Wait(1);
        Assert.True(isDone);
        AssertItemsMatchEntries();
        // The index is one past the end, and 0 for the empty list. Both must be accepted.
        list.ScrollToItem(list.ItemCount);
        InputSimulator.Wait(2);
        AssertItemsMatchEntries();
    }

    [Fact]
    public void RenderCallbackMayDestroyList()
    {
        list.AddRange(Enumerable.Range(0, 50));
        list.onRenderItem += (_, _, _, _) => Engine.Object.Destroy(view.sceneObject);
        InputSimulator.Wait(2);
        // The recording callback was added first and sees entry 0. After the destruction no second
        // item may be created.
        Assert.Equal(["created 0", "rendered 0 0"], events);
    }

    [Fact]
    public void ItemsMoveWhenPreviousItemGrows()
    {
        // The height is set for the other entries too, because a reused item could otherwise keep
        // the 90 units of entry 1.
        list.onRenderItem += (item, _, index, _) => item.height = index == 1 ? 90f : 40f;
        list.AddRange(Enumerable.Range(0, 10));
        InputSimulator.Wait(2);
        // Entry 1 now ends at 160, so entry 2 starts at 170 and is outside the view. Entry 3 moves
        // from 170 to 220.
        Assert.Equal([-20f, -70f], ActiveItems().Select(item => item.anchoredPosition.y));
        Assert.Equal(540f + 50f, list.ContentHeight);
        list.ScrollToItem(3);
        Assert.Equal(220f, content.anchoredPosition.y);
    }

    /// <summary>
    /// The list must reach an entry even if the heights of its items change during scrolling. For example, the items of a chat
    /// are as high as their texts.
    /// </summary>
    [Theory]
    [InlineData(90f)]
    [InlineData(20f)]
    public void ScrollReachesEntryWhileItemHeightsChange(float height)
    {
        list.onRenderItem += (item, _, _, _) => item.height = height;
        list.AddRange(Enumerable.Range(0, 30));
        list.ScrollToItem(29);
        // Rendering new items changes heights and thereby moves the target, so several frames may
        // be needed to arrive.
        InputSimulator.Wait(10);
        Assert.Equal((true, 0f), (list.CheckItemShowing(29), list.GetDistanceToEnd().y));
        // The oldest entry is removed.
        list.Add(30);
        list.ScrollToItem(30);
        // The removal shifts the requested entry from index 30 to 29. The pending scroll must
        // follow the entry and not the number.
        list.RemoveAt(0);
        InputSimulator.Wait(10);
        Assert.Equal((true, 0f), (list.CheckItemShowing(29), list.GetDistanceToEnd().y));
        list.ScrollToItem(12);
        InputSimulator.Wait(10);
        Assert.Equal(-content.anchoredPosition.y, list.GetShowingItem(12)!.rectTransform.anchoredPosition.y);
        // Afterwards the scroll position does not change.
        float scrollOffset = content.anchoredPosition.y;
        // A finished scroll must be forgotten, otherwise the list would return to its target with
        // each change.
        list.Add(30);
        InputSimulator.Wait(3);
        Assert.Equal(scrollOffset, content.anchoredPosition.y);
    }

    [Fact]
    public void ListCanBeMovedAfterScrollingToEntry()
    {
        list.AddRange(Enumerable.Range(0, 30));
        list.ScrollToItem(20);
        for (int i = 0; i < 5; i++)
        {
            // The first frame completes the scroll to 20 + 20 * 50 = 1020. The five movements of
            // 30 must then remain in effect, which gives 870.
            InputSimulator.Wait(1);
            content.anchoredPosition -= new Vector2(0f, 30f);
        }
        InputSimulator.Wait(1);
        Assert.Equal(20f + 20 * 50f - 5 * 30f, content.anchoredPosition.y);
    }

    /// <summary>Scripts need not fill or resize items that have shown the same values before.</summary>
    [Fact]
    public void ItemsKeepSizesWhenSameValuesAreAddedAgain()
    {
        // Entry 1 is 50 and entry 2 is 60 units high, so they start at 70 and 130. If the list
        // went back to 40 units without a fresh rendering, entry 2 would start at 120.
        list.onRenderItem += (item, data, _, isFresh) => item.height = isFresh ? 40f + 10f * (int)data! : item.height;
        list.AddRange(Enumerable.Range(0, 10));
        InputSimulator.Wait(2);
        float[] positions = [.. ActiveItems().Select(item => item.anchoredPosition.y)];
        list.Clear();
        list.AddRange(Enumerable.Range(0, 10));
        InputSimulator.Wait(2);
        Assert.Equal(positions, ActiveItems().Select(item => item.anchoredPosition.y));
    }

    [Fact]
    public void StretchedItemsHaveWidthOfView()
    {
        // The list from the constructor must release the view before another one uses it.
        list.Destroy();
        foreach (RectTransform rect in (RectTransform[])[content, template])
        {
            (rect.anchorMin, rect.anchorMax) = (new(0f, 1f), Vector2.one);
            rect.sizeDelta = new(0f, 40f);
        }
        var wideList = new VerticalScrollList(view, template.sceneObject, null);
        foreach (float width in (float[])[100f, 150f])
        {
            view.rectTransform.sizeDelta = new(width, 160f);
            InputSimulator.Wait(1);
            // Items that were not visible during the change show the same values again.
            wideList.Clear();
            wideList.AddRange(Enumerable.Range(0, 20));
            foreach (int first in (int[])[0, 10])
            {
                wideList.ScrollToItem(first);
                InputSimulator.Wait(1);
                Assert.All(ActiveItems(), item => Assert.Equal(width, item.rect.width));
            }
        }
    }

    /// <summary>
    /// An item can be dragged out of its list, for example to another list. Afterwards, the view is not dragged any more, and the
    /// item does not remain where it was dropped.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void ItemCanBeDraggedOutOfList(bool clearsList)
    {
        template.sceneObject.AddComponent<UITrigger>();
        list.onInitRender += (item, _) =>
        {
            UITrigger trigger = item.sceneObject.GetComponent<UITrigger>()!;
            // Moving the item to the canvas makes it the second child beside the view, which is
            // what the count below checks during the drag.
            trigger.onBeginDrag.AddEventListener(_ => item.transform.SetParent(canvas.transform));
            trigger.onEndDrag.AddEventListener(_ =>
            {
                if (clearsList)
                    list.Clear();
                else
                    list.RemoveAt(item.index);
            });
        };
        list.AddRange(Enumerable.Range(0, 10));
        InputSimulator.Wait(1);
        InputSimulator.Drag(128f, 100f, 220f, 100f);
        Assert.Equal(2, canvas.transform.childCount);
        InputSimulator.Release();
        InputSimulator.Wait(1);
        Assert.Equal((1, false), (canvas.transform.childCount, view.isDragged));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void EntryKeepsItsLastHeight(bool scrollsAway)
    {
        list.AddRange(Enumerable.Range(0, 10));
        InputSimulator.Wait(1);
        float previousHeight = list.ContentHeight;
        // The list is not told about the new height, so it must read it from the item before the
        // item is released or gets another index.
        list.GetShowingItem(1)!.height = 90f;
        // The entry is scrolled out of view, or gets another index, before the list is updated.
        if (scrollsAway)
            list.ScrollToItem(9);
        else
            list.RemoveAt(0);
        InputSimulator.Wait(2);
        // The entry grows by 50. Without the first entry, 50 units are lost at the same time, so
        // the total stays the same.
        Assert.Equal(previousHeight + (scrollsAway ? 50f : 0f), list.ContentHeight);
        list.ScrollToItem(0);
        InputSimulator.Wait(1);
        Assert.Equal(90f, list.GetShowingItem(scrollsAway ? 1 : 0)!.height);
    }

    [Fact]
    public void ReusedItemGetsCurrentHeightOfEntry()
    {
        list.AddRange(Enumerable.Range(0, 10));
        ShowFrom(0);
        ShowFrom(5);
        view.rectTransform.sizeDelta = new(100f, 40f);
        // Another item shows the entry in the meantime, and is destroyed before the entry is shown again.
        list.Insert(0, -1);
        ShowFrom(2);
        list.RemoveAt(0);
        InputSimulator.Wait(1);
        list.GetShowingItem(1)!.height = 90f;
        // No released item is kept from here on, so the item with the height of 90 is lost and the
        // height must come from the list.
        list.recycleCountLimit = 0;
        ShowFrom(8);
        ShowFrom(1);
        // An older item that showed this entry at 40 units must not bring back that height.
        Assert.Equal(90f, list.GetShowingItem(1)!.height);

        void ShowFrom(int index)
        {
            list.ScrollToItem(index);
            InputSimulator.Wait(1);
        }
    }

    [Fact]
    public void MillionEntriesCreateOnlyVisibleItems()
    {
        list.AddRange(Enumerable.Range(0, 1_000_000));
        // The index is limited to the last entry, and one frame must be enough to get there.
        list.ScrollToItem(2_000_000);
        InputSimulator.Wait(1);
        Assert.True(list.CheckItemShowing(999_999));
        // The content is about 50 million units high, where neighbouring float values are 4 apart.
        // Positions are rounded, so the number of visible items is given as a range.
        Assert.InRange(ActiveItems().Length, 3, 5);
    }

    [Fact]
    public void EntriesWithoutHeightCreateLimitedItems()
    {
        list.Destroy();
        template.sizeDelta = new(100f, 0f);
        var flatList = new VerticalScrollList(view, template.sceneObject, null);
        // Without height and gap, all entries start at the same position and count as visible, so
        // the list needs a limit of its own.
        flatList.AddRange(Enumerable.Range(0, 1_000_000));
        InputSimulator.Wait(1);
        Assert.InRange(content.childCount, 2, 200);
        // Entries that get a height later are placed correctly.
        flatList.Clear();
        flatList.AddRange(Enumerable.Range(0, 3));
        flatList.onRenderItem += (item, _, _, _) => item.height = 100f;
        InputSimulator.Wait(2);
        // With 100 units each, the third entry would start at 200, outside the view of 160.
        Assert.Equal([0f, -100f], ActiveItems().Select(item => item.anchoredPosition.y));
    }

    /// <summary>
    /// A selected entry must stay selected when another item shows it, for example when a mail list is filled again because a new
    /// mail has arrived.
    /// </summary>
    [Fact]
    public void SelectedEntryStaysSelectedInAnotherItem()
    {
        UIToggleGroup group = canvas.sceneObject.AddComponent<UIToggleGroup>();
        // The group has to accept a moment without a selected toggle while the items exchange
        // their entries.
        group.allowSwitchOff = true;
        template.sceneObject.AddComponent<UIToggle>().group = group;
        var entryOfToggle = new Dictionary<UIToggle, int>();
        int? selectedEntry = 2;
        list.onRenderItem += (item, data, _, _) =>
        {
            UIToggle toggle = item.GetComponent<UIToggle>()!;
            // Adds one listener per toggle. It looks up the entry when the value changes, so it
            // stays correct after reuse.
            if (!entryOfToggle.ContainsKey(toggle))
                toggle.onValueChanged.AddListener(isOn => selectedEntry = isOn ? entryOfToggle[toggle] : null);
            entryOfToggle[toggle] = (int)data!;
            // Sets the state without an event, because reusing an item is not a choice of the
            // player and must not change the selected entry.
            toggle.SetIsOnWithoutNotify(entryOfToggle[toggle] == selectedEntry);
        };
        foreach (
            int[] entries in (int[][])
                [
                    [2, 1, 0],
                    [3, 2, 1, 0],
                ]
        )
        {
            list.Clear();
            list.AddRange(entries);
            InputSimulator.Wait(1);
            // In the second round, entry 2 has moved to index 1. Single fails if no toggle or more
            // than one is active.
            Assert.Equal((2, 2), (selectedEntry, entryOfToggle[group.ActiveToggles().Single()]));
        }
    }

    [Fact]
    public void EntriesAreRemovedByValue()
    {
        list.AddRange(new object?[] { 7, "a", null, 7L, "b" });
        // Numbers are compared by value and not by type: this removes the int 7 at the start, and
        // the long 7 remains in the result below.
        Assert.True(list.Remove(7L));
        Assert.True(list.Remove(null));
        Assert.False(list.Remove("c"));
        Assert.Equal(["a", 7L, "b"], list.GetDatasCopy<object?>());
        Assert.Throws<InvalidCastException>(list.GetDatasCopy<string>);
        // Three entries are left, so 3 would still be valid for inserting at the end, but not for
        // removal.
        Assert.Throws<ArgumentOutOfRangeException>(() => list.Insert(4, 0));
        Assert.Throws<ArgumentOutOfRangeException>(() => list.RemoveAt(3));
    }

    [Fact]
    public void ComponentCreatesNewListAfterDestruction()
    {
        HorizontalScrollListComp listComponent = view.sceneObject.AddComponent<HorizontalScrollListComp>();
        (listComponent.itemPrefab, listComponent.layout.gap) = (template.sceneObject, 20f);
        list.Destroy();
        HorizontalScrollList previousList = listComponent.GetList();
        previousList.AddRange(Enumerable.Range(0, 5));
        InputSimulator.Wait(1);
        Assert.Same(previousList, listComponent.GetList());
        previousList.Destroy();
        HorizontalScrollList newList = listComponent.GetList();
        newList.AddRange(Enumerable.Range(0, 5));
        newList.ScrollToPosition(130f);
        InputSimulator.Wait(1);
        Assert.NotSame(previousList, newList);
        // Entries are 100 + 20 units apart. The view shows 130 to 230, and entry 1 covers 120 to
        // 220, while entry 2 starts at 240.
        Assert.Equal([120f], ActiveItems().Select(item => item.anchoredPosition.x));
        // Five entries and four gaps are 580 units wide, and the view ends at 130 + 100 = 230.
        Assert.Equal(new Vector2(580f - 230f, 0f), newList.GetDistanceToEnd());
    }

    /// <summary>A script often references the list of its screen, and the list references the script.</summary>
    [Fact]
    public void DestroyedListReleasesItsListeners()
    {
        WeakReference listener = AddListener();
        Engine.Object.Destroy(view.sceneObject);
        // The destruction takes effect during a frame. The test still references the list itself,
        // so the listener can only be collected if the list lets go of it.
        Frame.Run(0.0);
        GC.Collect();
        Assert.False(listener.IsAlive);
    }

    /// <summary>
    /// Without inlining, the local variable ends with this method and cannot keep the object alive
    /// during the collection.
    /// </summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    WeakReference AddListener()
    {
        var screen = new List<VerticalScrollList> { list };
        list.onRefresh += () => screen.Clear();
        return new(screen);
    }

    void AssertVisible(params int[] entries)
    {
        // Compares all active items, so an additional visible item fails as well as a missing one.
        Assert.Equal(entries.Select(i => -20f - i * 50f), ActiveItems().Select(item => item.anchoredPosition.y));
        Assert.All(entries, entry => Assert.True(list.CheckItemShowing(entry)));
    }

    /// <summary>Asserts that the items fill the view and that each shows the value at its index.</summary>
    void AssertItemsMatchEntries()
    {
        int[] values = list.GetDatasCopy<int>();
        ScrollListItem[] items = [.. ActiveItems().Select(item => item.sceneObject.GetComponent<ScrollListItem>()!)];
        float scrollOffset = content.anchoredPosition.y;
        int[] expected =
        [
            .. Enumerable
                .Range(0, values.Length)
                .Where(i => 60f + i * 50f >= scrollOffset && 20f + i * 50f < scrollOffset + 160f),
        ];
        Assert.Equal(expected, items.Select(item => item.index));
        Assert.Equal(expected.Select(i => (object)values[i]), items.Select(item => item.data));
        Assert.Equal(expected.Select(i => -20f - i * 50f), items.Select(item => item.rectTransform.anchoredPosition.y));
    }
}
