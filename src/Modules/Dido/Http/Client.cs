using System.Net;
using System.Net.Sockets;
using Interpreter.Binding;
using Modules.Chrono;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido.Http;

/// <summary>
/// A connection to an HTTP server for any number of requests. Each handler is called once: with the response, with a time-out, or
/// with the error that ended the connection. The client stays alive until all handlers were called.
/// </summary>
[PyType("dido.http._Client")]
public abstract partial class Client : IPyDependent, IDisposable
{
    static readonly Duration oneSecond = new(1, Unit.Seconds);

    readonly _IOContext loop;
    readonly Queue<PendingRequest> pendingRequests = new();
    Conn? conn;

    /// <summary>
    /// The send callback of all requests on the current connection. It ends the pending requests if sending fails.
    /// </summary>
    Action<ErrorCode, long>? sendCallback;
    PyObject? connReference;
    PyObject? selfReference;
    ResponseParser parser = new();
    SteadyTimer? timer;

    /// <summary>
    /// The header fields that are added to each request that does not contain them, or null if they must be created again.
    /// </summary>
    Fields? defaultFields;
    string host = "";

    /// <summary>The number of requests whose handlers have not been called.</summary>
    int unansweredCount;

    /// <summary>The time of the last check for timed-out requests, in nanoseconds of the steady clock.</summary>
    long lastCheckTime;
    bool isCatchingUp;

    private protected Client(_IOContext loop) => this.loop = loop;

    IPyInstance IPyDependent.Owner => loop;

    [Py("Status")]
    public static readonly Type StatusType = typeof(ConnStatus);

    /// <summary>Gets or sets whether the server should keep the connection open for further requests.</summary>
    [Py]
    public bool KeepAlive
    {
        get;
        set => (field, defaultFields) = (value, null);
    } = true;

    [Py(Doc = "Returns the status of the connection.")]
    public ConnStatus Status() => Conn().Status();

    [Py(Doc = "Returns the connection.")]
    public Conn Conn() => conn ??= CreateNewConn();

    [Py(Doc = "Returns the number of requests that were sent and have no response yet.")]
    public int Unresponded() => pendingRequests.Count;

    [Py(Doc = "Returns the number of pending requests that have not timed out.")]
    public int Unexpired() => unansweredCount;

    [Py(Doc = "Connects to a server and then calls the function with the result.")]
    public void Connect(IPEndPoint endpoint, Action<ErrorCode>? callback)
    {
        PrepareConn(GetHostField(endpoint.Address.ToString(), endpoint.Port)).Connect(endpoint, callback);
    }

    [Py]
    public void Connect(string url, Action<ErrorCode>? callback)
    {
        if (!IsEncrypted && url.AsSpan().TrimStart().StartsWith("https:", StringComparison.OrdinalIgnoreCase))
        {
            // The script expects an encrypted connection, so do not send anything unencrypted.
            loop.KeepAlive(callback);
            loop.Post(() => callback.InvokeAndRelease(SystemErrors.ToErrorCode(SocketError.ProtocolNotSupported)));
            return;
        }
        PrepareConn(Url.TryParse(url, out Url parsedUrl) ? parsedUrl.Authority : "").Connect(url, callback);
    }

    [Py]
    public void Connect(string host, int port, Action<ErrorCode>? callback)
    {
        PrepareConn(GetHostField(host, port)).Connect(host, port, callback);
    }

    /// <param name="timeout">The maximum time to wait for the response. It is checked once per second.</param>
    [Py(Doc = "Sends a request and calls the handler with the response.")]
    public void Request(Request request, Action<ErrorCode, Response>? handler, AnyDuration timeout)
    {
        loop.KeepAlive(handler);
        pendingRequests.Enqueue(
            new(
                request.Header.Method == Verb.Head,
                Recurrence.AddClamped(SteadyClock.Nanoseconds, timeout.ToNanoseconds()),
                handler
            )
        );
        unansweredCount++;
        selfReference ??= loop.AddReference(this);
        timer ??= StartTimer();
        request.Send(Conn(), defaultFields ??= CreateDefaultFields(), sendCallback);
    }

    [Py(Doc = "Closes the connection. The handlers of pending requests receive an error.")]
    public void Close() => Abort(ErrorCode.Aborted);

    /// <summary>
    /// Closes the client. Called when no script refers to the client any more. Pending requests keep a client alive, unless no
    /// script can run its event loop any more.
    /// </summary>
    public void Dispose()
    {
        timer?.Dispose();
        conn?.Close();
        connReference?.Dispose();
        GC.SuppressFinalize(this);
    }

    internal _IOContext Loop => loop;

    internal string Scheme => IsEncrypted ? "https" : "http";

    private protected abstract bool IsEncrypted { get; }

    private protected abstract int DefaultPort { get; }

    private protected abstract Conn CreateConn();

    Fields CreateDefaultFields()
    {
        var fields = new Fields();
        fields.Set(Field.Host, host);
        fields.Set(Field.UserAgent, "dido");
        if (!KeepAlive)
            fields.Set(Field.Connection, "close");
        return fields;
    }

    /// <summary>Returns the value of the Host field. IPv6 addresses are in brackets, and the default port is omitted.</summary>
    string GetHostField(string host, int port)
    {
        string name = host.Contains(':') && !host.StartsWith('[') ? $"[{host}]" : host;
        return port == DefaultPort ? name : $"{name}:{port}";
    }

    /// <summary>
    /// Returns the connection for a new connect and sets the Host field of its requests. A closed connection is replaced.
    /// </summary>
    Conn PrepareConn(string host)
    {
        if (Status() == ConnStatus.Closed)
        {
            // Responses on the new connection will not belong to the pending requests, so end these.
            Abort(ErrorCode.Aborted);
            conn = CreateNewConn();
        }
        // A connection that is already in use keeps its host and reports an error.
        if (Status() == ConnStatus.Born)
            (this.host, defaultFields) = (host, null);
        return Conn();
    }

    Conn CreateNewConn()
    {
        connReference?.Dispose();
        parser = new();
        Conn newConn = CreateConn();
        sendCallback = (error, _) =>
        {
            // A replaced connection may report its error after the new connection has been created.
            if (error.Failed && newConn == conn)
                Abort(error);
        };
        newConn.BufferSize = Message.ReadBufferSize;
        newConn.SetRecvHandler(OnReceived);
        connReference = ScriptReference.Create(newConn);
        return newConn;
    }

    void OnReceived(ErrorCode error, Slice data)
    {
        var remaining = data.Span;
        while (ReadResponse(ref remaining) is { } response)
            CompleteRequest(response);
        if (parser.Error != ProtoError.OK)
        {
            ErrorCode code = HttpErrors.ToErrorCode(parser.Error);
            Log.Write(Level.Warn, $"{Log.GetId(this)} parse error, ec:{code}, msg:{parser.Reason}, strm:{parser.Excerpt}");
            Abort(code);
        }
        else if (error.Failed)
        {
            // The end of the connection can mark the end of a response.
            if (parser.End() is { } lastResponse)
                CompleteRequest(lastResponse);
            Abort(error);
        }
    }

    /// <summary>
    /// Returns the next final response. Informational responses (status 1xx) are skipped, except 101 (Switching Protocols),
    /// which is final.
    /// </summary>
    Response? ReadResponse(ref ReadOnlySpan<byte> data)
    {
        Response? response;
        do
        {
            parser.IsHeadResponse = pendingRequests.TryPeek(out var request) && request.IsHead;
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
    void CompleteRequest(Response response)
    {
        if (pendingRequests.TryDequeue(out var request))
            CompleteRequest(request, default, response);
    }

    SteadyTimer StartTimer()
    {
        lastCheckTime = SteadyClock.Nanoseconds;
        return new(loop, lastCheckTime + oneSecond.ToNanoseconds(), oneSecond, _ => TimeOutRequests(), -1);
    }

    /// <summary>
    /// Ends the requests that have timed out. If the loop has not run for a while, for example because the program was paused,
    /// responses may have arrived but not been read. In this case the requests get one more second.
    /// </summary>
    void TimeOutRequests()
    {
        long now = SteadyClock.Nanoseconds;
        isCatchingUp = !isCatchingUp && now - lastCheckTime > 2 * oneSecond.ToNanoseconds();
        lastCheckTime = now;
        if (isCatchingUp)
        {
            StopTimer();
            timer = StartTimer();
            return;
        }
        foreach (PendingRequest request in pendingRequests)
            if (request.Deadline <= now)
                CompleteRequest(request, HttpErrors.ToErrorCode(ClientError.Timeout), new(Http.Status.RequestTimeout));
        if (unansweredCount == 0)
            StopTimer();
    }

    /// <summary>Closes the connection and passes the error to all pending requests.</summary>
    internal void Abort(ErrorCode error)
    {
        conn?.Close();
        while (pendingRequests.TryDequeue(out var request))
        {
            var response = new Response(Http.Status.Unknown);
            response.Body.Set(error.ToString());
            CompleteRequest(request, error, response);
        }
        StopTimer();
    }

    /// <summary>
    /// Schedules the handler of a request, unless it has already been called. Each handler runs separately, so that an exception
    /// in one handler does not prevent the others.
    /// </summary>
    void CompleteRequest(PendingRequest request, ErrorCode error, Response response)
    {
        if (request.IsAnswered)
            return;
        request.IsAnswered = true;
        loop.Post(() => request.Handler.InvokeAndRelease(error, response));
        if (--unansweredCount > 0)
            return;
        selfReference?.Dispose();
        selfReference = null;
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
    public bool IsAnswered { get; set; }
}

[PyType("dido.http.Client", Doc = "An HTTP client that keeps its connection open for further requests.")]
public sealed partial class HttpClient : Client
{
    [Py]
    public HttpClient(IOContext ioc)
        : base(ioc) { }

    private protected override bool IsEncrypted => false;

    private protected override int DefaultPort => 80;

    private protected override Conn CreateConn() => new TcpConn(Loop);
}
