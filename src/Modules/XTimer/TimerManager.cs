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
    static readonly ConditionalWeakTable<Clock, TimerManager> byClock = [];

    readonly PyHold<Clock> clock;
    readonly DueQueue<Entry> waiting = new();

    /// <summary>
    /// The timers that are being processed by <see cref="Tick"/>. The list works as a stack, because a handler can call the
    /// method again.
    /// </summary>
    readonly List<Entry> due = [];

    private protected TimerManager(Clock? clock)
    {
        this.clock = new(clock ?? throw new InvalidClock());
        byClock.AddOrUpdate(clock, this);
    }

    internal static TimerManager Of(Clock clock)
    {
        if (byClock.TryGetValue(clock, out var known) && !((IPyInstance)known).PyLink.Ended)
            return known;
        TimerManager made = clock switch
        {
            MutableSystemClock mutable => new MutableSystemTimerManager(mutable),
            RelativeSteadyClock relative => new RelativeSteadyTimerManager(relative),
            ManualSteadyClock manual => new ManualSteadyTimerManager(manual),
            SteadyClock steady => new SteadyTimerManager(steady),
            _ => new SystemTimerManager((SystemClock)clock),
        };
        clock.Keep(new PyHold<TimerManager>(made));
        return made;
    }

    [Py("clock")]
    public Clock GetClock() => clock.Value;

    [Py(Doc = "The number of timers held.")]
    public int Size() => waiting.Count + due.Count;

    [Py(Doc = "For each interval in milliseconds, the number of timers that have it.")]
    public Dictionary<long, int> Stat() =>
        All.CountBy(entry => entry.Timer.Interval().In(Unit.Milliseconds, Rounding.Floor).Count()).ToDictionary();

    [Py(Doc = "A timer that fires at the start and after each interval (milliseconds or a duration). -1 repeats without end.")]
    public Timer AddTimer(AnyTimePoint start, AnyDuration interval, PyFunction handler, int repeat = -1) =>
        Add(start.On(clock.Value.Kind).ToNanoseconds(), interval, handler, repeat);

    [Py]
    public Timer AddTimer(AnyDuration interval, PyFunction handler, int repeat = -1) =>
        Add(DueTimes.Later(clock.Value.ReadNanoseconds(), interval.ToNanoseconds()), interval, handler, repeat);

    [Py(Doc = "Fires the timers that are due.")]
    public void Tick()
    {
        int first = due.Count;
        long now = clock.Value.ReadNanoseconds();
        while (waiting.TakeDue(now) is { } entry)
            due.Add(entry);
        int end = due.Count;
        try
        {
            for (int i = first; i < end; i++)
                due[i].Timer.Fire();
        }
        finally
        {
            // An exception of a handler ends this call. The remaining timers are still due in the next call.
            for (int i = first; i < end; i++)
                Return(due[i]);
            due.RemoveRange(first, end - first);
        }
    }

    public void Dispose()
    {
        foreach (var entry in All.ToList())
            entry.Leave();
        clock.Dispose();
        GC.SuppressFinalize(this);
    }

    private protected abstract Timer Create(long start, Duration interval, PyFunction handler, int repeat);

    IEnumerable<Entry> All => waiting.Concat(due);

    Timer Add(long start, Duration interval, PyFunction handler, int repeat)
    {
        if (interval <= default(Duration) && repeat == -1)
            throw new IntervalTooShort();
        Timer timer = Create(start, interval, handler, repeat);
        waiting.Set(new(timer), start);
        return timer;
    }

    void Return(Entry entry)
    {
        if (entry.Timer.Repeat() == 0)
            entry.Leave();
        else
            waiting.Set(entry, entry.Timer.Expiry);
    }

    /// <summary>A timer with a reference that keeps it alive as long as the manager contains it.</summary>
    sealed class Entry(Timer timer) : IDue, IPyReferences
    {
        readonly PyHold<Timer> hold = new(timer);

        public Timer Timer => timer;

        public int QueueIndex { get; set; } = -1;

        public void Leave()
        {
            timer.Leave();
            hold.Dispose();
        }

        public void Visit(PyVisitor visitor) => visitor.Visit(hold);
    }
}
