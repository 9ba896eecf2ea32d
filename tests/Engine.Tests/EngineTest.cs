using Engine;

[assembly: CollectionBehavior(DisableTestParallelization = true)]

namespace EngineTests;

/// <summary>Base of tests that use scene objects: each runs on the main thread and leaves nothing behind.</summary>
public abstract class EngineTest : IDisposable
{
    protected EngineTest() => MainThread.Claim();

    public virtual void Dispose()
    {
        for (int i = 0; i < SceneManager.sceneCount; i++)
            foreach (var root in SceneManager.GetSceneAt(i).GetRootObjects())
                Engine.Object.DestroyImmediate(root);
        GC.SuppressFinalize(this);
    }
}
