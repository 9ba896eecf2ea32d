namespace Engine;

/// <summary>
/// Destroyed objects, waiting to be taken apart in the order of the calls: when all have been updated, before anything is drawn, and once
/// more at the end of the frame.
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

    /// <summary>What the callbacks destroy in turn goes along.</summary>
    internal static void Run()
    {
        for (int i = 0; i < waiting.Count; i++)
            waiting[i].Dismantle();
        waiting.Clear();
    }
}
