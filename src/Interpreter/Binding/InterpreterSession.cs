using System.Collections.Concurrent;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// The period from the start of an interpreter to its stop. Handles store the ID of their session and are invalid in all other
/// sessions. References that other threads drop are queued until the main thread releases them.
/// </summary>
public static class InterpreterSession
{
    static readonly ConcurrentQueue<(nint Pointer, int Run)> droppedReferences = new();
    static readonly ConcurrentQueue<IPyInstance> unreferencedObjects = new();
    static int lastId;
    static int disposalDepth;
    static int mainThreadId;

    /// <summary>Gets the ID of the current session, or 0 if no interpreter is running.</summary>
    public static int CurrentId { get; private set; }

    /// <summary>Gets whether the calling thread is the main thread of the interpreter.</summary>
    public static bool IsMainThread => Environment.CurrentManagedThreadId == mainThreadId;

    /// <summary>Raised when the session has ended. All pointers to Python objects are then invalid.</summary>
    internal static event Action? Ended;

    /// <summary>
    /// Gets or sets an error that occurred where no exception could be thrown. <see cref="ReleaseDropped"/> throws the error
    /// later.
    /// </summary>
    internal static Exception? DeferredException { get; set; }

    /// <summary>Starts a session. Must be called on the main thread immediately after the interpreter has started.</summary>
    public static unsafe void Begin()
    {
        mainThreadId = Environment.CurrentManagedThreadId;
        CurrentId = ++lastId;
        CPython.Py_AtExit(&OnStopped);
    }

    /// <summary>
    /// Releases dropped references before the interpreter is finalized. The session continues until the interpreter has stopped,
    /// so scripts that run during finalization can still use all objects. Must be called on the main thread.
    /// </summary>
    public static void End() => ReleaseDropped();

    /// <summary>
    /// Ends the session and invalidates all handles. An interpreter that cannot be stopped stays in memory, but must not be
    /// called any more.
    /// </summary>
    public static void Abandon()
    {
        CurrentId = 0;
        Ended?.Invoke();
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void OnStopped() => Abandon();

    /// <summary>
    /// Releases the references and disposes the objects that finalizers and other threads have queued, and throws the
    /// <see cref="DeferredException"/> if there is one. Must be called on the main thread once per frame.
    /// </summary>
    public static void ReleaseDropped()
    {
        while (droppedReferences.TryDequeue(out var reference))
            if (reference.Run == CurrentId)
                CPython.Release(reference.Pointer);
        while (unreferencedObjects.TryDequeue(out IPyInstance? target))
            DisposeObject(target);
        if (DeferredException is { } exception)
        {
            DeferredException = null;
            throw new InvalidOperationException("An object could not report its references to the cycle collector.", exception);
        }
    }

    /// <summary>
    /// Throws a RuntimeError if the caller is not on the main thread, for example on a thread that a script has started.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static void CheckThread()
    {
        if (!IsMainThread)
            throw PyError.RuntimeError("This function can only be called on the main thread.");
    }

    /// <summary>
    /// Disposes an object whose last script reference was released. On threads that scripts have started, the object is queued
    /// for the main thread instead.
    /// </summary>
    internal static void DisposeObject(IPyInstance target)
    {
        // Disposing one object can end the next. Long chains are queued, because they would overflow the stack.
        const int MaxDepth = 50;
        if (!IsMainThread || disposalDepth > MaxDepth)
        {
            unreferencedObjects.Enqueue(target);
            return;
        }
        disposalDepth++;
        DisposeNow(target);
        if (disposalDepth == 1)
            while (unreferencedObjects.TryDequeue(out IPyInstance? next))
                DisposeNow(next);
        disposalDepth--;
    }

    static unsafe void DisposeNow(IPyInstance target)
    {
        // Preserve a pending Python exception: an object can end while a function returns with an error.
        nint type = 0,
            value = 0,
            traceback = 0;
        bool hasPendingError = !CPython.PyErr_Occurred().IsNull;
        if (hasPendingError)
            CPython.PyErr_Fetch(&type, &value, &traceback);
        try
        {
            (target as IDisposable)?.Dispose();
        }
        catch (Exception e)
        {
            PyError.Fail(e);
            CPython.PyErr_WriteUnraisable(default);
        }
        if (target is IPyReferences)
            PyVisitor.ReleaseReferences(target);
        if (hasPendingError)
            CPython.PyErr_Restore(type, value, traceback);
    }

    /// <summary>
    /// Releases a reference of a session: immediately on the main thread, otherwise when <see cref="ReleaseDropped"/> is called.
    /// References of earlier sessions are ignored.
    /// </summary>
    internal static void ReleaseReference(nint pointer, int sessionId)
    {
        if (IsMainThread && sessionId == CurrentId)
            CPython.Release(pointer);
        else if (sessionId == CurrentId)
            droppedReferences.Enqueue((pointer, sessionId));
    }
}
