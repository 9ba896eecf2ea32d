/*
 * Pairs each of five clock types with a manager type and the timer type it hands out, while
 * queueing and firing stay in the base class TimerManager. A manager is built on a given clock or
 * on a new one, and the base constructor registers it for that clock. When a script adds a timer,
 * the base class checks the interval, calls the Create override and queues the result by its start
 * time. Handlers then run only inside Tick.
 */
using Interpreter.Binding;
using Modules.Chrono;

namespace Modules.XTimer;

[PyType("xtimer.sys_timer_mgr", Doc = "Manages timers on the system clock.")]
public sealed partial class SystemTimerManager : TimerManager
{
    /// <summary>
    /// The new clock belongs to this manager's registration, so GetTimerMgr called with the result
    /// of GetClock finds this manager again while its script object lives.
    /// </summary>
    [Py]
    public SystemTimerManager()
        : this(new SystemClock()) { }

    /// <summary>
    /// Null is accepted here only so that the base constructor can answer it with InvalidClock.
    /// </summary>
    [Py]
    public SystemTimerManager(SystemClock? clock)
        : base(clock) { }

    /// <summary>
    /// The start is in nanoseconds of the manager's clock, which the timer also receives, so that
    /// Tick and the timer's rescheduling read the same time source.
    /// </summary>
    private protected override Timer Create(long start, Duration interval, PyFunction handler, int repeat) =>
        new SystemTimer(GetClock(), start, interval, handler, repeat);
}

[PyType("xtimer.mutable_sys_timer_mgr", Doc = "Manages timers on a system clock that scripts can set.")]
public sealed partial class MutableSystemTimerManager : TimerManager
{
    [Py]
    public MutableSystemTimerManager()
        : this(new MutableSystemClock()) { }

    [Py]
    public MutableSystemTimerManager(MutableSystemClock? clock)
        : base(clock) { }

    private protected override Timer Create(long start, Duration interval, PyFunction handler, int repeat) =>
        new MutableSystemTimer(GetClock(), start, interval, handler, repeat);
}

[PyType("xtimer.steady_timer_mgr", Doc = "Manages timers on the steady clock.")]
public sealed partial class SteadyTimerManager : TimerManager
{
    [Py]
    public SteadyTimerManager()
        : this(new SteadyClock()) { }

    /// <summary>
    /// Building a second manager on the same clock replaces the first in the lookup by clock;
    /// timers already added stay with the first.
    /// </summary>
    [Py]
    public SteadyTimerManager(SteadyClock? clock)
        : base(clock) { }

    private protected override Timer Create(long start, Duration interval, PyFunction handler, int repeat) =>
        new SteadyTimer(GetClock(), start, interval, handler, repeat);
}

[PyType("xtimer.rel_steady_timer_mgr", Doc = "Manages timers on a relative steady clock.")]
public sealed partial class RelativeSteadyTimerManager : TimerManager
{
    [Py]
    public RelativeSteadyTimerManager()
        : this(new RelativeSteadyClock()) { }

    [Py]
    public RelativeSteadyTimerManager(RelativeSteadyClock? clock)
        : base(clock) { }

    private protected override Timer Create(long start, Duration interval, PyFunction handler, int repeat) =>
        new RelativeSteadyTimer(GetClock(), start, interval, handler, repeat);
}

[PyType("xtimer.manual_steady_timer_mgr", Doc = "Manages timers on a clock that advances only when it is set.")]
public sealed partial class ManualSteadyTimerManager : TimerManager
{
    [Py]
    public ManualSteadyTimerManager()
        : this(new ManualSteadyClock()) { }

    [Py]
    public ManualSteadyTimerManager(ManualSteadyClock? clock)
        : base(clock) { }

    private protected override Timer Create(long start, Duration interval, PyFunction handler, int repeat) =>
        new ManualSteadyTimer(GetClock(), start, interval, handler, repeat);
}
