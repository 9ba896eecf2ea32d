/*
 * Scrolls a list by drags, touches, the mouse wheel, keys and direct calls, and checks how far its
 * content has moved. The constructor pins the content to the top left of the view, so its y offset
 * is the scrolled distance: 0 at the start and 400 - 100 = 300 at the end, with values outside
 * this range while it springs back. The normalized position runs the other way, from 1 at the
 * start to 0 at the end. Two listeners count clicks and reported changes, which shows whether a
 * drag was taken for a click or a change was reported twice.
 */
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
    int clickCount;
    int changeCount;

    public ScrollViewTests()
    {
        view = Add<Image>(0f, 0f, 100f, 100f).sceneObject.AddComponent<ScrollView>();
        view.sceneObject.AddComponent<RectMask>();
        Image list = Add<Image>(0f, 0f, 100f, 400f, view);
        content = view.content = list.rectTransform;
        (content.anchorMin, content.anchorMax, content.pivot) = (new(0f, 1f), new(0f, 1f), new(0f, 1f));
        // Set after the anchors and the pivot, because the offset is measured from them.
        content.anchoredPosition = Vector2.zero;
        // The button covers the entire content, so a press anywhere in the view hits it and could
        // become a click.
        entry = Add<Image>(0f, 0f, 100f, 400f, list).sceneObject.AddComponent<Button>();
        entry.onClick.AddListener(() => clickCount++);
        InputSimulator.Wait(1);
        // Added after the wait, so that changes reported while the view is set up are not counted.
        view.onValueChanged.AddListener(_ => changeCount++);
    }

    [Fact]
    public void ContentFollowsPointerAndContinuesByInertia()
    {
        InputSimulator.Drag(128f, 60f, 128f, 120f, frames: 10);
        Assert.True(view.isDragged);
        float dragOffset = content.anchoredPosition.y;
        // Up to 10 of the pointer's 60 units may be missing, since a drag begins only after the
        // pointer has moved a little.
        Assert.InRange(dragOffset, 50f, 60f);
        Assert.Equal(0f, content.anchoredPosition.x);
        InputSimulator.Release();
        InputSimulator.Wait(10);
        float inertiaOffset = content.anchoredPosition.y;
        Assert.InRange(inertiaOffset, dragOffset + 10f, dragOffset + 60f);
        // A press stops the movement and does not click an entry.
        InputSimulator.Press();
        InputSimulator.Release();
        InputSimulator.Wait(5);
        Assert.Equal(0, clickCount);
        // The press ends the movement, but the content may still move by a few units before the
        // view handles it.
        Assert.InRange(content.anchoredPosition.y, inertiaOffset, inertiaOffset + 7f);
        InputSimulator.Click(128f, 96f);
        Assert.Equal(1, clickCount);
    }

    /// <summary>Simulates a swipe of 100 units in 0.12 seconds, which starts and ends in the middle of a frame.</summary>
    [Theory]
    [InlineData(0.008)]
    [InlineData(0.016)]
    [InlineData(0.033)]
    [InlineData(0.1)]
    [InlineData(0.5)]
    public void SwipeDistanceIsEqualAtAnyFrameRate(double frame)
    {
        const double SwipeStart = 1.004;
        const double SwipeEnd = SwipeStart + 0.12;
        // With 400 units the list would end at 300, and the spring at the end would hide the
        // distance of the swipe.
        content.sizeDelta = new(100f, 4000f);
        entry.rectTransform.sizeDelta = new(100f, 4000f);
        InputSimulator.Point(128f, 50f);
        bool isPressed = false;
        // Runs until 6 seconds, which leaves almost 5 seconds after the swipe for the movement to
        // fade out.
        for (double time = frame; time < 6.0; time += frame)
        {
            InputEvents.BeginFrame();
            // True only in the frame that contains the start of the swipe. The last argument tells
            // how long before the end of the frame the press happened. With frames of 0.5 seconds,
            // the frame that ends at 1.5 has both the press, 0.496 seconds earlier, and the
            // release, 0.376 seconds earlier.
            if (time >= SwipeStart && time - frame < SwipeStart)
                InputEvents.MouseButton(0, isPressed = true, time - SwipeStart);
            if (isPressed)
                InputEvents.MouseMove(
                    new(128f, 50f + 100f * (float)Math.Min((time - SwipeStart) / (SwipeEnd - SwipeStart), 1.0)),
                    default
                );
            if (time >= SwipeEnd && isPressed)
                InputEvents.MouseButton(0, isPressed = false, time - SwipeEnd);
            Frame.Run(frame);
        }
        Assert.Equal(0, clickCount);
        // The pointer accounts for at most 100 units and inertia for the rest. The same narrow
        // range applies to all frame times, so the speed must come from the times of the events
        // and not from the number of frames.
        Assert.InRange(content.anchoredPosition.y, 465f, 480f);
    }

    [Fact]
    public void ContentSpringsBackBeyondItsEnds()
    {
        InputSimulator.Drag(128f, 120f, 128f, 60f);
        float overshoot = content.anchoredPosition.y;
        // The list is at its start, so pulling it down by 60 units meets resistance and moves it
        // by much less.
        Assert.InRange(overshoot, -35f, -10f);
        InputSimulator.Release();
        InputSimulator.Wait(60);
        Assert.Equal(0f, content.anchoredPosition.y, 0.01f);
        // Must be exactly zero, so that the spring comes to rest and does not creep on.
        Assert.Equal(Vector2.zero, view.velocity);

        view.edges = ScrollEdges.Fixed;
        InputSimulator.Drag(128f, 120f, 128f, 60f);
        Assert.Equal(0f, content.anchoredPosition.y, 0.01f);
        InputSimulator.Release();
        // Far more than the length of the list, so the offset must stop at 300.
        InputSimulator.Scroll(-100f);
        Assert.Equal(300f, content.anchoredPosition.y, 0.01f);
        Assert.Equal(0f, view.verticalNormalizedPosition, 0.001f);
        InputSimulator.Scroll(1f);
        // One step of the wheel moves the content by 60 units, and a positive step leads towards
        // the start.
        Assert.Equal(240f, content.anchoredPosition.y, 0.01f);
    }

    /// <summary>
    /// KeepInside must move the content into the view immediately, without a spring movement. For example, this is necessary if
    /// the view becomes taller while the list is at its end.
    /// </summary>
    [Fact]
    public void KeepInsideStopsSpringMovement()
    {
        // This is 50 units beyond the end at 300, so the spring starts to pull the content back.
        content.anchoredPosition = new(0f, 350f);
        InputSimulator.Wait(2);
        Assert.NotEqual(0f, view.velocity.y);
        view.KeepInside();
        // If KeepInside moved the content but kept the velocity, the content would drift away from
        // 300 during this wait.
        InputSimulator.Wait(30);
        Assert.Equal(300f, content.anchoredPosition.y, 0.01f);
    }

    [Fact]
    public void DragEndsWhenViewIsRemovedFromCanvas()
    {
        InputSimulator.Drag(128f, 60f, 128f, 100f);
        float dragOffset = content.anchoredPosition.y;
        // The view loses its canvas while the pointer is still pressed. Neither the next pointer
        // movement nor the release may move the content, and no inertia may follow.
        view.transform.SetParent(null, worldPositionStays: false);
        InputSimulator.Point(128f, 110f);
        InputSimulator.Release();
        InputSimulator.Wait(10);
        Assert.Equal(dragOffset, content.anchoredPosition.y);
    }

    [Fact]
    public void MouseWheelScrollsDuringDrag()
    {
        InputSimulator.Drag(128f, 60f, 128f, 80f);
        float dragOffset = content.anchoredPosition.y;
        InputSimulator.Scroll(-1f);
        InputSimulator.Point(128f, 81f);
        // The wheel adds 60 units and the pointer 1. A drag that still counted from its old
        // starting offset would jump back by the 60 units of the wheel.
        Assert.Equal(dragOffset + 61f, content.anchoredPosition.y, 0.01f);
        InputSimulator.Release();
    }

    /// <summary>When users scroll quickly, the next thumb touches the screen before the previous one is lifted.</summary>
    [Fact]
    public void SecondFingerContinuesDragAfterFirstIsLifted()
    {
        InputEvents.HasTouchScreen = true;
        // Without inertia, only the fingers move the content, so the distances are exact.
        view.inertia = false;
        InputSimulator.Do(() => InputEvents.FingerDown(1, new(128f, 60f)));
        InputSimulator.Do(() => InputEvents.FingerMove(1, new(128f, 100f)));
        InputSimulator.Do(() => InputEvents.FingerDown(2, new(110f, 60f)));
        InputSimulator.Do(() => InputEvents.FingerMove(2, new(110f, 70f)));
        // Read while both fingers are down, so a jump when the first one is lifted would show up
        // in the comparison below.
        float offset = content.anchoredPosition.y;
        InputSimulator.Do(() => InputEvents.FingerUp(1));
        InputSimulator.Do(() => InputEvents.FingerMove(2, new(110f, 90f)));
        Assert.Equal(offset + 20f, content.anchoredPosition.y, 0.01f);
        InputSimulator.Do(() => InputEvents.FingerUp(2));
        Assert.Null(view.drag);
    }

    /// <summary>
    /// New content must not continue the movement of the previous content, which may still be dragged or moving.
    /// </summary>
    [Fact]
    public void NewContentStartsWithoutMovement()
    {
        Image page = Add<Image>(0f, 0f, 100f, 400f, view);
        (page.rectTransform.anchorMin, page.rectTransform.anchorMax, page.rectTransform.pivot) = (
            new(0f, 1f),
            new(0f, 1f),
            new(0f, 1f)
        );
        page.rectTransform.anchoredPosition = Vector2.zero;
        InputSimulator.Drag(128f, 60f, 128f, 120f);
        view.content = page.rectTransform;
        InputSimulator.Point(128f, 125f);
        // Only the 5 units since the swap count. A drag that kept its old start would also move
        // the page by the 60 units before it.
        Assert.Equal(5f, page.rectTransform.anchoredPosition.y, 0.01f);
        InputSimulator.Release();
        // The velocity is set before the content is replaced, and the replacement must clear it.
        // Otherwise the list would move during the wait.
        view.velocity = new(0f, 500f);
        view.content = content;
        float offset = content.anchoredPosition.y;
        InputSimulator.Wait(5);
        Assert.Equal(offset, content.anchoredPosition.y, 0.01f);
    }

    [Fact]
    public void JumpDuringDragCausesNoFling()
    {
        InputSimulator.Drag(128f, 60f, 128f, 80f);
        // Holds the pointer still, so that the drag itself leaves no speed and only the jump could
        // cause a movement.
        InputSimulator.Wait(30);
        // Moves the content by about 280 units at once. If this counted as pointer speed, the
        // release would throw the list beyond its end.
        view.verticalNormalizedPosition = 0f;
        InputSimulator.Wait(1);
        InputSimulator.Release();
        InputSimulator.Wait(1);
        Assert.Equal(300f, content.anchoredPosition.y, 0.1f);
    }

    [Fact]
    public void ScrollPositionChangesAreReportedOnce()
    {
        view.verticalNormalizedPosition = 0.5f;
        // The offset changes at once, while the listener has to be called just once during the two
        // frames that follow.
        Assert.Equal(150f, content.anchoredPosition.y, 0.01f);
        InputSimulator.Wait(2);
        Assert.Equal(1, changeCount);
        // Bypasses the view, which must notice and report the change all the same. 75 of 300 units
        // are scrolled, so 1 - 0.25 = 0.75 is left.
        content.anchoredPosition = new(0f, 75f);
        InputSimulator.Wait(2);
        Assert.Equal(2, changeCount);
        Assert.Equal(0.75f, view.verticalNormalizedPosition, 0.001f);

        view.velocity = new(0f, 500f);
        // A disabled view must ignore both the velocity set before and the drag after it, so the
        // offset stays at exactly 75.
        view.enabled = false;
        InputSimulator.Wait(3);
        InputSimulator.Drag(128f, 60f, 128f, 120f);
        Assert.Equal(75f, content.anchoredPosition.y);
        InputSimulator.Release();
    }

    /// <summary>
    /// A list must keep its scroll position while its scale is 0. For example, a screen grows when it opens and shrinks when it
    /// closes.
    /// </summary>
    [Fact]
    public void ScrollPositionIsKeptAtZeroScale()
    {
        content.anchoredPosition = new(0f, 120f);
        view.transform.localScale = Vector3.zero;
        InputSimulator.Wait(3);
        Assert.Equal(new Vector2(0f, 120f), content.anchoredPosition);
        // Scrolling by script must work at zero scale too: position 0 is the end of the list, at
        // 300 units.
        view.verticalNormalizedPosition = 0f;
        InputSimulator.Wait(1);
        Assert.Equal(new Vector2(0f, 300f), content.anchoredPosition);
    }

    [Fact]
    public void NestedViewPassesOtherDirectionToParent()
    {
        // The outer view scrolls only vertically and the inner one only horizontally, so each drag
        // has just one view that can follow it.
        view.horizontal = view.inertia = false;
        ScrollView nestedView = Add<Image>(0f, 0f, 100f, 400f, content).sceneObject.AddComponent<ScrollView>();
        RectTransform nestedContent = nestedView.content = Add<Image>(0f, 0f, 300f, 400f, nestedView).rectTransform;
        nestedView.vertical = nestedView.inertia = false;
        InputSimulator.Wait(1);
        InputSimulator.Drag(128f, 80f, 128f, 120f);
        Assert.InRange(content.anchoredPosition.y, 30f, 40f);
        InputSimulator.Release();
        Assert.False(view.isDragged);
        Assert.Equal(0f, nestedContent.anchoredPosition.x);
        float height = content.anchoredPosition.y;
        InputSimulator.Drag(108f, 96f, 148f, 96f);
        InputSimulator.Release();
        Assert.InRange(nestedContent.anchoredPosition.x, 30f, 40f);
        Assert.Equal(height, content.anchoredPosition.y);
        // The inner view cannot scroll vertically, so the wheel must reach the outer view and move
        // it by one step of 60 units.
        InputSimulator.Scroll(-1f);
        Assert.Equal(height + 60f, content.anchoredPosition.y, 0.01f);
        InputSimulator.Drag(128f, 80f, 128f, 120f);
        // The inner view receives the pointer events and passes them on. If it disappears during a
        // drag, it must also end the drag of the outer view, which would otherwise wait for a
        // release that never comes.
        nestedView.sceneObject.SetActive(false);
        Assert.False(view.isDragged);
        InputSimulator.Release();

        // A second touch drags the list while the first touch is still on the nested view.
        nestedView.sceneObject.SetActive(true);
        PointerEventData first = new() { position = new(0f, 20f) },
            second = new() { position = new(0f, 20f) };
        nestedView.OnBeginDrag(first);
        // Ends the outer view's part in the first drag, while the inner view still holds it. The
        // outer view is then free for the second touch.
        view.enabled = false;
        view.enabled = true;
        view.OnBeginDrag(second);
        // The inner view passes on the end of the first drag, but the outer view now follows
        // another pointer and must keep it.
        nestedView.OnEndDrag(first);
        Assert.Same(second, view.drag);
        Assert.Null(nestedView.drag);
    }

    [Fact]
    public void KeySelectionScrollsNestedViewsToControl()
    {
        ScrollView nestedView = Add<Image>(0f, -150f, 100f, 40f, content).sceneObject.AddComponent<ScrollView>();
        // The content is 300 units wide in a view of 100, and the button lies near its right end.
        // To show it, the inner view must scroll sideways and the outer one down.
        nestedView.content = Add<Image>(100f, 0f, 300f, 40f, nestedView).rectTransform;
        Button last = Add<Image>(130f, 0f, 40f, 40f, nestedView.content).sceneObject.AddComponent<Button>();
        InputSimulator.Wait(1);
        entry.Select();
        InputSimulator.Type(KeyCode.DownArrow);
        Assert.Equal(last.sceneObject, EventSystem.current.selected);
        Vector3 position = view.transform.InverseTransformPoint(last.transform.position);
        // The button is 40 units wide and the view 100. Its center may be at most 50 - 20 = 30
        // units from the center of the view if the entire button is to be visible.
        Assert.InRange(position.x, -30f, 30f);
        Assert.InRange(position.y, -30f, 30f);
    }

    [Fact]
    public void ClickMayDestroyScrollView()
    {
        // Destroys the view together with the clicked button while the click is still being
        // handled. The rest of the click and the next frames must cope with objects that are gone.
        entry.onClick.AddListener(() => Engine.Object.DestroyImmediate(view.sceneObject));
        InputSimulator.Click(128f, 96f);
        InputSimulator.Wait(2);
        Assert.Equal(1, clickCount);
    }
}
