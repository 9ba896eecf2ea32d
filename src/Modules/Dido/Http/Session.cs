using System.Text;
using Engine;
using Modules.Chrono;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido.Http;

/// <summary>One connection of an HTTP server, with its requests in the order in which they came.</summary>
sealed class Session
{
    /// <summary>
    /// The size of a connection's first read buffer. Connections that fill it get a larger one, so that many idle connections take little
    /// memory.
    /// </summary>
    const int FirstReadSize = 4096;

    /// <summary>The estimated memory of an unanswered request in addition to its content: the objects by which scripts answer it.</summary>
    const int ExchangeCost = 1024;

    static readonly Fields added = Identify("Server", "dido");
    static readonly Fields addedToLast = Identify("Server", "dido", "Connection", "close");

    readonly Server server;
    readonly _IOContext loop;
    readonly Conn conn;
    readonly RequestParser parser = new();
    readonly Slice remoteAddress;
    readonly Queue<Exchange> exchanges = new();
    long exchangesCost;
    readonly Action<ErrorCode, long> sent;

    /// <summary>What has arrived and was not looked at yet. The connection reads on only when nothing is left of it.</summary>
    Slice unread;
    bool isReading = true;

    /// <summary>A request is on its way to the handler.</summary>
    bool isHandling;
    long expiry;
    long sentAtExpiry;

    /// <summary>How many responses are on their way to the peer.</summary>
    int leaving;

    /// <summary>
    /// Nothing more is read: the peer has sent its last request, or nothing that makes sense. The session closes as soon as all
    /// is answered; a connection closed earlier would take bytes with it that have not left yet.
    /// </summary>
    bool ended;

    /// <summary>The peer sends nothing any more, and may have gone altogether: that looks the same from here.</summary>
    bool peerEnded;

    /// <summary>The peer was told that no further responses come.</summary>
    bool saidClose;
    bool closed;

    public Session(Server server, _IOContext loop, Conn conn)
    {
        (this.server, this.loop, this.conn) = (server, loop, conn);
        sent = (error, _) =>
        {
            leaving--;
            if (error.Failed)
                Close();
            else
            {
                CloseIfDone();
                ReadOn();
            }
        };
        remoteAddress = conn.Remote().Address.ToString();
        conn.BufferSize = FirstReadSize;
        conn.OutlastsReading = true;
        conn.WaitsWithReading = true;
        conn.SetRecvHandler(OnReceived);
        Prolong();
    }

    public bool TakesResponses => !closed && !saidClose;

    public string Name => Endpoints.Describe(conn.Remote());

    /// <summary>The memory in bytes that the peer's requests take, from their first byte until they are answered.</summary>
    public long RequestCost => parser.Cost + exchangesCost;

    public int Unanswered => exchanges.Count(exchange => exchange.Response is null);

    public void Close()
    {
        if (closed)
            return;
        closed = true;
        // A handler that answers later still refers to the session.
        ClearExchanges();
        unread = default;
        server.Remove(this);
        conn.Close();
        conn.Dispose();
    }

    void CloseIfDone()
    {
        if (ended && leaving == 0 && exchanges.Count == 0)
            Close();
    }

    public void CloseIfIdle()
    {
        if (SteadyClock.Nanoseconds < expiry)
            return;
        // A long response may take its time as long as the peer takes it.
        bool isTaken = conn.TotalSent != sentAtExpiry;
        sentAtExpiry = conn.TotalSent;
        if (isTaken && leaving > 0 || Unanswered > 0 && !peerEnded)
            Prolong();
        else
            Close();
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
            SendFirst();
        }
        EndAfterClose();
    }

    void Prolong() => expiry = DueTimes.Later(SteadyClock.Nanoseconds, server.SessionTimeout.ToNanoseconds());

    void OnReceived(ErrorCode error, Slice data)
    {
        // A session is not idle while a long request arrives.
        if (!ended)
            Prolong();
        (isReading, unread, peerEnded) = (false, data, error.Failed);
        if (data.Size == conn.BufferSize)
            conn.BufferSize = Message.ReadSize;
        ReadOn();
    }

    /// <summary>
    /// Takes the next request out of what has arrived, or reads on. Handlers are called one by one, and not while the peer leaves too much of
    /// earlier answers: otherwise he could have the memory filled by asking and never reading.
    /// </summary>
    void ReadOn()
    {
        if (closed || isHandling || isReading || !ended && conn.Unsent > Limits.UntakenAnswers.Most)
            return;
        var rest = unread.Span;
        if (!ended && parser.Read(ref rest) is { } request)
        {
            unread = unread.Cut(unread.Size - rest.Length, unread.Size);
            Accept(request);
            return;
        }
        unread = default;
        if (parser.Error != ProtoError.OK && !ended)
        {
            ended = true;
            ErrorCode code = HttpErrors.Code(parser.Error);
            Log.Write(Level.Warn, $"{Log.Id(this)} parse error, ec:{code}, msg:{parser.Reason}, strm:{parser.Excerpt}");
        }
        if (RequestCost > 0)
            server.LimitRequests();
        if (closed)
            return;
        ended |= peerEnded;
        if (conn.Status() == ConnStatus.Closed)
            Close();
        else if (ended)
            CloseIfDone();
        else
            InviteBody();
        if (closed || peerEnded)
            return;
        // Also what comes after the end, or closing would have the system throw away what the peer has not read yet.
        isReading = true;
        conn.ReadOn();
    }

    /// <summary>Lets a peer go on that waits with the body of its request. The responses to earlier ones come first.</summary>
    void InviteBody()
    {
        if (!parser.HoldsBodyBack || exchanges.Count > 0 || ended || saidClose)
            return;
        parser.HoldsBodyBack = false;
        leaving++;
        conn.Send("HTTP/1.1 100 Continue\r\n\r\n"u8, sent);
    }

    void Accept(Request request)
    {
        request.Header.Fields.Replace("X-Remote-Addr", remoteAddress);
        var exchange = new Exchange(this, request.Header.Method == Verb.Head, parser.KeepsAlive)
        {
            Cost = ExchangeCost + parser.LastCost,
        };
        exchanges.Enqueue(exchange);
        exchangesCost += exchange.Cost;
        ended = !exchange.KeepsAlive;
        // On its own, so that a handler that raises does not stop the requests behind it.
        isHandling = true;
        loop.Post(() =>
        {
            try
            {
                Handle(request, exchange);
            }
            finally
            {
                isHandling = false;
                ReadOn();
            }
        });
    }

    void Handle(Request request, Exchange exchange)
    {
        if (server.Handler is not { } handler)
        {
            exchange.Respond(new(Status.NotFound));
            return;
        }
        try
        {
            handler(request, exchange);
        }
        catch
        {
            // Without an answer the peer would wait, and so would everything that it asks after this.
            exchange.Respond(new(Status.InternalServerError));
            throw;
        }
    }

    /// <summary>Sends what is answered at the front.</summary>
    public void SendAnswered()
    {
        Prolong();
        while (!saidClose && exchanges.TryPeek(out var first) && first.Response is not null)
            SendFirst();
        EndAfterClose();
    }

    /// <summary>What the peer has asked behind a response that says "close" is for another connection.</summary>
    void EndAfterClose()
    {
        if (!saidClose)
            return;
        ended = true;
        ClearExchanges();
    }

    void ClearExchanges()
    {
        exchanges.Clear();
        exchangesCost = 0;
    }

    /// <summary>Sends the response of the oldest exchange.</summary>
    void SendFirst()
    {
        Exchange exchange = exchanges.Dequeue();
        exchangesCost -= exchange.Cost;
        Response response = exchange.Response!;
        bool isLast = !exchange.KeepsAlive || response.Header.Result == Status.RequestTimeout || (ended && exchanges.Count == 0);
        saidClose |= isLast || response.Header.Fields.Lists(Field.Connection, "close"u8);
        leaving++;
        response.Send(conn, isLast ? addedToLast : added, sent, !exchange.IsHead);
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
