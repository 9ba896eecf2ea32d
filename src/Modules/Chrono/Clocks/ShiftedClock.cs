using Interpreter.Binding;

namespace Modules.Chrono;

/// <summary>A clock that follows another clock with an offset and can be paused.</summary>
[PyType("chrono._shifted_clock")]
public abstract partial class ShiftedClock : Clock
{
    long shift;
    long? pauseTime;

    /// <summary>
    /// Gets the time of the followed clock in nanoseconds. During a pause, this is the time at which the pause started.
    /// </summary>
    private protected long SourceTime => pauseTime ?? ReadSourceTime();

    [Py(Doc = "What the clock shows.")]
    public TimePoint Now() => Read();

    [Py(Doc = "Stops the clock.")]
    public void Pause() => pauseTime ??= ReadSourceTime();

    [Py(Doc = "Lets a stopped clock go on from where it stands.")]
    public void Resume()
    {
        if (pauseTime is { } pauseStart)
            shift -= ReadSourceTime() - pauseStart;
        pauseTime = null;
    }

    internal override long ReadNanoseconds() => SourceTime + shift;

    private protected abstract long ReadSourceTime();

    private protected void SetShift(long nanoseconds) => shift = nanoseconds;
}

[PyType("chrono.mutable_system_clock", Doc = "The game's own notion of the civil time. Its readings are system time points.")]
public sealed partial class MutableSystemClock : ShiftedClock
{
    [Py]
    public MutableSystemClock() { }

    internal override ClockKind Kind => ClockKind.System;

    [Py(Doc = "Sets the time that the clock shows from now on.")]
    public void SetNow(AnyTimePoint now) => SetShift(now.GetTimeSinceEpoch(ClockKind.System).ToNanoseconds() - SourceTime);

    [Py(Doc = "Lets the clock show the system's time and this much more.")]
    public void SetOffset(AnyDuration offset) => SetShift(offset.ToNanoseconds());

    private protected override long ReadSourceTime() => SystemClock.Nanoseconds;
}

[PyType("chrono.relative_steady_clock", Doc = "Steady time since a start: the clock's making, or what set_rel says.")]
public sealed partial class RelativeSteadyClock : ShiftedClock
{
    [Py]
    public RelativeSteadyClock() => SetShift(-SteadyClock.Nanoseconds);

    internal override ClockKind Kind => ClockKind.RelativeSteady;

    [Py(Doc = "Sets the point of the steady clock from which this one counts.")]
    public void SetRel(AnyTimePoint start) => SetShift(-start.GetTimeSinceEpoch(ClockKind.Steady).ToNanoseconds());

    private protected override long ReadSourceTime() => SteadyClock.Nanoseconds;
}

[PyType("chrono.manual_steady_clock", Doc = "Moves only when it is set. It starts at 0.")]
public sealed partial class ManualSteadyClock : Clock
{
    long now;

    [Py]
    public ManualSteadyClock() { }

    internal override ClockKind Kind => ClockKind.ManualSteady;

    [Py(Doc = "What the clock shows.")]
    public TimePoint Now() => Read();

    [Py(Doc = "Sets what the clock shows until it is set again.")]
    public void SetNow(AnyTimePoint now) => this.now = now.GetTimeSinceEpoch(ClockKind.ManualSteady).ToNanoseconds();

    internal override long ReadNanoseconds() => now;
}
