using System.Net;
using System.Net.Sockets;
using Interpreter.Binding;
using Modules.Chrono;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido.Http;

/// <summary>
/// A connection to an HTTP server for any number of requests. Each handler is called once: with the response, with a time-out, or
/// with the error that ended the connection. The client stays alive until then.
/// </summary>
[PyType("dido.http._Client")]
public abstract partial class Client : IPyPart, IDisposable
{
    static readonly Duration second = new(1, Unit.Seconds);

    readonly _IOContext loop;
    readonly Queue<PendingRequest> pending = new();
    Conn? conn;

    /// <summary>
    /// The send callback of all requests on the current connection. It ends the pending requests if sending fails.
    /// </summary>
    Action<ErrorCode, long>? endOnError;
    PyObject? connHold;
    PyObject? hold;
    ResponseParser parser = new();
    SteadyTimer? timer;

    /// <summary>
    /// The header fields that are added to each request that does not contain them, or null if they must be created again.
    /// </summary>
    Fields? added;
    string host = "";

    /// <summary>The number of requests whose handlers have not been called.</summary>
    int unanswered;

    /// <summary>The time of the last check for timed-out requests.</summary>
    long looked;
    bool isCatchingUp;

    private protected Client(_IOContext loop) => this.loop = loop;

    IPyInstance IPyPart.Whole => loop;

    [Py("Status")]
    public static readonly Type StatusType = typeof(ConnStatus);

    /// <summary>Gets or sets whether the server should keep the connection open for further requests.</summary>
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
            // The script expects an encrypted connection, so do not send anything unencrypted.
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

    /// <param name="timeout">The maximum time to wait for the response. It is checked once per second.</param>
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
    /// Closes the client. Called when no script refers to the client any more. Pending requests keep a client alive, unless no
    /// script can run its event loop any more.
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

    /// <summary>Returns the value of the Host field. IPv6 addresses are in brackets, and the default port is omitted.</summary>
    string HostField(string host, int port)
    {
        string name = host.Contains(':') && !host.StartsWith('[') ? $"[{host}]" : host;
        return port == DefaultPort ? name : $"{name}:{port}";
    }

    /// <summary>Returns a connection that can connect to a host. A closed connection is replaced.</summary>
    Conn Prepare(string host)
    {
        if (Status() == ConnStatus.Closed)
        {
            // Responses on the new connection will not belong to the pending requests, so end these.
            End(ErrorCode.Aborted);
            conn = Renew();
        }
        // A connection that is already in use keeps its host and reports an error.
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
            // A replaced connection may report its error after the new connection has been created.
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
            // The end of the connection can mark the end of a response.
            if (parser.End() is { } last)
                Answer(last);
            End(error);
        }
    }

    /// <summary>Returns the next final response. Informational responses (status 1xx) are skipped.</summary>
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

    /// <summary>
    /// Passes a response to the handler of its request. Responses arrive in the order of the requests. A response to a request
    /// that has timed out is ignored.
    /// </summary>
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
    /// Ends the requests that have timed out. If the loop has not run for a while, for example because the program was paused,
    /// responses may have arrived but not been read. In this case the requests get one more second.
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

    /// <summary>Closes the connection and passes the error to all pending requests.</summary>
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
    /// Schedules the handler of a request, unless it has already been called. Each handler runs separately, so that an exception
    /// in one does not prevent the next.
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
/// <param name="Deadline">The time on the steady clock at which the request times out.</param>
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
