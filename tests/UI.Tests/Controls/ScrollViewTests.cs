using Engine;
using Engine.Events;
using Engine.UI;
using EngineTests;
using EngineTests.UI;

namespace UITests;

/// <summary>A list of 400 units in a view of 100, whose entries can be clicked.</summary>
public sealed class ScrollViewTests : UITest
{
    readonly ScrollView view;
    readonly RectTransform content;
    readonly Button entry;
    int clicks;
    int changes;

    public ScrollViewTests()
    {
        view = Add<Image>(0f, 0f, 100f, 100f).sceneObject.AddComponent<ScrollView>();
        view.sceneObject.AddComponent<RectMask>();
        Image list = Add<Image>(0f, 0f, 100f, 400f, view);
        content = view.content = list.rectTransform;
        (content.anchorMin, content.anchorMax, content.pivot) = (new(0f, 1f), new(0f, 1f), new(0f, 1f));
        content.anchoredPosition = Vector2.zero;
        entry = Add<Image>(0f, 0f, 100f, 400f, list).sceneObject.AddComponent<Button>();
        entry.onClick.AddListener(() => clicks++);
        Person.Wait(1);
        view.onValueChanged.AddListener(_ => changes++);
    }

    [Fact]
    public void TheContentFollowsThePointerAndGoesOn()
    {
        Person.Pull(128f, 60f, 128f, 120f, frames: 10);
        Assert.True(view.isDragged);
        float pulled = content.anchoredPosition.y;
        Assert.InRange(pulled, 50f, 60f);
        Assert.Equal(0f, content.anchoredPosition.x);
        Person.LetGo();
        Person.Wait(10);
        float went = content.anchoredPosition.y;
        Assert.InRange(went, pulled + 10f, pulled + 60f);
        // A touch stops it, and means no entry.
        Person.Press();
        Person.LetGo();
        Person.Wait(5);
        Assert.Equal(0, clicks);
        Assert.InRange(content.anchoredPosition.y, went, went + 7f);
        Person.Click(128f, 96f);
        Assert.Equal(1, clicks);
    }

    [Fact]
    public void ItGivesWayAtItsEndsAndSpringsBack()
    {
        Person.Pull(128f, 120f, 128f, 60f);
        float beyond = content.anchoredPosition.y;
        Assert.InRange(beyond, -35f, -10f);
        Person.LetGo();
        Person.Wait(60);
        Assert.Equal(0f, content.anchoredPosition.y, 0.01f);
        Assert.Equal(Vector2.zero, view.velocity);

        view.edges = ScrollEdges.Fixed;
        Person.Pull(128f, 120f, 128f, 60f);
        Assert.Equal(0f, content.anchoredPosition.y, 0.01f);
        Person.LetGo();
        Person.Turn(-100f);
        Assert.Equal(300f, content.anchoredPosition.y, 0.01f);
        Assert.Equal(0f, view.verticalNormalizedPosition, 0.001f);
        Person.Turn(1f);
        Assert.Equal(240f, content.anchoredPosition.y, 0.01f);
    }

    [Fact]
    public void TheWheelAlsoMovesWhatIsHeld()
    {
        Person.Pull(128f, 60f, 128f, 80f);
        float pulled = content.anchoredPosition.y;
        Person.Turn(-1f);
        Person.Point(128f, 81f);
        Assert.Equal(pulled + 61f, content.anchoredPosition.y, 0.01f);
        Person.LetGo();
    }

    [Fact]
    public void AJumpUnderTheFingerIsNoThrow()
    {
        Person.Pull(128f, 60f, 128f, 80f);
        Person.Wait(30);
        view.verticalNormalizedPosition = 0f;
        Person.Wait(1);
        Person.LetGo();
        Person.Wait(1);
        Assert.Equal(300f, content.anchoredPosition.y, 0.1f);
    }

    [Fact]
    public void EverybodyHearsWhereItIs()
    {
        view.verticalNormalizedPosition = 0.5f;
        Assert.Equal(150f, content.anchoredPosition.y, 0.01f);
        Person.Wait(2);
        Assert.Equal(1, changes);
        content.anchoredPosition = new(0f, 75f);
        Person.Wait(2);
        Assert.Equal(2, changes);
        Assert.Equal(0.75f, view.verticalNormalizedPosition, 0.001f);

        view.velocity = new(0f, 500f);
        view.enabled = false;
        Person.Wait(3);
        Person.Pull(128f, 60f, 128f, 120f);
        Assert.Equal(75f, content.anchoredPosition.y);
        Person.LetGo();
    }

    /// <summary>As a screen that grows when it opens, and shrinks again.</summary>
    [Fact]
    public void ItStaysWhereItIsWhileItIsShrunkToNothing()
    {
        content.anchoredPosition = new(0f, 120f);
        view.transform.localScale = Vector3.zero;
        Person.Wait(3);
        Assert.Equal(new Vector2(0f, 120f), content.anchoredPosition);
        view.verticalNormalizedPosition = 0f;
        Person.Wait(1);
        Assert.Equal(new Vector2(0f, 300f), content.anchoredPosition);
    }

    [Fact]
    public void AShelfLeavesToTheListAroundItWhatItCannotFollow()
    {
        view.horizontal = view.inertia = false;
        ScrollView shelf = Add<Image>(0f, 0f, 100f, 400f, content).sceneObject.AddComponent<ScrollView>();
        RectTransform goods = shelf.content = Add<Image>(0f, 0f, 300f, 400f, shelf).rectTransform;
        shelf.vertical = shelf.inertia = false;
        Person.Wait(1);
        Person.Pull(128f, 80f, 128f, 120f);
        Assert.InRange(content.anchoredPosition.y, 30f, 40f);
        Person.LetGo();
        Assert.False(view.isDragged);
        Assert.Equal(0f, goods.anchoredPosition.x);
        float height = content.anchoredPosition.y;
        Person.Pull(108f, 96f, 148f, 96f);
        Person.LetGo();
        Assert.InRange(goods.anchoredPosition.x, 30f, 40f);
        Assert.Equal(height, content.anchoredPosition.y);
        Person.Turn(-1f);
        Assert.Equal(height + 60f, content.anchoredPosition.y, 0.01f);
        Person.Pull(128f, 80f, 128f, 120f);
        shelf.sceneObject.SetActive(false);
        Assert.False(view.isDragged);
        Person.LetGo();

        // Another finger takes the list while the first one is still on the shelf.
        shelf.sceneObject.SetActive(true);
        PointerEventData first = new() { position = new(0f, 20f) },
            second = new() { position = new(0f, 20f) };
        shelf.OnBeginDrag(first);
        view.enabled = false;
        view.enabled = true;
        view.OnBeginDrag(second);
        shelf.OnEndDrag(first);
        Assert.Same(second, view.drag);
        Assert.Null(shelf.drag);
    }

    [Fact]
    public void AnEntryMayDestroyTheWholeList()
    {
        entry.onClick.AddListener(() => Engine.Object.DestroyImmediate(view.sceneObject));
        Person.Click(128f, 96f);
        Person.Wait(2);
        Assert.Equal(1, clicks);
    }
}
