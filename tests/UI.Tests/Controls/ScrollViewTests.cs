using Engine;
using Engine.Events;
using Engine.Platform;
using Engine.UI;
using EngineTests;
using EngineTests.UI;

namespace UITests;

/// <summary>Tests a list of 400 units in a view of 100 units, whose entries can be clicked.</summary>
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
        // A press stops the movement and does not click an entry.
        Person.Press();
        Person.LetGo();
        Person.Wait(5);
        Assert.Equal(0, clicks);
        Assert.InRange(content.anchoredPosition.y, went, went + 7f);
        Person.Click(128f, 96f);
        Assert.Equal(1, clicks);
    }

    /// <summary>Simulates a swipe of 100 units in 0.12 seconds, which starts and ends in the middle of a frame.</summary>
    [Theory]
    [InlineData(0.008)]
    [InlineData(0.016)]
    [InlineData(0.033)]
    [InlineData(0.1)]
    [InlineData(0.5)]
    public void ASwipeCarriesTheContentAsFarAtAnyFrameRate(double frame)
    {
        const double Begin = 1.004;
        const double End = Begin + 0.12;
        content.sizeDelta = new(100f, 4000f);
        entry.rectTransform.sizeDelta = new(100f, 4000f);
        Person.Point(128f, 50f);
        bool isHeld = false;
        for (double now = frame; now < 6.0; now += frame)
        {
            InputEvents.BeginFrame();
            if (now >= Begin && now - frame < Begin)
                InputEvents.MouseButton(0, isHeld = true, now - Begin);
            if (isHeld)
                InputEvents.MouseMove(new(128f, 50f + 100f * (float)Math.Min((now - Begin) / (End - Begin), 1.0)), default);
            if (now >= End && isHeld)
                InputEvents.MouseButton(0, isHeld = false, now - End);
            Frame.Run(frame);
        }
        Assert.Equal(0, clicks);
        Assert.InRange(content.anchoredPosition.y, 465f, 480f);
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

    /// <summary>For example, the view becomes taller while the list is at its end.</summary>
    [Fact]
    public void WhatIsPutBackOnItsWayToTheEndStaysThere()
    {
        content.anchoredPosition = new(0f, 350f);
        Person.Wait(2);
        Assert.NotEqual(0f, view.velocity.y);
        view.KeepInside();
        Person.Wait(30);
        Assert.Equal(300f, content.anchoredPosition.y, 0.01f);
    }

    [Fact]
    public void AListThatIsTakenOffTheScreenIsLetGo()
    {
        Person.Pull(128f, 60f, 128f, 100f);
        float pulled = content.anchoredPosition.y;
        view.transform.SetParent(null, worldPositionStays: false);
        Person.Point(128f, 110f);
        Person.LetGo();
        Person.Wait(10);
        Assert.Equal(pulled, content.anchoredPosition.y);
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

    /// <summary>When users scroll quickly, the next thumb touches the screen before the previous one is lifted.</summary>
    [Fact]
    public void TheNextFingerGoesOnWhenTheFirstOneLifts()
    {
        InputEvents.HasTouchScreen = true;
        view.inertia = false;
        Person.Do(() => InputEvents.FingerDown(1, new(128f, 60f)));
        Person.Do(() => InputEvents.FingerMove(1, new(128f, 100f)));
        Person.Do(() => InputEvents.FingerDown(2, new(110f, 60f)));
        Person.Do(() => InputEvents.FingerMove(2, new(110f, 70f)));
        float place = content.anchoredPosition.y;
        Person.Do(() => InputEvents.FingerUp(1));
        Person.Do(() => InputEvents.FingerMove(2, new(110f, 90f)));
        Assert.Equal(place + 20f, content.anchoredPosition.y, 0.01f);
        Person.Do(() => InputEvents.FingerUp(2));
        Assert.Null(view.drag);
    }

    /// <summary>The previous content may still be dragged or moving.</summary>
    [Fact]
    public void TheNextPageBeginsAtRest()
    {
        Image page = Add<Image>(0f, 0f, 100f, 400f, view);
        (page.rectTransform.anchorMin, page.rectTransform.anchorMax, page.rectTransform.pivot) = (
            new(0f, 1f),
            new(0f, 1f),
            new(0f, 1f)
        );
        page.rectTransform.anchoredPosition = Vector2.zero;
        Person.Pull(128f, 60f, 128f, 120f);
        view.content = page.rectTransform;
        Person.Point(128f, 125f);
        Assert.Equal(5f, page.rectTransform.anchoredPosition.y, 0.01f);
        Person.LetGo();
        view.velocity = new(0f, 500f);
        view.content = content;
        float place = content.anchoredPosition.y;
        Person.Wait(5);
        Assert.Equal(place, content.anchoredPosition.y, 0.01f);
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

    /// <summary>For example, a screen grows when it opens and shrinks when it closes.</summary>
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

        // A second touch drags the list while the first touch is still on the nested view.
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
    public void KeysLeadToWhatIsOutOfSightOnAShelfInTheList()
    {
        ScrollView shelf = Add<Image>(0f, -150f, 100f, 40f, content).sceneObject.AddComponent<ScrollView>();
        shelf.content = Add<Image>(100f, 0f, 300f, 40f, shelf).rectTransform;
        Button last = Add<Image>(130f, 0f, 40f, 40f, shelf.content).sceneObject.AddComponent<Button>();
        Person.Wait(1);
        entry.Select();
        Person.Type(KeyCode.DownArrow);
        Assert.Equal(last.sceneObject, EventSystem.current.selected);
        Vector3 place = view.transform.InverseTransformPoint(last.transform.position);
        Assert.InRange(place.x, -30f, 30f);
        Assert.InRange(place.y, -30f, 30f);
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
