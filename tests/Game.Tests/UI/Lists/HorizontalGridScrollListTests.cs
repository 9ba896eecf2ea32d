using Engine;
using Engine.Events;
using Engine.UI;
using EngineTests;

namespace GameTests.Lists;

public sealed class HorizontalGridScrollListTests : ListTest
{
    readonly HorizontalGridScrollList list;
    readonly List<int> reported = [];
    readonly List<SceneObject> items = [];

    public HorizontalGridScrollListTests()
    {
        view.horizontal = false;
        list = view.sceneObject.AddComponent<HorizontalGridScrollList>();
        list.AutoRow = true;
        list.InitSetting();
    }

    public override void Dispose()
    {
        Time.timeScale = 1f;
        base.Dispose();
    }

    [Fact]
    public void TheCopyOfAFilledListShowsItsOwnEntriesAlone()
    {
        list.InitData(5, null, null);
        list.PlayOverAnimation(1f, 1f, Vector2.zero, null);
        Person.Wait(1);
        SceneObject copy = Engine.Object.Instantiate(view.sceneObject, canvas.transform);
        copy.GetComponent<HorizontalGridScrollList>()!.InitData(2, null, null);
        Person.Wait(1);
        // The original list is disabled until its items have slid in.
        Assert.Equal((false, true), (view.enabled, copy.GetComponent<ScrollView>()!.enabled));
        Assert.Equal(1 + 2, copy.GetComponent<ScrollView>()!.content!.childCount);
    }

    [Fact]
    public void AnItemThatWasCarriedOutComesBackWithTheNextEntries()
    {
        list.InitData(3, null, (item, _) => items.Add(item));
        items[1].transform.SetParent(canvas.transform);
        list.ResetCount(3, isrefresh: true);
        Assert.Equal(3, Seen().Length);
    }

    [Fact]
    public void WhoPullsSomethingInAnEntryDoesNotPullItInTheNextOne()
    {
        template.sceneObject.AddComponent<UISlider>();
        var shown = new int[5];
        list.InitData(
            20,
            (item, entry) => shown[item] = entry,
            (item, number) => item.GetComponent<UISlider>()!.onValueChanged.AddListener(_ => reported.Add(shown[number]))
        );
        Vector3 place = Seen()[0].position;
        Person.Point(place.x + 10f, place.y - 10f);
        Person.Press();
        Person.Point(place.x + 20f, place.y - 10f);
        list.SetPosY(10f + 5 * 50f);
        Person.Point(place.x + 30f, place.y - 10f);
        Person.LetGo();
        Assert.Equal([0, 0], reported);
    }

    [Fact]
    public void AnItemThatIsDestroyedIsReplaced()
    {
        var shown = new Dictionary<int, SceneObject>();
        list.InitData(20, (item, _) => Assert.True(shown[item].Exists()), (item, number) => shown.Add(number, item));
        Engine.Object.Destroy(shown[2]);
        Person.Wait(2);
        Assert.Equal([-10f, -60f, -110f, -160f, -210f], Seen().Select(item => item.anchoredPosition.y));
        list.SetPosY(300f);
        Assert.Equal(5, Seen().Length);
    }

    /// <summary>For example, a screen may close itself.</summary>
    [Fact]
    public void WhoHearsOfANewItemMayDestroyTheList()
    {
        list.InitData(20, Note, (_, _) => Engine.Object.Destroy(view.sceneObject));
        Person.Wait(1);
        Assert.Empty(reported);
    }

    [Fact]
    public void ItemsKeepTheirEntriesWhileTheListMoves()
    {
        Assert.Equal(5, list.RowCount);
        list.InitData(3, Note, (item, _) => items.Add(item));
        Assert.Equal([0, 1, 2], reported.Order());
        Assert.Equal(3, Seen().Length);
        reported.Clear();
        list.ResetCount(20, isrefresh: false);
        Assert.Equal([3, 4], reported.Order());
        Assert.Equal(5, items.Count);
        list.ResetCount(3, isrefresh: false);
        Assert.Equal([3, 4], After(() => list.ResetCount(20, isrefresh: false)));

        // Scroll by one row, back, to the end, and beyond the end. Text input for one entry must not continue in another one.
        EventSystem.current.selected = items[0];
        Assert.Equal([5], After(() => list.SetPosY(10f + 50f)));
        Assert.Null(EventSystem.current.selected);
        Assert.Equal([0], After(() => list.SetPosY(0f)));
        Assert.Equal([16, 17, 18, 19], After(() => list.ShowIndex(1_000_000, 0f)));
        Assert.Equal(10f + 20 * 50f - 160f, list.GetContentPos().y);
        Assert.Equal([18], After(() => list.UpdateIndexItem(18, is_immediately: true)));
        Assert.Empty(After(() => list.UpdateIndexItem(0, is_immediately: true)));

        // No items of the longer list remain in a shorter one.
        list.ResetCount(2, isrefresh: false);
        Assert.Equal(0f, list.GetContentPos().y);
        Assert.Equal([-10f, -60f], Seen().Select(item => item.anchoredPosition.y));
        list._IsCenter = true;
        Person.Wait(1);
        Assert.Equal([-35f, -85f], Seen().Select(item => item.anchoredPosition.y));
        list.ResetCount(0, isrefresh: true);
        Assert.Empty(Seen());

        // A larger view shows more rows.
        view.rectTransform.sizeDelta = new(100f, 260f);
        list.ResetCount(20, isrefresh: true);
        Person.Wait(1);
        Assert.Equal(7, Seen().Length);
    }

    [Fact]
    public void ListsAreFilledBeforeTheyAreActive()
    {
        Engine.Object.DestroyImmediate(list);
        view.sceneObject.SetActive(false);
        HorizontalGridScrollList grid = view.sceneObject.AddComponent<HorizontalGridScrollList>();
        grid.InitData(3, Note, null);
        view.sceneObject.SetActive(true);
        Person.Wait(1);
        Assert.Equal([-10f, -60f, -110f], Seen().Select(item => item.anchoredPosition.y));
        Engine.Object.DestroyImmediate(grid);
        Array.ForEach(Seen(), item => item.sceneObject.SetActive(false));

        view.sceneObject.SetActive(false);
        content.anchorMin = new(0.5f, 0.5f);
        VerticalTreeScrollList tree = view.sceneObject.AddComponent<VerticalTreeScrollList>();
        tree.InitData(3, null, null);
        view.sceneObject.SetActive(true);
        Person.Wait(1);
        Assert.Equal([0f, -180f], Seen()[..2].Select(item => item.anchoredPosition.y));
        Assert.Equal(new Vector2(0f, 1f), content.anchorMin);
    }

    [Fact]
    public void FreeSpaceBeforeTheRowsCostsNoneOfThem()
    {
        list._TopDeviation = 150;
        list.InitSetting();
        list.InitData(20, Note, null);
        Assert.Equal([10, 11, 12, 13, 14], After(() => list.ShowIndex(10, 0f)));
    }

    [Fact]
    public void CallbacksMayChangeTheList()
    {
        bool isDone = false;
        list.InitData(20, Change, null);
        Assert.Equal(3, Seen().Length);
        Assert.Equal([0, 1, 2], reported.TakeLast(3).Order());

        void Change(int item, int entry)
        {
            Note(item, entry);
            if (!isDone)
            {
                isDone = true;
                list.SetPosY(500f);
                list.ResetCount(3, isrefresh: true);
            }
        }
    }

    [Fact]
    public void ItemsSlideInOneAfterTheOther()
    {
        Time.timeScale = 0f; // a menu is open
        (list.IsAutoOver, list.OverDelay, list.OverSustain) = (true, 0.05f, 0.2f);
        list.InitData(20, Note, (item, _) => items.Add(item));
        Assert.False(view.enabled);
        Assert.All(items, item => Assert.Equal(0f, item.GetComponent<CanvasGroup>()!.alpha));
        Person.Wait(5);
        float[] alphas = [.. Seen().Select(item => item.sceneObject.GetComponent<CanvasGroup>()!.alpha)];
        Assert.Equal(alphas.OrderDescending(), alphas);
        Assert.True(alphas[0] > alphas[1] && alphas[4] == 0f);
        Person.Wait(30);
        AssertInPlace();

        // The list gets shorter before all items have appeared. The remaining items are needed again later.
        list.ResetCount(20, isrefresh: true);
        Person.Wait(1);
        list.ResetCount(2, isrefresh: true);
        Person.Wait(30);
        list.IsAutoOver = false;
        list.ResetCount(20, isrefresh: true);
        AssertInPlace();
        list.IsAutoOver = true;

        // The items slide to the current scroll position.
        list.ResetCount(20, isrefresh: true);
        list.ShowIndex(10, 0f);
        Person.Wait(3);
        Assert.Equal(-510f, items.Max(item => ((RectTransform)item.transform).anchoredPosition.y), 45f);
        list.UpdateIndexItem(11, is_immediately: true);
        Person.Wait(30);
        Assert.Equal([-510f, -560f, -610f, -660f, -710f], Seen().Select(item => item.anchoredPosition.y));
        list.SetPosY(0f);

        // The list is deactivated before the animation ends.
        list.ResetCount(20, isrefresh: true);
        Person.Wait(3);
        view.sceneObject.SetActive(false);
        view.sceneObject.SetActive(true);
        AssertInPlace();
        list.ResetCount(0, isrefresh: true);
        Assert.True(view.enabled);
        list.ResetCount(20, isrefresh: true);
        Person.Wait(3);
        Engine.Object.Destroy(view.sceneObject);
        Person.Wait(30);
    }

    [Fact]
    public void ClicksAndDragsAreTold()
    {
        template.sceneObject.AddComponent<UITrigger>();
        list.InitData(20, Note, null);
        list.SetPosY(60f);
        var told = new List<string>();
        list.SetClickCallBack((item, entry) => told.Add($"{entry}"));
        list.SetTouchListCallBack(phase => told.Add($"{phase}"));
        Click(0f, 60f);
        Assert.Equal(["1"], told);
        Pull(0f, 0f, 0f, 30f);
        Person.LetGo();
        Assert.Equal(["Began", "Moved", "Ended"], told.Skip(1).Distinct());
    }

    void Note(int item, int entry) => reported.Add(entry);

    int[] After(Action change)
    {
        reported.Clear();
        change();
        return [.. reported.Order()];
    }

    void AssertInPlace()
    {
        Assert.True(view.enabled);
        Assert.Equal([-10f, -60f, -110f, -160f, -210f], Seen().Select(item => item.anchoredPosition.y));
        Assert.All(items, item => Assert.Equal(1f, item.GetComponent<CanvasGroup>()!.alpha));
    }
}
