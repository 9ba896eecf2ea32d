namespace Engine;

/// <summary>
/// The queue of destroyed objects. It is processed twice per frame: before drawing and at the end of the frame. Then, the
/// callbacks of the objects run and their memory is released, in the order in which they were destroyed.
/// </summary>
static class DestructionQueue
{
    static readonly List<Object> queue = [];

    internal static void Add(Object o)
    {
        MainThread.Check();
        o.MarkDestroyed();
        queue.Add(o);
    }

    /// <summary>Completes the destruction of all queued objects, including those that the callbacks destroy.</summary>
    internal static void Run()
    {
        for (int i = 0; i < queue.Count; i++)
            queue[i].CompleteDestruction();
        queue.Clear();
    }
}
