using System.Net;
using Interpreter.Binding;
using Modules.Chrono;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido.Http;

/// <summary>
/// One connection to one HTTP server, for many requests. Each handler is called once: with the response, with a time-out, or
/// with the error that ended the connection. The client stays alive until then.
/// </summary>
[PyType("dido.http._Client")]
public abstract partial class Client : IDisposable
{
    static readonly Duration second = new(1, Unit.Seconds);

    readonly _IOContext loop;
    readonly Queue<PendingRequest> pending = new();
    Conn? conn;
    PyObject? connHold;
    PyObject? hold;
    ResponseParser parser = new();
    SteadyTimer? timer;
    string host = "";

    private protected Client(_IOContext loop) => this.loop = loop;

    [Py("Status")]
    public static readonly Type StatusType = typeof(ConnStatus);

    /// <summary>Whether the server should keep the connection for further requests.</summary>
    [Py]
    public bool KeepAlive { get; set; } = true;

    [Py]
    public ConnStatus Status() => Conn().Status();

    [Py]
    public Conn Conn() => conn ??= Renew();

    [Py(Doc = "The number of requests that were sent and not yet answered.")]
    public int Unresponded() => pending.Count;

    [Py(Doc = "The number of requests whose time is not over.")]
    public int Unexpired() => pending.Count(request => !request.Answered);

    [Py]
    public void Connect(IPEndPoint endpoint, Action<ErrorCode>? callback)
    {
        host = endpoint.Port == DefaultPort ? endpoint.Address.ToString() : endpoint.ToString();
        Prepare().Connect(endpoint, callback);
    }

    [Py]
    public void Connect(string url, Action<ErrorCode>? callback)
    {
        host = Url.TryParse(url, out var parts) ? parts.Authority : "";
        Prepare().Connect(url, callback);
    }

    [Py]
    public void Connect(string host, int port, Action<ErrorCode>? callback)
    {
        this.host = port == DefaultPort ? host : $"{host}:{port}";
        Prepare().Connect(host, port, callback);
    }

    /// <param name="timeout">How long to wait for the response. It is looked at once a second.</param>
    [Py]
    public void Request(Request request, Action<ErrorCode, Response>? handler, AnyDuration timeout)
    {
        pending.Enqueue(new(request.Header.Method == Verb.Head, SteadyClock.Nanoseconds + timeout.ToNanoseconds(), handler));
        hold ??= ScriptHold.On(this);
        timer ??= new(loop, SteadyClock.Nanoseconds + second.ToNanoseconds(), second, _ => AnswerLate(), -1);
        var added = new Fields();
        added.Set(Field.Host, host);
        added.Set(Field.UserAgent, "dido");
        if (!KeepAlive)
            added.Set(Field.Connection, "close");
        request.Send(
            Conn(),
            added,
            (error, _) =>
            {
                if (error.Failed)
                    End(error);
            }
        );
    }

    [Py]
    public void Close() => End(ErrorCode.Aborted);

    /// <summary>No script knows the client any more. With requests pending it would still be held.</summary>
    public void Dispose()
    {
        timer?.Dispose();
        conn?.Close();
        connHold?.Dispose();
        GC.SuppressFinalize(this);
    }

    private protected abstract int DefaultPort { get; }

    private protected abstract Conn CreateConn();

    /// <summary>A connection that can connect: a closed one is not used again.</summary>
    Conn Prepare() => Status() == ConnStatus.Closed ? conn = Renew() : Conn();

    Conn Renew()
    {
        connHold?.Dispose();
        parser = new();
        var made = CreateConn();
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
            var code = HttpErrors.Code(parser.Error);
            Log.Write(Level.Warn, $"{Log.Id(this)} parse error, ec:{code}, msg:{parser.Reason}, strm:{data}");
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
        if (!pending.TryDequeue(out var request))
            return;
        // On its own, so that a handler that raises cannot stop the ones behind it.
        loop.Post(() => request.Answer(default, response));
        Settle();
    }

    void AnswerLate()
    {
        long now = SteadyClock.Nanoseconds;
        foreach (var request in pending.Where(request => !request.Answered && request.Deadline <= now).ToList())
            loop.Post(() => request.Answer(HttpErrors.Code(ClientError.Timeout), new(Http.Status.RequestTimeout)));
    }

    /// <summary>Closes the connection and tells every pending request why.</summary>
    internal void End(ErrorCode error)
    {
        conn?.Close();
        while (pending.TryDequeue(out var request))
        {
            var response = new Response(Http.Status.Unknown);
            response.Body.Set(error.ToString());
            loop.Post(() => request.Answer(error, response));
        }
        Settle();
    }

    /// <summary>With nothing pending, neither the timer nor this object has to go on.</summary>
    void Settle()
    {
        if (pending.Count > 0)
            return;
        timer?.Dispose();
        timer = null;
        hold?.Dispose();
        hold = null;
    }
}

/// <summary>A request that waits for its response.</summary>
sealed class PendingRequest(bool isHead, long deadline, Action<ErrorCode, Response>? handler)
{
    public bool IsHead => isHead;

    /// <summary>On the steady clock.</summary>
    public long Deadline => deadline;

    public bool Answered { get; private set; }

    /// <summary>Calls the handler, the first time.</summary>
    public void Answer(ErrorCode error, Response response)
    {
        if (Answered)
            return;
        Answered = true;
        handler.Finish(error, response);
    }
}

[PyType("dido.http.Client", Doc = "A keep-alive HTTP client.")]
public sealed partial class HttpClient : Client
{
    readonly _IOContext loop;

    [Py]
    public HttpClient(IOContext ioc)
        : this((_IOContext)ioc) { }

    internal HttpClient(_IOContext loop)
        : base(loop) => this.loop = loop;

    private protected override int DefaultPort => 80;

    private protected override Conn CreateConn() => new TcpConn(loop);
}
