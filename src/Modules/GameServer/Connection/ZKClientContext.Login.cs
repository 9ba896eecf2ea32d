/*
 * Takes a connection from the first socket to the completed login, one non-blocking step per Run.
 * Connect polls the connector and, if configured, waits for a proxy; Negotiate exchanges keys and
 * sends the login; LogIn reads messages until the response arrives. ReadLoginResponse then stores
 * the session and either prepares the switch to KCP or calls EnterGame. Steps that wait share
 * lastReceiveTime, which is restarted at each stage so that each gets the full time-out. Most lost
 * connections go through DropOrFail, which retries only a resumed session, while refusals by the
 * server go to Fail.
 */
using System.Text;
using Modules.GameServer.Frames;
using Modules.GameServer.Protocol;

namespace Modules.GameServer.Connection;

// The steps from the connection to the completed login.
sealed partial class ZKClientContext
{
    const int ProxyPreambleSize = 64;
    const int MaxTicketLength = 127;
    const int MaxLogIdLength = 63;

    static ReadOnlySpan<byte> ProxyMagic => [0xC0, 0xDE, 0xFE, 0xED];

    void Connect()
    {
        // State stays Connecting while the proxy is awaited, so an existing link is what tells
        // this second phase from the first.
        if (link is not null)
        {
            WaitForProxy();
            return;
        }
        ZKClientError error = connector.Poll(Now, out HostConnectResult result);
        if (error == ZKClientError.NoData)
            return;
        if (error != ZKClientError.Ok)
        {
            DropOrFail(error);
            return;
        }
        server = result;
        link = new(result.Socket!, options, log);
        lastReceiveTime = Now;
        // After a successful send nothing else happens here; the next Run finds the link and calls
        // WaitForProxy.
        if (options.ProxyAppId is null)
            StartNegotiating();
        else if (SendProxyPreamble(options.ProxyAppId) is not ZKClientError.Ok and var proxyError)
            DropOrFail(proxyError);
    }

    ZKClientError SendProxyPreamble(string appId)
    {
        Span<byte> preamble = stackalloc byte[ProxyPreambleSize];
        // The whole block is sent whatever the length of the ID, so the unused rest must be zero.
        // A 10-byte ID after the 4-byte magic leaves 50 zero bytes.
        preamble.Clear();
        ProxyMagic.CopyTo(preamble);
        Encoding.UTF8.GetBytes(appId, preamble[ProxyMagic.Length..]);
        return link!.SendRaw(preamble);
    }

    /// <summary>
    /// Waits for the response of the proxy: a single byte, which is 0 if the connection to the server has been established.
    /// </summary>
    void WaitForProxy()
    {
        ZKClientError receiveResult = link!.Receive(Now);
        // While the link has a backlog, a receive error is passed over and only the time-out can
        // end the attempt.
        if (!link.TryReadByte(out byte response))
            CheckTimeout(link.HasBacklog ? ZKClientError.Ok : receiveResult);
        else if (response != 0)
            Fail(isResuming ? ZKClientError.RelayLogin : ZKClientError.Login, response);
        else
            StartNegotiating();
    }

    void StartNegotiating()
    {
        if (link!.StartNegotiating() is not ZKClientError.Ok and var error)
        {
            DropOrFail(error);
            return;
        }
        // connectTime is taken here rather than when the socket opens, so the connect duration in
        // the statistics includes the wait for the proxy.
        connectTime = lastHeartbeatTime = lastReceiveTime = Now;
        State = ZKClientState.Negotiating;
    }

    void Negotiate()
    {
        ZKClientError receiveResult = link!.Receive(Now);
        // Runs even if receiving failed, so that bytes which came before the loss still count. The
        // receive result matters only if the exchange needs more data.
        ZKClientError error = link.Negotiate();
        if (error == ZKClientError.NoData)
        {
            CheckTimeout(receiveResult);
            return;
        }
        // The login goes out in the same step that completes the key exchange. A failure to send
        // it is handled like a failed exchange.
        if (error == ZKClientError.Ok)
            error = SendLogin();
        if (error != ZKClientError.Ok)
        {
            DropOrFail(error);
            return;
        }
        negotiationEndTime = lastReceiveTime = Now;
        State = ZKClientState.LoggingIn;
    }

    ZKClientError SendLogin()
    {
        if (!isResuming)
        {
            log.Write(ConnectionLogLevel.Debug, $"start logging in.");
            return Send(MessageId.LoginReq, requests.ZKClientLoginReq(options.Credentials, options.GameServerId));
        }
        log.Write(
            ConnectionLogLevel.Debug,
            $"start relay logging in, uid: {session.UserId}, session: {session.SessionId}, ticket: ***."
        );
        // The session comes from an earlier login response and replaces the credentials.
        return Send(MessageId.RelayLoginReq, requests.ZKClientRelayLoginReq(session));
    }

    void LogIn()
    {
        SendHeartbeatWhenDue();
        ZKClientError receiveResult = link!.Receive(Now);
        FrameError frameError = FrameError.None;
        // A message can change State, and Fail also sets link to null. State must therefore be
        // tested before each TryRead; frames after the login response are left for the next state.
        while (State == ZKClientState.LoggingIn && link.TryRead(out ServerFrame frame, out frameError))
            ProcessLoginMessage(frame);
        // The login has succeeded or failed, so the receive result must not drop the connection
        // here.
        if (State != ZKClientState.LoggingIn)
            return;
        // No error means that no complete frame is left. Only now does a lost connection count,
        // after the messages that preceded it.
        if (frameError == FrameError.None)
        {
            CheckTimeout(receiveResult);
            return;
        }
        log.Write(ConnectionLogLevel.Error, $"failed to parse msg, error: {(int)frameError}.");
        Fail(ZKClientError.IllegalMessage);
    }

    void ProcessLoginMessage(ServerFrame frame)
    {
        var id = (MessageId)frame.Header.MessageId;
        // The response must match the request that was sent: a plain login response while resuming
        // is rejected as unexpected.
        if (id == MessageId.HeartbeatRsp)
            ReadHeartbeat(frame.Body);
        else if (id == (isResuming ? MessageId.RelayLoginRsp : MessageId.LoginRsp))
            ReadLoginResponse(frame.Body);
        else
        {
            log.Write(ConnectionLogLevel.Error, $"unexpected msg: {(int)id}.");
            Fail(ZKClientError.IllegalMessage);
        }
    }

    void ReadLoginResponse(ReadOnlySpan<byte> body)
    {
        var envelope = new Envelope(body);
        LoginResponse response = isResuming
            ? LoginResponse.ReadZKClientRelayLoginRsp(envelope.Payload)
            : LoginResponse.ReadZKClientLoginRsp(envelope.Payload);
        string kind = isResuming ? "relay login" : "login";
        // Checked before the payload, so that a refusal is reported with the server's own code
        // even if the payload is unreadable.
        if (envelope.Code != 0)
        {
            log.Write(ConnectionLogLevel.Error, $"{kind} response error: {envelope.Code}.");
            Fail(isResuming ? ZKClientError.RelayLogin : ZKClientError.Login, envelope.Code);
            return;
        }
        // Without a session the comparison with null is false. A ticket length of 127 passes, 128
        // does not.
        bool isTicketTooLong = response.Session?.Ticket.Length > MaxTicketLength;
        if (response.IsBroken || isTicketTooLong)
        {
            string error = isTicketTooLong
                ? "ticket too long: ***."
                : $"failed to parse ZKClient{(isResuming ? "Relay" : "")}LoginRsp.";
            log.Write(ConnectionLogLevel.Error, $"{error}");
            Fail(ZKClientError.IllegalMessage);
            return;
        }

        // A response without a session keeps the one already held.
        session = response.Session ?? session;
        (isQueued, queuePosition, lastQueueRequestTime) = (response.QueuePosition > 0, response.QueuePosition, Now);
        log.Write(
            ConnectionLogLevel.Debug,
            $"{kind} success, uid: {session.UserId}, session: {session.SessionId}, ticket: ***. need_queue:{(isQueued ? 1 : 0)}. queue_pos:{queuePosition}. udp port:{response.UdpPort}."
        );
        lastReceiveTime = Now;
        // Sent before the state changes, so the report still uses the TCP link. The log ID is cut
        // to its first 63 bytes.
        SendStatistics(response.LogId[..Math.Min(response.LogId.Length, MaxLogIdLength)]);
        // KCP needs both a connection ID from the server and the local setting. The attempt
        // counter restarts with each login.
        if (response.ConnectionId > 0 && options.UseKcp)
        {
            (State, connectionId, kcpStartAttempts) = (ZKClientState.KcpInit, response.ConnectionId, 0);
            // The script can leave the choice of the port to the server.
            kcpPort = server.Host.UdpPort > 0 ? server.Host.UdpPort : (ushort)response.UdpPort;
        }
        else
        {
            log.Write(ConnectionLogLevel.Debug, $"client or server does not support kcp protocol.");
            EnterGame();
        }
    }

    void SendStatistics(ReadOnlySpan<byte> logId)
    {
        long totalDuration = Now - startTime;
        long connectDuration = connectTime - startTime;
        long negotiationDuration = negotiationEndTime - connectTime;
        // The remainder, so the three parts add up to the total. With a start at 1000, connection
        // at 1080, negotiation end at 1120 and now 1200, they are 80, 40 and 80 ms.
        long authenticationDuration = totalDuration - connectDuration - negotiationDuration;
        log.Write(
            ConnectionLogLevel.Debug,
            $"login statistic, connect:{connectDuration}. negotiate:{negotiationDuration}. auth:{authenticationDuration}. total:{totalDuration}, is_relay_login:{(isResuming ? 1 : 0)}"
        );
        // The result is ignored: a failed report does not stop the login.
        Send(
            MessageId.ReportStatistics,
            requests.ZKReportStatistics(
                isResuming,
                connectDuration,
                negotiationDuration,
                authenticationDuration,
                totalDuration,
                logId
            )
        );
    }

    void EnterGame()
    {
        // Set before the event is raised, so that its handler already finds a connection in the
        // Normal state.
        State = ZKClientState.Normal;
        // Only consecutive failures count towards ResumeRetryCount, so a completed login clears
        // them.
        resumeAttempts = 0;
        LogEvent(0);
        events.OnLoginSuccess(isResuming, session.UserId);
    }

    /// <summary>
    /// Ends the login attempt if the connection is lost or if the server does not respond within the time-out. Other messages
    /// of the server, such as heartbeats, do not extend the time.
    /// </summary>
    void CheckTimeout(ZKClientError receiveResult)
    {
        // The time-out counts whole seconds: with a ConnectTimeout of 3, a wait of 3999 ms
        // continues and 4000 ms ends the attempt.
        if (receiveResult is not (ZKClientError.Ok or ZKClientError.NoData))
            DropOrFail(receiveResult);
        else if (options.IsTimedOut(Now - lastReceiveTime))
        {
            log.Write(ConnectionLogLevel.Error, $"connection timed out, host: {server.Host.Name}, port: {server.Host.TcpPort}.");
            DropOrFail(ZKClientError.ConnectionTimeout);
        }
    }
}
