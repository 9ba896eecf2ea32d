/*
 * Checks how events and plain delegates call their listeners while those listeners throw, remove
 * each other, raise the event again or destroy objects, and how methods are found by name. Most
 * results are collected in a list that RecordValue fills, or in the calls of a Receiver component,
 * and are then compared in order. Expected errors must be fetched with TakeProblem, since the base
 * class fails a test that leaves one behind.
 */
using Engine;
using Engine.Events;

namespace EngineTests.Events;

public class EngineEventTests : EngineTest
{
    readonly List<object?> received = [];

    /// <summary>
    /// Notes its calls in order. Most of its methods are private, so the tests also show that a
    /// lookup by name finds private methods.
    /// </summary>
    sealed class Receiver : Component
    {
        public readonly List<object?> calls = [];

        public void Nothing() => calls.Add(null);

        void Number(int number) => calls.Add(number);

        void Text(string text) => calls.Add(text);

        void Place(Transform transform) => calls.Add(transform);
    }

    /// <summary>
    /// An instance method rather than a lambda: each conversion to a delegate creates one that
    /// equals the others, which removal depends on.
    /// </summary>
    void RecordValue(int value) => received.Add(value);

    [Fact]
    public void ListenersAreIdentifiedByObjectAndMethod()
    {
        var e = new EngineEvent<int>();
        e.AddListener(RecordValue);
        e.AddListener(_ => throw new InvalidOperationException("broken"));
        e.AddListener(value => e.RemoveAllListeners());
        e.AddListener(value => received.Add(-value));
        // All four listeners run: 1 is recorded, the exception is logged instead of ending the
        // call, and the last listener still records -1 although the one before it has emptied the
        // list.
        e.Invoke(1);
        Assert.Equal([1, -1], received);
        Assert.Contains("broken", TakeProblem());
        e.AddListener(RecordValue);
        // A different delegate object with the same target and method removes the listener, so
        // invoking with 2 records nothing.
        e.RemoveListener(new Action<int>(RecordValue));
        e.Invoke(2);
        Assert.Equal([1, -1], received);
    }

    [Fact]
    public void NestedValueChangeReplacesOutdatedValue()
    {
        var changed = new ValueEvent<int>();
        changed.AddListener(value =>
        {
            // For 42 this raises the event again with 40, which passes through unchanged and
            // reaches RecordValue. The outer call then must not deliver the outdated 42. In the
            // same way 7 becomes 0.
            if (value % 10 != 0)
                changed.Invoke(value - value % 10);
        });
        changed.AddListener(RecordValue);
        changed.Invoke(42);
        changed.Invoke(7);
        Assert.Equal([40, 0], received);
    }

    [Fact]
    public void ListenersCanChangeListAndDestroyOwner()
    {
        Receiver owner = new SceneObject("owner").AddComponent<Receiver>();
        Action<int>? listeners = null;
        // Delegates are immutable, so this changes only the variable. The running call keeps its
        // own list, and 3 is recorded once, by the RecordValue added below.
        listeners += value => listeners += RecordValue;
        listeners += _ => owner.Nothing();
        listeners += _ => Engine.Object.DestroyImmediate(owner.sceneObject);
        listeners += _ => listeners = null;
        listeners += RecordValue;
        Listeners.Call(listeners, 3);
        Assert.Equal([3], received);
        // The variable is null by now, and calling no listeners does nothing.
        Listeners.Call(listeners, 4);
        Assert.Equal([3], received);

        listeners = _ => { };
        listeners += _ => { };
        // Calls once before measuring, so that one-time allocations are not counted. Two listeners
        // are needed to cover the case of a combined delegate.
        Listeners.Call(listeners, 5);
        long allocatedBytes = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < 100; i++)
            Listeners.Call(listeners, i);
        Assert.Equal(allocatedBytes, GC.GetAllocatedBytesForCurrentThread());
    }

    [Fact]
    public void StoredListenersCallMethodsByName()
    {
        Receiver receiver = new SceneObject("receiver").AddComponent<Receiver>();
        var e = new EngineEvent<float>();
        // The first two entries set no argument: Nothing is called without one, and Number gets
        // the event's 7f converted to the integer 7. Place receives the transform of the
        // referenced scene object, and SetActive the default flag, false. The missing method is
        // only logged.
        e.listeners =
        [
            new() { target = receiver, method = "Nothing" },
            new() { target = receiver, method = "Number" },
            new()
            {
                target = receiver,
                method = "Text",
                argument = ListenerArgument.Text,
                text = "t",
            },
            new()
            {
                target = receiver,
                method = "Place",
                argument = ListenerArgument.Reference,
                reference = receiver.sceneObject,
            },
            new()
            {
                target = receiver.sceneObject,
                method = "SetActive",
                argument = ListenerArgument.Flag,
            },
            new() { target = receiver, method = "Missing" },
        ];
        e.Invoke(7f);
        Assert.Equal([null, 7, "t", receiver.transform], receiver.calls);
        Assert.False(receiver.sceneObject.activeSelf);
        Assert.Contains("no method Missing", TakeProblem());
    }

    [Fact]
    public void MessageReachesAllMatchingComponents()
    {
        var o = new SceneObject("o");
        Receiver first = o.AddComponent<Receiver>(),
            second = o.AddComponent<Receiver>();
        Assert.True(o.SendMessage("Text", "hello"));
        Assert.True(o.SendMessage("Nothing", "ignored"));
        // No component has a Text method that takes a number, so the result is false and no call
        // is noted.
        Assert.False(o.SendMessage("Text", 5));
        // Scripts pass integers as 64-bit values.
        Assert.True(o.SendMessage("Number", 5L));
        Assert.Equal(["hello", null, 5], first.calls);
        Assert.Equal(first.calls, second.calls);
    }
}
