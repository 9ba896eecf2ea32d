using System.Collections.Concurrent;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// One life of the interpreter, from its start to its stop, as the module layer sees it: which thread it belongs to, and the
/// references that other threads dropped and the main thread still has to release. Handles remember the run they were made in
/// and are void in any other.
/// </summary>
public static class InterpreterRun
{
    static readonly ConcurrentQueue<(nint Pointer, int Run)> dropped = new();
    static int runs;
    static int mainThread;

    /// <summary>The number of the present run; 0 while no interpreter runs.</summary>
    public static int Number { get; private set; }

    /// <summary>Whether the calling thread is the one that holds the interpreter.</summary>
    public static bool OnMainThread => Environment.CurrentManagedThreadId == mainThread;

    /// <summary>What the layer's parts do right after the start and right before the stop.</summary>
    internal static event Action? Began,
        Ending;

    /// <summary>Call on the main thread right after the interpreter has started.</summary>
    public static void Begin()
    {
        mainThread = Environment.CurrentManagedThreadId;
        Number = ++runs;
        Began?.Invoke();
    }

    /// <summary>Call on the main thread right before the interpreter is finalised.</summary>
    public static void End()
    {
        ReleaseDropped();
        Ending?.Invoke();
        ReleaseDropped();
        Number = 0;
        mainThread = 0;
    }

    /// <summary>Releases what finalisers and other threads have dropped. Call once a frame on the main thread.</summary>
    public static void ReleaseDropped()
    {
        while (dropped.TryDequeue(out var reference))
            if (reference.Run == Number)
                CPython.Release(reference.Pointer);
    }

    /// <summary>Ends a reference that was taken in the given run: at once on the main thread, else at its next turn.</summary>
    internal static void Drop(nint pointer, int run)
    {
        if (OnMainThread && run == Number)
            CPython.Release(pointer);
        else if (run == Number)
            dropped.Enqueue((pointer, run));
    }
}
