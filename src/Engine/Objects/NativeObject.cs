namespace Engine;

/// <summary>
/// The base class of objects with memory outside .NET, such as textures, meshes and buffers. <see cref="FreeNative"/> runs once
/// on the main thread, either when the object is destroyed or when the garbage collector finds that it is no longer referenced.
/// It is therefore not necessary to destroy such objects.
/// </summary>
[ScriptApi]
public abstract class NativeObject : Object
{
    /// <summary>
    /// Releases the native memory. If the garbage collector caused the call, other objects that this one refers to may already
    /// have been freed, so only use the object's own handles.
    /// </summary>
    protected abstract void FreeNative();

    protected override void DestroyCore()
    {
        GC.SuppressFinalize(this);
        FreeNative();
    }

    ~NativeObject() => MainThread.Post(FreeNative);
}
