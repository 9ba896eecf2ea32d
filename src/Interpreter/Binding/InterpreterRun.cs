using System.Collections.Concurrent;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// The state of an interpreter from its start to its stop: its main thread, and references that other threads have dropped and
/// the main thread must release. Handles store the number of their run and are invalid in any other.
/// </summary>
public static class InterpreterRun
{
    static readonly ConcurrentQueue<(nint Pointer, int Run)> dropped = new();
    static readonly ConcurrentQueue<IPyInstance> ends = new();
    static int runs;
    static int depth;
    static int mainThread;

    /// <summary>Gets the number of the current run, or 0 if no interpreter is running.</summary>
    public static int Number { get; private set; }

    /// <summary>Gets whether the calling thread is the main thread of the interpreter.</summary>
    public static bool OnMainThread => Environment.CurrentManagedThreadId == mainThread;

    /// <summary>Raised after the interpreter has stopped. All pointers to Python objects are then invalid.</summary>
    internal static event Action? Ended;

    /// <summary>An error that occurred where no exception could be thrown. <see cref="ReleaseDropped"/> throws it.</summary>
    internal static Exception? Fault { get; set; }

    /// <summary>Must be called on the main thread immediately after the interpreter has started.</summary>
    public static unsafe void Begin()
    {
        mainThread = Environment.CurrentManagedThreadId;
        Number = ++runs;
        CPython.Py_AtExit(&Stop);
    }

    /// <summary>
    /// Must be called on the main thread immediately before the interpreter is finalized. Scripts that run during finalization
    /// can still use all objects.
    /// </summary>
    public static void End() => ReleaseDropped();

    /// <summary>
    /// Marks an interpreter that cannot be stopped as ended. It stays in memory, but must not be called any more.
    /// </summary>
    public static void Abandon()
    {
        Number = 0;
        Ended?.Invoke();
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Stop() => Abandon();

    /// <summary>
    /// Releases all references that finalizers and other threads have dropped. Must be called on the main thread once per frame.
    /// </summary>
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
            throw new InvalidOperationException("An object could not report its references to the cycle collector.", fault);
        }
    }

    /// <summary>Throws an exception on threads that scripts have started.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static void CheckThread()
    {
        if (!OnMainThread)
            throw PyError.RuntimeError("This function can only be called on the main thread.");
    }

    /// <summary>
    /// Disposes an object after its last script reference was released. This may happen on a thread that a script has started.
    /// </summary>
    internal static void Finish(IPyInstance ended)
    {
        // Disposing one object can end the next. Long chains are queued, because they would overflow the stack.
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
        // Preserve a pending Python exception: an object can end while a function returns with an error.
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

    /// <summary>
    /// Releases a reference from an interpreter run: immediately on the main thread, otherwise when <see cref="ReleaseDropped"/>
    /// is called.
    /// </summary>
    internal static void Drop(nint pointer, int run)
    {
        if (OnMainThread && run == Number)
            CPython.Release(pointer);
        else if (run == Number)
            dropped.Enqueue((pointer, run));
    }
}
