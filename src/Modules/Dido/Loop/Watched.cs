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
/// when they occur. Call <see cref="Unwatch"/> before closing the socket, because the system can reuse the descriptor for another
/// socket.
/// </summary>
abstract class Watched(_IOContext loop, Socket socket) : LoopTask
{
    bool queued;
    Readiness ready;

    public _IOContext Loop => loop;

    public Socket Socket => socket;

    /// <summary>Gets or sets the events that the poller watches for. Only the poller sets the value.</summary>
    public Readiness Awaited { get; set; }

    /// <summary>Sets the events that the socket waits for. They replace the previous ones.</summary>
    public void Await(Readiness wanted)
    {
        if (wanted != Awaited)
            loop.Poller.Watch(this, wanted);
    }

    public void Unwatch()
    {
        Await(Readiness.None);
        ready = Readiness.None;
    }

    /// <summary>Marks events as ready, or as probably ready. The loop then runs the socket soon.</summary>
    public void Signal(Readiness what)
    {
        ready |= what;
        if (queued)
            return;
        queued = true;
        loop.Enqueue(this);
    }

    internal sealed override bool Run()
    {
        queued = false;
        // Run only one handler. Other ready events are queued behind the tasks of other sockets.
        Readiness turn = (ready & Readiness.Write) != 0 ? Readiness.Write : ready;
        ready &= ~turn;
        if (ready != Readiness.None)
            Signal(ready);
        return (turn & Awaited) != 0 && (turn == Readiness.Write ? OnWritable() : OnReadable());
    }

    protected abstract bool OnReadable();

    protected virtual bool OnWritable() => false;
}
