/*
 * Checks how the event system and its input module turn simulated mouse, touch and key input into
 * events for UI elements. A test adds recorders or triggers to the canvas, drives InputSimulator,
 * and compares the recorded events by AssertEvents. The recorders write to one static list, so it
 * also shows the order of events between elements. AssertEvents empties the list, so a call covers
 * what came after the previous one. Element positions count from the center of the canvas, which
 * is at (128, 96) on the screen: an element at x = -50 is hit at x = 78.
 */
using Engine;
using Engine.Events;
using Engine.Platform;
using Engine.UI;
using EngineTests;
using EngineTests.UI;

namespace UITests;

public sealed class PointerEventTests : UITest
{
    /// <summary>
    /// xUnit creates a new instance for each test case, so leftovers of a failed case in the static
    /// list do not reach the next one.
    /// </summary>
    public PointerEventTests() => EventRecorder.Events.Clear();

    [Fact]
    public void ParentsReceiveHoverAndScrollOfChildren()
    {
        EventRecorder list = AddRecorder("list", 0f, 0f, 200f, 100f);
        EventRecorder item = AddRecorder("item", -50f, 0f, 50f, 50f, list),
            other = AddRecorder("other", 0f, 90f, 1f, 1f);
        item.IgnoredKinds = [.. Enum.GetValues<EventKind>()];
        item.IgnoredKinds.Remove(EventKind.PointerEnter);
        item.IgnoredKinds.Remove(EventKind.PointerExit);
        InputSimulator.Point(78f, 96f);
        AssertEvents("item enter", "list enter");
        // This point is outside the item, which covers x from 53 to 103, but inside the list,
        // which reaches from 28 to 228.
        InputSimulator.Point(128f, 96f);
        AssertEvents("item exit");
        InputSimulator.Point(78f, 96f);
        InputSimulator.Scroll(1f);
        AssertEvents("item enter", "list scroll");
        // The item gets another parent and stays under the pointer.
        item.transform.SetParent(other.transform, worldPositionStays: true);
        // The pointer does not move, so the change of parent alone must cause the events. The item
        // gets none, because it stays under the pointer.
        InputSimulator.Wait(2);
        AssertEvents("list exit", "other enter");
        item.transform.SetParent(list.transform, worldPositionStays: true);
        InputSimulator.Wait(2);
        AssertEvents("other exit", "list enter");
        // The element disappears under the pointer, which does not move.
        item.sceneObject.SetActive(false);
        InputSimulator.Wait(2);
        // The list has already been entered through its child, so no new event would show the
        // change. The test reads the state of the pointer instead.
        Assert.Equal(list.sceneObject, EventSystem.current.GetComponent<VoskStandaloneInputModule>()!.GetPointer(-1)!.entered);
    }

    [Fact]
    public void ClickNeedsPressAndReleaseOnSameObject()
    {
        EventRecorder left = AddRecorder("left", -50f, 0f, 80f, 80f),
            right = AddRecorder("right", 50f, 0f, 80f, 80f);
        // Ignoring Drag also suppresses the begin and end events of a drag.
        left.IgnoredKinds = right.IgnoredKinds = [EventKind.PointerEnter, EventKind.PointerExit, EventKind.Drag];
        InputSimulator.Click(78f, 96f);
        InputSimulator.Click(78f, 96f);
        AssertEvents("left down", "left up", "left click1", "left down", "left up", "left click2");
        // A click at another position is not a double click. Text fields depend on this.
        InputSimulator.Click(60f, 96f);
        AssertEvents("left down", "left up", "left click1");
        InputSimulator.Drag(78f, 96f, 178f, 96f);
        InputSimulator.Release();
        AssertEvents("left down", "left up");
        // Press and release occur within one frame, as at a low frame rate, and the mouse has already moved on.
        InputSimulator.Do(
            () => InputEvents.MouseButton(0, true),
            () => InputEvents.MouseButton(0, false),
            () => InputEvents.MouseMove(new(78f, 96f), default)
        );
        // The mouse was still at (178, 96) when the button was pressed, so the right element is
        // clicked, although the frame ends with the mouse over the left one.
        AssertEvents("right down", "right up", "right click1");
        InputSimulator.Wait(1);
        Assert.Equal(new Vector3(78f, 96f, 0f), Input.mousePosition);
        AssertEvents();
        InputSimulator.Point(178f, 96f);
        // Another window receives the remaining events.
        InputSimulator.Press();
        InputSimulator.Do(InputEvents.ReleaseAll);
        AssertEvents("right down", "right up");
    }

    /// <summary>At a low frame rate, several clicks may occur within one frame.</summary>
    [Fact]
    public void ClicksInOneFrameKeepPositionAndTime()
    {
        EventRecorder left = AddRecorder("left", -50f, 0f, 80f, 80f),
            right = AddRecorder("right", 50f, 0f, 80f, 80f);
        left.IgnoredKinds = right.IgnoredKinds = [EventKind.PointerEnter, EventKind.PointerExit];
        InputSimulator.Point(78f, 96f);
        InputSimulator.Wait(150);
        // The age tells how long ago a button event occurred. These presses are 0.1 apart, which
        // is close enough for a double click.
        InputSimulator.Do([.. CreateClick(ago: 0.18), .. CreateClick(ago: 0.08)]);
        AssertEvents("left down", "left up", "left click1", "left down", "left up", "left click2");
        // The next click is dated 0.9 back. Without a long wait, it could count as a continuation
        // of the clicks above.
        InputSimulator.Wait(150);
        // These presses are 0.9 - 0.1 = 0.8 apart, which is too long for a double click, although
        // both arrive in the same frame.
        InputSimulator.Do([.. CreateClick(ago: 0.9), .. CreateClick(ago: 0.1)]);
        AssertEvents("left down", "left up", "left click1", "left down", "left up", "left click1");
        // The first click closely follows the last one of the previous step and becomes click2.
        // The move sends the second one to the right element, where the count starts again at 1.
        InputSimulator.Do([
            .. CreateClick(ago: 0.1),
            () => InputEvents.MouseMove(new(178f, 96f), default),
            .. CreateClick(ago: 0.02),
        ]);
        AssertEvents("left down", "left up", "left click2", "right down", "right up", "right click1");
        // The move lies between press and release, so a whole drag takes place in one frame, from
        // the right element to a drop on the left one.
        InputSimulator.Do(
            () => InputEvents.MouseButton(0, true, age: 0.1),
            () => InputEvents.MouseMove(new(78f, 96f), default),
            () => InputEvents.MouseButton(0, false, age: 0.02)
        );
        AssertEvents("right down", "right begin", "right drag", "right up", "left drop", "right end");

        // The release is dated 0.01 after the press: 0.18 gives a press at 0.18 and a release at
        // 0.17 before now.
        static Action[] CreateClick(double ago) =>
            [() => InputEvents.MouseButton(0, true, ago), () => InputEvents.MouseButton(0, false, ago - 0.01)];
    }

    [Fact]
    public void DragOfParentPreventsClick()
    {
        EventRecorder list = AddRecorder("list", 0f, 0f, 200f, 100f);
        EventRecorder item = AddRecorder("item", -50f, 0f, 50f, 50f, list);
        list.IgnoredKinds = item.IgnoredKinds = [EventKind.PointerEnter, EventKind.PointerExit, EventKind.Drop];
        // This builds a new collection for the item, so the list still handles drags.
        item.IgnoredKinds = [.. item.IgnoredKinds, EventKind.Drag];
        InputSimulator.Drag(70f, 96f, 71f, 96f, frames: 1);
        InputSimulator.Release();
        // A very small movement is not a drag.
        AssertEvents("item down", "item up", "item click1");
        // Ten pixels are enough for a drag. The item ignores drags, so its parent is dragged
        // instead. The item gets its up event as soon as that drag begins, and no click follows.
        InputSimulator.Drag(70f, 96f, 80f, 96f, frames: 1);
        InputSimulator.Release();
        AssertEvents("item down", "list begin", "item up", "list drag", "list end");

        // Now the pressed element is also the dragged one. It stays pressed during the drag and is
        // still clicked at the release.
        item.IgnoredKinds.Remove(EventKind.Drag);
        InputSimulator.Drag(70f, 96f, 80f, 96f, frames: 1);
        InputSimulator.Release();
        AssertEvents("item down", "item begin", "item drag", "item up", "item click1", "item end");
        item.OnEvent = (eventName, data) =>
        {
            if (eventName == "begin")
                ((PointerEventData)data).eligibleForClick = false;
        };
        InputSimulator.Drag(70f, 96f, 80f, 96f, frames: 1);
        InputSimulator.Release();
        AssertEvents("item down", "item begin", "item drag", "item up", "item end");
    }

    [Theory]
    [InlineData("enter")]
    [InlineData("down")]
    [InlineData("begin")]
    [InlineData("drag")]
    [InlineData("up")]
    [InlineData("click1")]
    public void HandlerMayDestroyParentDuringEvent(string destroyingEvent)
    {
        EventRecorder list = AddRecorder("list", 0f, 0f, 200f, 100f);
        EventRecorder item = AddRecorder("item", -50f, 0f, 50f, 50f, list);
        // The parent is gone before the handler returns, so the sender of the event has to go on
        // with destroyed objects. The up case destroys the whole canvas.
        item.OnEvent = (eventName, _) =>
        {
            if (eventName == destroyingEvent)
                Engine.Object.DestroyImmediate(destroyingEvent == "up" ? canvas.sceneObject : list.sceneObject);
        };
        InputSimulator.Click(78f, 96f);
        InputSimulator.Drag(78f, 96f, 120f, 96f);
        InputSimulator.Release();
        Assert.Contains($"item {destroyingEvent}", EventRecorder.Events);
        // The list may receive events before the destruction, such as its own enter event, but
        // none afterwards.
        Assert.DoesNotContain(
            EventRecorder.Events.Skip(EventRecorder.Events.IndexOf($"item {destroyingEvent}") + 1),
            line => line.StartsWith("list", StringComparison.Ordinal)
        );
    }

    [Fact]
    public void DestroyedItemIsNotDropped()
    {
        EventRecorder item = AddRecorder("item", -50f, 0f, 50f, 50f),
            dropTarget = AddRecorder("goal", 50f, 0f, 50f, 50f);
        dropTarget.IgnoredKinds = [EventKind.PointerEnter];
        InputSimulator.Drag(78f, 96f, 178f, 96f);
        Engine.Object.Destroy(item.sceneObject);
        InputSimulator.Wait(1);
        InputSimulator.Release();
        Assert.DoesNotContain("goal drop", EventRecorder.Events);
    }

    [Theory]
    [InlineData(EventKind.PointerUp)]
    [InlineData(EventKind.EndDrag)]
    public void TriggerReceivesEndEventWithoutStartEvent(EventKind kind)
    {
        int eventCount = 0;
        var entry = new TriggerEntry { kind = kind };
        entry.callback.AddListener(_ => eventCount++);
        // The trigger has no entry for the press or for the start of the drag. It must still count
        // as the pressed and dragged element, or the end event would not reach it.
        Add<Image>(-50f, 0f, 50f, 50f).sceneObject.AddComponent<EventTrigger>().triggers.Add(entry);
        InputSimulator.Drag(78f, 96f, 178f, 96f);
        InputSimulator.Release();
        Assert.Equal(1, eventCount);
    }

    /// <summary>
    /// A script may show an element during a press or a drag. It must be notified when the press or drag ends, to hide the
    /// element.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void HiddenElementReceivesEndEventsOnce(bool isShownAgain)
    {
        var receivedEvents = new List<EventKind>();
        EventTrigger trigger = Add<Image>(0f, 0f, 100f, 100f).sceneObject.AddComponent<EventTrigger>();
        EventKind[] startEvents = [EventKind.PointerEnter, EventKind.PointerDown, EventKind.BeginDrag],
            endEvents = [EventKind.PointerExit, EventKind.PointerUp, EventKind.EndDrag];
        foreach (EventKind kind in startEvents.Concat(endEvents))
        {
            var entry = new TriggerEntry { kind = kind };
            entry.callback.AddListener(_ => receivedEvents.Add(kind));
            trigger.triggers.Add(entry);
        }
        InputSimulator.Drag(128f, 96f, 148f, 96f);
        trigger.sceneObject.SetActive(false);
        trigger.sceneObject.SetActive(isShownAgain);
        // Hiding the element sends nothing by itself. The end events follow when the pointer
        // leaves and the button is released.
        Assert.Equal(startEvents, receivedEvents);
        InputSimulator.Point(1f, 1f);
        InputSimulator.Release();
        Assert.Equal([.. startEvents, .. endEvents], receivedEvents);
    }

    [Fact]
    public void DisabledEventSystemSendsNoEvents()
    {
        EventRecorder item = AddRecorder("item", 0f, 0f, 80f, 80f);
        item.IgnoredKinds = [EventKind.PointerEnter, EventKind.PointerExit, EventKind.Drag];
        InputSimulator.Point(128f, 96f);
        InputSimulator.Press();
        EventSystem.current.enabled = false;
        // Disabling the event system ends the press at once, without a click.
        AssertEvents("item down", "item up");
        InputSimulator.Release();
        InputSimulator.Click(128f, 96f);
        EventSystem.current.enabled = true;
        InputSimulator.Wait(1);
        // The release and the click that occurred while the event system was disabled are not made
        // up for later.
        AssertEvents();
        InputSimulator.Press();
        // Another scene has an event system, which is destroyed again.
        EventSystem other = new SceneObject("Other").AddComponent<EventSystem>();
        InputSimulator.Release();
        Engine.Object.DestroyImmediate(other.sceneObject);
        InputSimulator.Wait(1);
        // The up event arrives exactly once and without a click, although the button was released
        // over the pressed item.
        AssertEvents("item down", "item up");
    }

    [Fact]
    public void FingersCauseSeparatePointerEvents()
    {
        EventRecorder left = AddRecorder("left", -50f, 0f, 80f, 80f),
            right = AddRecorder("right", 50f, 0f, 80f, 80f);
        left.IgnoredKinds = right.IgnoredKinds = [EventKind.Drag];
        InputEvents.HasTouchScreen = true;
        InputSimulator.Do(() => InputEvents.FingerDown(7, new(78f, 96f)), () => InputEvents.FingerDown(8, new(178f, 96f)));
        AssertEvents("left enter", "left down", "right enter", "right down");
        InputSimulator.Do(() => InputEvents.FingerUp(7));
        // Lifting a finger also exits the element, unlike releasing a mouse button. The finger
        // that stays down causes no events.
        AssertEvents("left up", "left click1", "left exit");
        InputSimulator.Do(() => InputEvents.FingerUp(8, isCanceled: true));
        AssertEvents("right up", "right exit");
        // The mouse has not entered the elements.
        InputSimulator.Wait(2);
        AssertEvents();
    }

    [Fact]
    public void KeyEventsAreSentToSelectedObject()
    {
        EventRecorder field = AddRecorder("field", 0f, 0f, 80f, 80f);
        AddRecorder("other", 100f, 0f, 40f, 80f).IgnoredKinds = field.IgnoredKinds = [
            EventKind.PointerEnter,
            EventKind.PointerExit,
            EventKind.PointerDown,
            EventKind.PointerUp,
            EventKind.PointerClick,
        ];
        // Nothing is selected yet, so this key must not add an event to the check below.
        InputSimulator.Type(KeyCode.Return);
        EventSystem.current.selected = field.sceneObject;
        InputSimulator.Type(KeyCode.Return, KeyCode.LeftArrow);
        AssertEvents("field select", "field submit", "field move");
        // This position is outside both elements, and a click on empty space clears the selection.
        InputSimulator.Click(10f, 10f);
        AssertEvents("field deselect");
        Assert.Null(EventSystem.current.selected);
    }

    [Fact]
    public void ThrowingHandlerDoesNotStopOthers()
    {
        EventRecorder throwing = AddRecorder("faulty", 0f, 0f, 80f, 80f);
        // The down and click events remain, so the handler throws twice and two problems are
        // reported.
        throwing.IgnoredKinds = [EventKind.PointerEnter, EventKind.PointerExit, EventKind.PointerUp];
        int eventCount = 0;
        EventTrigger trigger = throwing.sceneObject.AddComponent<EventTrigger>();
        var entry = new TriggerEntry { kind = EventKind.PointerClick };
        entry.callback.AddListener(_ => eventCount++);
        trigger.triggers.Add(entry);
        throwing.OnEvent = (_, _) => throw new InvalidOperationException("not today");
        InputSimulator.Click(128f, 96f);
        Assert.Contains("not today", TakeProblem());
        Assert.Contains("not today", TakeProblem());
        // The trigger is on the same object as the throwing recorder and still receives the click.
        Assert.Equal(1, eventCount);
    }

    EventRecorder AddRecorder(string name, float x, float y, float width, float height, Component? parent = null)
    {
        EventRecorder witness = Add<EventRecorder>(x, y, width, height, parent);
        witness.name = name;
        Frame.Run(0.0);
        return witness;
    }

    /// <summary>
    /// Requires exactly these events in this order. Without arguments, it requires that nothing was
    /// recorded since the last successful call.
    /// </summary>
    static void AssertEvents(params string[] expected)
    {
        Assert.Equal(expected, EventRecorder.Events);
        EventRecorder.Events.Clear();
    }
}
