/*
 * Checks what destruction does to callbacks, native memory, event listeners, hierarchies and
 * lookups. Destroy hides an object at once and completes the work during a frame, whereas
 * DestroyImmediate completes it before returning, so several tests assert both before and after
 * Frame.Run. CallbackRecorder shows the resulting callbacks, while NativeMemory and Speaker supply
 * an object with memory to free and one with listeners.
 */
using System.Runtime.CompilerServices;
using Engine;
using Engine.Events;

namespace EngineTests.Objects;

public class DestructionTests : EngineTest
{
    sealed class NativeMemory : NativeObject
    {
        /// <summary>
        /// The count is static because a collected instance can no longer be asked. The test resets
        /// it before use.
        /// </summary>
        public static int FreedCount;

        protected override void FreeNative()
        {
            // Finalizers run on a thread of their own, so this check covers that memory of a
            // collected object is freed on the main thread instead.
            MainThread.Check();
            FreedCount++;
        }
    }

    sealed class Speaker : Component
    {
        public event Action? Spoke;
        public readonly EngineEvent onSpeak = new();

        public void Speak()
        {
            Spoke?.Invoke();
            onSpeak.Invoke();
        }
    }

    [Fact]
    public void ObjectDestroyedInUpdateIsGoneBeforeRendering()
    {
        CallbackRecorder recorder = new SceneObject("o").AddComponent<CallbackRecorder>();
        recorder.onCall = call =>
        {
            if (call == "update")
                Engine.Object.Destroy(recorder.sceneObject);
        };
        string[] callsBeforeRendering = [];
        // The spread copies the calls as they are at rendering, since the recorder's list can
        // still change afterwards.
        Action draw = () => callsBeforeRendering = [.. recorder.calls];
        Frame.Rendering.Add(draw);
        Frame.Run(0.01);
        // Frame.Rendering is static, so the handler would otherwise also run in the frames of
        // later tests.
        Frame.Rendering.Remove(draw);
        Assert.Contains("destroy", callsBeforeRendering);
    }

    [Fact]
    public void NativeMemoryIsFreedOnceAfterDestroyOrCollection()
    {
        NativeMemory.FreedCount = 0;
        var destroyed = new NativeMemory();
        Engine.Object.Destroy(destroyed);
        Assert.Equal(0, NativeMemory.FreedCount);
        Frame.Run(0.0);
        Assert.Equal(1, NativeMemory.FreedCount);
        // Destroying the object a second time must not free it again. The final count of 2 would
        // otherwise be 3.
        Engine.Object.DestroyImmediate(destroyed);

        Drop();
        Resources.UnloadUnusedAssets();
        Frame.Run(0.0);
        Assert.Equal(2, NativeMemory.FreedCount);

        // Without inlining, no reference to the new object stays in the caller's stack frame,
        // where it could prevent the collection.
        [MethodImpl(MethodImplOptions.NoInlining)]
        static void Drop() => _ = new NativeMemory();
    }

    [Fact]
    public void DestroyedObjectReleasesItsListeners()
    {
        Speaker speaker = new SceneObject("speaker").AddComponent<Speaker>();
        int callCount = 0;
        speaker.Spoke += () => callCount++;
        speaker.onSpeak.AddListener(() => callCount++);
        speaker.Speak();
        Engine.Object.DestroyImmediate(speaker);
        // The C# object can still be called after its destruction. The first Speak reaches both
        // listeners and the second reaches none, which makes 2 calls.
        speaker.Speak();
        Assert.Equal(2, callCount);
    }

    [Fact]
    public void ChildMovedOutOfDestroyedParentIsDestroyed()
    {
        var parent = new SceneObject("parent");
        var child = new SceneObject("child");
        child.transform.SetParent(parent.transform);
        CallbackRecorder recorder = child.AddComponent<CallbackRecorder>();
        Engine.Object.Destroy(parent);
        Assert.DoesNotContain(parent, SceneManager.activeScene.GetRootObjects());
        // Between Destroy and the next frame, the child leaves the hierarchy. It was marked
        // together with its parent, so this must not save it.
        child.transform.SetParent(null);
        Frame.Run(0.0);
        Assert.EndsWith("disable destroy", recorder.TakeCalls());
        Assert.Null(SceneObject.Find("child"));
    }

    [Fact]
    public void ChildDestroyedBeforeParentIsRemovedFromLists()
    {
        var parent = new SceneObject("parent");
        var child = new SceneObject("child") { tag = "Spark" };
        child.transform.SetParent(parent.transform);
        // The child is due for destruction both by itself and as part of its parent. The frame has
        // to handle this without leaving it in the scene or in the list of its tag.
        Engine.Object.Destroy(child);
        Engine.Object.Destroy(parent);
        Frame.Run(0.0);
        Assert.Null(child.scene);
        Assert.Empty(Tags.GetObjects("Spark")!);
    }

    [Fact]
    public void DestroyedObjectCannotBeParentChildOrTemplate()
    {
        var destroyed = new SceneObject("gone");
        var remaining = new SceneObject("left");
        Engine.Object.DestroyImmediate(destroyed);
        // These four calls must not throw. A destroyed parent is treated like none, so "remaining"
        // stays a root and its copy becomes one, and the destroyed object gets neither a parent
        // nor a scene.
        remaining.transform.SetParent(destroyed.transform);
        Engine.Object.Instantiate(remaining, destroyed.transform);
        destroyed.transform.SetParent(remaining.transform);
        Engine.Object.DontDestroyOnLoad(destroyed);
        Assert.Equal(["left", "left(Clone)"], SceneManager.activeScene.GetRootObjects().Select(o => o.name));
        Assert.Equal((0, null), (remaining.transform.childCount, destroyed.scene));
        // Copying a destroyed object or adding a component to it cannot give a usable result, so
        // these calls throw instead of being ignored.
        Assert.Throws<ArgumentException>(() => Engine.Object.Instantiate(destroyed));
        Assert.Throws<InvalidOperationException>(() => destroyed.AddComponent<Speaker>());
    }

    [Fact]
    public void TransformCannotBeDestroyedWithoutItsObject()
    {
        var o = new SceneObject("o");
        // The request is refused with a reported problem, not an exception, and the transform
        // stays usable.
        Engine.Object.Destroy(o.transform);
        Assert.Contains("only be destroyed with its scene object", TakeProblem());
        Assert.True(o.transform.Exists());
    }
}
