using Interpreter.Binding;

namespace Modules.Chrono;

[PyType("chrono.system_clock", Doc = "The system clock, which users and network services can set.")]
public sealed partial class SystemClock : Clock
{
    [Py]
    public SystemClock() { }

    /// <summary>Gets the number of nanoseconds since 1970-01-01, UTC.</summary>
    public static long Nanoseconds => (DateTime.UtcNow.Ticks - DateTime.UnixEpoch.Ticks) * 100;

    internal override ClockKind Kind => ClockKind.System;

    [Py(Doc = "Returns the current time.")]
    public static TimePoint Now() => new(Duration.FromNanoseconds(Nanoseconds), ClockKind.System);

    internal override long ReadNanoseconds() => Nanoseconds;
}

/// <summary>
/// The clock type of local time points, which contain the civil time of a place. The clock cannot be read: local time points are
/// created from time zones and dates.
/// </summary>
[PyType("chrono.local_t")]
public sealed partial class LocalClock { }
