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
/// A socket that the event loop watches. It says what it waits for; the loop runs it when that has come. Closing the socket
/// takes <see cref="Unwatch"/> first, so that a number used again for another socket cannot be mistaken for this one.
/// </summary>
abstract class Watched(_IOContext loop, Socket socket) : LoopTask
{
    bool queued;
    Readiness ready;

    public _IOContext Loop => loop;

    public Socket Socket => socket;

    /// <summary>What the poller watches for. Only the poller writes it.</summary>
    public Readiness Awaited { get; set; }

    /// <summary>Waits for what is given from now on, and for nothing else.</summary>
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

    /// <summary>The awaited has come, or is likely to have: the loop runs this soon.</summary>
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
        // One handler a turn: what else is ready waits for the next one, behind the others.
        Readiness turn = (ready & Readiness.Write) != 0 ? Readiness.Write : ready;
        ready &= ~turn;
        if (ready != Readiness.None)
            Signal(ready);
        return (turn & Awaited) != 0 && (turn == Readiness.Write ? OnWritable() : OnReadable());
    }

    protected abstract bool OnReadable();

    protected virtual bool OnWritable() => false;
}
