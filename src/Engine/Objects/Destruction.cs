namespace Engine;

/// <summary>
/// The queue of destroyed objects. Their callbacks run and their memory is released in the order of the calls, twice per frame:
/// after the updates but before drawing, and at the end of the frame.
/// </summary>
static class Destruction
{
    static readonly List<Object> waiting = [];

    internal static void AtFrameEnd(Object o)
    {
        MainThread.Check();
        o.MarkDestroyed();
        waiting.Add(o);
    }

    /// <summary>Completes the destruction of all queued objects, including those that the callbacks destroy.</summary>
    internal static void Run()
    {
        for (int i = 0; i < waiting.Count; i++)
            waiting[i].Dismantle();
        waiting.Clear();
    }
}
