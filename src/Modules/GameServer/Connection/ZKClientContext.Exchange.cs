/*
 * Runs one update of a logged-in session, in which the server may still hold the client in a
 * queue. ExchangeMessages first sends what is due, then flushes and reads the link and passes each
 * frame to ProcessMessage, which updates the queue and heartbeat state or raises events. Only
 * after the frames are handled does it judge errors, a lost connection or a silent server. The
 * times are compared with Now, so nothing happens between updates.
 */
using Modules.GameServer.Frames;
using Modules.GameServer.Protocol;
using Modules.GameServer.Tars;

namespace Modules.GameServer.Connection;

// The exchange of messages after the login.
sealed partial class ZKClientContext
{
    const long QueueRequestInterval = 10 * Second;

    bool isQueued;
    /// <summary>
    /// The last positive position the server reported. It is sent back with each queue request and
    /// reset to 0 when the queue is ready.
    /// </summary>
    int queuePosition;
    long lastQueueRequestTime;

    /// <summary>
    /// Requires an open link. The order matters: sending comes before the silence check, which
    /// relies on a fresh heartbeat time.
    /// </summary>
    void ExchangeMessages()
    {
        SendHeartbeatWhenDue();
        if (isQueued && Now - lastQueueRequestTime >= QueueRequestInterval)
        {
            Send(MessageId.QueueInfoReq, requests.ZKQueueInfoReq(session, queuePosition));
            lastQueueRequestTime = Now;
        }
        // During this delay the update neither flushes nor reads, but the heartbeat and queue
        // requests above still go out.
        if (link!.UsesKcp && Now - kcpStartTime < options.KcpUpdateDelay)
        {
            log.Write(ConnectionLogLevel.Debug, $"KCP UPDATE NOT MEET, return OnNormal.");
            return;
        }

        link.Flush(Now);
        // Checked after the flush, so only data that the link could not get rid of counts.
        if (link.UnsentBytes > Engine.Limits.UnreceivedMessages.Maximum)
        {
            log.Write(ConnectionLogLevel.Error, $"{Engine.Limits.UnreceivedMessages.CreateException().Message}");
            DropConnection();
            return;
        }
        // The result is kept until the loop is done, so messages that arrived before the
        // connection ended are still delivered.
        ZKClientError receiveResult = link.Receive(Now);
        FrameError frameError = FrameError.None;
        // The state is checked before each frame, because handling one, such as a close
        // notification, can end the session.
        while (State == ZKClientState.Normal && link.TryRead(out ServerFrame frame, out frameError))
            ProcessMessage(frame);
        if (State != ZKClientState.Normal)
            return;
        if (frameError != FrameError.None)
        {
            log.Write(ConnectionLogLevel.Error, $"failed to parse msg, error: {(int)frameError}.");
            CloseByServer(0);
        }
        else if (receiveResult is ZKClientError.Ok or ZKClientError.NoData || link.HasBacklog)
            CheckHeartbeat();
        else
        {
            log.Write(ConnectionLogLevel.Warn, $"server disconnected.");
            DropConnection();
        }
    }

    void ProcessMessage(ServerFrame frame)
    {
        // Even a message that is ignored below proves that the server is alive.
        lastReceiveTime = Now;
        var id = (MessageId)frame.Header.MessageId;
        switch (id)
        {
            case MessageId.HeartbeatRsp:
                log.Write(ConnectionLogLevel.Debug, $"IN ZK_SC_MSG_HEARTBEAT");
                ReadHeartbeat(frame.Body);
                break;
            case MessageId.CloseNotify:
                log.Write(ConnectionLogLevel.Debug, $"IN ZK_SC_MSG_CLOSE_NOTIFY");
                TarsReader notification = new Envelope(frame.Body).Payload;
                int reason = notification.ReadInt32(0, optional: true);
                if (notification.IsBroken)
                    log.Write(ConnectionLogLevel.Error, $"failed to parse ZKClientCloseNotify.");
                CloseByServer(reason);
                break;
            case MessageId.QueueInfoNotify when isQueued:
                ReadQueueNotification(frame.Body);
                break;
            // Catches everything else while queued, game packets included, so the cases below
            // apply only outside the queue.
            case var _ when isQueued:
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

    void ReadQueueNotification(ReadOnlySpan<byte> body)
    {
        var notification = new ZKQueueInfoNotify(new Envelope(body).Payload);
        if (notification.IsBroken)
        {
            log.Write(ConnectionLogLevel.Error, $"failed to parse ZKQueueInfoNotify.");
            Fail(ZKClientError.IllegalMessage);
            return;
        }
        if (notification.IsReady)
        {
            log.Write(ConnectionLogLevel.Debug, $"queue ready, enter game.");
            (isQueued, queuePosition) = (false, 0);
        }
        else if (notification.Position > 0)
            queuePosition = notification.Position;
        // Reached for each readable notification. If the position was 12 and the server sends 0
        // without being ready, 12 is reported again.
        LogEvent(1);
        events.OnQueueNotify(queuePosition, notification.Value);
    }

    void SendHeartbeatWhenDue()
    {
        long now = Now;
        if (now - lastHeartbeatTime < options.HeartbeatInterval * Second)
            return;
        // The time advances only after a successful send, so a failed heartbeat is retried at the
        // next update.
        if (Send(MessageId.HeartbeatReq, requests.ZKHeartbeatReq(now, lastRoundTrip)) == ZKClientError.Ok)
            lastHeartbeatTime = now;
    }

    void ReadHeartbeat(ReadOnlySpan<byte> body)
    {
        TarsReader response = new Envelope(body).Payload;
        long sendTime = response.ReadInt64(1, optional: true);
        if (response.IsBroken)
            log.Write(ConnectionLogLevel.Error, $"failed to parse ZKHeartbeatRsp.");
        else
            lastRoundTrip = (int)(Now - sendTime);
    }

    /// <summary>
    /// Drops the connection if the server has been silent for more than two heartbeat intervals. After a pause of the client,
    /// such as a long loading time, the server first gets the time to respond to a new heartbeat.
    /// </summary>
    void CheckHeartbeat()
    {
        long sinceHeartbeat = Now - lastHeartbeatTime;
        long timeout = (2L * options.HeartbeatInterval + 1) * Second;
        // With an interval of 5, the timeout is 11 seconds. If the last message came at 0 and
        // heartbeats left at 5 and 10, the check at 10 is skipped, and the one at 11 drops the
        // connection. An overdue heartbeat also skips the check, since the server had nothing
        // recent to answer.
        if (sinceHeartbeat < Second || sinceHeartbeat > options.HeartbeatInterval * Second || Now - lastReceiveTime < timeout)
            return;
        log.Write(ConnectionLogLevel.Debug, $"server does not respond for a long time. last_ttl:{lastRoundTrip}");
        DropConnection();
    }
}
