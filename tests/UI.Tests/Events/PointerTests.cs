/*
 * Checks which UI elements receive pointer, touch and key events, in which order, and what happens
 * when elements move, vanish or throw in between. A test adds Witness elements or event triggers,
 * acts through Person, and calls Saw with the expected lines. A line consists of the name of the
 * element and a word for the event, such as "item down". All witnesses share the static list
 * Witness.Seen, which Saw empties after a successful comparison, so the order of the Saw calls
 * matters. The screen position (128, 96) corresponds to (0, 0) on the canvas.
 */
using Engine;
using Engine.Events;
using Engine.Platform;
using Engine.UI;
using EngineTests;
using EngineTests.UI;

namespace UITests;

public sealed class PointerTests : UITest
{
    /// <summary>
    /// Witness.Seen is static and outlives a test. The constructor runs before each test case,
    /// including each row of inline data.
    /// </summary>
    public PointerTests() => Witness.Seen.Clear();

    [Fact]
    public void ObjectsKnowWhatHappensBelowThem()
    {
        Witness list = Add("list", 0f, 0f, 200f, 100f);
        Witness item = Add("item", -50f, 0f, 50f, 50f, list),
            other = Add("other", 0f, 90f, 1f, 1f);
        // The item handles only enter and exit, so the scroll below has to pass through it to the
        // list.
        item.Deaf = [.. Enum.GetValues<EventKind>()];
        item.Deaf.Remove(EventKind.PointerEnter);
        item.Deaf.Remove(EventKind.PointerExit);
        Person.Point(78f, 96f);
        Saw("item enter", "list enter");
        // Leaving the child does not leave the list, because the pointer is still within the
        // list's own area.
        Person.Point(128f, 96f);
        Saw("item exit");
        Person.Point(78f, 96f);
        Person.Turn(1f);
        Saw("item enter", "list scroll");
        // The item gets another parent and stays under the pointer.
        item.transform.SetParent(other.transform, worldPositionStays: true);
        // Enter and exit have to follow the new chain of parents even though the mouse is at rest.
        // The item was and remains entered, so it is not notified.
        Person.Wait(2);
        Saw("list exit", "other enter");
        item.transform.SetParent(list.transform, worldPositionStays: true);
        Person.Wait(2);
        Saw("other exit", "list enter");
        // The element disappears under the pointer, which does not move.
        item.sceneObject.SetActive(false);
        Person.Wait(2);
        // Saw could not show this: the list counted as entered all along while its child was under
        // the pointer, so it gets no second enter event.
        Assert.Equal(list.sceneObject, EventSystem.current.GetComponent<VoskStandaloneInputModule>()!.GetPointer(-1)!.entered);
    }

    [Fact]
    public void AClickIsAPressAndAReleaseOverTheSameObject()
    {
        Witness left = Add("left", -50f, 0f, 80f, 80f),
            right = Add("right", 50f, 0f, 80f, 80f);
        // Both witnesses refer to the same set here, so a later change to one of them would affect
        // the other.
        left.Deaf = right.Deaf = [EventKind.PointerEnter, EventKind.PointerExit, EventKind.Drag];
        Person.Click(78f, 96f);
        Person.Click(78f, 96f);
        Saw("left down", "left up", "left click1", "left down", "left up", "left click2");
        // A click at another position is not a double click. Text fields depend on this.
        Person.Click(60f, 96f);
        Saw("left down", "left up", "left click1");
        // The button goes down over the left element and up over the right one, so neither is
        // clicked.
        Person.Pull(78f, 96f, 178f, 96f);
        Person.LetGo();
        Saw("left down", "left up");
        // Press and release occur within one frame, as at a low frame rate, and the mouse has already moved on.
        Person.Do(
            () => InputEvents.MouseButton(0, true),
            () => InputEvents.MouseButton(0, false),
            () => InputEvents.MouseMove(new(78f, 96f), default)
        );
        // The events are handled in their order of arrival. At the press and the release the mouse
        // was still over the right element, where the pull had ended.
        Saw("right down", "right up", "right click1");
        Person.Wait(1);
        Assert.Equal(new Vector3(78f, 96f, 0f), Input.mousePosition);
        Saw();
        Person.Point(178f, 96f);
        // Another window receives the remaining events.
        Person.Press();
        // The interruption releases the button, but must not count as a click, although the
        // pointer is still over the pressed element.
        Person.Do(InputEvents.Interrupt);
        Saw("right down", "right up");
    }

    /// <summary>At a low frame rate, several clicks may occur within one frame.</summary>
    [Fact]
    public void EachClickOfAFrameHappensInItsPlaceAndAtItsTime()
    {
        Witness left = Add("left", -50f, 0f, 80f, 80f),
            right = Add("right", 50f, 0f, 80f, 80f);
        left.Deaf = right.Deaf = [EventKind.PointerEnter, EventKind.PointerExit];
        Person.Point(78f, 96f);
        Person.Wait(150);
        // The second press comes 0.18 - 0.08 = 0.1 after the first, so the clicks form a double
        // click.
        Person.Do([.. Click(ago: 0.18), .. Click(ago: 0.08)]);
        Saw("left down", "left up", "left click1", "left down", "left up", "left click2");
        Person.Wait(150);
        // Here 0.8 lies between the presses. If the time of arrival counted instead of the given
        // age, the second click would be click2.
        Person.Do([.. Click(ago: 0.9), .. Click(ago: 0.1)]);
        Saw("left down", "left up", "left click1", "left down", "left up", "left click1");
        // The left element gets click2 because its previous click, at the end of the last step,
        // was only a short time ago. The click after the move hits another element and counts as
        // the first.
        Person.Do([.. Click(ago: 0.1), () => InputEvents.MouseMove(new(178f, 96f), default), .. Click(ago: 0.02)]);
        Saw("left down", "left up", "left click2", "right down", "right up", "right click1");
        // Press, movement and release arrive together. The drag must still begin, move, drop and
        // end in the usual order, with the drop before the end.
        Person.Do(
            () => InputEvents.MouseButton(0, true, ago: 0.1),
            () => InputEvents.MouseMove(new(78f, 96f), default),
            () => InputEvents.MouseButton(0, false, ago: 0.02)
        );
        Saw("right down", "right begin", "right drag", "right up", "left drop", "right end");

        // The release comes 0.01 after the press, so an age below 0.01 would date it in the
        // future.
        static Action[] Click(double ago) =>
            [() => InputEvents.MouseButton(0, true, ago), () => InputEvents.MouseButton(0, false, ago - 0.01)];
    }

    [Fact]
    public void ADragTakesTheClickAwayUnlessThePressedObjectItselfIsDragged()
    {
        Witness list = Add("list", 0f, 0f, 200f, 100f);
        Witness item = Add("item", -50f, 0f, 50f, 50f, list);
        list.Deaf = item.Deaf = [EventKind.PointerEnter, EventKind.PointerExit, EventKind.Drop];
        // The spread creates a separate set, so that only the item becomes deaf to drags and the
        // list keeps handling them.
        item.Deaf = [.. item.Deaf, EventKind.Drag];
        Person.Pull(70f, 96f, 71f, 96f, frames: 1);
        Person.LetGo();
        // A very small movement is not a drag.
        Saw("item down", "item up", "item click1");
        // The drag goes to the nearest parent that handles it. Since that is not the pressed
        // element, the item is released at the start of the drag and loses its click.
        Person.Pull(70f, 96f, 80f, 96f, frames: 1);
        Person.LetGo();
        Saw("item down", "list begin", "item up", "list drag", "list end");

        item.Deaf.Remove(EventKind.Drag);
        Person.Pull(70f, 96f, 80f, 96f, frames: 1);
        Person.LetGo();
        Saw("item down", "item begin", "item drag", "item up", "item click1", "item end");
        // The item would be clicked after its own drag, as above. Its handler can prevent this by
        // clearing eligibleForClick.
        item.Answer = (what, data) =>
        {
            if (what == "begin")
                ((PointerEventData)data).eligibleForClick = false;
        };
        Person.Pull(70f, 96f, 80f, 96f, frames: 1);
        Person.LetGo();
        Saw("item down", "item begin", "item drag", "item up", "item end");
    }

    [Theory]
    [InlineData("enter")]
    [InlineData("down")]
    [InlineData("begin")]
    [InlineData("drag")]
    [InlineData("up")]
    [InlineData("click1")]
    public void AHandlerMayDestroyAnything(string at)
    {
        Witness list = Add("list", 0f, 0f, 200f, 100f);
        Witness item = Add("item", -50f, 0f, 50f, 50f, list);
        item.Answer = (what, _) =>
        {
            if (what == at)
                Engine.Object.DestroyImmediate(at == "up" ? canvas.sceneObject : list.sceneObject);
        };
        // The click yields enter, down, up and click1, and the pull yields begin and drag, so
        // together they reach the event of each case.
        Person.Click(78f, 96f);
        Person.Pull(78f, 96f, 120f, 96f);
        Person.LetGo();
        Assert.Contains($"item {at}", Witness.Seen);
        // The search starts behind the first occurrence of the destroying event, because the list
        // may well receive events before it.
        Assert.DoesNotContain(
            Witness.Seen.Skip(Witness.Seen.IndexOf($"item {at}") + 1),
            line => line.StartsWith("list", StringComparison.Ordinal)
        );
    }

    [Fact]
    public void WhatIsDestroyedOnTheWayIsNotDropped()
    {
        Witness item = Add("item", -50f, 0f, 50f, 50f),
            goal = Add("goal", 50f, 0f, 50f, 50f);
        goal.Deaf = [EventKind.PointerEnter];
        Person.Pull(78f, 96f, 178f, 96f);
        // The pointer is already over the goal and still holds the item. Without the destruction,
        // letting go would drop it there.
        Engine.Object.Destroy(item.sceneObject);
        Person.Wait(1);
        Person.LetGo();
        Assert.DoesNotContain("goal drop", Witness.Seen);
    }

    [Theory]
    [InlineData(EventKind.PointerUp)]
    [InlineData(EventKind.EndDrag)]
    public void ATriggerHearsOfTheEndAlone(EventKind kind)
    {
        int heard = 0;
        var ending = new TriggerEntry { kind = kind };
        ending.callback.AddListener(_ => heard++);
        // Only the entry for the end event exists. The image covers x from 53 to 103, so the
        // button is released outside it, and the event must still arrive.
        Add<Image>(-50f, 0f, 50f, 50f).sceneObject.AddComponent<EventTrigger>().triggers.Add(ending);
        Person.Pull(78f, 96f, 178f, 96f);
        Person.LetGo();
        Assert.Equal(1, heard);
    }

    /// <summary>A script may show an element during a press or a drag, and must be notified to hide it.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void WhatHasBegunEndsOnceThoughTheElementIsHidden(bool comesBack)
    {
        var heard = new List<EventKind>();
        EventTrigger trigger = Add<Image>(0f, 0f, 100f, 100f).sceneObject.AddComponent<EventTrigger>();
        EventKind[] begin = [EventKind.PointerEnter, EventKind.PointerDown, EventKind.BeginDrag],
            end = [EventKind.PointerExit, EventKind.PointerUp, EventKind.EndDrag];
        foreach (EventKind kind in begin.Concat(end))
        {
            var entry = new TriggerEntry { kind = kind };
            // The loop variable is new in each iteration, so each callback records the kind of its
            // own entry.
            entry.callback.AddListener(_ => heard.Add(kind));
            trigger.triggers.Add(entry);
        }
        Person.Pull(128f, 96f, 148f, 96f);
        trigger.sceneObject.SetActive(false);
        trigger.sceneObject.SetActive(comesBack);
        Assert.Equal(begin, heard);
        Person.Point(1f, 1f);
        Person.LetGo();
        // Each end event arrives once, both when the element stays hidden and when it has been
        // shown again in the meantime.
        Assert.Equal([.. begin, .. end], heard);
    }

    [Fact]
    public void WhileTheEventSystemIsOffNothingAnswers()
    {
        Witness item = Add("item", 0f, 0f, 80f, 80f);
        item.Deaf = [EventKind.PointerEnter, EventKind.PointerExit, EventKind.Drag];
        Person.Point(128f, 96f);
        Person.Press();
        EventSystem.current.enabled = false;
        // Switching the event system off ends a press immediately, and the item sees no click.
        Saw("item down", "item up");
        Person.LetGo();
        Person.Click(128f, 96f);
        EventSystem.current.enabled = true;
        Person.Wait(1);
        Saw();
        Person.Press();
        // Another scene has an event system, which is destroyed again.
        EventSystem other = new SceneObject("Other").AddComponent<EventSystem>();
        Person.LetGo();
        Engine.Object.DestroyImmediate(other.sceneObject);
        Person.Wait(1);
        Saw("item down", "item up");
    }

    [Fact]
    public void EachFingerHasItsOwnGestureAndCountsOnce()
    {
        Witness left = Add("left", -50f, 0f, 80f, 80f),
            right = Add("right", 50f, 0f, 80f, 80f);
        left.Deaf = right.Deaf = [EventKind.Drag];
        InputEvents.HasTouchScreen = true;
        Person.Do(() => InputEvents.FingerDown(7, new(78f, 96f)), () => InputEvents.FingerDown(8, new(178f, 96f)));
        Saw("left enter", "left down", "right enter", "right down");
        Person.Do(() => InputEvents.FingerUp(7));
        Saw("left up", "left click1", "left exit");
        // A canceled touch ends the press and leaves the element, but does not click it.
        Person.Do(() => InputEvents.FingerUp(8, canceled: true));
        Saw("right up", "right exit");
        // The mouse has not entered the elements.
        Person.Wait(2);
        Saw();
    }

    [Fact]
    public void KeysGoToTheSelectedObject()
    {
        Witness field = Add("field", 0f, 0f, 80f, 80f);
        Add("other", 100f, 0f, 40f, 80f).Deaf = field.Deaf = [
            EventKind.PointerEnter,
            EventKind.PointerExit,
            EventKind.PointerDown,
            EventKind.PointerUp,
            EventKind.PointerClick,
        ];
        Person.Type(KeyCode.Return);
        EventSystem.current.selected = field.sceneObject;
        Person.Type(KeyCode.Return, KeyCode.LeftArrow);
        Saw("field select", "field submit", "field move");
        Person.Click(10f, 10f);
        Saw("field deselect");
        Assert.Null(EventSystem.current.selected);
    }

    [Fact]
    public void AFaultyHandlerLeavesTheOthersAlone()
    {
        Witness faulty = Add("faulty", 0f, 0f, 80f, 80f);
        faulty.Deaf = [EventKind.PointerEnter, EventKind.PointerExit, EventKind.PointerUp];
        int heard = 0;
        EventTrigger trigger = faulty.sceneObject.AddComponent<EventTrigger>();
        var entry = new TriggerEntry { kind = EventKind.PointerClick };
        entry.callback.AddListener(_ => heard++);
        trigger.triggers.Add(entry);
        // Witness records an event before it calls Answer. Down and click both reach this handler,
        // hence the two problems below.
        faulty.Answer = (_, _) => throw new InvalidOperationException("not today");
        Person.Click(128f, 96f);
        Assert.Contains("not today", TakeProblem());
        Assert.Contains("not today", TakeProblem());
        Assert.Equal(1, heard);
    }

    /// <summary>
    /// Overloads the inherited generic Add, which creates the element. The frame of zero length
    /// lets the new element take part in a frame before any input arrives.
    /// </summary>
    Witness Add(string name, float x, float y, float width, float height, Component? parent = null)
    {
        Witness witness = Add<Witness>(x, y, width, height, parent);
        witness.name = name;
        Frame.Run(0.0);
        return witness;
    }

    /// <summary>
    /// If the comparison fails, the list is not emptied. A call without arguments requires an empty
    /// list.
    /// </summary>
    static void Saw(params string[] expected)
    {
        Assert.Equal(expected, Witness.Seen);
        Witness.Seen.Clear();
    }
}
