namespace NimbraRenderer;

/// <summary>An object that is used for a while and then serves again.</summary>
public interface ObjectAlloc
{
    /// <summary>Drops everything that belonged to the use that has ended.</summary>
    void Reset();
}

/// <summary>Objects that wait for their next use, so that a frame like the last one makes none. Main thread only.</summary>
public static class NBRPObjectPool<T>
    where T : class, ObjectAlloc, new()
{
    static readonly Stack<T> objects = new();

    public static T Borrow() => objects.TryPop(out T? idle) ? idle : new();

    /// <summary>To be called once for each borrowed object.</summary>
    public static void Return(T obj)
    {
        obj.Reset();
        objects.Push(obj);
    }
}
