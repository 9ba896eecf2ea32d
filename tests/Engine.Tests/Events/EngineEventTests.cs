using Engine;
using Engine.Events;

namespace EngineTests.Events;

public class EngineEventTests : EngineTest
{
    readonly List<object?> heard = [];

    sealed class Receiver : Component
    {
        public readonly List<object?> got = [];

        public void Nothing() => got.Add(null);

        void Number(int number) => got.Add(number);

        void Text(string text) => got.Add(text);

        void Place(Transform place) => got.Add(place);
    }

    void Hear(int value) => heard.Add(value);

    [Fact]
    public void ListenersAreToldApartByObjectAndMethod()
    {
        var e = new EngineEvent<int>();
        e.AddListener(Hear);
        e.AddListener(_ => throw new InvalidOperationException("broken"));
        e.AddListener(value => e.RemoveAllListeners());
        e.AddListener(value => heard.Add(-value));
        e.Invoke(1);
        Assert.Equal([1, -1], heard);
        Assert.Contains("broken", TakeProblem());
        e.AddListener(Hear);
        e.RemoveListener(new Action<int>(Hear));
        e.Invoke(2);
        Assert.Equal([1, -1], heard);
    }

    [Fact]
    public void WhatEachHearsLastOfAControlIsWhatItHas()
    {
        var changed = new ValueEvent<int>();
        changed.AddListener(value =>
        {
            if (value % 10 != 0)
                changed.Invoke(value - value % 10);
        });
        changed.AddListener(Hear);
        changed.Invoke(42);
        changed.Invoke(7);
        Assert.Equal([40, 0], heard);
    }

    [Fact]
    public void ListenersMayChangeAndEndEverythingWhileTheyAreCalled()
    {
        Receiver owner = new SceneObject("owner").AddComponent<Receiver>();
        Action<int>? listeners = null;
        listeners += value => listeners += Hear;
        listeners += _ => owner.Nothing();
        listeners += _ => Engine.Object.DestroyImmediate(owner.sceneObject);
        listeners += _ => listeners = null;
        listeners += Hear;
        Listeners.Call(listeners, 3);
        Assert.Equal([3], heard);
        Listeners.Call(listeners, 4);
        Assert.Equal([3], heard);

        listeners = _ => { };
        listeners += _ => { };
        Listeners.Call(listeners, 5);
        long before = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < 100; i++)
            Listeners.Call(listeners, i);
        Assert.Equal(before, GC.GetAllocatedBytesForCurrentThread());
    }

    [Fact]
    public void StoredListenersCallMethodsByName()
    {
        Receiver receiver = new SceneObject("receiver").AddComponent<Receiver>();
        var e = new EngineEvent<float>();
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
        Assert.Equal([null, 7, "t", receiver.transform], receiver.got);
        Assert.False(receiver.sceneObject.activeSelf);
        Assert.Contains("no method Missing", TakeProblem());
    }

    [Fact]
    public void AMessageReachesEveryComponentThatKnowsIt()
    {
        var o = new SceneObject("o");
        Receiver first = o.AddComponent<Receiver>(),
            second = o.AddComponent<Receiver>();
        Assert.True(o.SendMessage("Text", "hello"));
        Assert.True(o.SendMessage("Nothing", "ignored"));
        Assert.False(o.SendMessage("Text", 5));
        // Scripts pass integers as 64-bit values.
        Assert.True(o.SendMessage("Number", 5L));
        Assert.Equal(["hello", null, 5], first.got);
        Assert.Equal(first.got, second.got);
    }
}
