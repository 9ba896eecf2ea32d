/*
 * Provides clocks whose time a script can control. A ShiftedClock reads a source clock and adds a
 * shift; its subclasses choose the source and set the shift, and pausing freezes the source time.
 * ManualSteadyClock has no source and returns the time that was last set. All times are kept in
 * nanoseconds, and Now() obtains them through Read() and ReadNanoseconds().
 */
using Interpreter.Binding;

namespace Modules.Chrono;

/// <summary>A clock that follows another clock with an offset and can be paused.</summary>
[PyType("chrono._shifted_clock")]
public abstract partial class ShiftedClock : Clock
{
    long shift;
    /// <summary>
    /// The source time at which the pause started, or null while the clock is running.
    /// </summary>
    long? pauseTime;

    /// <summary>
    /// Gets the time of the followed clock in nanoseconds. During a pause, this is the time at which the pause started.
    /// </summary>
    private protected long SourceTime => pauseTime ?? ReadSourceTime();

    [Py(Doc = "Returns the time of the clock.")]
    public TimePoint Now() => Read();

    /// <summary>
    /// A second call during a pause changes nothing, so the clock stays at the first pause.
    /// </summary>
    [Py(Doc = "Pauses the clock.")]
    public void Pause() => pauseTime ??= ReadSourceTime();

    [Py(Doc = "Resumes a paused clock. It continues from the time at which it was paused.")]
    public void Resume()
    {
        // Takes the length of the pause out of the shift. With shift 5 and a pause at source time
        // 100, the clock shows 105. On resuming at 130, the shift becomes 5 - 30 = -25, and the
        // clock still shows 105. If the clock is not paused, nothing changes.
        if (pauseTime is { } pauseStart)
            shift -= ReadSourceTime() - pauseStart;
        pauseTime = null;
    }

    internal override long ReadNanoseconds() => SourceTime + shift;

    private protected abstract long ReadSourceTime();

    private protected void SetShift(long nanoseconds) => shift = nanoseconds;
}

[PyType("chrono.mutable_system_clock", Doc = "A system clock that the game can set. Its time points are system time points.")]
public sealed partial class MutableSystemClock : ShiftedClock
{
    [Py]
    public MutableSystemClock() { }

    internal override ClockKind Kind => ClockKind.System;

    /// <summary>
    /// Uses SourceTime rather than ReadSourceTime() so that a paused clock shows exactly the new
    /// time, too, and continues from it after Resume().
    /// </summary>
    [Py(Doc = "Sets the current time. The clock continues from there.")]
    public void SetNow(AnyTimePoint now) => SetShift(now.GetTimeSinceEpoch(ClockKind.System).ToNanoseconds() - SourceTime);

    /// <summary>
    /// Replaces the whole shift, including what SetNow and earlier pauses contributed.
    /// </summary>
    [Py(Doc = "Sets the difference to the system time.")]
    public void SetOffset(AnyDuration offset) => SetShift(offset.ToNanoseconds());

    private protected override long ReadSourceTime() => SystemClock.Nanoseconds;
}

[PyType(
    "chrono.relative_steady_clock",
    Doc = "A steady clock that starts at 0 when it is created, or at the time that set_rel sets."
)]
public sealed partial class RelativeSteadyClock : ShiftedClock
{
    [Py]
    public RelativeSteadyClock() => SetShift(-SteadyClock.Nanoseconds);

    internal override ClockKind Kind => ClockKind.RelativeSteady;

    /// <summary>
    /// If the start is 40 s and the steady clock reads 100 s, this clock shows 60 s. Before the
    /// start it is negative.
    /// </summary>
    [Py(Doc = "Sets the time of the steady clock at which this clock is 0.")]
    public void SetRel(AnyTimePoint start) => SetShift(-start.GetTimeSinceEpoch(ClockKind.Steady).ToNanoseconds());

    private protected override long ReadSourceTime() => SteadyClock.Nanoseconds;
}

[PyType("chrono.manual_steady_clock", Doc = "A clock that advances only when it is set. It starts at 0.")]
public sealed partial class ManualSteadyClock : Clock
{
    long now;

    [Py]
    public ManualSteadyClock() { }

    internal override ClockKind Kind => ClockKind.ManualSteady;

    [Py(Doc = "Returns the time of the clock.")]
    public TimePoint Now() => Read();

    [Py(Doc = "Sets the time of the clock.")]
    public void SetNow(AnyTimePoint now) => this.now = now.GetTimeSinceEpoch(ClockKind.ManualSteady).ToNanoseconds();

    internal override long ReadNanoseconds() => now;
}
