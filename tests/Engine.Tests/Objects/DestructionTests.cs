using System.Runtime.CompilerServices;
using Engine;
using Engine.Events;

namespace EngineTests.Objects;

public class DestructionTests : EngineTest
{
    sealed class Memory : NativeObject
    {
        public static int Freed;

        protected override void FreeNative()
        {
            MainThread.Check();
            Freed++;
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
    public void WhatIsDestroyedInAnUpdateIsGoneBeforeAnythingIsDrawn()
    {
        Witness witness = new SceneObject("o").AddComponent<Witness>();
        witness.reaction = call =>
        {
            if (call == "update")
                Engine.Object.Destroy(witness.sceneObject);
        };
        string[] seen = [];
        Action draw = () => seen = [.. witness.calls];
        Frame.Rendering.Add(draw);
        Frame.Run(0.01);
        Frame.Rendering.Remove(draw);
        Assert.Contains("destroy", seen);
    }

    [Fact]
    public void NativeMemoryIsFreedOnceWhetherDestroyedOrDropped()
    {
        Memory.Freed = 0;
        var destroyed = new Memory();
        Engine.Object.Destroy(destroyed);
        Assert.Equal(0, Memory.Freed);
        Frame.Run(0.0);
        Assert.Equal(1, Memory.Freed);
        Engine.Object.DestroyImmediate(destroyed);

        Drop();
        Resources.UnloadUnusedAssets();
        Frame.Run(0.0);
        Assert.Equal(2, Memory.Freed);

        [MethodImpl(MethodImplOptions.NoInlining)]
        static void Drop() => _ = new Memory();
    }

    [Fact]
    public void ADestroyedObjectLetsGoOfItsListeners()
    {
        Speaker speaker = new SceneObject("speaker").AddComponent<Speaker>();
        int heard = 0;
        speaker.Spoke += () => heard++;
        speaker.onSpeak.AddListener(() => heard++);
        speaker.Speak();
        Engine.Object.DestroyImmediate(speaker);
        speaker.Speak();
        Assert.Equal(2, heard);
    }

    [Fact]
    public void AChildThatLeavesADestroyedParentStillEnds()
    {
        var parent = new SceneObject("parent");
        var child = new SceneObject("child");
        child.transform.SetParent(parent.transform);
        Witness witness = child.AddComponent<Witness>();
        Engine.Object.Destroy(parent);
        Assert.DoesNotContain(parent, SceneManager.activeScene.GetRootObjects());
        child.transform.SetParent(null);
        Frame.Run(0.0);
        Assert.EndsWith("disable destroy", witness.TakeCalls());
        Assert.Null(SceneObject.Find("child"));
    }

    [Fact]
    public void AChildThatIsDestroyedBeforeItsParentIsListedNowhereAfterwards()
    {
        var parent = new SceneObject("parent");
        var child = new SceneObject("child") { tag = "Spark" };
        child.transform.SetParent(parent.transform);
        Engine.Object.Destroy(child);
        Engine.Object.Destroy(parent);
        Frame.Run(0.0);
        Assert.Null(child.scene);
        Assert.Empty(Tags.With("Spark")!);
    }

    [Fact]
    public void WhoIsGoneIsNoParentNoChildAndNoOriginal()
    {
        var gone = new SceneObject("gone");
        var left = new SceneObject("left");
        Engine.Object.DestroyImmediate(gone);
        left.transform.SetParent(gone.transform);
        Engine.Object.Instantiate(left, gone.transform);
        gone.transform.SetParent(left.transform);
        Engine.Object.DontDestroyOnLoad(gone);
        Assert.Equal(["left", "left(Clone)"], SceneManager.activeScene.GetRootObjects().Select(o => o.name));
        Assert.Equal((0, null), (left.transform.childCount, gone.scene));
        Assert.Throws<ArgumentException>(() => Engine.Object.Instantiate(gone));
        Assert.Throws<InvalidOperationException>(() => gone.AddComponent<Speaker>());
    }

    [Fact]
    public void ATransformEndsOnlyWithItsObject()
    {
        var o = new SceneObject("o");
        Engine.Object.Destroy(o.transform);
        Assert.Contains("only be destroyed with its scene object", TakeProblem());
        Assert.True(o.transform.Exists());
    }
}
