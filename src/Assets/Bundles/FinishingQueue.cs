using System.Diagnostics;
using Engine.Events;

namespace Engine;

/// <summary>
/// The last steps of loading, which only the main thread can do. A frame takes on as many as fit into a few milliseconds, and
/// at least one, so that a hundred assets that arrive together do not make the picture stop.
/// </summary>
public static class FinishingQueue
{
    const double MillisecondsAFrame = 4;

    static readonly Queue<Action> waiting = [];
    static bool isPosted;

    /// <summary>Can be called from every thread.</summary>
    public static void Add(Action step)
    {
        lock (waiting)
        {
            waiting.Enqueue(step);
            if (isPosted)
                return;
            isPosted = true;
        }
        MainThread.Post(Run);
    }

    static void Run()
    {
        long start = Stopwatch.GetTimestamp();
        while (Take() is { } step)
        {
            Listeners.Call(step);
            if (Stopwatch.GetElapsedTime(start).TotalMilliseconds < MillisecondsAFrame)
                continue;
            MainThread.Post(Run);
            return;
        }
    }

    static Action? Take()
    {
        lock (waiting)
        {
            isPosted = waiting.TryDequeue(out var step);
            return step;
        }
    }
}
