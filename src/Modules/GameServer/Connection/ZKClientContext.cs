using Modules.GameServer.Protocol;

namespace Modules.GameServer.Connection;

/// <summary>
/// One player's connection to the game server: it connects, exchanges keys, logs in, exchanges messages, and resumes the
/// session when the connection is lost. <see cref="Run"/> takes it one step further without ever waiting; everything that
/// happens is told from inside that call.
/// </summary>
sealed partial class ZKClientContext
{
    const long Second = 1000;

    readonly ZKClientOptions options;
    readonly IConnectionEvents events;
    readonly ConnectionLog log;
    readonly TimeProvider time;
    readonly long createdStamp;
    readonly long createdAt;
    readonly Requests requests = new();
    readonly HostConnector connector;
    ServerLink? link;
    HostAnswer server;

    bool running;

    /// <summary>The present connection continues a session.</summary>
    bool resuming;

    /// <summary>How often in a row the session has been tried to resume.</summary>
    int attempts;
    long earliestStart;

    // Milliseconds on the clock of Now.
    long startedAt;
    long connectedAt;
    long negotiatedAt;
    long lastHeartbeat;
    long lastReceive;
    int lastRoundTrip;

    Session session = Session.None;

    /// <param name="options">Must be without fault.</param>
    public ZKClientContext(ZKClientOptions options, IConnectionEvents events, TimeProvider time)
    {
        (this.options, this.events, this.time) = (options, events, time);
        log = new(events);
        connector = new(options, log);
        (createdStamp, createdAt) = (time.GetTimestamp(), time.GetUtcNow().ToUnixTimeMilliseconds());
    }

    public ZKClientState State { get; private set; }

    /// <summary>The time of day in milliseconds as it was at the start, going on evenly whatever the system's clock does.</summary>
    long Now => createdAt + (long)time.GetElapsedTime(createdStamp).TotalMilliseconds;

    /// <summary>Begins to connect.</summary>
    public void Start()
    {
        queued = false;
        startedAt = Now;
        connector.Start(startedAt);
        State = ZKClientState.Connecting;
    }

    /// <summary>Takes the connection one step further. From inside an event, and once stopped, it does nothing.</summary>
    public void Run()
    {
        if (running)
            return;
        running = true;
        try
        {
            Step();
        }
        finally
        {
            running = false;
        }
    }

    void Step()
    {
        switch (State)
        {
            case ZKClientState.Connecting:
                Connect();
                break;
            case ZKClientState.Negotiating:
                Negotiate();
                break;
            case ZKClientState.LoggingIn:
                LogIn();
                break;
            case ZKClientState.KcpInit:
                StartKcp();
                break;
            case ZKClientState.KcpConfirm:
                ConfirmKcp();
                break;
            case ZKClientState.Normal:
                Exchange();
                break;
            case ZKClientState.WaitingToReconnect:
                Reconnect();
                break;
        }
    }

    void Reconnect()
    {
        if (options.ResumeRetryCount >= 0 && attempts >= options.ResumeRetryCount)
        {
            log.Write(
                ConnectionLogLevel.Warn,
                $"max retry count reached, host: {server.Host.Name}, port: {server.Host.TcpPort}."
            );
            Fail(ZKClientError.RelayLogin);
        }
        else if (Now >= earliestStart)
        {
            attempts++;
            Start();
        }
    }

    /// <summary>Sends a game packet.</summary>
    public ZKClientError Send(ulong tag1, ulong tag2, ReadOnlySpan<byte> packet)
    {
        if (State != ZKClientState.Normal)
            return ZKClientError.NotReady;
        if (queued)
            return ZKClientError.Queued;
        return packet.IsEmpty
            ? ZKClientError.InvalidArgument
            : link!.Send(new((ushort)MessageId.GamePacketToServer, tag1, tag2, session.SessionId), packet, Now);
    }

    ZKClientError Send(MessageId id, ReadOnlySpan<byte> body)
    {
        log.Write(ConnectionLogLevel.Debug, $"send msgid:{(int)id}====");
        return link!.Send(new((ushort)id, 0, 0, session.SessionId), body, Now);
    }

    /// <summary>Ends the connection for good, with a word to the server where it knows this player.</summary>
    public void Stop()
    {
        log.Write(ConnectionLogLevel.Debug, $"In ZKClientContextStop...state:{(int)State}");
        if (State is ZKClientState.LoggingIn or ZKClientState.Normal or ZKClientState.KcpInit or ZKClientState.KcpConfirm)
        {
            Send(MessageId.LogoutReq, requests.ZKClientLogoutReq());
            link!.Flush(Now);
            // With unread data the system would break the connection off, and that can overtake the word to the server.
            link.Receive(Now);
        }
        Close();
    }

    /// <summary>Closes without a word; nothing starts this connection again.</summary>
    void Close()
    {
        ReleaseLink();
        State = ZKClientState.Stopped;
    }

    void ReleaseLink()
    {
        connector.Cancel();
        link?.Dispose();
        pendingKcp?.Dispose();
        (link, pendingKcp) = (null, null);
    }

    /// <summary>
    /// Leaves a lost connection, to try again after a time that differs from player to player, so that a server that comes
    /// back is not overrun.
    /// </summary>
    void Drop()
    {
        ReleaseLink();
        State = ZKClientState.WaitingToReconnect;
        resuming = true;
        earliestStart = Now + (1 + Random.Shared.Next(3)) * Second;
        LogEvent(2);
        events.OnDisconnect();
    }

    void Fail(ZKClientError error, int serverCode = 0)
    {
        Close();
        LogEvent(0);
        if (serverCode != 0)
            events.OnLoginFailed(resuming, serverCode, ServerResult.Text(serverCode));
        else
            events.OnLoginFailed(resuming, (int)error, error.Text());
    }

    /// <summary>
    /// A first login fails with the connection; a resumed session gets another one, unless the server is not to be trusted.
    /// </summary>
    void DropOrFail(ZKClientError error)
    {
        if (error == ZKClientError.EndOfStream)
            log.Write(ConnectionLogLevel.Warn, $"server disconnected.");
        if (resuming && error != ZKClientError.Crypto)
            Drop();
        else
            Fail(error);
    }

    void LogEvent(int type) => log.Write(ConnectionLogLevel.Debug, $"OnLoginContextEvent - event_type: {type}.");
}
