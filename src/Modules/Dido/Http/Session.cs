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
    const int InitialReadBufferSize = 4096;

    /// <summary>
    /// The estimated memory in bytes that an unanswered request uses in addition to its content, for the objects with which
    /// scripts answer it.
    /// </summary>
    const int ExchangeOverhead = 1024;

    static readonly Fields defaultFields = CreateFields("Server", "dido");
    static readonly Fields closingFields = CreateFields("Server", "dido", "Connection", "close");

    readonly Server server;
    readonly _IOContext loop;
    readonly Conn conn;
    readonly RequestParser parser = new();
    readonly Slice remoteAddress;
    readonly Queue<Exchange> exchanges = new();
    long exchangeMemoryCost;
    readonly Action<ErrorCode, long> sendCallback;

    /// <summary>The received bytes that have not been parsed yet. The next read starts only when none are left.</summary>
    Slice unreadData;
    bool isReading = true;

    /// <summary>Whether a call of the request handler is scheduled or running.</summary>
    bool isHandling;
    long expirationTime;
    long lastTotalSent;

    /// <summary>The number of responses that have not been sent completely.</summary>
    int pendingResponses;

    /// <summary>
    /// Whether no further requests are accepted, because the peer has sent its last request or invalid data, or because the
    /// server has announced the end of the connection. The session closes as soon as all requests are answered. Closing the
    /// connection earlier would discard unsent bytes.
    /// </summary>
    bool isDraining;

    /// <summary>
    /// Whether the peer has stopped sending. It may also have closed the connection completely: the two cases cannot be
    /// distinguished.
    /// </summary>
    bool hasPeerStoppedSending;

    /// <summary>Whether the peer has been told that no further responses follow.</summary>
    bool isCloseAnnounced;
    bool isClosed;

    public Session(Server server, _IOContext loop, Conn conn)
    {
        (this.server, this.loop, this.conn) = (server, loop, conn);
        sendCallback = (error, _) =>
        {
            pendingResponses--;
            if (error.Failed)
                Close();
            else
            {
                CloseIfDone();
                ContinueReading();
            }
        };
        remoteAddress = conn.Remote().Address.ToString();
        conn.BufferSize = InitialReadBufferSize;
        conn.AllowsHalfOpen = true;
        conn.PausesAfterRead = true;
        conn.SetRecvHandler(OnReceived);
        ExtendExpiration();
    }

    public bool AcceptsResponses => !isClosed && !isCloseAnnounced;

    public string Name => Endpoints.Describe(conn.Remote());

    /// <summary>Gets the memory in bytes that the peer's requests use, from their first byte until they are answered.</summary>
    public long RequestMemoryCost => parser.MemoryCost + exchangeMemoryCost;

    public int UnansweredCount => exchanges.Count(exchange => exchange.Response is null);

    public void Close()
    {
        if (isClosed)
            return;
        isClosed = true;
        // Release the requests, because a handler that answers later still refers to the session.
        ClearExchanges();
        unreadData = default;
        server.Remove(this);
        conn.Close();
        conn.Dispose();
    }

    void CloseIfDone()
    {
        if (isDraining && pendingResponses == 0 && exchanges.Count == 0)
            Close();
    }

    public void CloseIfIdle()
    {
        if (SteadyClock.Nanoseconds < expirationTime)
            return;
        // A long response may take any time, as long as the peer continues to receive it.
        bool isPeerReceiving = conn.TotalSent != lastTotalSent;
        lastTotalSent = conn.TotalSent;
        if (isPeerReceiving && pendingResponses > 0 || UnansweredCount > 0 && !hasPeerStoppedSending)
            ExtendExpiration();
        else
            Close();
    }

    /// <summary>
    /// Sends the available responses in order. Requests that have waited longer than <paramref name="maxWait"/> nanoseconds are
    /// answered with status 408. A negative value includes all unanswered requests. After a status 408, the remaining requests
    /// are discarded and the session ends.
    /// </summary>
    public void Flush(long maxWait)
    {
        long now = SteadyClock.Nanoseconds;
        while (exchanges.TryPeek(out var exchange))
        {
            if (exchange.Response is null && maxWait >= 0 && now - exchange.ArrivalTime <= maxWait)
                break;
            exchange.Response ??= new(Status.RequestTimeout);
            SendNextResponse();
        }
        DiscardAfterClose();
    }

    void ExtendExpiration() =>
        expirationTime = Recurrence.AddClamped(SteadyClock.Nanoseconds, server.SessionTimeout.ToNanoseconds());

    void OnReceived(ErrorCode error, Slice data)
    {
        // A session that receives a long request is not idle.
        if (!isDraining)
            ExtendExpiration();
        (isReading, unreadData, hasPeerStoppedSending) = (false, data, error.Failed);
        if (data.Size == conn.BufferSize)
            conn.BufferSize = Message.ReadBufferSize;
        ContinueReading();
    }

    /// <summary>
    /// Parses the next request from the received bytes, or starts the next read. Handlers are called one at a time, and not while
    /// too many bytes of earlier responses are unsent. Otherwise a peer that sends requests without reading the responses could
    /// exhaust the memory.
    /// </summary>
    void ContinueReading()
    {
        if (isClosed || isHandling || isReading || !isDraining && conn.UnsentBytes > Limits.UnreceivedResponses.Maximum)
            return;
        var remaining = unreadData.Span;
        if (!isDraining && parser.Read(ref remaining) is { } request)
        {
            unreadData = unreadData.GetRange(unreadData.Size - remaining.Length, unreadData.Size);
            AcceptRequest(request);
            return;
        }
        unreadData = default;
        if (parser.Error != ProtoError.OK && !isDraining)
        {
            isDraining = true;
            ErrorCode code = HttpErrors.ToErrorCode(parser.Error);
            Log.Write(Level.Warn, $"{Log.GetId(this)} parse error, ec:{code}, msg:{parser.Reason}, strm:{parser.Excerpt}");
        }
        if (RequestMemoryCost > 0)
            server.LimitRequests();
        if (isClosed)
            return;
        isDraining |= hasPeerStoppedSending;
        if (conn.Status() == ConnStatus.Closed)
            Close();
        else if (isDraining)
            CloseIfDone();
        else
            SendContinue();
        if (isClosed || hasPeerStoppedSending)
            return;
        // Also read data that arrives after the last request. Closing a socket with unread data resets the connection, and the
        // peer would lose responses that it has not read yet.
        isReading = true;
        conn.ResumeReading();
    }

    /// <summary>Sends the status "100 Continue" if the peer waits for it and all earlier requests are answered.</summary>
    void SendContinue()
    {
        if (!parser.IsWaitingForContinue || exchanges.Count > 0 || isDraining || isCloseAnnounced)
            return;
        parser.IsWaitingForContinue = false;
        pendingResponses++;
        conn.Send("HTTP/1.1 100 Continue\r\n\r\n"u8, sendCallback);
    }

    void AcceptRequest(Request request)
    {
        request.Header.Fields.SetUnregistered("X-Remote-Addr", remoteAddress);
        var exchange = new Exchange(this, request.Header.Method == Verb.Head, parser.KeepsAlive)
        {
            MemoryCost = ExchangeOverhead + parser.LastMemoryCost,
        };
        exchanges.Enqueue(exchange);
        exchangeMemoryCost += exchange.MemoryCost;
        isDraining = !exchange.KeepsAlive;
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
                ContinueReading();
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

    /// <summary>Sends the available responses up to the first unanswered request.</summary>
    public void SendAvailableResponses()
    {
        ExtendExpiration();
        while (!isCloseAnnounced && exchanges.TryPeek(out var exchange) && exchange.Response is not null)
            SendNextResponse();
        DiscardAfterClose();
    }

    /// <summary>
    /// Discards the remaining requests after a response with "Connection: close". The peer must repeat them on another
    /// connection.
    /// </summary>
    void DiscardAfterClose()
    {
        if (!isCloseAnnounced)
            return;
        isDraining = true;
        ClearExchanges();
    }

    void ClearExchanges()
    {
        exchanges.Clear();
        exchangeMemoryCost = 0;
    }

    /// <summary>Sends the response to the oldest request.</summary>
    void SendNextResponse()
    {
        Exchange exchange = exchanges.Dequeue();
        exchangeMemoryCost -= exchange.MemoryCost;
        Response response = exchange.Response!;
        bool isLast =
            !exchange.KeepsAlive || response.Header.Result == Status.RequestTimeout || (isDraining && exchanges.Count == 0);
        isCloseAnnounced |= isLast || response.Header.Fields.ListContains(Field.Connection, "close"u8);
        pendingResponses++;
        response.Send(conn, isLast ? closingFields : defaultFields, sendCallback, !exchange.IsHead);
        SendContinue();
    }

    static Fields CreateFields(params string[] namesAndValues)
    {
        var fields = new Fields();
        for (int i = 0; i < namesAndValues.Length; i += 2)
            fields.Set(namesAndValues[i], Slice.Copy(Encoding.ASCII.GetBytes(namesAndValues[i + 1])));
        return fields;
    }
}
