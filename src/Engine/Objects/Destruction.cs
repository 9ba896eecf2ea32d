namespace Engine;

/// <summary>Destroyed objects, waiting for the end of the frame to be taken apart in the order of the calls.</summary>
static class Destruction
{
    static readonly List<Object> waiting = [];

    internal static void AtFrameEnd(Object o)
    {
        MainThread.Check();
        o.MarkDestroyed();
        waiting.Add(o);
    }

    /// <summary>The last step of a frame. What the callbacks destroy in turn goes along.</summary>
    internal static void Run()
    {
        for (int i = 0; i < waiting.Count; i++)
            waiting[i].Dismantle();
        waiting.Clear();
    }
}
