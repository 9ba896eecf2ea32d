using System.Text;
using Modules.Chrono;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido.Http;

/// <summary>One connection of an HTTP server, with its requests in the order in which they came.</summary>
sealed class Session
{
    static readonly Fields added = Identify("Server", "dido");
    static readonly Fields addedToLast = Identify("Server", "dido", "Connection", "close");

    readonly Server server;
    readonly _IOContext loop;
    readonly Conn conn;
    readonly RequestParser parser = new();
    readonly Slice remoteAddress;
    readonly Queue<Exchange> exchanges = new();
    readonly Action<ErrorCode, long> closeOnError;
    readonly Action<ErrorCode, long> closeAlways;
    long expiry;

    /// <summary>The peer has sent its last request, or nothing that makes sense.</summary>
    bool ended;

    public Session(Server server, _IOContext loop, Conn conn)
    {
        (this.server, this.loop, this.conn) = (server, loop, conn);
        closeAlways = (_, _) => Close();
        closeOnError = (error, _) =>
        {
            if (error.Failed)
                Close();
        };
        remoteAddress = conn.Remote().Address.ToString();
        conn.BufferSize = Message.ReadSize;
        conn.SetRecvHandler(OnReceived);
        Prolong();
    }

    public bool Closed { get; private set; }

    public string Name => Endpoints.Describe(conn.Remote());

    public int Unanswered => exchanges.Count(exchange => exchange.Response is null);

    public void Close()
    {
        if (Closed)
            return;
        Closed = true;
        server.Remove(this);
        conn.Close();
        conn.Dispose();
    }

    public void CloseIfIdle()
    {
        if (SteadyClock.Nanoseconds < expiry)
            return;
        if (Unanswered == 0)
            Close();
        else
            Prolong();
    }

    /// <summary>Sends what is answered, in order, and answers for those who have waited longer than this.</summary>
    public void Flush(long longestWait)
    {
        long now = SteadyClock.Nanoseconds;
        while (exchanges.TryPeek(out var first))
        {
            if (first.Response is null && longestWait >= 0 && now - first.Arrival <= longestWait)
                break;
            first.Response ??= new(Status.RequestTimeout);
            Send(exchanges.Dequeue());
        }
    }

    void Prolong() => expiry = SteadyClock.Nanoseconds + server.SessionTimeout.ToNanoseconds();

    void OnReceived(ErrorCode error, Slice data)
    {
        // A session is not idle while a long request arrives.
        Prolong();
        var rest = data.Span;
        while (!ended && parser.Read(ref rest) is { } request)
            Accept(request);
        if (parser.Error != ProtoError.OK && !ended)
        {
            ended = true;
            var code = HttpErrors.Code(parser.Error);
            Log.Write(Level.Warn, $"{Log.Id(this)} parse error, ec:{code}, msg:{parser.Reason}, strm:{data}");
            Close();
        }
        else if (error.Failed)
            Close();
        else
            InviteBody();
    }

    /// <summary>Lets a peer go on that waits with the body of its request. The responses to earlier ones come first.</summary>
    void InviteBody()
    {
        if (!parser.HoldsBodyBack || exchanges.Count > 0)
            return;
        parser.HoldsBodyBack = false;
        conn.Send("HTTP/1.1 100 Continue\r\n\r\n"u8, closeOnError);
    }

    void Accept(Request request)
    {
        request.Header.Fields.Replace("X-Remote-Addr", remoteAddress);
        var exchange = new Exchange(this, request.Header.Method == Verb.Head, parser.KeepsAlive);
        exchanges.Enqueue(exchange);
        ended = !exchange.KeepsAlive;
        // On its own, so that a handler that raises does not stop the requests behind it.
        loop.Post(() =>
        {
            if (server.Handler is { } handler)
                handler(request, exchange);
            else
                exchange.Respond(new(Status.NotFound));
        });
    }

    /// <summary>Sends what is answered at the front.</summary>
    public void SendAnswered()
    {
        Prolong();
        while (exchanges.TryPeek(out var first) && first.Response is not null)
            Send(exchanges.Dequeue());
    }

    void Send(Exchange exchange)
    {
        var response = exchange.Response!;
        bool tellsEnd = !exchange.KeepsAlive || response.Header.Result == Status.RequestTimeout;
        // A connection closed earlier would take bytes with it that have not left yet.
        response.Send(conn, tellsEnd ? addedToLast : added, exchange.KeepsAlive ? closeOnError : closeAlways, !exchange.IsHead);
        InviteBody();
    }

    static Fields Identify(params string[] namesAndValues)
    {
        var fields = new Fields();
        for (int i = 0; i < namesAndValues.Length; i += 2)
            fields.Set(namesAndValues[i], Slice.Copy(Encoding.ASCII.GetBytes(namesAndValues[i + 1])));
        return fields;
    }
}
