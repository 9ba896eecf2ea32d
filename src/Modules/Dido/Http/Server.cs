using System.Net;
using Engine;
using Interpreter.Binding;
using Modules.Chrono;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido.Http;

/// <summary>
/// The base class for HTTP servers. The handler of a server receives each request and a function that sends the response,
/// immediately or later. Responses are sent in the order of the requests.
/// </summary>
[PyType("dido.http._Server")]
public abstract partial class Server : IPyDependent, IDisposable
{
    static readonly Duration oneSecond = new(1, Unit.Seconds);

    readonly _IOContext loop;
    readonly HashSet<Session> sessions = [];
    Dido.Server? listener;
    SteadyTimer? timer;
    PyObject? selfReference;

    private protected Server(_IOContext loop) => this.loop = loop;

    IPyInstance IPyDependent.Owner => loop;

    private protected _IOContext Loop => loop;

    /// <summary>
    /// Gets the time after which an idle session is closed. Unanswered requests keep a session open, unless its peer has
    /// stopped sending.
    /// </summary>
    internal Duration SessionTimeout { get; private set; } = new(60, Unit.Seconds);

    internal Action<Request, Exchange>? Handler { get; private set; }

    /// <param name="host">A numeric address, or a host name of this computer.</param>
    [Py(Doc = "Starts listening at an address.")]
    public ErrorCode Open(string host, int port)
    {
        var endpoints = Resolver.Resolve(host, Resolver.FormatPort(port), out var error);
        if (error.Failed)
            return error;
        listener ??= CreateListener();
        error = listener.Open(endpoints[0], OnAccept);
        if (error.Failed)
            return error;
        selfReference ??= loop.AddReference(this);
        timer ??= new(loop, SteadyClock.Nanoseconds + oneSecond.ToNanoseconds(), oneSecond, _ => CloseIdleSessions(), -1);
        return default;
    }

    /// <summary>Stops listening and closes all sessions.</summary>
    [Py(Doc = "Stops listening and closes all connections.")]
    public void Close()
    {
        // A closed listener cannot be opened again, so the next call of Open creates a new one.
        listener?.Close();
        listener = null;
        timer?.Dispose();
        timer = null;
        foreach (var session in sessions.ToList())
            session.Close();
        selfReference?.Dispose();
        selfReference = null;
    }

    [Py(Doc = "Sets the number of seconds after which a session without open requests is closed.")]
    public void SetSessionTimeout(int seconds) => SessionTimeout = new(seconds, Unit.Seconds);

    [Py(Doc = "Sets the handler. It receives a Request and a function that sends the Response and returns an ErrorCode.")]
    public void SetRequestHandler(Action<Request, Exchange>? handler)
    {
        Callbacks.Release(Handler);
        Handler = handler;
    }

    [Py(Doc = "Returns the number of connections.")]
    public int GetSessionCount() => sessions.Count;

    [Py(Doc = "Returns the number of unanswered requests of each session, by the address of its peer.")]
    public Dictionary<string, Dictionary<string, int>> GetSessionStat()
    {
        var stat = new Dictionary<string, Dictionary<string, int>>();
        // Two sessions can have the same name: a peer can connect again from the same port before its previous session has ended.
        foreach (Session session in sessions)
            stat[session.Name] = new() { ["unrespond"] = session.UnansweredCount };
        return stat;
    }

    [Py(Doc = "Returns the address at which the server listens.")]
    public IPEndPoint LocalEndpoint() => listener?.LocalEndpoint() ?? new(IPAddress.Any, 0);

    [Py(
        Doc = "Answers all requests that have waited longer than the given time with status 408. A negative time includes all requests."
    )]
    public void FlushResponse(AnyDuration maxWait)
    {
        foreach (var session in sessions.ToList())
            session.Flush(maxWait.ToNanoseconds());
    }

    public void Dispose()
    {
        Close();
        SetRequestHandler(null);
        GC.SuppressFinalize(this);
    }

    /// <summary>
    /// Closes the sessions whose requests use the most memory until the remaining sessions are within the limit.
    /// </summary>
    internal void LimitRequests()
    {
        while (sessions.Sum(session => session.RequestMemoryCost) > Limits.UnansweredRequests.Maximum)
        {
            Session largest = sessions.MaxBy(session => session.RequestMemoryCost)!;
            Log.Write(Level.Warn, $"{Log.GetId(largest)} is closed: {Limits.UnansweredRequests.CreateException().Message}");
            largest.Close();
        }
    }

    internal void Remove(Session session) => sessions.Remove(session);

    private protected abstract Dido.Server CreateListener();

    void OnAccept(ErrorCode error, Conn conn)
    {
        if (!error.Failed)
            sessions.Add(new(this, loop, conn));
    }

    void CloseIdleSessions()
    {
        foreach (var session in sessions.ToList())
            session.CloseIfIdle();
    }
}

[PyType("dido.http.Server", Doc = "An HTTP server.")]
public sealed partial class HttpServer : Server
{
    [Py]
    public HttpServer(IOContext ioc)
        : base(ioc) { }

    private protected override Dido.Server CreateListener() => new TcpServer(Loop);
}
