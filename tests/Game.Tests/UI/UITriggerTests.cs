/*
 * Tests how UITrigger turns pointer input into clicks, presses, hovers and drags, and how it hands
 * them to a scroll view or to an element behind it. Tests build triggers with AddTrigger, move a
 * simulated pointer and compare the shared list of events through AssertEvents, which also empties
 * it. Drag leaves the pointer pressed, so a test can change the trigger before it calls Release.
 * Many tests hide, disable or destroy the trigger in the middle of an action, to check that the
 * action still ends properly.
 */
using Engine;
using Engine.Platform;
using Engine.UI;
using EngineTests;

namespace GameTests;

public sealed class UITriggerTests : UITest
{
    readonly List<string> events = [];

    [Fact]
    public void SingleAndDoubleClicksAreDistinguished()
    {
        UITrigger trigger = AddTrigger("it");
        Click(0f, 0f);
        AssertEvents("it click");
        Click(0f, 0f, button: 1);
        AssertEvents();
        // From here on a single click cannot be reported at once, because a second one might
        // follow. It is held back until doubleClickTime has passed.
        trigger.onDoubleClick.AddEventListener(_ => events.Add("it double"));
        // Limits of 1000 and 0 make a click surely fast enough or surely too late, so the test
        // does not depend on its own speed.
        trigger.doubleClickTime = 1000f;
        Click(0f, 0f);
        AssertEvents();
        Click(0f, 0f);
        AssertEvents("it double");
        Click(0f, 0f);
        // Setting the limit to 0 lets the waiting click expire, and the next frame reports it as a
        // single click.
        trigger.doubleClickTime = 0f;
        InputSimulator.Wait(1);
        AssertEvents("it click");
        // Two clicks that are slightly too slow for a double click.
        trigger.doubleClickTime = 1000f;
        Click(0f, 0f);
        InputSimulator.Press();
        // The limit runs out between press and release of the second click. Both clicks must then
        // be reported singly, neither lost nor merged.
        trigger.doubleClickTime = 0f;
        InputSimulator.Release();
        AssertEvents("it click", "it click");
        trigger.interactable = false;
        Click(0f, 0f);
        AssertEvents();

        // A pending click is discarded if the trigger is disabled.
        trigger.interactable = true;
        trigger.doubleClickTime = 1000f;
        Click(0f, 0f);
        // The trigger is off for one frame while the click waits. Enabling it again must not bring
        // the click back.
        trigger.interactable = false;
        trigger.doubleClickTime = 0f;
        InputSimulator.Wait(1);
        trigger.interactable = true;
        InputSimulator.Wait(1);
        AssertEvents();
    }

    [Fact]
    public void LongPressIsReportedOnceThenContinuously()
    {
        UITrigger trigger = AddTrigger("it");
        // With both times at 0, a press counts as long in the next frame and as continued in each
        // frame after that.
        trigger.longPointerDownTime = trigger.longPointerDownContinueTime = 0f;
        trigger.onLongPointerDown.AddEventListener(_ => events.Add("long"));
        InputSimulator.Point(Width / 2, Height / 2);
        InputSimulator.Press();
        InputSimulator.Wait(3);
        AssertEvents("long");
        // The listener joins during the press and gets one event for each of the two frames, while
        // "long" is not repeated.
        trigger.onLongPointerContinueDown.AddEventListener(_ => events.Add("still"));
        InputSimulator.Wait(2);
        AssertEvents("still", "still");
        InputSimulator.Release();
        // Drops whatever the release itself reported, as only the frames after it matter here.
        events.Clear();
        InputSimulator.Wait(2);
        AssertEvents();

        // A panel that the first event closes receives no further events.
        trigger.onLongPointerDown.AddEventListener(_ => trigger.sceneObject.SetActive(false));
        InputSimulator.Press();
        // The listener for continued presses is still registered, so a missing "still" shows that
        // nothing follows once the object is inactive.
        AssertEvents("long");
    }

    [Fact]
    public void DragScrollsListWithoutClick()
    {
        ScrollView view = Add<Image>(0f, 0f, 100f, 100f).sceneObject.AddComponent<ScrollView>();
        // The list is 300 high in a view of 100, so its centre at -100 puts its top edge at the
        // top of the view.
        Image list = Add<Image>(0f, -100f, 100f, 300f, view);
        view.content = list.rectTransform;
        UITrigger trigger = AddTrigger("it", list);
        // The trigger has found the scroll view among its parents without being given it.
        Assert.Same(view, trigger.scrollView);
        trigger.onBeginDrag.AddEventListener(_ => events.Add("begin"));
        trigger.onEndDrag.AddEventListener(_ => events.Add("end"));
        trigger.onLongPointerDown.AddEventListener(_ => events.Add("long"));
        // Lowers the time to 0 as soon as the drag begins. If a drag did not rule out a long
        // press, "long" would now be reported.
        trigger.onBeginDrag.AddEventListener(_ => trigger.longPointerDownTime = 0f);
        trigger.rectTransform.sizeDelta = new(100f, 300f);
        Drag(0f, -20f, 0f, 20f);
        // The pointer moves 40 up, so the list can get from -100 to -60 at most. The range allows
        // for a part of the way that is used up before the drag is recognized.
        Assert.InRange(list.rectTransform.anchoredPosition.y, -75f, -60f);
        InputSimulator.Release();
        AssertEvents("begin", "end");
        // The long press time is still 0 from the first drag, so the listener would add its event
        // to the second one.
        trigger.onLongPointerDown.Clear();
        // Ends movement left over from the drag, so that the next check measures the wheel alone.
        view.StopMovement();
        InputSimulator.Scroll(-1f);
        Assert.InRange(list.rectTransform.anchoredPosition.y, -15f, 0f);
        // With this set, a drag that is released on the trigger also counts as a click, reported
        // between begin and end.
        trigger.isClickByDrag = true;
        Drag(0f, -20f, 0f, 20f);
        InputSimulator.Release();
        AssertEvents("begin", "it click", "end");
    }

    /// <summary>A script may assign the list that is on the same object as the trigger.</summary>
    [Fact]
    public void TriggerOnSameObjectAsListKeepsDragging()
    {
        UITrigger trigger = AddTrigger("it");
        ScrollView view = trigger.sceneObject.AddComponent<ScrollView>();
        view.content = Add<Image>(0f, 0f, 100f, 500f, view).rectTransform;
        // The trigger and the list receive the same pointer events here, and the trigger also
        // passes its drags to the list. The drag must survive this and end with the release.
        trigger.scrollView = view;
        Drag(0f, -20f, 0f, 20f);
        Assert.True(view.isDragged);
        InputSimulator.Release();
        Assert.False(view.isDragged);
    }

    [Theory]
    [InlineData("hidden")]
    [InlineData("destroyed")]
    [InlineData("destroyed by the release")]
    [InlineData("switched off")]
    public void ListDragEndsWhateverHappensToEntry(string entryChange)
    {
        ScrollView view = Add<Image>(0f, 0f, 100f, 100f).sceneObject.AddComponent<ScrollView>();
        Image list = Add<Image>(0f, 0f, 100f, 500f, view);
        view.content = list.rectTransform;
        UITrigger trigger = AddTrigger("it", list);
        Drag(0f, -20f, 0f, 20f);
        float dragStart = list.rectTransform.anchoredPosition.y;
        if (entryChange == "hidden")
            trigger.sceneObject.SetActive(false);
        else if (entryChange == "destroyed")
            Engine.Object.DestroyImmediate(trigger.sceneObject);
        else if (entryChange == "destroyed by the release")
            trigger.onPointerUp.AddEventListener(_ => Engine.Object.Destroy(trigger.sceneObject));
        else
            trigger.interactable = false;
        InputSimulator.Point(Width / 2, Height / 2 + 40);
        // The pointer moves 20 further. A list whose entry is hidden or destroyed still follows
        // it, but one whose entry is switched off stays put, although its drag lasts until the
        // release.
        Assert.Equal(entryChange == "switched off" ? 0f : 20f, list.rectTransform.anchoredPosition.y - dragStart, 0.01f);
        Assert.True(view.isDragged);
        InputSimulator.Release();
        Assert.False(view.isDragged);
        AssertEvents();
    }

    /// <summary>
    /// A script may show an element under the pointer during a drag. It must be notified when the drag ends, to hide the
    /// element.
    /// </summary>
    [Theory]
    [InlineData("nothing", 1)]
    [InlineData("disabled", 1)]
    [InlineData("hidden", 0)]
    [InlineData("hidden for a moment", 0)]
    public void EachDragEndsOnce(string change, int endsAtRelease)
    {
        UITrigger trigger = AddTrigger("it");
        trigger.onBeginDrag.AddListener(_ => events.Add("begin"));
        trigger.onEndDrag.AddListener(_ => events.Add("end"));
        Drag(0f, 0f, 20f, 0f);
        ApplyChange(trigger, change);
        // A drag ends at once if the trigger is hidden, even for a moment, and otherwise at the
        // release. With endsAtRelease 0, one end is expected here already, and the final check
        // finds no second one.
        Assert.Equal(1 - endsAtRelease, events.Count(each => each == "end"));
        // Added after the change, so it shows whether the drag goes on. That is the case only for
        // an unchanged trigger: a disabled one gets no movement but still gets its end.
        trigger.onDrag.AddListener(_ => events.Add("drag"));
        InputSimulator.Point(Width / 2 + 10, Height / 2);
        InputSimulator.Release();
        AssertEvents(change == "nothing" ? ["begin", "drag", "end"] : ["begin", "end"]);
    }

    /// <summary>
    /// A script may show an element while a button is pressed or hovered. It must be notified when this ends, to hide the
    /// element.
    /// </summary>
    [Theory]
    [InlineData("nothing", "enter down", "up exit")]
    [InlineData("disabled", "enter down", "up exit")]
    [InlineData("hidden", "enter down exit", "up")]
    [InlineData("hidden for a moment", "enter down", "up exit")]
    public void EachPressAndHoverEndsOnce(string change, string expectedBefore, string expectedAtRelease)
    {
        UITrigger trigger = AddTrigger("it");
        trigger.onEnter.AddListener(_ => events.Add("enter"));
        trigger.onExit.AddListener(_ => events.Add("exit"));
        trigger.onPointerDown.AddListener(_ => events.Add("down"));
        trigger.onPointerUp.AddListener(_ => events.Add("up"));
        InputSimulator.Point(Width / 2, Height / 2);
        InputSimulator.Press();
        ApplyChange(trigger, change);
        InputSimulator.Wait(1);
        AssertEvents(expectedBefore.Split(' '));
        // The corner of the window lies outside the trigger, so moving there ends the hover if it
        // has not ended yet.
        InputSimulator.Point(0f, 0f);
        InputSimulator.Release();
        // Sorting backwards puts "up" before "exit", so the check covers which events occur and
        // how often, but not their order.
        Assert.Equal(expectedAtRelease, string.Join(' ', events.Order().Reverse()));
    }

    [Fact]
    public void SecondFingerDoesNotTakeOverListDrag()
    {
        InputEvents.HasTouchScreen = true;
        ScrollView view = Add<Image>(0f, 0f, 100f, 100f).sceneObject.AddComponent<ScrollView>();
        Image list = Add<Image>(0f, 0f, 100f, 500f, view);
        view.content = list.rectTransform;
        UITrigger trigger = AddTrigger("it", list);
        var center = new Vector2(Width / 2, Height / 2);
        InputSimulator.Do(() => InputEvents.FingerDown(0, center));
        InputSimulator.Do(() => InputEvents.FingerMove(0, center + Vector2.up * 20f));
        // A second finger lands on the entry while the first drags the list. Hiding the entry must
        // leave the drag with finger 0, whose further 10 units move the list by 10.
        InputSimulator.Do(() => InputEvents.FingerDown(1, center));
        float dragStart = list.rectTransform.anchoredPosition.y;
        trigger.sceneObject.SetActive(false);
        InputSimulator.Do(() => InputEvents.FingerMove(0, center + Vector2.up * 30f));
        Assert.Equal(10f, list.rectTransform.anchoredPosition.y - dragStart, 0.01f);
        InputSimulator.Do(() => InputEvents.FingerUp(0), () => InputEvents.FingerUp(1));
        Assert.False(view.isDragged);
    }

    [Fact]
    public void EventsArePassedToElementBehind()
    {
        UITrigger backTrigger = AddTrigger("behind"),
            frontTrigger = AddTrigger("before");
        // Events are passed on only if the trigger has a listener for them added with
        // AddEventListener. One added with AddListener is called but does not count for this, as
        // the second click shows: nothing reaches the element behind.
        frontTrigger.onClick.AddListener(_ => events.Add("not counted"));
        frontTrigger.isNotifyNext = true;
        Click(0f, 0f);
        AssertEvents("before click", "not counted", "behind click");
        Assert.False(frontTrigger.HasNotifiedNext);
        frontTrigger.onClick.Clear();
        frontTrigger.onClick.AddListener(_ => events.Add("not counted"));
        Click(0f, 0f);
        AssertEvents("not counted");

        // The element behind continues to receive the drag if the trigger disappears.
        frontTrigger.onBeginDrag.AddEventListener(_ => { });
        backTrigger.onDrag.AddEventListener(_ => events.Add("behind drag"));
        backTrigger.onEndDrag.AddEventListener(_ => events.Add("behind end"));
        Drag(0f, 0f, 20f, 0f);
        frontTrigger.sceneObject.SetActive(false);
        // Removes what the start of the drag reported, so that the last check sees only what
        // happens after the front trigger is gone.
        events.Clear();
        InputSimulator.Point(Width / 2 + 30, Height / 2);
        InputSimulator.Release();
        AssertEvents("behind drag", "behind end");
    }

    /// <summary>The trigger covers a list and passes drags to it.</summary>
    [Theory]
    [InlineData("alone")]
    [InlineData("hides itself")]
    [InlineData("destroys itself")]
    [InlineData("is switched off")]
    public void ListBehindTriggerReceivesDragEnd(string change)
    {
        ScrollView view = Add<Image>(0f, 0f, 100f, 100f).sceneObject.AddComponent<ScrollView>();
        view.content = Add<Image>(0f, 0f, 100f, 500f, view).rectTransform;
        UITrigger frontTrigger = AddTrigger("before");
        frontTrigger.isNotifyNext = true;
        // Without a listener the trigger would not pass the drag to the list, so an empty one is
        // added.
        frontTrigger.onBeginDrag.AddEventListener(_ => { });
        if (change == "hides itself")
            frontTrigger.onEndDrag.AddEventListener(_ => frontTrigger.sceneObject.SetActive(false));
        else if (change == "destroys itself")
            frontTrigger.onPointerUp.AddEventListener(_ => Engine.Object.Destroy(frontTrigger.sceneObject));
        Drag(0f, 0f, 0f, 20f);
        Assert.True(view.isDragged);
        // Switches the trigger off between drag and release in one case and leaves it on in the
        // others, where listeners hide or destroy it during the release.
        frontTrigger.interactable = change != "is switched off";
        InputSimulator.Release();
        Assert.False(view.isDragged);
    }

    /// <summary>The trigger covers a button and passes events to it.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void ButtonBehindTriggerIsReleased(bool isHidden)
    {
        Button button = Add<Image>(0f, 0f, 60f, 60f).sceneObject.AddComponent<Button>();
        UITrigger frontTrigger = AddTrigger("before");
        frontTrigger.isNotifyNext = true;
        // Entering and pressing need a listener each to be passed on. Leaving and releasing have
        // none, but the button must get them too.
        frontTrigger.onEnter.AddEventListener(_ => { });
        frontTrigger.onPointerDown.AddEventListener(_ => { });
        InputSimulator.Point(Width / 2, Height / 2);
        Assert.Equal(ControlState.Highlighted, button.state);
        InputSimulator.Press();
        Assert.Equal(ControlState.Pressed, button.state);
        if (isHidden)
            frontTrigger.sceneObject.SetActive(false);
        InputSimulator.Point(0f, 0f);
        InputSimulator.Release();
        // The pointer is released away from the button. It must not stay pressed or highlighted,
        // even if the trigger that passed the press on is gone.
        Assert.Equal(ControlState.Selected, button.state);
    }

    [Fact]
    public void TriggerHiddenByClickIsNotPressedWhenShownAgain()
    {
        UITrigger trigger = AddTrigger("it");
        // The listener hides the trigger while the click is still being handled, so the end of the
        // press has to be cleaned up without the object being active.
        trigger.onClick.AddEventListener(_ => trigger.sceneObject.SetActive(false));
        Click(0f, 0f);
        AssertEvents("it click");
        trigger.sceneObject.SetActive(true);
        Assert.False(trigger.hasSelected);
    }

    [Fact]
    public void ClickListenerMayDestroyCanvas()
    {
        UITrigger trigger = AddTrigger("it");
        trigger.onClick.AddEventListener(_ => Engine.Object.DestroyImmediate(canvas.sceneObject));
        Click(0f, 0f);
        // Two more frames run after the canvas is destroyed inside the listener, to show that
        // nothing still relies on the removed objects.
        InputSimulator.Wait(2);
        AssertEvents("it click");
    }

    /// <summary>
    /// Makes a 60 x 60 trigger in the middle of the parent, or of the canvas if there is none. A
    /// trigger added later under the same parent lies in front. Its click listener uses the name,
    /// which keeps several triggers apart in the events.
    /// </summary>
    UITrigger AddTrigger(string name, Component? parent = null)
    {
        Image area = Add<Image>(0f, 0f, 60f, 60f, parent);
        UITrigger trigger = area.sceneObject.AddComponent<UITrigger>();
        trigger.onClick.AddEventListener(_ => events.Add($"{name} click"));
        // Runs a frame in which no time passes, so the new element is in place before the first
        // input and no time limit has advanced.
        Frame.Run(0.0);
        return trigger;
    }

    /// <summary>
    /// Changes the trigger in the middle of an action. "hidden for a moment" matches two conditions
    /// and is hidden and shown again with no frame in between, while "nothing" matches none.
    /// </summary>
    static void ApplyChange(UITrigger trigger, string change)
    {
        if (change == "disabled")
            trigger.interactable = false;
        if (change.StartsWith("hidden", StringComparison.Ordinal))
            trigger.sceneObject.SetActive(false);
        if (change == "hidden for a moment")
            trigger.sceneObject.SetActive(true);
    }

    /// <summary>
    /// Compares the events in exact order and then empties the list, so a call covers what happened
    /// since the last one. Without arguments it checks that nothing was reported.
    /// </summary>
    void AssertEvents(params string[] expected)
    {
        Assert.Equal(expected, events);
        events.Clear();
    }
}
