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
        list.onRenderItem += (item, data, index, isFresh) => events.Add($"{(isFresh ? "rendered" : "restored")} {index} {data}");
    }

    [Fact]
    public void OnlyWhatIsSeenHasItems()
    {
        list.AddRange(Enumerable.Range(100, 10));
        Assert.Empty(events);
        Person.Wait(1);
        Assert.Equal(["created 0", "rendered 0 100", "created 1", "rendered 1 101", "created 2", "rendered 2 102"], events);
        Assert.Equal(20f + 10 * 50f - 10f + 30f, list.ContentHeight);
        AssertShown(0, 1, 2);

        // The first item is partly visible at the first position, and not visible at the second.
        events.Clear();
        list.ScrollToPosition(60f);
        Person.Wait(1);
        AssertShown(0, 1, 2, 3);
        list.ScrollToPosition(75f);
        Person.Wait(1);
        Assert.Equal(["created 3", "rendered 3 103", "created 4", "rendered 4 104"], events);
        Assert.Equal((1, 4), (list.lastStartIndex, Seen().Length));

        // An item that returns to its previous entry keeps its contents.
        events.Clear();
        list.ScrollToPosition(20f);
        Person.Wait(1);
        list.ScrollToPosition(430f);
        Person.Wait(1);
        Assert.Equal("restored 0 100", events[0]);
        Assert.Contains("reused 4", events);
        Assert.Equal(540f - 160f, content.anchoredPosition.y);
        AssertShown(7, 8, 9);
        int made = content.childCount;
        for (int i = 0; i < 30; i++)
        {
            list.ScrollToItem(i % 10);
            Person.Wait(1);
        }
        Assert.Equal(made, content.childCount);
    }

    [Fact]
    public void ArrowKeysLeadThroughAllEntries()
    {
        Add<Image>(0f, 0f, 40f, 16f, template).sceneObject.AddComponent<Button>();
        list.AddRange(Enumerable.Range(0, 10));
        Person.Wait(1);
        list.GetShowingItem(0)!.sceneObject.GetComponentInChildren<Button>()!.Select();
        Person.Type([.. Enumerable.Repeat(KeyCode.DownArrow, 9)]);
        Assert.Equal(
            EventSystem.current.selected,
            list.GetShowingItem(9)?.sceneObject.GetComponentInChildren<Button>()?.sceneObject
        );
    }

    /// <summary>A server may send the entries again at any time.</summary>
    [Theory]
    [InlineData(100, 1)]
    [InlineData(200, 0)]
    public void WhoPressesAnEntryDoesNotClickTheOneThatTakesItsPlace(int firstOfNew, int clicks)
    {
        int clicked = 0;
        list.onInitRender += (item, _) => item.sceneObject.AddComponent<Button>().onClick.AddListener(() => clicked++);
        list.AddRange(Enumerable.Range(100, 10));
        Person.Wait(1);
        Vector3 place = Seen()[1].position;
        Person.Point(place.x + 10f, place.y - 10f);
        Person.Press();
        list.Clear();
        list.AddRange(Enumerable.Range(firstOfNew, 10));
        Person.Wait(1);
        Person.LetGo();
        Assert.Equal(clicks, clicked);
    }

    [Fact]
    public void AListInAViewWithoutSizeIsThereWhenThatGetsOne()
    {
        view.rectTransform.sizeDelta = Vector2.zero;
        list.AddRange(Enumerable.Range(0, 20));
        list.ScrollToItem(19);
        Person.Wait(1);
        foreach (float height in (float[])[160f, 300f])
        {
            view.rectTransform.sizeDelta = new(100f, height);
            Person.Wait(1);
            Assert.Equal(list.ContentHeight - height, content.anchoredPosition.y);
        }
    }

    [Fact]
    public void WhatIsSeenStaysWhenEntriesComeInBefore()
    {
        list.AddRange(Enumerable.Range(0, 100));
        list.ScrollToItem(20);
        Person.Wait(1);
        RectTransform[] items = Seen()[..3];
        float[] places = [.. items.Select(item => item.position.y)];

        // The same applies while the player drags the list, and releasing it must not cause a fling.
        Person.Pull(128f, 100f, 128f, 80f);
        float pulled = places[0] - items[0].position.y;
        list.Insert(0, -1);
        list.Add(100);
        Person.Wait(1);
        Assert.Equal(places.Select(place => place - pulled), items.Select(item => item.position.y));
        Person.Point(128f, 70f);
        Assert.Equal(places[0] - pulled - 10f, items[0].position.y, 0.1f);
        Person.Wait(30);
        Person.LetGo();
        Person.Wait(30);
        Assert.Equal(places[0] - pulled - 10f, items[0].position.y, 0.1f);
        list.RemoveAt(0);
        list.RemoveAt(99);
        Person.Wait(1);
        Assert.Equal(places[0] - pulled - 10f, items[0].position.y, 0.1f);

        // A list that fits into the view cannot scroll.
        list.Clear();
        list.Add(1);
        Person.Wait(1);
        list.Insert(0, 0);
        Person.Wait(1);
        Assert.Equal(0f, content.anchoredPosition.y);
        AssertShown(0, 1);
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
    public void CallbacksMayChangeTheList(string what)
    {
        list.AddRange(Enumerable.Range(0, 50));
        bool isDone = false;
        list.onRenderItem += (item, data, index, _) =>
        {
            if (isDone || index != 1)
                return;
            isDone = true;
            int[] all = list.GetDatasCopy<int>();
            switch (what)
            {
                case "sort":
                    list.Clear();
                    list.AddRange(all.Reverse());
                    break;
                case "empty":
                    list.Clear();
                    break;
                case "remove the first":
                    list.RemoveAt(0);
                    break;
                case "remove the last":
                    while (list.ItemCount > 2)
                        list.RemoveAt(list.ItemCount - 1);
                    break;
                case "put in":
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
        Person.Wait(1);
        Assert.True(isDone);
        AssertRight();
        list.ScrollToItem(list.ItemCount);
        Person.Wait(2);
        AssertRight();
    }

    [Fact]
    public void ItGoesAwayInItsOwnCallback()
    {
        list.AddRange(Enumerable.Range(0, 50));
        list.onRenderItem += (_, _, _, _) => Engine.Object.Destroy(view.sceneObject);
        Person.Wait(2);
        Assert.Equal(["created 0", "rendered 0 0"], events);
    }

    [Fact]
    public void ItemsMakeRoomForEachOther()
    {
        list.onRenderItem += (item, _, index, _) => item.height = index == 1 ? 90f : 40f;
        list.AddRange(Enumerable.Range(0, 10));
        Person.Wait(2);
        Assert.Equal([-20f, -70f], Seen().Select(item => item.anchoredPosition.y));
        Assert.Equal(540f + 50f, list.ContentHeight);
        list.ScrollToItem(3);
        Assert.Equal(220f, content.anchoredPosition.y);
    }

    /// <summary>For example, the last message of a chat, whose items are as high as their texts.</summary>
    [Theory]
    [InlineData(90f)]
    [InlineData(20f)]
    public void AnEntryIsReachedAlsoWhenItemsFindTheirHeightsOnTheWay(float height)
    {
        list.onRenderItem += (item, _, _, _) => item.height = height;
        list.AddRange(Enumerable.Range(0, 30));
        list.ScrollToItem(29);
        Person.Wait(10);
        Assert.Equal((true, 0f), (list.CheckItemShowing(29), list.GetDistanceToEnd().y));
        // The oldest entry is removed.
        list.Add(30);
        list.ScrollToItem(30);
        list.RemoveAt(0);
        Person.Wait(10);
        Assert.Equal((true, 0f), (list.CheckItemShowing(29), list.GetDistanceToEnd().y));
        list.ScrollToItem(12);
        Person.Wait(10);
        Assert.Equal(-content.anchoredPosition.y, list.GetShowingItem(12)!.rectTransform.anchoredPosition.y);
        // Afterwards the scroll position does not change.
        float place = content.anchoredPosition.y;
        list.Add(30);
        Person.Wait(3);
        Assert.Equal(place, content.anchoredPosition.y);
    }

    [Fact]
    public void AListIsMovedOnFromTheEntryItWasScrolledTo()
    {
        list.AddRange(Enumerable.Range(0, 30));
        list.ScrollToItem(20);
        for (int i = 0; i < 5; i++)
        {
            Person.Wait(1);
            content.anchoredPosition -= new Vector2(0f, 30f);
        }
        Person.Wait(1);
        Assert.Equal(20f + 20 * 50f - 5 * 30f, content.anchoredPosition.y);
    }

    /// <summary>Scripts need not fill or resize items that have shown the same values before.</summary>
    [Fact]
    public void ItemsKeepTheirSizesWhenTheSameValuesAreAddedAgain()
    {
        list.onRenderItem += (item, data, _, isFresh) => item.height = isFresh ? 40f + 10f * (int)data! : item.height;
        list.AddRange(Enumerable.Range(0, 10));
        Person.Wait(2);
        float[] places = [.. Seen().Select(item => item.anchoredPosition.y)];
        list.Clear();
        list.AddRange(Enumerable.Range(0, 10));
        Person.Wait(2);
        Assert.Equal(places, Seen().Select(item => item.anchoredPosition.y));
    }

    [Fact]
    public void StretchedItemsAreAsWideAsTheView()
    {
        list.Destroy();
        foreach (RectTransform stretched in (RectTransform[])[content, template])
        {
            (stretched.anchorMin, stretched.anchorMax) = (new(0f, 1f), Vector2.one);
            stretched.sizeDelta = new(0f, 40f);
        }
        var wide = new VerticalScrollList(view, template.sceneObject, null);
        foreach (float width in (float[])[100f, 150f])
        {
            view.rectTransform.sizeDelta = new(width, 160f);
            Person.Wait(1);
            // Items that were not visible during the change show the same values again.
            wide.Clear();
            wide.AddRange(Enumerable.Range(0, 20));
            foreach (int first in (int[])[0, 10])
            {
                wide.ScrollToItem(first);
                Person.Wait(1);
                Assert.All(Seen(), item => Assert.Equal(width, item.rect.width));
            }
        }
    }

    /// <summary>
    /// For example, the item is dragged to another list. Afterwards the view is not dragged anymore, and the item does not remain
    /// where it was dropped.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void AnItemIsCarriedOutOfTheList(bool clears)
    {
        template.sceneObject.AddComponent<UITrigger>();
        list.onInitRender += (item, _) =>
        {
            UITrigger trigger = item.sceneObject.GetComponent<UITrigger>()!;
            trigger.onBeginDrag.AddEventListener(_ => item.transform.SetParent(canvas.transform));
            trigger.onEndDrag.AddEventListener(_ =>
            {
                if (clears)
                    list.Clear();
                else
                    list.RemoveAt(item.index);
            });
        };
        list.AddRange(Enumerable.Range(0, 10));
        Person.Wait(1);
        Person.Pull(128f, 100f, 220f, 100f);
        Assert.Equal(2, canvas.transform.childCount);
        Person.LetGo();
        Person.Wait(1);
        Assert.Equal((1, false), (canvas.transform.childCount, view.isDragged));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void AnEntryKeepsTheSizeThatItGotLast(bool scrolls)
    {
        list.AddRange(Enumerable.Range(0, 10));
        Person.Wait(1);
        float former = list.ContentHeight;
        list.GetShowingItem(1)!.height = 90f;
        // The entry is scrolled out of view, or gets another index, before the list is updated.
        if (scrolls)
            list.ScrollToItem(9);
        else
            list.RemoveAt(0);
        Person.Wait(2);
        Assert.Equal(former + (scrolls ? 50f : 0f), list.ContentHeight);
        list.ScrollToItem(0);
        Person.Wait(1);
        Assert.Equal(90f, list.GetShowingItem(scrolls ? 1 : 0)!.height);
    }

    [Fact]
    public void AnOlderItemOfAnEntryGetsItsPresentSize()
    {
        list.AddRange(Enumerable.Range(0, 10));
        ShowFrom(0);
        ShowFrom(5);
        view.rectTransform.sizeDelta = new(100f, 40f);
        // Another item shows the entry in the meantime, and is destroyed before the entry is shown again.
        list.Insert(0, -1);
        ShowFrom(2);
        list.RemoveAt(0);
        Person.Wait(1);
        list.GetShowingItem(1)!.height = 90f;
        list.recycleCountLimit = 0;
        ShowFrom(8);
        ShowFrom(1);
        Assert.Equal(90f, list.GetShowingItem(1)!.height);

        void ShowFrom(int index)
        {
            list.ScrollToItem(index);
            Person.Wait(1);
        }
    }

    [Fact]
    public void OfAMillionEntriesOnlyThoseInSightAreMade()
    {
        list.AddRange(Enumerable.Range(0, 1_000_000));
        list.ScrollToItem(2_000_000);
        Person.Wait(1);
        Assert.True(list.CheckItemShowing(999_999));
        Assert.InRange(Seen().Length, 3, 5);
    }

    [Fact]
    public void EntriesWithoutHeightDoNotMakeTheListEndless()
    {
        list.Destroy();
        template.sizeDelta = new(100f, 0f);
        var flat = new VerticalScrollList(view, template.sceneObject, null);
        flat.AddRange(Enumerable.Range(0, 1_000_000));
        Person.Wait(1);
        Assert.InRange(content.childCount, 2, 200);
        // Entries that get a height later are placed correctly.
        flat.Clear();
        flat.AddRange(Enumerable.Range(0, 3));
        flat.onRenderItem += (item, _, _, _) => item.height = 100f;
        Person.Wait(2);
        Assert.Equal([0f, -100f], Seen().Select(item => item.anchoredPosition.y));
    }

    /// <summary>
    /// For example, a selected mail stays selected when the list is filled again because a new mail has arrived.
    /// </summary>
    [Fact]
    public void TheChosenEntryStaysChosenInAnotherItem()
    {
        UIToggleGroup group = canvas.sceneObject.AddComponent<UIToggleGroup>();
        group.allowSwitchOff = true;
        template.sceneObject.AddComponent<UIToggle>().group = group;
        var shown = new Dictionary<UIToggle, int>();
        int? chosen = 2;
        list.onRenderItem += (item, data, _, _) =>
        {
            UIToggle toggle = item.GetComponent<UIToggle>()!;
            if (!shown.ContainsKey(toggle))
                toggle.onValueChanged.AddListener(isOn => chosen = isOn ? shown[toggle] : null);
            shown[toggle] = (int)data!;
            toggle.SetIsOnWithoutNotify(shown[toggle] == chosen);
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
            Person.Wait(1);
            Assert.Equal((2, 2), (chosen, shown[group.ActiveToggles().Single()]));
        }
    }

    [Fact]
    public void ValuesAreFoundByWhatTheyAre()
    {
        list.AddRange(new object?[] { 7, "a", null, 7L, "b" });
        Assert.True(list.Remove(7L));
        Assert.True(list.Remove(null));
        Assert.False(list.Remove("c"));
        Assert.Equal(["a", 7L, "b"], list.GetDatasCopy<object?>());
        Assert.Throws<InvalidCastException>(list.GetDatasCopy<string>);
        Assert.Throws<ArgumentOutOfRangeException>(() => list.Insert(4, 0));
        Assert.Throws<ArgumentOutOfRangeException>(() => list.RemoveAt(3));
    }

    [Fact]
    public void AListIsMadeAnew()
    {
        HorizontalScrollListComp maker = view.sceneObject.AddComponent<HorizontalScrollListComp>();
        (maker.itemPrefab, maker.layout.gap) = (template.sceneObject, 20f);
        list.Destroy();
        HorizontalScrollList former = maker.GetList();
        former.AddRange(Enumerable.Range(0, 5));
        Person.Wait(1);
        Assert.Same(former, maker.GetList());
        former.Destroy();
        HorizontalScrollList next = maker.GetList();
        next.AddRange(Enumerable.Range(0, 5));
        next.ScrollToPosition(130f);
        Person.Wait(1);
        Assert.NotSame(former, next);
        Assert.Equal([120f], Seen().Select(item => item.anchoredPosition.x));
        Assert.Equal(new Vector2(580f - 230f, 0f), next.GetDistanceToEnd());
    }

    /// <summary>A script often references the list of its screen, and the list references the script.</summary>
    [Fact]
    public void AListWhoseViewIsGoneLetsGoOfItsListeners()
    {
        WeakReference listener = Listen();
        Engine.Object.Destroy(view.sceneObject);
        Frame.Run(0.0);
        GC.Collect();
        Assert.False(listener.IsAlive);
    }

    [MethodImpl(MethodImplOptions.NoInlining)]
    WeakReference Listen()
    {
        var screen = new List<VerticalScrollList> { list };
        list.onRefresh += () => screen.Clear();
        return new(screen);
    }

    void AssertShown(params int[] entries)
    {
        Assert.Equal(entries.Select(i => -20f - i * 50f), Seen().Select(item => item.anchoredPosition.y));
        Assert.All(entries, entry => Assert.True(list.CheckItemShowing(entry)));
    }

    /// <summary>Asserts that the items fill the view and that each shows the value at its index.</summary>
    void AssertRight()
    {
        int[] values = list.GetDatasCopy<int>();
        ScrollListItem[] items = [.. Seen().Select(item => item.sceneObject.GetComponent<ScrollListItem>()!)];
        float scrolled = content.anchoredPosition.y;
        int[] expected =
        [
            .. Enumerable.Range(0, values.Length).Where(i => 60f + i * 50f >= scrolled && 20f + i * 50f < scrolled + 160f),
        ];
        Assert.Equal(expected, items.Select(item => item.index));
        Assert.Equal(expected.Select(i => (object)values[i]), items.Select(item => item.data));
        Assert.Equal(expected.Select(i => -20f - i * 50f), items.Select(item => item.rectTransform.anchoredPosition.y));
    }
}
