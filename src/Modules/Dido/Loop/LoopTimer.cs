using Interpreter.Binding;
using Modules.Chrono;

namespace Modules.Dido;

/// <summary>
/// A timer whose handler runs during the run and poll calls of the event loop. It passes the time of its clock to the handler
/// and starts again until no repeats are left. A timer stops when the last script reference to it is released.
/// </summary>
[PyType("dido.asio._Timer")]
public abstract partial class LoopTimer : LoopTask, ITimerQueueItem, IPyDependent, IDisposable
{
    readonly _IOContext loop;
    readonly TimerQueue<LoopTimer> queue;
    Action<TimePoint>? handler;
    Duration interval;
    long expirationTime;
    long armTime;
    bool isArmed;

    private protected LoopTimer(
        _IOContext loop,
        TimerQueue<LoopTimer> queue,
        long start,
        Duration interval,
        Action<TimePoint>? handler,
        int repeat
    )
    {
        (this.loop, this.queue, this.interval, this.handler, Repeat) = (loop, queue, interval, handler, repeat);
        Arm(Recurrence.GetFirst(start, interval.ToNanoseconds(), Now));
    }

    IPyInstance IPyDependent.Owner => loop;

    int ITimerQueueItem.QueueIndex { get; set; } = -1;

    /// <summary>
    /// Gets or sets how often the timer starts again after the next call of the handler. -1 means that there is no limit.
    /// </summary>
    [Py]
    public int Repeat { get; set; }

    private protected abstract long Now { get; }

    private protected abstract ClockKind Clock { get; }

    [Py(Doc = "Sets the function that is called with the time when the timer expires.")]
    public void SetHandler(Action<TimePoint>? handler)
    {
        Callbacks.Release(this.handler);
        this.handler = handler;
        if (isArmed)
            loop.KeepAlive(handler);
    }

    [Py(Doc = "Sets the interval between two calls.")]
    public void SetInterval(AnyDuration interval) => this.interval = interval;

    [Py(Doc = "Returns the interval between two calls.")]
    public Duration Interval() => interval;

    /// <summary>Stops the timer permanently.</summary>
    [Py(Doc = "Stops the timer.")]
    public void Cancel()
    {
        Repeat = 0;
        SetHandler(null);
        Disarm();
    }

    public void Dispose()
    {
        Cancel();
        GC.SuppressFinalize(this);
    }

    internal override bool Run()
    {
        if (!isArmed)
            return false;
        Disarm();
        try
        {
            handler?.Invoke(new(Duration.FromNanoseconds(Now), Clock));
        }
        finally
        {
            Arm(Recurrence.AddClamped(Math.Max(expirationTime, armTime), interval.ToNanoseconds()));
        }
        return true;
    }

    void Arm(long time)
    {
        if (Repeat == 0)
        {
            SetHandler(null);
            return;
        }
        if (Repeat > 0)
            Repeat--;
        if (!isArmed)
            loop.BeginWork();
        isArmed = true;
        loop.KeepAlive(handler);
        expirationTime = time;
        armTime = Now;
        queue.Set(this, time);
    }

    void Disarm()
    {
        queue.Remove(this);
        if (isArmed)
            loop.EndWork();
        isArmed = false;
    }
}

[PyType("dido.asio.SteadyTimer", Doc = "A timer on the steady clock.")]
public sealed partial class SteadyTimer : LoopTimer
{
    internal SteadyTimer(_IOContext loop, long start, Duration interval, Action<TimePoint>? handler, int repeat)
        : base(loop, loop.SteadyTimers, start, interval, handler, repeat) { }

    private protected override long Now => SteadyClock.Nanoseconds;

    private protected override ClockKind Clock => ClockKind.Steady;
}

[PyType("dido.asio.SystemTimer", Doc = "A timer on the system clock. Changes of the system time affect it.")]
public sealed partial class SystemTimer : LoopTimer
{
    internal SystemTimer(_IOContext loop, long start, Duration interval, Action<TimePoint>? handler, int repeat)
        : base(loop, loop.SystemTimers, start, interval, handler, repeat) { }

    private protected override long Now => SystemClock.Nanoseconds;

    private protected override ClockKind Clock => ClockKind.System;
}
