/*
 * Gives each clock type its own script-visible timer type. The classes add no behavior to Timer,
 * which counts down the calls, runs the handler and computes the next expiry. Their constructors
 * are internal and are called by the Create override of the matching manager, so scripts obtain
 * timers through AddTimer.
 */
using Interpreter.Binding;
using Modules.Chrono;

namespace Modules.XTimer;

[PyType("xtimer.sys_timer", Doc = "A timer on the system clock.")]
public sealed partial class SystemTimer : Timer
{
    /// <summary>
    /// The expiry is in nanoseconds of the clock. A repeat of 3 allows three calls, a negative
    /// value sets no limit, and with 0 Fire returns without calling the handler.
    /// </summary>
    internal SystemTimer(Clock clock, long expiry, Duration interval, PyFunction handler, int repeat)
        : base(clock, expiry, interval, handler, repeat) { }
}

[PyType("xtimer.mutable_sys_timer", Doc = "A timer on a system clock that scripts can set.")]
public sealed partial class MutableSystemTimer : Timer
{
    internal MutableSystemTimer(Clock clock, long expiry, Duration interval, PyFunction handler, int repeat)
        : base(clock, expiry, interval, handler, repeat) { }
}

[PyType("xtimer.steady_timer", Doc = "A timer on the steady clock.")]
public sealed partial class SteadyTimer : Timer
{
    internal SteadyTimer(Clock clock, long expiry, Duration interval, PyFunction handler, int repeat)
        : base(clock, expiry, interval, handler, repeat) { }
}

[PyType("xtimer.rel_steady_timer", Doc = "A timer on a relative steady clock.")]
public sealed partial class RelativeSteadyTimer : Timer
{
    internal RelativeSteadyTimer(Clock clock, long expiry, Duration interval, PyFunction handler, int repeat)
        : base(clock, expiry, interval, handler, repeat) { }
}

[PyType("xtimer.manual_steady_timer", Doc = "A timer on a clock that advances only when it is set.")]
public sealed partial class ManualSteadyTimer : Timer
{
    internal ManualSteadyTimer(Clock clock, long expiry, Duration interval, PyFunction handler, int repeat)
        : base(clock, expiry, interval, handler, repeat) { }
}
