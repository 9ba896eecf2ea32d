namespace Engine;

/// <summary>
/// An object that holds memory outside .NET: a texture, a mesh, a buffer. <see cref="FreeNative"/> runs once, on the main
/// thread: when the object is destroyed, or after its last reference has gone, so that nobody must destroy what is
/// simply dropped.
/// </summary>
[ScriptApi]
public abstract class NativeObject : Object
{
    /// <summary>
    /// Gives the memory back. When nobody destroyed the object, other objects that it refers to may have been freed
    /// before it: touch only its own handles.
    /// </summary>
    protected abstract void FreeNative();

    protected override void TakeApart()
    {
        GC.SuppressFinalize(this);
        FreeNative();
    }

    ~NativeObject() => MainThread.Post(FreeNative);
}
