using System.Collections.Concurrent;
using System.Net;
using Interpreter.Binding;
using Modules.Chrono;

namespace Modules.Dido;

/// <summary>
/// The event loop that scripts own and drive. Sockets, timers and callbacks made on it run inside its run and poll calls, on
/// the calling thread, and nowhere else. Each pending operation counts as outstanding work; when the last one has ended, the
/// loop stops, and a <see cref="Restart"/> lets it run again.
/// </summary>
[PyType("dido.asio._IOContext")]
public partial class _IOContext
{
    const string Lock = """
        Don't call this function concurrently!
        This module is built with (DIDO_ASIO_CONCURRENCY_MODE == 0),
        GIL is NEVER released.

        """;

    /// <summary>So many handlers may run before the sockets are asked again, when handlers keep making new ones.</summary>
    const int HandlersBetweenPolls = 64;

    /// <summary>After so many nanoseconds a poll leaves what is still ready to the next one, so that no peer can hold a frame up.</summary>
    const long LongestPoll = 4_000_000;

    const int FewKept = 64;

    readonly Queue<LoopTask> ready = new();
    readonly ConcurrentQueue<Action> fromOtherThreads = new();
    WakeSocket? wake;
    int untilPoll;
    int work;
    bool stopped;

    /// <summary>
    /// What is needed as long as a script can run the loop: callbacks, and holds on objects that work by themselves. Those that
    /// have let go are swept out now and then.
    /// </summary>
    readonly List<PyObject> kept = [];
    int nextSweep = FewKept;

    internal Poller Poller => field ??= new();

    /// <summary>The timers of each clock, keyed by its nanoseconds.</summary>
    internal DueQueue<LoopTimer> SteadyTimers { get; } = new();
    internal DueQueue<LoopTimer> SystemTimers { get; } = new();

    /// <summary>The sockets of UDP servers and their connections, by local endpoint.</summary>
    internal Dictionary<IPEndPoint, UdpPort> UdpPorts { get; } = [];

    /// <summary>
    /// Keeps a script's callback until it is released. It belongs to the loop, whoever calls it: when nobody but the loop's own
    /// callbacks refers to the loop, all of that is garbage.
    /// </summary>
    internal void Keep(Delegate? callback) => Keep(callback?.Target as PyObject);

    /// <summary>Keeps one of the loop's objects alive until the handle lets go.</summary>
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

    /// <summary>An operation is pending from here until <see cref="EndWork"/>.</summary>
    internal void BeginWork() => work++;

    internal void EndWork() => work--;

    [Py(Doc = Lock + "Runs the callable inside a later run or poll call.")]
    public void Post(Action handler)
    {
        Keep(handler);
        BeginWork();
        ready.Enqueue(new PostedCall(this, handler));
    }

    /// <summary>Hands over what another thread has found out.</summary>
    internal void PostFromOtherThread(Action handler)
    {
        fromOtherThreads.Enqueue(handler);
        wake!.Wake();
    }

    /// <summary>Makes the loop ready for <see cref="PostFromOtherThread"/>.</summary>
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
    /// Runs the next handler, waiting for it until the deadline, a time of the steady clock. False when none came or the loop
    /// is stopped. A handler's exception leaves this call and takes nothing with it.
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
    /// Queues what sockets, timers and other threads have ready, and waits for it if nothing else is to do. True when the time
    /// is up. Timers due after the deadline stay: one that is always due again would keep a poll from ending.
    /// </summary>
    bool Collect(long deadline)
    {
        long now = SteadyClock.Nanoseconds;
        long wait = ready.Count > 0 ? 0 : Math.Min(deadline, SteadyTimers.NextDue) - now;
        if (SystemTimers.Count > 0)
            // The system's clock can be set, so look again now and then.
            wait = Math.Min(wait, Math.Min(SystemTimers.NextDue - SystemClock.Nanoseconds, 60_000_000_000));
        // Rounded up: waking too early would only mean to wait again.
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

/// <summary>The event loop as scripts make it.</summary>
[PyType("dido.asio.IOContext")]
public sealed partial class IOContext : _IOContext
{
    [Py]
    public IOContext() { }

    /// <param name="concurrencyHint">How many threads would run the loop; it is always one.</param>
    [Py]
    public IOContext(int concurrencyHint) => _ = concurrencyHint;
}
