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
    const string Lock = """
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
    const long LongestPoll = 4_000_000;

    const int FewKept = 64;

    readonly Queue<LoopTask> ready = new();
    readonly ConcurrentQueue<Action> fromOtherThreads = new();
    WakeSocket? wake;
    int untilPoll;
    int work;
    bool stopped;

    /// <summary>
    /// The references that are needed as long as a script can run the loop: to callbacks, and to objects with pending operations.
    /// Released references are removed from time to time.
    /// </summary>
    readonly List<PyObject> kept = [];
    int nextSweep = FewKept;

    internal Poller Poller => field ??= new();

    /// <summary>Gets the timers of each clock, ordered by their time in nanoseconds.</summary>
    internal DueQueue<LoopTimer> SteadyTimers { get; } = new();
    internal DueQueue<LoopTimer> SystemTimers { get; } = new();

    /// <summary>Gets the sockets of UDP servers and their connections, by local endpoint.</summary>
    internal Dictionary<IPEndPoint, UdpPort> UdpPorts { get; } = [];

    /// <summary>
    /// Keeps a script's callback alive until it is released. The loop owns the callback: if nothing but the loop's own callbacks
    /// refers to the loop, the interpreter can free all of them.
    /// </summary>
    internal void Keep(Delegate? callback) => Keep(callback?.Target as PyObject);

    /// <summary>Keeps an object of the loop alive until the returned reference is released.</summary>
    internal PyObject? Hold(IPyInstance part)
    {
        var hold = ScriptHold.On(part);
        Keep(hold);
        return hold;
    }

    void Keep(PyObject? handle)
    {
        if (handle is null || !handle.GiveTo(this))
            return;
        if (kept.Count >= nextSweep)
        {
            kept.RemoveAll(static old => !old.IsAlive);
            nextSweep = Math.Max(FewKept, 2 * kept.Count);
        }
        kept.Add(handle);
    }

    internal void Enqueue(LoopTask task) => ready.Enqueue(task);

    /// <summary>Marks the start of a pending operation. <see cref="EndWork"/> marks its end.</summary>
    internal void BeginWork() => work++;

    internal void EndWork() => work--;

    [Py(Doc = Lock + "Runs the callable inside a later run or poll call.")]
    public void Post(Action handler)
    {
        Keep(handler);
        BeginWork();
        ready.Enqueue(new PostedCall(this, handler));
    }

    /// <summary>Runs a handler in the loop. Can be called from any thread.</summary>
    internal void PostFromOtherThread(Action handler)
    {
        fromOtherThreads.Enqueue(handler);
        wake!.Wake();
    }

    /// <summary>Prepares the loop for calls of <see cref="PostFromOtherThread"/>.</summary>
    internal void ExpectOtherThreads() => wake ??= new(this);

    [Py(Doc = Lock + "Makes running and later run and poll calls return as soon as possible.")]
    public void Stop() => stopped = true;

    [Py(Doc = Lock + "Whether the loop was stopped or has run out of work.")]
    public bool Stopped() => stopped;

    [Py(Doc = Lock + "Lets a stopped loop run again.")]
    public void Restart() => stopped = false;

    [Py(Doc = Lock + "Runs handlers until no work is left or the loop is stopped. Returns the number run.")]
    public int Run()
    {
        int run = 0;
        while (RunNext(long.MaxValue))
            run++;
        return run;
    }

    [Py(Doc = Lock + "Runs handlers for at most that long.")]
    public void RunFor(AnyDuration duration)
    {
        long deadline = DeadlineAfter(duration);
        while (RunNext(deadline) && SteadyClock.Nanoseconds < deadline) { }
    }

    [Py(Doc = Lock + "Runs at most one handler and waits for one.")]
    public int RunOne() => RunNext(long.MaxValue) ? 1 : 0;

    [Py(Doc = Lock + "Runs at most one handler and waits at most that long for one.")]
    public void RunOneFor(AnyDuration duration) => RunNext(DeadlineAfter(duration));

    [Py(
        Doc = Lock
            + "Runs the handlers that are ready, without waiting, but begins none after 4 ms: the rest is left to the next call. "
            + "Returns the number run."
    )]
    public int Poll()
    {
        long now = SteadyClock.Nanoseconds;
        int run = 0;
        while (RunNext(now))
        {
            run++;
            if (SteadyClock.Nanoseconds - now >= LongestPoll)
                break;
        }
        return run;
    }

    [Py(Doc = Lock + "Runs at most one handler that is ready, without waiting.")]
    public int PollOne() => RunNext(SteadyClock.Nanoseconds) ? 1 : 0;

    static long DeadlineAfter(AnyDuration duration) => DueTimes.Later(SteadyClock.Nanoseconds, duration.ToNanoseconds());

    /// <summary>
    /// Runs the next handler and waits for one until the deadline, a time of the steady clock. Returns false if none was ready in
    /// time or if the loop is stopped. An exception of a handler leaves this call, and the loop remains usable.
    /// </summary>
    bool RunNext(long deadline)
    {
        stopped |= work == 0;
        bool expired = false;
        while (!stopped)
        {
            if (ready.Count == 0 || untilPoll <= 0)
            {
                if (expired)
                    return false;
                untilPoll = HandlersBetweenPolls;
                expired = Collect(deadline);
                if (ready.Count == 0)
                    continue;
            }
            untilPoll--;
            try
            {
                if (ready.Dequeue().Run())
                    return true;
            }
            finally
            {
                stopped |= work == 0;
            }
        }
        return false;
    }

    /// <summary>
    /// Queues the ready tasks of sockets, timers and other threads. Waits for a task if none is queued. Returns true if the
    /// deadline has passed. Timers that expire after the deadline are not queued: a timer that restarts with an interval of 0
    /// would keep a poll from ending.
    /// </summary>
    bool Collect(long deadline)
    {
        long now = SteadyClock.Nanoseconds;
        long wait = ready.Count > 0 ? 0 : Math.Min(deadline, SteadyTimers.NextDue) - now;
        if (SystemTimers.Count > 0)
            // The system clock can be set, so check it at least once a minute.
            wait = Math.Min(wait, Math.Min(SystemTimers.NextDue - SystemClock.Nanoseconds, 60_000_000_000));
        // Round up, because waking too early would only cause another wait.
        Poller.Wait(wait <= 0 ? 0 : (int)Math.Min((wait - 1) / 1_000_000 + 1, int.MaxValue));

        while (fromOtherThreads.TryDequeue(out var handler))
            Post(handler);
        now = SteadyClock.Nanoseconds;
        long late = Math.Max(0, now - deadline);
        while (SteadyTimers.TakeDue(now - late) is { } timer)
            ready.Enqueue(timer);
        while (SystemTimers.Count > 0 && SystemTimers.TakeDue(SystemClock.Nanoseconds - late) is { } timer)
            ready.Enqueue(timer);
        return late > 0 || now == deadline;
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
