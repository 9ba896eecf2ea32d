/*
 * Exposes the lookup of a clock's timer manager to scripts, and defines the exceptions for a null
 * clock and for an unlimited timer whose interval is not positive.
 */
using Interpreter.Binding;
using Modules.Chrono;

namespace Modules.XTimer;

[PyModule("xtimer", Doc = "Timers that run only when a script calls tick, on any clock.", Naming = PyNaming.SnakeCase)]
public static partial class XTimerModule
{
    /// <summary>
    /// Repeated calls with one clock return the same manager until its script object has ended;
    /// then a new one replaces it.
    /// </summary>
    [Py(Doc = "Returns the timer manager of a clock, and creates it if necessary.")]
    public static TimerManager GetTimerMgr(Clock? clock) => TimerManager.GetOrCreate(clock ?? throw new InvalidClock());
}

[PyType("xtimer.InvalidClock")]
public sealed partial class InvalidClock() : Exception("Clock can not be null.");

[PyType("xtimer.IntervalTooShort")]
public sealed partial class IntervalTooShort() : Exception("interval too short");
