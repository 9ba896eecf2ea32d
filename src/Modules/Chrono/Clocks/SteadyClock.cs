/*
 * Measures elapsed time in nanoseconds with the system's Stopwatch. Its epoch is unspecified, so a
 * single reading means little and the difference of two is what counts. The static Now() and the
 * readings through Clock share one source and are therefore comparable.
 */
using System.Diagnostics;
using Interpreter.Binding;

namespace Modules.Chrono;

[PyType("chrono.steady_clock", Doc = "A clock that always runs forward at the same rate, even if the system time is changed.")]
public sealed partial class SteadyClock : Clock
{
    static readonly double nanosecondsPerTick = 1e9 / Stopwatch.Frequency;

    [Py]
    public SteadyClock() { }

    /// <summary>
    /// Ticks that already are nanoseconds are returned unchanged, which avoids the rounding of a
    /// double: it holds whole numbers exactly only up to 2^53, about 104 days.
    /// </summary>
    public static long Nanoseconds =>
        Stopwatch.Frequency == 1_000_000_000 ? Stopwatch.GetTimestamp() : (long)(Stopwatch.GetTimestamp() * nanosecondsPerTick);

    internal override ClockKind Kind => ClockKind.Steady;

    [Py(Doc = "Returns the current time.")]
    public static TimePoint Now() => new(Duration.FromNanoseconds(Nanoseconds), ClockKind.Steady);

    internal override long ReadNanoseconds() => Nanoseconds;
}
