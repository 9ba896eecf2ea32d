using Modules.GameServer.Frames;
using Modules.GameServer.Protocol;
using Modules.GameServer.Tars;

namespace Modules.GameServer.Connection;

// The exchange of messages after the login.
sealed partial class ZKClientContext
{
    const long QueueRequestInterval = 10 * Second;

    bool queued;
    int queuePosition;
    long lastQueueRequest;

    void Exchange()
    {
        SendHeartbeatWhenDue();
        if (queued && Now - lastQueueRequest >= QueueRequestInterval)
        {
            Send(MessageId.QueueInfoReq, requests.ZKQueueInfoReq(session, queuePosition));
            lastQueueRequest = Now;
        }
        if (link!.UsesKcp && Now - kcpStartedAt < options.KcpUpdateDelay)
        {
            log.Write(ConnectionLogLevel.Debug, $"KCP UPDATE NOT MEET, return OnNormal.");
            return;
        }

        link.Flush(Now);
        if (link.Unsent > Engine.Limits.UntakenMessages.Most)
        {
            log.Write(ConnectionLogLevel.Error, $"{Engine.Limits.UntakenMessages.Refusal().Message}");
            Drop();
            return;
        }
        ZKClientError received = link.Receive(Now);
        FrameFault fault = FrameFault.None;
        while (State == ZKClientState.Normal && link.TryRead(out ServerFrame frame, out fault))
            Read(frame);
        if (State != ZKClientState.Normal)
            return;
        if (fault != FrameFault.None)
        {
            log.Write(ConnectionLogLevel.Error, $"failed to parse msg, error: {(int)fault}.");
            CloseByServer(0);
        }
        else if (received is ZKClientError.Ok or ZKClientError.NoData || link.IsBehind)
            CheckHeartbeat();
        else
        {
            log.Write(ConnectionLogLevel.Warn, $"server disconnected.");
            Drop();
        }
    }

    void Read(ServerFrame frame)
    {
        lastReceive = Now;
        var id = (MessageId)frame.Header.MessageId;
        switch (id)
        {
            case MessageId.HeartbeatRsp:
                log.Write(ConnectionLogLevel.Debug, $"IN ZK_SC_MSG_HEARTBEAT");
                ReadHeartbeat(frame.Body);
                break;
            case MessageId.CloseNotify:
                log.Write(ConnectionLogLevel.Debug, $"IN ZK_SC_MSG_CLOSE_NOTIFY");
                TarsReader notify = new Envelope(frame.Body).Payload;
                int reason = notify.Int32(0, optional: true);
                if (notify.IsBroken)
                    log.Write(ConnectionLogLevel.Error, $"failed to parse ZKClientCloseNotify.");
                CloseByServer(reason);
                break;
            case MessageId.QueueInfoNotify when queued:
                ReadQueueNews(frame.Body);
                break;
            case var _ when queued:
                log.Write(ConnectionLogLevel.Warn, $"unexpected cmd:{(int)id}");
                break;
            case MessageId.GamePacketToClient:
                events.OnMessage(frame.Body);
                break;
            case MessageId.LoginRsp:
                log.Write(ConnectionLogLevel.Warn, $"unexpected login response.");
                break;
            case MessageId.RelayLoginRsp:
                log.Write(ConnectionLogLevel.Warn, $"unexpected relay login response.");
                break;
            case MessageId.QueueInfoNotify:
                log.Write(ConnectionLogLevel.Warn, $"unexpected queue info notification.");
                break;
            default:
                log.Write(ConnectionLogLevel.Error, $"unknown msg: {(int)id}, ignored.");
                break;
        }
    }

    /// <summary>
    /// Closes the connection and reports that the server has closed the session. A stream that cannot be read any further is
    /// handled in the same way.
    /// </summary>
    void CloseByServer(int reason)
    {
        Close();
        LogEvent(3);
        events.OnClose(reason);
    }

    void ReadQueueNews(ReadOnlySpan<byte> body)
    {
        var news = new ZKQueueInfoNotify(new Envelope(body).Payload);
        if (news.IsBroken)
        {
            log.Write(ConnectionLogLevel.Error, $"failed to parse ZKQueueInfoNotify.");
            Fail(ZKClientError.IllegalMessage);
            return;
        }
        if (news.IsReady)
        {
            log.Write(ConnectionLogLevel.Debug, $"queue ready, enter game.");
            (queued, queuePosition) = (false, 0);
        }
        else if (news.Position > 0)
            queuePosition = news.Position;
        LogEvent(1);
        events.OnQueueNotify(queuePosition, news.Value);
    }

    void SendHeartbeatWhenDue()
    {
        long now = Now;
        if (now - lastHeartbeat < options.HeartbeatInterval * Second)
            return;
        if (Send(MessageId.HeartbeatReq, requests.ZKHeartbeatReq(now, lastRoundTrip)) == ZKClientError.Ok)
            lastHeartbeat = now;
    }

    void ReadHeartbeat(ReadOnlySpan<byte> body)
    {
        TarsReader response = new Envelope(body).Payload;
        long sent = response.Int64(1, optional: true);
        if (response.IsBroken)
            log.Write(ConnectionLogLevel.Error, $"failed to parse ZKHeartbeatRsp.");
        else
            lastRoundTrip = (int)(Now - sent);
    }

    /// <summary>
    /// Drops the connection if the server has been silent for two heartbeats. After a pause of the client, such as a long loading
    /// time, the server first gets the time to respond to a new heartbeat.
    /// </summary>
    void CheckHeartbeat()
    {
        long sinceHeartbeat = Now - lastHeartbeat;
        long patience = (2L * options.HeartbeatInterval + 1) * Second;
        if (sinceHeartbeat < Second || sinceHeartbeat > options.HeartbeatInterval * Second || Now - lastReceive < patience)
            return;
        log.Write(ConnectionLogLevel.Debug, $"server does not respond for a long time. last_ttl:{lastRoundTrip}");
        Drop();
    }
}
