using System.Collections.Concurrent;
using System.Net;
using Interpreter.Binding;
using Modules.Chrono;

namespace Modules.Dido;

/// <summary>
/// The event loop that scripts own and run. The handlers of its sockets, timers and callbacks run only during its run and poll
/// calls, on the calling thread. Each pending operation counts as outstanding work. When no work is left, the loop stops;
/// <see cref="Restart"/> allows it to run again.
/// </summary>
[PyType("dido.asio._IOContext")]
public partial class _IOContext
{
    const string ConcurrencyWarning = """
        Don't call this function concurrently!
        This module is built with (DIDO_ASIO_CONCURRENCY_MODE == 0),
        GIL is NEVER released.

        """;

    /// <summary>The number of handlers after which the sockets are checked again, even if tasks are still queued.</summary>
    const int HandlersBetweenPolls = 64;

    /// <summary>
    /// The time in nanoseconds after which a poll leaves the remaining handlers to the next call, so that a peer cannot delay a
    /// frame.
    /// </summary>
    const long MaxPollTime = 4_000_000;

    const int MinSweepCount = 64;

    readonly Queue<LoopTask> readyTasks = new();
    readonly ConcurrentQueue<Action> externalHandlers = new();
    WakeSocket? wakeSocket;
    int handlersUntilPoll;
    int pendingWork;
    bool isStopped;

    /// <summary>
    /// The references that are needed as long as a script can run the loop: to callbacks, and to objects with pending operations.
    /// Released references are removed from time to time.
    /// </summary>
    readonly List<PyObject> keptReferences = [];
    int sweepThreshold = MinSweepCount;

    internal Poller Poller => field ??= new();

    /// <summary>Gets the timers on the steady clock, ordered by their expiration time.</summary>
    internal TimerQueue<LoopTimer> SteadyTimers { get; } = new();
    internal TimerQueue<LoopTimer> SystemTimers { get; } = new();

    /// <summary>Gets the sockets of UDP servers and their connections, by local endpoint.</summary>
    internal Dictionary<IPEndPoint, UdpPort> UdpPorts { get; } = [];

    /// <summary>
    /// Keeps a script's callback alive until it is released. The interpreter can free the loop and its callbacks together when
    /// only these callbacks still refer to the loop.
    /// </summary>
    internal void KeepAlive(Delegate? callback) => KeepAlive(callback?.Target as PyObject);

    /// <summary>Keeps an object of the loop alive until the returned reference is released.</summary>
    internal PyObject? AddReference(IPyInstance instance)
    {
        var reference = ScriptReference.Create(instance);
        KeepAlive(reference);
        return reference;
    }

    void KeepAlive(PyObject? reference)
    {
        if (reference is null || !reference.SetOwner(this))
            return;
        if (keptReferences.Count >= sweepThreshold)
        {
            keptReferences.RemoveAll(static reference => !reference.IsAlive);
            sweepThreshold = Math.Max(MinSweepCount, 2 * keptReferences.Count);
        }
        keptReferences.Add(reference);
    }

    internal void Enqueue(LoopTask task) => readyTasks.Enqueue(task);

    /// <summary>Marks the start of a pending operation. <see cref="EndWork"/> marks its end.</summary>
    internal void BeginWork() => pendingWork++;

    internal void EndWork() => pendingWork--;

    [Py(Doc = ConcurrencyWarning + "Queues a function. A later run or poll call runs it.")]
    public void Post(Action handler)
    {
        KeepAlive(handler);
        BeginWork();
        readyTasks.Enqueue(new PostedCall(this, handler));
    }

    /// <summary>Runs a handler in the loop. Can be called from any thread.</summary>
    internal void PostFromOtherThread(Action handler)
    {
        externalHandlers.Enqueue(handler);
        wakeSocket!.Wake();
    }

    /// <summary>Prepares the loop for calls of <see cref="PostFromOtherThread"/>.</summary>
    internal void EnableOtherThreads() => wakeSocket ??= new(this);

    [Py(Doc = ConcurrencyWarning + "Stops the loop. Current and later run and poll calls return as soon as possible.")]
    public void Stop() => isStopped = true;

    [Py(Doc = ConcurrencyWarning + "Returns whether the loop was stopped or has no work left.")]
    public bool Stopped() => isStopped;

    [Py(Doc = ConcurrencyWarning + "Allows a stopped loop to run again.")]
    public void Restart() => isStopped = false;

    [Py(Doc = ConcurrencyWarning + "Runs handlers until no work is left or the loop is stopped. Returns their number.")]
    public int Run()
    {
        int handlerCount = 0;
        while (RunNext(long.MaxValue))
            handlerCount++;
        return handlerCount;
    }

    [Py(Doc = ConcurrencyWarning + "Runs handlers for the given duration, or until no work is left.")]
    public void RunFor(AnyDuration duration)
    {
        long deadline = GetDeadline(duration);
        while (RunNext(deadline) && SteadyClock.Nanoseconds < deadline) { }
    }

    [Py(Doc = ConcurrencyWarning + "Waits for a handler and runs it. Returns the number of handlers that were run.")]
    public int RunOne() => RunNext(long.MaxValue) ? 1 : 0;

    [Py(Doc = ConcurrencyWarning + "Waits for a handler, but no longer than the given duration, and runs it.")]
    public void RunOneFor(AnyDuration duration) => RunNext(GetDeadline(duration));

    [Py(
        Doc = ConcurrencyWarning
            + "Runs the handlers that are ready, without waiting. After 4 ms, the remaining handlers are left to the next call. "
            + "Returns the number of handlers that were run."
    )]
    public int Poll()
    {
        long startTime = SteadyClock.Nanoseconds;
        int handlerCount = 0;
        while (RunNext(startTime))
        {
            handlerCount++;
            if (SteadyClock.Nanoseconds - startTime >= MaxPollTime)
                break;
        }
        return handlerCount;
    }

    [Py(
        Doc = ConcurrencyWarning
            + "Runs one handler if one is ready, without waiting. Returns the number of handlers that were run."
    )]
    public int PollOne() => RunNext(SteadyClock.Nanoseconds) ? 1 : 0;

    static long GetDeadline(AnyDuration duration) => Recurrence.AddClamped(SteadyClock.Nanoseconds, duration.ToNanoseconds());

    /// <summary>
    /// Runs the next handler. If no handler is ready, waits for one until the deadline, which is a time of the steady clock.
    /// Returns false if no handler became ready in time or if the loop is stopped. An exception of a handler leaves this call,
    /// and the loop remains usable.
    /// </summary>
    bool RunNext(long deadline)
    {
        isStopped |= pendingWork == 0;
        bool hasExpired = false;
        while (!isStopped)
        {
            if (readyTasks.Count == 0 || handlersUntilPoll <= 0)
            {
                if (hasExpired)
                    return false;
                handlersUntilPoll = HandlersBetweenPolls;
                hasExpired = CollectReadyTasks(deadline);
                if (readyTasks.Count == 0)
                    continue;
            }
            handlersUntilPoll--;
            try
            {
                if (readyTasks.Dequeue().Run())
                    return true;
            }
            finally
            {
                isStopped |= pendingWork == 0;
            }
        }
        return false;
    }

    /// <summary>
    /// Queues the ready tasks of sockets, timers and other threads. Waits for a task if none is queued. Returns true if the
    /// deadline has passed. Timers that expire after the deadline are not queued: a timer that restarts with an interval of 0
    /// would keep a poll from ending.
    /// </summary>
    bool CollectReadyTasks(long deadline)
    {
        long now = SteadyClock.Nanoseconds;
        long waitTime = readyTasks.Count > 0 ? 0 : Math.Min(deadline, SteadyTimers.NextDueTime) - now;
        if (SystemTimers.Count > 0)
            // The system clock can be set, so check it at least once a minute.
            waitTime = Math.Min(waitTime, Math.Min(SystemTimers.NextDueTime - SystemClock.Nanoseconds, 60_000_000_000));
        // Round up, because waking too early would only cause another wait.
        Poller.Wait(waitTime <= 0 ? 0 : (int)Math.Min((waitTime - 1) / 1_000_000 + 1, int.MaxValue));

        while (externalHandlers.TryDequeue(out var handler))
            Post(handler);
        now = SteadyClock.Nanoseconds;
        long delay = Math.Max(0, now - deadline);
        while (SteadyTimers.TakeDue(now - delay) is { } timer)
            readyTasks.Enqueue(timer);
        while (SystemTimers.Count > 0 && SystemTimers.TakeDue(SystemClock.Nanoseconds - delay) is { } timer)
            readyTasks.Enqueue(timer);
        return delay > 0 || now == deadline;
    }
}

/// <summary>The event loop that scripts create.</summary>
[PyType("dido.asio.IOContext")]
public sealed partial class IOContext : _IOContext
{
    [Py]
    public IOContext() { }

    /// <param name="concurrencyHint">Ignored: a single thread always runs the loop.</param>
    [Py]
    public IOContext(int concurrencyHint) => _ = concurrencyHint;
}
