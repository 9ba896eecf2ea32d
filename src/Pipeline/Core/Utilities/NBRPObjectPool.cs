namespace NimbraRenderer;

/// <summary>An object that <see cref="NBRPObjectPool{T}"/> can reuse.</summary>
public interface ObjectAlloc
{
    /// <summary>Clears all data of the previous use. The pool calls this method when the object is returned.</summary>
    void Reset();
}

/// <summary>A pool of reusable objects, which avoids allocations in each frame. Must be used on the main thread only.</summary>
public static class NBRPObjectPool<T>
    where T : class, ObjectAlloc, new()
{
    static readonly Stack<T> objects = new();

    public static T Borrow() => objects.TryPop(out T? pooled) ? pooled : new();

    /// <summary>Returns an object to the pool. Call this once per borrowed object.</summary>
    public static void Return(T obj)
    {
        obj.Reset();
        objects.Push(obj);
    }
}
