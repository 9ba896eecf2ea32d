using System.Text;
using Modules.GameServer.Frames;
using Modules.GameServer.Protocol;

namespace Modules.GameServer.Connection;

// The steps from the connection to the completed login.
sealed partial class ZKClientContext
{
    const int ProxyPreambleSize = 64;
    const int LongestTicket = 127;
    const int LongestLogId = 63;

    static ReadOnlySpan<byte> ProxyMark => [0xC0, 0xDE, 0xFE, 0xED];

    void Connect()
    {
        if (link is not null)
        {
            AwaitProxy();
            return;
        }
        ZKClientError error = connector.Poll(Now, out HostAnswer answer);
        if (error == ZKClientError.NoData)
            return;
        if (error != ZKClientError.Ok)
        {
            DropOrFail(error);
            return;
        }
        server = answer;
        link = new(answer.Socket!, options, log);
        lastReceive = Now;
        if (options.ProxyAppId is null)
            StartNegotiating();
        else if (SendProxyPreamble(options.ProxyAppId) is not ZKClientError.Ok and var fault)
            DropOrFail(fault);
    }

    ZKClientError SendProxyPreamble(string appId)
    {
        Span<byte> preamble = stackalloc byte[ProxyPreambleSize];
        preamble.Clear();
        ProxyMark.CopyTo(preamble);
        Encoding.UTF8.GetBytes(appId, preamble[ProxyMark.Length..]);
        return link!.SendRaw(preamble);
    }

    /// <summary>
    /// Waits for the response of the proxy: a single byte, which is 0 if the connection to the server has been established.
    /// </summary>
    void AwaitProxy()
    {
        ZKClientError received = link!.Receive(Now);
        if (!link.TryReadByte(out byte answer))
            CheckSilence(link.IsBehind ? ZKClientError.Ok : received);
        else if (answer != 0)
            Fail(resuming ? ZKClientError.RelayLogin : ZKClientError.Login, answer);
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
        connectedAt = lastHeartbeat = lastReceive = Now;
        State = ZKClientState.Negotiating;
    }

    void Negotiate()
    {
        ZKClientError received = link!.Receive(Now);
        ZKClientError error = link.Negotiate();
        if (error == ZKClientError.NoData)
        {
            CheckSilence(received);
            return;
        }
        if (error == ZKClientError.Ok)
            error = SendLogin();
        if (error != ZKClientError.Ok)
        {
            DropOrFail(error);
            return;
        }
        negotiatedAt = lastReceive = Now;
        State = ZKClientState.LoggingIn;
    }

    ZKClientError SendLogin()
    {
        if (!resuming)
        {
            log.Write(ConnectionLogLevel.Debug, $"start logging in.");
            return Send(MessageId.LoginReq, requests.ZKClientLoginReq(options.Credentials, options.GameServerId));
        }
        log.Write(
            ConnectionLogLevel.Debug,
            $"start relay logging in, uid: {session.UserId}, session: {session.SessionId}, ticket: ***."
        );
        return Send(MessageId.RelayLoginReq, requests.ZKClientRelayLoginReq(session));
    }

    void LogIn()
    {
        SendHeartbeatWhenDue();
        ZKClientError received = link!.Receive(Now);
        FrameFault fault = FrameFault.None;
        while (State == ZKClientState.LoggingIn && link.TryRead(out ServerFrame frame, out fault))
            ReadAnswer(frame);
        if (State != ZKClientState.LoggingIn)
            return;
        if (fault == FrameFault.None)
        {
            CheckSilence(received);
            return;
        }
        log.Write(ConnectionLogLevel.Error, $"failed to parse msg, error: {(int)fault}.");
        Fail(ZKClientError.IllegalMessage);
    }

    void ReadAnswer(ServerFrame frame)
    {
        var id = (MessageId)frame.Header.MessageId;
        if (id == MessageId.HeartbeatRsp)
            ReadHeartbeat(frame.Body);
        else if (id == (resuming ? MessageId.RelayLoginRsp : MessageId.LoginRsp))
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
        LoginResponse response = resuming
            ? LoginResponse.ReadZKClientRelayLoginRsp(envelope.Payload)
            : LoginResponse.ReadZKClientLoginRsp(envelope.Payload);
        string kind = resuming ? "relay login" : "login";
        if (envelope.Code != 0)
        {
            log.Write(ConnectionLogLevel.Error, $"{kind} response error: {envelope.Code}.");
            Fail(resuming ? ZKClientError.RelayLogin : ZKClientError.Login, envelope.Code);
            return;
        }
        bool isTicketTooLong = response.Session?.Ticket.Length > LongestTicket;
        if (response.IsBroken || isTicketTooLong)
        {
            string fault = isTicketTooLong
                ? "ticket too long: ***."
                : $"failed to parse ZKClient{(resuming ? "Relay" : "")}LoginRsp.";
            log.Write(ConnectionLogLevel.Error, $"{fault}");
            Fail(ZKClientError.IllegalMessage);
            return;
        }

        session = response.Session ?? session;
        (queued, queuePosition, lastQueueRequest) = (response.QueuePosition > 0, response.QueuePosition, Now);
        log.Write(
            ConnectionLogLevel.Debug,
            $"{kind} success, uid: {session.UserId}, session: {session.SessionId}, ticket: ***. need_queue:{(queued ? 1 : 0)}. queue_pos:{queuePosition}. udp port:{response.UdpPort}."
        );
        lastReceive = Now;
        SendStatistics(response.LogId[..Math.Min(response.LogId.Length, LongestLogId)]);
        if (response.ConnectionId > 0 && options.UseKcp)
        {
            (State, connectionId, kcpStarts) = (ZKClientState.KcpInit, response.ConnectionId, 0);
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
        long total = Now - startedAt;
        long connect = connectedAt - startedAt;
        long negotiate = negotiatedAt - connectedAt;
        long authenticate = total - connect - negotiate;
        log.Write(
            ConnectionLogLevel.Debug,
            $"login statistic, connect:{connect}. negotiate:{negotiate}. auth:{authenticate}. total:{total}, is_relay_login:{(resuming ? 1 : 0)}"
        );
        Send(MessageId.ReportStatistics, requests.ZKReportStatistics(resuming, connect, negotiate, authenticate, total, logId));
    }

    void EnterGame()
    {
        State = ZKClientState.Normal;
        attempts = 0;
        LogEvent(0);
        events.OnLoginSuccess(resuming, session.UserId);
    }

    /// <summary>
    /// Ends the login if the connection is lost or if the server does not respond within the time-out. Other messages of the
    /// server, such as heartbeats, do not extend the time.
    /// </summary>
    void CheckSilence(ZKClientError received)
    {
        if (received is not (ZKClientError.Ok or ZKClientError.NoData))
            DropOrFail(received);
        else if (options.IsTooLong(Now - lastReceive))
        {
            log.Write(ConnectionLogLevel.Error, $"connection timed out, host: {server.Host.Name}, port: {server.Host.TcpPort}.");
            DropOrFail(ZKClientError.ConnectionTimeout);
        }
    }
}
