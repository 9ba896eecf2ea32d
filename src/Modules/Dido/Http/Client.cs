using System.Net;
using System.Net.Sockets;
using Interpreter.Binding;
using Modules.Chrono;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido.Http;

/// <summary>
/// One connection to one HTTP server, for many requests. Each handler is called once: with the response, with a time-out, or
/// with the error that ended the connection. The client stays alive until then.
/// </summary>
[PyType("dido.http._Client")]
public abstract partial class Client : IPyPart, IDisposable
{
    static readonly Duration second = new(1, Unit.Seconds);

    readonly _IOContext loop;
    readonly Queue<PendingRequest> pending = new();
    Conn? conn;

    /// <summary>Hears of the requests that leave by the present connection.</summary>
    Action<ErrorCode, long>? endOnError;
    PyObject? connHold;
    PyObject? hold;
    ResponseParser parser = new();
    SteadyTimer? timer;

    /// <summary>What every request gets that does not say so itself.</summary>
    Fields? added;
    string host = "";

    /// <summary>The requests whose handlers have not been called.</summary>
    int unanswered;

    /// <summary>When the timer last looked for requests whose time is over.</summary>
    long looked;
    bool isCatchingUp;

    private protected Client(_IOContext loop) => this.loop = loop;

    IPyInstance IPyPart.Whole => loop;

    [Py("Status")]
    public static readonly Type StatusType = typeof(ConnStatus);

    /// <summary>Whether the server should keep the connection for further requests.</summary>
    [Py]
    public bool KeepAlive
    {
        get;
        set => (field, added) = (value, null);
    } = true;

    [Py(Doc = "How far its connection is.")]
    public ConnStatus Status() => Conn().Status();

    [Py(Doc = "Its connection.")]
    public Conn Conn() => conn ??= Renew();

    [Py(Doc = "The number of requests that were sent and not yet answered.")]
    public int Unresponded() => pending.Count;

    [Py(Doc = "The number of requests whose time is not over.")]
    public int Unexpired() => unanswered;

    [Py(Doc = "Connects to a server, and then calls the function.")]
    public void Connect(IPEndPoint endpoint, Action<ErrorCode>? callback)
    {
        Prepare(HostField(endpoint.Address.ToString(), endpoint.Port)).Connect(endpoint, callback);
    }

    [Py]
    public void Connect(string url, Action<ErrorCode>? callback)
    {
        if (!Encrypts && url.AsSpan().TrimStart().StartsWith("https:", StringComparison.OrdinalIgnoreCase))
        {
            // Whoever writes such an address counts on nobody else reading what is sent.
            loop.Keep(callback);
            loop.Post(() => callback.Finish(SystemErrors.From(SocketError.ProtocolNotSupported)));
            return;
        }
        Prepare(Url.TryParse(url, out Url parts) ? parts.Authority : "").Connect(url, callback);
    }

    [Py]
    public void Connect(string host, int port, Action<ErrorCode>? callback)
    {
        Prepare(HostField(host, port)).Connect(host, port, callback);
    }

    /// <param name="timeout">How long to wait for the response. It is looked at once a second.</param>
    [Py(Doc = "Sends a request, and calls the handler with the answer.")]
    public void Request(Request request, Action<ErrorCode, Response>? handler, AnyDuration timeout)
    {
        loop.Keep(handler);
        pending.Enqueue(
            new(request.Header.Method == Verb.Head, DueTimes.Later(SteadyClock.Nanoseconds, timeout.ToNanoseconds()), handler)
        );
        unanswered++;
        hold ??= loop.Hold(this);
        timer ??= StartTimer();
        request.Send(Conn(), added ??= Introduce(), endOnError);
    }

    [Py(Doc = "Ends the connection; whoever waits is told.")]
    public void Close() => End(ErrorCode.Aborted);

    /// <summary>
    /// No script knows the client any more. With requests pending it would still be held, unless nobody can run its event loop.
    /// </summary>
    public void Dispose()
    {
        timer?.Dispose();
        conn?.Close();
        connHold?.Dispose();
        GC.SuppressFinalize(this);
    }

    internal _IOContext Loop => loop;

    internal string Scheme => Encrypts ? "https" : "http";

    private protected abstract bool Encrypts { get; }

    private protected abstract int DefaultPort { get; }

    private protected abstract Conn CreateConn();

    Fields Introduce()
    {
        var fields = new Fields();
        fields.Set(Field.Host, host);
        fields.Set(Field.UserAgent, "dido");
        if (!KeepAlive)
            fields.Set(Field.Connection, "close");
        return fields;
    }

    /// <summary>The colons of an IPv6 address stand in brackets, and the usual port is left out.</summary>
    string HostField(string host, int port)
    {
        string name = host.Contains(':') && !host.StartsWith('[') ? $"[{host}]" : host;
        return port == DefaultPort ? name : $"{name}:{port}";
    }

    /// <summary>A connection that can connect to a host: a closed one is not used again.</summary>
    Conn Prepare(string host)
    {
        if (Status() == ConnStatus.Closed)
        {
            // The next responses are for other requests.
            End(ErrorCode.Aborted);
            conn = Renew();
        }
        // One that is connected stays with its host, and says so.
        if (Status() == ConnStatus.Born)
            (this.host, added) = (host, null);
        return Conn();
    }

    Conn Renew()
    {
        connHold?.Dispose();
        parser = new();
        Conn made = CreateConn();
        endOnError = (error, _) =>
        {
            // One that was given up tells of it later, when another may have taken its place.
            if (error.Failed && made == conn)
                End(error);
        };
        made.BufferSize = Message.ReadSize;
        made.SetRecvHandler(OnReceived);
        connHold = ScriptHold.On(made);
        return made;
    }

    void OnReceived(ErrorCode error, Slice data)
    {
        var rest = data.Span;
        while (ReadResponse(ref rest) is { } response)
            Answer(response);
        if (parser.Error != ProtoError.OK)
        {
            ErrorCode code = HttpErrors.Code(parser.Error);
            Log.Write(Level.Warn, $"{Log.Id(this)} parse error, ec:{code}, msg:{parser.Reason}, strm:{parser.Excerpt}");
            End(code);
        }
        else if (error.Failed)
        {
            // Some responses end with the connection.
            if (parser.End() is { } last)
                Answer(last);
            End(error);
        }
    }

    /// <summary>The next response, leaving out those that only announce it.</summary>
    Response? ReadResponse(ref ReadOnlySpan<byte> data)
    {
        Response? response;
        do
        {
            parser.ForHead = pending.TryPeek(out var request) && request.IsHead;
            response = parser.Read(ref data);
        } while (
            response?.Header.Result is { } status && (int)status is >= 100 and < 200 and not (int)Http.Status.SwitchingProtocols
        );
        return response;
    }

    /// <summary>Responses come in the order of the requests. One for a request that has timed out is dropped.</summary>
    void Answer(Response response)
    {
        if (pending.TryDequeue(out var request))
            Answer(request, default, response);
    }

    SteadyTimer StartTimer()
    {
        looked = SteadyClock.Nanoseconds;
        return new(loop, looked + second.ToNanoseconds(), second, _ => AnswerLate(), -1);
    }

    /// <summary>
    /// When the loop has not run for a while, as in a pause of the program, the answers may be there, only not read: they get a second more.
    /// </summary>
    void AnswerLate()
    {
        long now = SteadyClock.Nanoseconds;
        isCatchingUp = !isCatchingUp && now - looked > 2 * second.ToNanoseconds();
        looked = now;
        if (isCatchingUp)
        {
            StopTimer();
            timer = StartTimer();
            return;
        }
        foreach (PendingRequest request in pending)
            if (request.Deadline <= now)
                Answer(request, HttpErrors.Code(ClientError.Timeout), new(Http.Status.RequestTimeout));
        if (unanswered == 0)
            StopTimer();
    }

    /// <summary>Closes the connection and tells every pending request why.</summary>
    internal void End(ErrorCode error)
    {
        conn?.Close();
        while (pending.TryDequeue(out var request))
        {
            var response = new Response(Http.Status.Unknown);
            response.Body.Set(error.ToString());
            Answer(request, error, response);
        }
        StopTimer();
    }

    /// <summary>
    /// Lets the request's handler be called, if it has not been. That runs on its own, so that a handler that raises cannot
    /// stop the ones behind it.
    /// </summary>
    void Answer(PendingRequest request, ErrorCode error, Response response)
    {
        if (request.Answered)
            return;
        request.Answered = true;
        loop.Post(() => request.Handler.Finish(error, response));
        if (--unanswered > 0)
            return;
        hold?.Dispose();
        hold = null;
    }

    void StopTimer()
    {
        timer?.Dispose();
        timer = null;
    }
}

/// <summary>A request that waits for its response.</summary>
/// <param name="Deadline">On the steady clock.</param>
sealed record PendingRequest(bool IsHead, long Deadline, Action<ErrorCode, Response>? Handler)
{
    public bool Answered { get; set; }
}

[PyType("dido.http.Client", Doc = "A keep-alive HTTP client.")]
public sealed partial class HttpClient : Client
{
    [Py]
    public HttpClient(IOContext ioc)
        : base(ioc) { }

    private protected override bool Encrypts => false;

    private protected override int DefaultPort => 80;

    private protected override Conn CreateConn() => new TcpConn(Loop);
}
