using Interpreter.Binding;

namespace Modules.Chrono;

/// <summary>
/// The base class for clocks. Each reading contains the kind of the clock, because readings of different kinds cannot be
/// compared.
/// </summary>
[PyType("chrono.clock")]
public abstract partial class Clock
{
    PyObject? timerManager;

    /// <summary>Gets the kind of the clock. Only readings of clocks of the same kind can be compared.</summary>
    internal abstract ClockKind Kind { get; }

    /// <summary>Returns the time since the clock's epoch in nanoseconds.</summary>
    internal abstract long ReadNanoseconds();

    internal TimePoint Read() => new(Duration.FromNanoseconds(ReadNanoseconds()), Kind);

    /// <summary>Keeps the timer manager that belongs to the clock alive as long as the clock itself.</summary>
    internal void KeepAlive(PyObject timerManager) => PyObject.Replace(ref this.timerManager, timerManager);
}

/// <summary>Specifies the clock of a time point and thereby its epoch.</summary>
public enum ClockKind : byte
{
    /// <summary>UTC since 1970, from the system clock or from a clock that the game sets.</summary>
    System,

    /// <summary>The civil time of a place. A time zone converts it to the system time.</summary>
    Local,
    Steady,
    RelativeSteady,
    ManualSteady,
}

static class ClockKindExtensions
{
    /// <summary>Returns the type that represents a kind of clock in scripts.</summary>
    public static Type GetScriptType(this ClockKind kind) =>
        kind switch
        {
            ClockKind.Local => typeof(LocalClock),
            ClockKind.Steady => typeof(SteadyClock),
            ClockKind.RelativeSteady => typeof(RelativeSteadyClock),
            ClockKind.ManualSteady => typeof(ManualSteadyClock),
            _ => typeof(SystemClock),
        };
}
