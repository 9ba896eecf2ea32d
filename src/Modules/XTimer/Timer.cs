using Interpreter.Binding;
using Modules.Chrono;

namespace Modules.XTimer;

/// <summary>
/// The base class for timers. When a timer is due, its manager calls the handler with the timer and the current time.
/// </summary>
[PyType("xtimer._timer")]
public abstract partial class Timer
{
    readonly Clock clock;
    readonly Duration interval;
    PyFunction? handler;
    int repeat;

    private protected Timer(Clock clock, long expiry, Duration interval, PyFunction handler, int repeat) =>
        (this.clock, Expiry, this.interval, this.handler, this.repeat) = (clock, expiry, interval, handler, repeat);

    /// <summary>Gets the time at which the timer is due, in nanoseconds of its clock.</summary>
    internal long Expiry { get; private set; }

    [Py(Doc = "Stops the timer. The manager removes it at its next scheduled time.")]
    public void Cancel() => repeat = 0;

    [Py(Doc = "Returns the next scheduled time.")]
    public TimePoint Expire() => new(Duration.FromNanoseconds(Expiry), clock.Kind);

    [Py]
    public Duration Interval() => interval;

    [Py(Doc = "Returns the number of remaining calls, or -1 if there is no limit.")]
    public int Repeat() => repeat;

    [Py]
    public void SetRepeat(int repeat) => this.repeat = repeat;

    internal void Fire()
    {
        if (repeat == 0)
            return;
        if (repeat > 0)
            repeat--;
        long now = clock.ReadNanoseconds();
        try
        {
            handler!.Call(this, PyValue.Of(new TimePoint(Duration.FromNanoseconds(now), clock.Kind)));
        }
        finally
        {
            // The next call is due at least one whole interval after the last one, and always later than now.
            long nanoseconds = interval.ToNanoseconds();
            if (repeat != 0)
                Expiry = nanoseconds > 0 ? Recurrence.GetNext(Expiry, nanoseconds, now) : now;
        }
    }

    /// <summary>Releases the handler. Called when the manager removes the timer.</summary>
    internal void Release()
    {
        handler?.Dispose();
        handler = null;
    }
}
