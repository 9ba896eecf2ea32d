using Interpreter.Binding;

namespace Modules.Chrono;

[PyType("chrono.system_clock", Doc = "The system's civil time, which people and networks can set.")]
public sealed partial class SystemClock : Clock
{
    [Py]
    public SystemClock() { }

    /// <summary>Since 1970, UTC.</summary>
    public static long Nanoseconds => (DateTime.UtcNow.Ticks - DateTime.UnixEpoch.Ticks) * 100;

    internal override ClockKind Kind => ClockKind.System;

    [Py(Doc = "The present moment.")]
    public static TimePoint Now() => new(Duration.FromNanoseconds(Nanoseconds), ClockKind.System);

    internal override long ReadNanoseconds() => Nanoseconds;
}

/// <summary>Marks time points that are the civil time of a place. No clock shows them: they come from time zones and dates.</summary>
[PyType("chrono.local_t")]
public sealed partial class LocalClock { }
