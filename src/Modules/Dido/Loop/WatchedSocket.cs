using System.Net.Sockets;

namespace Modules.Dido;

[Flags]
enum Readiness
{
    None = 0,
    Read = 1,
    Write = 2,
}

/// <summary>
/// The base class for sockets that the event loop watches. A socket specifies the events that it waits for, and the loop runs it
/// when they occur. Call <see cref="StopWatching"/> before closing the socket, because the system can reuse the descriptor for
/// another socket.
/// </summary>
abstract class WatchedSocket(_IOContext loop, Socket socket) : LoopTask
{
    bool isQueued;
    Readiness readyEvents;

    public _IOContext Loop => loop;

    public Socket Socket => socket;

    /// <summary>Gets or sets the events that the poller watches for. Only the poller sets the value.</summary>
    public Readiness AwaitedEvents { get; set; }

    /// <summary>Replaces the set of events that the socket waits for.</summary>
    public void SetAwaitedEvents(Readiness events)
    {
        if (events != AwaitedEvents)
            loop.Poller.Watch(this, events);
    }

    public void StopWatching()
    {
        SetAwaitedEvents(Readiness.None);
        readyEvents = Readiness.None;
    }

    /// <summary>Marks events as ready, or as probably ready. The loop then runs the socket soon.</summary>
    public void Signal(Readiness events)
    {
        readyEvents |= events;
        if (isQueued)
            return;
        isQueued = true;
        loop.Enqueue(this);
    }

    internal sealed override bool Run()
    {
        isQueued = false;
        // Run only one handler. Other ready events are queued behind the tasks of other sockets.
        Readiness currentEvent = (readyEvents & Readiness.Write) != 0 ? Readiness.Write : readyEvents;
        readyEvents &= ~currentEvent;
        if (readyEvents != Readiness.None)
            Signal(readyEvents);
        return (currentEvent & AwaitedEvents) != 0 && (currentEvent == Readiness.Write ? OnWritable() : OnReadable());
    }

    protected abstract bool OnReadable();

    protected virtual bool OnWritable() => false;
}
