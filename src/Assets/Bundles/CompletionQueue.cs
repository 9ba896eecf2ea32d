using System.Diagnostics;
using Engine.Events;

namespace Engine;

/// <summary>
/// Runs the last steps of loads, which are only possible on the main thread. Each frame runs as many steps as fit into a few
/// milliseconds, but at least one. A hundred assets that arrive together thus do not block the game.
/// </summary>
public static class CompletionQueue
{
    const double FrameBudget = 4;

    static readonly Queue<Action> pendingSteps = [];
    static bool isPosted;

    /// <summary>Adds a step. This method can be called on any thread.</summary>
    public static void Add(Action step)
    {
        lock (pendingSteps)
        {
            pendingSteps.Enqueue(step);
            if (isPosted)
                return;
            isPosted = true;
        }
        MainThread.Post(Run);
    }

    static void Run()
    {
        long start = Stopwatch.GetTimestamp();
        while (TryDequeue() is { } step)
        {
            Listeners.Call(step);
            if (Stopwatch.GetElapsedTime(start).TotalMilliseconds < FrameBudget)
                continue;
            MainThread.Post(Run);
            return;
        }
    }

    static Action? TryDequeue()
    {
        lock (pendingSteps)
        {
            isPosted = pendingSteps.TryDequeue(out var step);
            return step;
        }
    }
}
