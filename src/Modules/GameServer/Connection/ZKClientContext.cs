using Modules.GameServer.Protocol;

namespace Modules.GameServer.Connection;

/// <summary>
/// A player's connection to the game server. It connects, exchanges keys, logs in, exchanges messages, and resumes the session
/// after a lost connection. <see cref="Run"/> performs the next step without blocking and raises all events.
/// </summary>
sealed partial class ZKClientContext
{
    const long Second = 1000;

    readonly ZKClientOptions options;
    readonly IConnectionEvents events;
    readonly ConnectionLog log;
    readonly TimeProvider time;
    readonly long creationTimestamp;
    readonly long creationTime;
    readonly Requests requests = new();
    readonly HostConnector connector;
    ServerLink? link;
    HostConnectResult server;

    bool isRunning;

    /// <summary>Whether the current connection resumes a session.</summary>
    bool isResuming;

    /// <summary>The number of consecutive attempts to resume the session.</summary>
    int resumeAttempts;
    long nextAttemptTime;

    // Times in milliseconds, as returned by Now.
    long startTime;
    long connectTime;
    long negotiationEndTime;
    long lastHeartbeatTime;
    long lastReceiveTime;
    int lastRoundTrip;

    Session session = Session.None;

    /// <param name="options">The settings. They must be valid; see <see cref="ZKClientOptions.GetValidationError"/>.</param>
    public ZKClientContext(ZKClientOptions options, IConnectionEvents events, TimeProvider time)
    {
        (this.options, this.events, this.time) = (options, events, time);
        log = new(events);
        connector = new(options, log);
        (creationTimestamp, creationTime) = (time.GetTimestamp(), time.GetUtcNow().ToUnixTimeMilliseconds());
    }

    public ZKClientState State { get; private set; }

    /// <summary>
    /// Gets the Unix time in milliseconds. The system clock is read only once, so that later changes of the clock have no effect.
    /// </summary>
    long Now => creationTime + (long)time.GetElapsedTime(creationTimestamp).TotalMilliseconds;

    /// <summary>Starts to connect.</summary>
    public void Start()
    {
        isQueued = false;
        startTime = Now;
        connector.Start(startTime);
        State = ZKClientState.Connecting;
    }

    /// <summary>
    /// Performs the next step of the connection. Does nothing if it is called from an event or after the connection was stopped.
    /// </summary>
    public void Run()
    {
        if (isRunning)
            return;
        isRunning = true;
        try
        {
            Step();
        }
        finally
        {
            isRunning = false;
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
                ExchangeMessages();
                break;
            case ZKClientState.WaitingToReconnect:
                Reconnect();
                break;
        }
    }

    void Reconnect()
    {
        if (options.ResumeRetryCount >= 0 && resumeAttempts >= options.ResumeRetryCount)
        {
            log.Write(
                ConnectionLogLevel.Warn,
                $"max retry count reached, host: {server.Host.Name}, port: {server.Host.TcpPort}."
            );
            Fail(ZKClientError.RelayLogin);
        }
        else if (Now >= nextAttemptTime)
        {
            resumeAttempts++;
            Start();
        }
    }

    /// <summary>
    /// Sends a game packet. Returns an error before the login is complete and while the player is in the server's queue.
    /// </summary>
    public ZKClientError Send(ulong tag1, ulong tag2, ReadOnlySpan<byte> packet)
    {
        if (State != ZKClientState.Normal)
            return ZKClientError.NotReady;
        if (isQueued)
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

    /// <summary>Closes the connection permanently. If the login has been sent, the server is notified.</summary>
    public void Stop()
    {
        log.Write(ConnectionLogLevel.Debug, $"In ZKClientContextStop...state:{(int)State}");
        if (State is ZKClientState.LoggingIn or ZKClientState.Normal or ZKClientState.KcpInit or ZKClientState.KcpConfirm)
        {
            Send(MessageId.LogoutReq, requests.ZKClientLogoutReq());
            link!.Flush(Now);
            // Closing a socket with unread data resets the connection, and the notification could get lost.
            link.Receive(Now);
        }
        Close();
    }

    /// <summary>Closes the connection permanently without notifying the server.</summary>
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
    /// Leaves a lost connection and schedules a new attempt. The delay is random, so that a server that has restarted is not
    /// overloaded by all players at once.
    /// </summary>
    void DropConnection()
    {
        ReleaseLink();
        State = ZKClientState.WaitingToReconnect;
        isResuming = true;
        nextAttemptTime = Now + (1 + Random.Shared.Next(3)) * Second;
        LogEvent(2);
        events.OnDisconnect();
    }

    void Fail(ZKClientError error, int serverCode = 0)
    {
        Close();
        LogEvent(0);
        if (serverCode != 0)
            events.OnLoginFailed(isResuming, serverCode, ServerResult.GetMessage(serverCode));
        else
            events.OnLoginFailed(isResuming, (int)error, error.GetMessage());
    }

    /// <summary>
    /// Handles a lost connection. A first login fails. A resumed session gets another attempt, unless the encryption has failed.
    /// </summary>
    void DropOrFail(ZKClientError error)
    {
        if (error == ZKClientError.EndOfStream)
            log.Write(ConnectionLogLevel.Warn, $"server disconnected.");
        if (isResuming && error != ZKClientError.Crypto)
            DropConnection();
        else
            Fail(error);
    }

    void LogEvent(int type) => log.Write(ConnectionLogLevel.Debug, $"OnLoginContextEvent - event_type: {type}.");
}
