using System.Runtime.CompilerServices;
using Interpreter.Binding;
using Modules.Chrono;

namespace Modules.XTimer;

/// <summary>
/// The base class for timer managers. The timers of a manager use the same clock and run only during <see cref="Tick"/>, each at
/// most once per call.
/// </summary>
[PyType("xtimer._timer_mgr")]
public abstract partial class TimerManager : IDisposable
{
    static readonly ConditionalWeakTable<Clock, TimerManager> managersByClock = [];

    readonly PyStrongRef<Clock> clock;
    readonly TimerQueue<Entry> pendingTimers = new();

    /// <summary>
    /// The timers that are being processed by <see cref="Tick"/>. The list works as a stack, because a handler can call the
    /// method again.
    /// </summary>
    readonly List<Entry> dueTimers = [];

    private protected TimerManager(Clock? clock)
    {
        this.clock = new(clock ?? throw new InvalidClock());
        managersByClock.AddOrUpdate(clock, this);
    }

    internal static TimerManager GetOrCreate(Clock clock)
    {
        if (managersByClock.TryGetValue(clock, out var existing) && !((IPyInstance)existing).PyLink.HasEnded)
            return existing;
        TimerManager manager = clock switch
        {
            MutableSystemClock mutable => new MutableSystemTimerManager(mutable),
            RelativeSteadyClock relative => new RelativeSteadyTimerManager(relative),
            ManualSteadyClock manual => new ManualSteadyTimerManager(manual),
            SteadyClock steady => new SteadyTimerManager(steady),
            _ => new SystemTimerManager((SystemClock)clock),
        };
        clock.KeepAlive(new PyStrongRef<TimerManager>(manager));
        return manager;
    }

    [Py("clock")]
    public Clock GetClock() => clock.Value;

    [Py(Doc = "Returns the number of timers.")]
    public int Size() => pendingTimers.Count + dueTimers.Count;

    [Py(Doc = "Returns the number of timers for each interval in milliseconds.")]
    public Dictionary<long, int> Stat() =>
        AllEntries.CountBy(entry => entry.Timer.Interval().ConvertTo(Unit.Milliseconds, Rounding.Floor).Count()).ToDictionary();

    [Py(
        Doc = "Adds a timer that fires at the start time and after each interval (milliseconds or a duration). Repeat -1 means no limit."
    )]
    public Timer AddTimer(AnyTimePoint start, AnyDuration interval, PyFunction handler, int repeat = -1) =>
        Add(start.GetTimeSinceEpoch(clock.Value.Kind).ToNanoseconds(), interval, handler, repeat);

    [Py]
    public Timer AddTimer(AnyDuration interval, PyFunction handler, int repeat = -1) =>
        Add(Recurrence.AddClamped(clock.Value.ReadNanoseconds(), interval.ToNanoseconds()), interval, handler, repeat);

    [Py(Doc = "Calls the handlers of all timers whose time has come.")]
    public void Tick()
    {
        int first = dueTimers.Count;
        long now = clock.Value.ReadNanoseconds();
        while (pendingTimers.TakeDue(now) is { } entry)
            dueTimers.Add(entry);
        int end = dueTimers.Count;
        try
        {
            for (int i = first; i < end; i++)
                dueTimers[i].Timer.Fire();
        }
        finally
        {
            // An exception of a handler ends this call. The remaining timers are still due in the next call.
            for (int i = first; i < end; i++)
                RescheduleOrRelease(dueTimers[i]);
            dueTimers.RemoveRange(first, end - first);
        }
    }

    public void Dispose()
    {
        foreach (var entry in AllEntries.ToList())
            entry.Release();
        clock.Dispose();
        GC.SuppressFinalize(this);
    }

    private protected abstract Timer Create(long start, Duration interval, PyFunction handler, int repeat);

    IEnumerable<Entry> AllEntries => pendingTimers.Concat(dueTimers);

    Timer Add(long start, Duration interval, PyFunction handler, int repeat)
    {
        if (interval <= default(Duration) && repeat == -1)
            throw new IntervalTooShort();
        Timer timer = Create(start, interval, handler, repeat);
        pendingTimers.Set(new(timer), start);
        return timer;
    }

    void RescheduleOrRelease(Entry entry)
    {
        if (entry.Timer.Repeat() == 0)
            entry.Release();
        else
            pendingTimers.Set(entry, entry.Timer.Expiry);
    }

    /// <summary>A timer with a reference that keeps it alive as long as the manager contains it.</summary>
    sealed class Entry(Timer timer) : ITimerQueueItem, IPyReferences
    {
        readonly PyStrongRef<Timer> reference = new(timer);

        public Timer Timer => timer;

        public int QueueIndex { get; set; } = -1;

        public void Release()
        {
            timer.Release();
            reference.Dispose();
        }

        public void Visit(PyVisitor visitor) => visitor.Visit(reference);
    }
}
