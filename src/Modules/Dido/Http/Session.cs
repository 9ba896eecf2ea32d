using System.Text;
using Engine;
using Modules.Chrono;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido.Http;

/// <summary>A connection of an HTTP server and its requests, in the order of their arrival.</summary>
sealed class Session
{
    /// <summary>
    /// The size in bytes of a connection's first read buffer. Connections that fill it get a larger one, so that many idle
    /// connections use little memory.
    /// </summary>
    const int FirstReadSize = 4096;

    /// <summary>
    /// The estimated memory in bytes that an unanswered request uses in addition to its content, for the objects with which
    /// scripts answer it.
    /// </summary>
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

    /// <summary>The received bytes that have not been parsed yet. The next read starts only when none are left.</summary>
    Slice unread;
    bool isReading = true;

    /// <summary>Whether a request has been passed to the handler and its call has not returned yet.</summary>
    bool isHandling;
    long expiry;
    long sentAtExpiry;

    /// <summary>The number of responses that have not been sent completely.</summary>
    int leaving;

    /// <summary>
    /// Whether no further requests are accepted, because the peer has sent its last request or invalid data. The session closes
    /// as soon as all requests are answered. Closing the connection earlier would discard unsent bytes.
    /// </summary>
    bool ended;

    /// <summary>
    /// Whether the peer has stopped sending. It may also have closed the connection completely: the two cases cannot be
    /// distinguished.
    /// </summary>
    bool peerEnded;

    /// <summary>Whether the peer has been told that no further responses follow.</summary>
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

    /// <summary>Gets the memory in bytes that the peer's requests use, from their first byte until they are answered.</summary>
    public long RequestCost => parser.Cost + exchangesCost;

    public int Unanswered => exchanges.Count(exchange => exchange.Response is null);

    public void Close()
    {
        if (closed)
            return;
        closed = true;
        // Release the requests, because a handler that answers later still refers to the session.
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
        // A long response may take any time, as long as the peer continues to receive it.
        bool isTaken = conn.TotalSent != sentAtExpiry;
        sentAtExpiry = conn.TotalSent;
        if (isTaken && leaving > 0 || Unanswered > 0 && !peerEnded)
            Prolong();
        else
            Close();
    }

    /// <summary>
    /// Sends the available responses in order. Requests that have waited longer than <paramref name="longestWait"/> nanoseconds
    /// are answered with a time-out; if the value is negative, all are.
    /// </summary>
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
        // A session that receives a long request is not idle.
        if (!ended)
            Prolong();
        (isReading, unread, peerEnded) = (false, data, error.Failed);
        if (data.Size == conn.BufferSize)
            conn.BufferSize = Message.ReadSize;
        ReadOn();
    }

    /// <summary>
    /// Parses the next request from the received bytes, or starts the next read. Handlers are called one at a time, and not while
    /// too many bytes of earlier responses are unsent. Otherwise a peer that sends requests without reading the responses could
    /// exhaust the memory.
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
        // Also read data that arrives after the last request. Closing a socket with unread data resets the connection, and the
        // peer would lose responses that it has not read yet.
        isReading = true;
        conn.ReadOn();
    }

    /// <summary>Sends the status "100 Continue" if the peer waits for it and all earlier requests are answered.</summary>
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
        // Run the handler as a separate task, so that an exception does not affect the following requests.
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
            // Without a response, the peer would wait forever for this request and all that follow it.
            exchange.Respond(new(Status.InternalServerError));
            throw;
        }
    }

    /// <summary>Sends the responses at the front of the queue that are available.</summary>
    public void SendAnswered()
    {
        Prolong();
        while (!saidClose && exchanges.TryPeek(out var first) && first.Response is not null)
            SendFirst();
        EndAfterClose();
    }

    /// <summary>
    /// Discards the remaining requests after a response with "Connection: close". The peer must repeat them on another
    /// connection.
    /// </summary>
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

    /// <summary>Sends the response to the oldest request.</summary>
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
