using System.Collections.Concurrent;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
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
    static readonly ConcurrentQueue<IPyInstance> ends = new();
    static int runs;
    static int depth;
    static int mainThread;

    /// <summary>The number of the present run; 0 while no interpreter runs.</summary>
    public static int Number { get; private set; }

    /// <summary>Whether the calling thread is the one that holds the interpreter.</summary>
    public static bool OnMainThread => Environment.CurrentManagedThreadId == mainThread;

    /// <summary>Raised when the interpreter is gone and every pointer into it void. Nobody may call it any more.</summary>
    internal static event Action? Ended;

    /// <summary>A fault met where nobody could be told; <see cref="ReleaseDropped"/> throws it on.</summary>
    internal static Exception? Fault { get; set; }

    /// <summary>Call on the main thread right after the interpreter has started.</summary>
    public static unsafe void Begin()
    {
        mainThread = Environment.CurrentManagedThreadId;
        Number = ++runs;
        CPython.Py_AtExit(&Stop);
    }

    /// <summary>
    /// Call on the main thread right before the interpreter is finalised. Its last scripts, which run during that, still find
    /// everything in place.
    /// </summary>
    public static void End() => ReleaseDropped();

    /// <summary>
    /// Call in place of finalising an interpreter that cannot stop. It stays as it is, and nobody calls it any more.
    /// </summary>
    public static void Abandon()
    {
        Number = 0;
        Ended?.Invoke();
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Stop() => Abandon();

    /// <summary>Releases and ends what finalisers and other threads have dropped. Call once a frame on the main thread.</summary>
    public static void ReleaseDropped()
    {
        while (dropped.TryDequeue(out var reference))
            if (reference.Run == Number)
                CPython.Release(reference.Pointer);
        while (ends.TryDequeue(out IPyInstance? ended))
            Finish(ended);
        if (Fault is { } fault)
        {
            Fault = null;
            throw new InvalidOperationException("An object failed to show its references to the cycle collector.", fault);
        }
    }

    /// <summary>Refuses calls from threads that scripts have started.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static void CheckThread()
    {
        if (!OnMainThread)
            throw PyError.RuntimeError("This can only be used on the main thread.");
    }

    /// <summary>Ends an object whose last script reference has gone, perhaps on a thread that a script started.</summary>
    internal static void Finish(IPyInstance ended)
    {
        // The end of one object can end the next. A long chain is taken in pieces, or the stack would run out.
        const int Deep = 50;
        if (!OnMainThread || depth > Deep)
        {
            ends.Enqueue(ended);
            return;
        }
        depth++;
        FinishNow(ended);
        if (depth == 1)
            while (ends.TryDequeue(out IPyInstance? next))
                FinishNow(next);
        depth--;
    }

    static unsafe void FinishNow(IPyInstance ended)
    {
        // The interpreter may be on its way out of a function with an error pending, which must not get lost.
        nint type = 0,
            value = 0,
            traceback = 0;
        bool failing = !CPython.PyErr_Occurred().IsNull;
        if (failing)
            CPython.PyErr_Fetch(&type, &value, &traceback);
        try
        {
            (ended as IDisposable)?.Dispose();
        }
        catch (Exception e)
        {
            PyError.Fail(e);
            CPython.PyErr_WriteUnraisable(default);
        }
        if (ended is IPyReferences)
            PyVisitor.LetGo(ended);
        if (failing)
            CPython.PyErr_Restore(type, value, traceback);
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
