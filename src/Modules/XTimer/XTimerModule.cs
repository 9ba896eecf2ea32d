using Interpreter.Binding;
using Modules.Chrono;

namespace Modules.XTimer;

[PyModule("xtimer", Doc = "Timers that fire when the script says so, on any clock.", Naming = PyNaming.SnakeCase)]
public static partial class XTimerModule
{
    [Py(Doc = "The manager that was last made on this clock; a new one if there is none.")]
    public static TimerManager GetTimerMgr(Clock? clock) => TimerManager.GetOrCreate(clock ?? throw new InvalidClock());
}

[PyType("xtimer.InvalidClock")]
public sealed partial class InvalidClock() : Exception("Clock can not be null.");

[PyType("xtimer.IntervalTooShort")]
public sealed partial class IntervalTooShort() : Exception("interval too short");
