/*
 * Checks when and in which order components receive their callbacks, from creation through frames,
 * pausing and disabling to destruction and quitting. The tests build scene objects with
 * CallbackRecorder components, advance the engine with Frame.Run and compare the recorded words.
 * They read one recorder with TakeCalls, or the static list All where the order between objects
 * matters. Because TakeCalls empties the list, each comparison covers only the calls since the
 * previous one.
 */
using System.Runtime.CompilerServices;
using Engine;

namespace EngineTests.Objects;

public class ComponentCallbackTests : EngineTest
{
    /// <summary>
    /// The list is static and outlives a test. xUnit creates the class anew for each test, so
    /// clearing here gives each one an empty list.
    /// </summary>
    public ComponentCallbackTests() => CallbackRecorder.All.Clear();

    [Fact]
    public void CallbacksRunInOrderFromCreationToDestruction()
    {
        var o = new SceneObject("o");
        CallbackRecorder recorder = o.AddComponent<CallbackRecorder>();
        Assert.Equal("create enable", recorder.TakeCalls());
        // A frame time of 0.02 is enough for one fixed update. The frames of 0.0 in these tests
        // run none, so their expected text lacks "fixed".
        Frame.Run(0.02);
        Assert.Equal("start fixed update late", recorder.TakeCalls());
        recorder.enabled = false;
        Frame.Run(0.02);
        Assert.Equal("disable", recorder.TakeCalls());
        recorder.enabled = true;
        Frame.Pause(true);
        Frame.Run(0.0);
        // Start is missing because it already ran before the component was disabled. Update and
        // LateUpdate still run while paused.
        Assert.Equal("enable pause True update late", recorder.TakeCalls());

        Engine.Object.Destroy(o);
        // Destroy makes both objects count as gone at once, but OnDisable and OnDestroy wait until
        // the next frame.
        Assert.Equal((false, false), (o.Exists(), recorder.Exists()));
        Assert.Equal("", recorder.TakeCalls());
        Frame.Run(0.0);
        Assert.Equal("disable destroy", recorder.TakeCalls());
    }

    [Fact]
    public void InactiveObjectCreatesComponentsOnFirstActivation()
    {
        var parent = new SceneObject("parent", active: false);
        var child = new SceneObject("child");
        child.transform.SetParent(parent.transform);
        CallbackRecorder recorder = child.AddComponent<CallbackRecorder>();
        // The component is disabled before it was ever active, which separates the two conditions:
        // activating the parent brings only OnCreate, and OnEnable waits for the enabled flag.
        recorder.enabled = false;
        Frame.Run(0.0);
        Assert.Equal("", recorder.TakeCalls());

        parent.SetActive(true);
        Assert.Equal("create", recorder.TakeCalls());
        recorder.enabled = true;
        parent.SetActive(false);
        parent.SetActive(true);
        Assert.Equal("enable disable enable", recorder.TakeCalls());

        parent.SetActive(false);
        // The deactivation has already caused "disable", so the destruction must add only
        // "destroy".
        Engine.Object.DestroyImmediate(parent);
        Assert.Equal("disable destroy", recorder.TakeCalls());
    }

    [Fact]
    public void ComponentsCanBeAddedAndRemovedInCallbacks()
    {
        var o = new SceneObject("o");
        CallbackRecorder first = o.AddComponent<CallbackRecorder>(),
            second = o.AddComponent<CallbackRecorder>(),
            third = o.AddComponent<CallbackRecorder>();
        CallbackRecorder? added = null;
        // The first recorder updates before the other two because it was created first. Its action
        // therefore stops them after Start but before their own Update in the same frame.
        first.onCall = call =>
        {
            if (call != "update")
                return;
            second.enabled = false;
            Engine.Object.Destroy(third);
            // The action runs again in the second frame, and ??= keeps it from adding another
            // component then.
            added ??= o.AddComponent<CallbackRecorder>();
        };
        Frame.Run(0.0);
        Assert.Equal("create enable start disable", second.TakeCalls());
        Assert.Equal("create enable start disable destroy", third.TakeCalls());
        // The new component starts before its first callback in a frame, which here is LateUpdate.
        Assert.Equal("create enable start late", added!.TakeCalls());
        second.enabled = true;
        Frame.Run(0.0);
        Assert.Equal("update late", added.TakeCalls());
    }

    [Fact]
    public void ExceptionStopsOnlyItsCallback()
    {
        var o = new SceneObject("o");
        CallbackRecorder broken = o.AddComponent<CallbackRecorder>();
        CallbackRecorder working = o.AddComponent<CallbackRecorder>();
        // The recorder was created and enabled before this action was set, so only start, update
        // and late throw. Each exception is reported as a problem of its own, in that order.
        broken.onCall = call => throw new InvalidOperationException($"broken {call}");
        Frame.Run(0.0);
        Assert.Contains("broken start", TakeProblem());
        Assert.Contains("broken update", TakeProblem());
        Assert.Contains("broken late", TakeProblem());
        Assert.Equal("create enable start update late", broken.TakeCalls());
        Assert.Equal("create enable start update late", working.TakeCalls());
        // Otherwise, later callbacks, such as those of destruction, would throw as well.
        broken.onCall = null;
    }

    [Fact]
    public void ComponentDisabledBeforeStartStartsWhenReenabled()
    {
        CallbackRecorder[] recorders = Enumerable
            .Range(0, 3)
            .Select(i => new SceneObject($"{i}").AddComponent<CallbackRecorder>())
            .ToArray();
        // Recorder 0 starts first and disables recorder 1 before its turn. Recorder 2 then enables
        // it again, and it must still start before Update in the same frame. For calls other than
        // "start", both operators leave the flag unchanged.
        recorders[0].onCall = call => recorders[1].enabled &= call != "start";
        recorders[2].onCall = call => recorders[1].enabled |= call == "start";
        Frame.Run(0.0);
        Assert.Equal("create enable disable enable start update late", recorders[1].TakeCalls());
    }

    [UpdateOrder(-5)]
    sealed class Early : CallbackRecorder;

    [UpdateOrder(UpdateOrderAttribute.Followers)]
    sealed class Late : CallbackRecorder;

    [Fact]
    public void DeclaredUpdateOrderPrecedesCreationOrder()
    {
        // The objects are created against the declared order, with Late first and Early last, so
        // creation order alone would fail the test.
        new SceneObject("late").AddComponent<Late>();
        CallbackRecorder reenabled = new SceneObject("a").AddComponent<CallbackRecorder>();
        new SceneObject("b").AddComponent<CallbackRecorder>();
        new SceneObject("early").AddComponent<Early>();
        Frame.Run(0.0);
        // A component that is disabled for a frame and enabled again must return to its place
        // before "b" instead of moving to the end.
        reenabled.enabled = false;
        Frame.Run(0.0);
        reenabled.enabled = true;
        CallbackRecorder.All.Clear();
        Frame.Run(0.0);
        // Four components update before the first LateUpdate, so the first four entries are
        // exactly the Update calls.
        Assert.Equal(["early update", "a update", "b update", "late update"], CallbackRecorder.All[..4]);
    }

    [Fact]
    public void CallbackPhasesCompleteForWholeHierarchy()
    {
        var parent = new SceneObject("p", active: false);
        parent.AddComponent<CallbackRecorder>();
        var child = new SceneObject("c");
        child.transform.SetParent(parent.transform);
        child.AddComponent<CallbackRecorder>();
        CallbackRecorder.All.Clear();
        // The one activation must create both components before it enables either, and the
        // destruction must disable both before it destroys either. Within a phase, the parent
        // precedes the child.
        parent.SetActive(true);
        Engine.Object.DestroyImmediate(parent);
        Assert.Equal(
            ["p create", "c create", "p enable", "c enable", "p disable", "c disable", "p destroy", "c destroy"],
            CallbackRecorder.All
        );
    }

    [Fact]
    public void QuitCallbackRunsBeforeDestruction()
    {
        var persistent = new SceneObject("kept");
        // The object outlives scene changes, so this shows that Frame.End destroys such objects
        // too.
        Engine.Object.DontDestroyOnLoad(persistent);
        CallbackRecorder recorder = persistent.AddComponent<CallbackRecorder>();
        recorder.TakeCalls();
        Frame.End();
        Assert.Equal("quit disable destroy", recorder.TakeCalls());
        Assert.False(persistent.Exists());
    }

    /// <summary>
    /// Most programs are never paused and quit only once, so the lists for these callbacks must not keep destroyed components.
    /// </summary>
    [Fact]
    public void DestroyedComponentIsNotKeptForPauseCallback()
    {
        WeakReference reference = CreateAndDestroy();
        Frame.Run(0.0);
        GC.Collect();
        Assert.False(reference.IsAlive);

        // Without inlining, the local references to the recorder end with this method. In the
        // caller's stack frame, they could keep the object alive through the collection.
        [MethodImpl(MethodImplOptions.NoInlining)]
        static WeakReference CreateAndDestroy()
        {
            CallbackRecorder recorder = new SceneObject("o").AddComponent<CallbackRecorder>();
            Engine.Object.Destroy(recorder.sceneObject);
            Frame.Run(0.0);
            CallbackRecorder.All.Clear();
            return new(recorder);
        }
    }
}
