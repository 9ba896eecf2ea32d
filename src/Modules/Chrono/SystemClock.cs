using System.Diagnostics;
using Interpreter.Binding;

namespace Modules.Chrono;

/// <summary>The system's civil time, which people and networks can set.</summary>
[PyType("chrono.system_clock")]
public sealed partial class SystemClock
{
    /// <summary>Since 1970, UTC.</summary>
    public static long Nanoseconds => (DateTime.UtcNow.Ticks - DateTime.UnixEpoch.Ticks) * 100;
}

/// <summary>A clock that only ever goes forward, at an even pace.</summary>
[PyType("chrono.steady_clock")]
public sealed partial class SteadyClock
{
    static readonly double perTick = 1e9 / Stopwatch.Frequency;

    public static long Nanoseconds =>
        Stopwatch.Frequency == 1_000_000_000 ? Stopwatch.GetTimestamp() : (long)(Stopwatch.GetTimestamp() * perTick);
}
