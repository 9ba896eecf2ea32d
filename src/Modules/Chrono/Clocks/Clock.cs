using Interpreter.Binding;

namespace Modules.Chrono;

/// <summary>Something that tells the time. Its readings say which kind of clock they are of.</summary>
[PyType("chrono.clock")]
public abstract partial class Clock
{
    PyObject? timers;

    /// <summary>The type of the clocks whose readings can be compared with this one's.</summary>
    internal abstract ClockKind Kind { get; }

    /// <summary>Since the clock's epoch.</summary>
    internal abstract long ReadNanoseconds();

    internal TimePoint Read() => new(Duration.FromNanoseconds(ReadNanoseconds()), Kind);

    /// <summary>Keeps the timers that scripts reach by the clock alone.</summary>
    internal void Keep(PyObject timers) => PyObject.Replace(ref this.timers, timers);
}

/// <summary>What a time point counts from.</summary>
public enum ClockKind : byte
{
    /// <summary>Civil time as UTC since 1970: the system's, or the game's own notion of it.</summary>
    System,

    /// <summary>The civil time of some place, which a time zone connects with the system's.</summary>
    Local,
    Steady,
    RelativeSteady,
    ManualSteady,
}

static class ClockKinds
{
    /// <summary>The clock type that scripts know a kind by.</summary>
    public static Type ScriptType(this ClockKind kind) =>
        kind switch
        {
            ClockKind.Local => typeof(LocalClock),
            ClockKind.Steady => typeof(SteadyClock),
            ClockKind.RelativeSteady => typeof(RelativeSteadyClock),
            ClockKind.ManualSteady => typeof(ManualSteadyClock),
            _ => typeof(SystemClock),
        };
}
