using System.Net.Sockets;

namespace Modules.Dido;

/// <summary>Waits for many sockets at once and signals those that are ready.</summary>
abstract class Poller
{
    public static Poller Create() => OperatingSystem.IsLinux() ? new EpollPoller() : new SelectPoller();

    /// <summary>Changes what a socket is watched for.</summary>
    public abstract void Watch(Watched watched, Readiness wanted);

    /// <summary>Waits at most this long for the first ready socket; 0 only looks. Returns early at will.</summary>
    public abstract void Wait(int milliseconds);
}

/// <summary>The way that works everywhere, for systems without a better one. Each wait costs time for every socket.</summary>
sealed class SelectPoller : Poller
{
    readonly List<Watched> all = [];
    readonly List<Socket> readers = [];
    readonly List<Socket> writers = [];

    public override void Watch(Watched watched, Readiness wanted)
    {
        if (watched.Awaited == Readiness.None)
            all.Add(watched);
        else if (wanted == Readiness.None)
            all.Remove(watched);
        watched.Awaited = wanted;
    }

    public override void Wait(int milliseconds)
    {
        readers.Clear();
        writers.Clear();
        foreach (var watched in all)
        {
            if ((watched.Awaited & Readiness.Read) != 0)
                readers.Add(watched.Socket);
            if ((watched.Awaited & Readiness.Write) != 0)
                writers.Add(watched.Socket);
        }
        if (readers.Count + writers.Count == 0)
        {
            if (milliseconds != 0)
                Thread.Sleep(milliseconds);
            return;
        }
        // A refused connect shows on some systems as an error only.
        var failed = new List<Socket>(writers);
        Socket.Select(readers, writers, failed, milliseconds < 0 ? -1 : (int)Math.Min(milliseconds * 1000L, int.MaxValue));
        foreach (var watched in all)
        {
            if (readers.Contains(watched.Socket))
                watched.Signal(Readiness.Read);
            if (writers.Contains(watched.Socket) || failed.Contains(watched.Socket))
                watched.Signal(Readiness.Write);
        }
    }
}
