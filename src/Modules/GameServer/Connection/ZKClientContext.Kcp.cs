/*
 * Moves a logged-in connection from TCP to KCP before the game starts. ReadLoginResponse sets
 * KcpInit; StartKcp then creates pendingKcp beside the TCP link, and ConfirmKcp polls both until
 * the server confirms, an error occurs or time runs out. Success hands pendingKcp to the link and
 * calls EnterGame.
 */
using System.Net.Sockets;
using Modules.GameServer.Kcp;

namespace Modules.GameServer.Connection;

// The switch from TCP to KCP after the login.
sealed partial class ZKClientContext
{
    const int MaxKcpStartAttempts = 3;

    KcpLink? pendingKcp;
    long connectionId;
    ushort kcpPort;
    int kcpStartAttempts;
    long kcpStartTime;

    void StartKcp()
    {
        // GetValidationError covers the upper MTU limit, this the lower one. Fail ends even a
        // resumed session, since another attempt would meet the same setting.
        if (options.Kcp.Mtu < KcpSettings.MinMtu)
        {
            log.Write(ConnectionLogLevel.Error, $"ikcp_setmtu client failed, Mtu={options.Kcp.Mtu}, lResult=-1");
            Fail(ZKClientError.InvalidArgument);
            return;
        }
        try
        {
            kcpStartTime = Now;
            pendingKcp = new(new(server.Address!, kcpPort), options.Kcp, connectionId, kcpStartTime, log);
            State = ZKClientState.KcpConfirm;
        }
        catch (SocketException e)
        {
            log.Write(ConnectionLogLevel.Error, $"udp socket create failed. error: {e.SocketErrorCode}");
            // State stays KcpInit after a failure, so the next Run tries again; the third failure
            // gives up.
            if (++kcpStartAttempts == MaxKcpStartAttempts)
                DropOrFail(ZKClientError.SystemCall);
        }
    }

    void ConfirmKcp()
    {
        // Messages that arrive over TCP in the meantime are processed later. Only the end of the connection matters here.
        ZKClientError receiveResult = link!.Receive(Now);
        ZKClientError confirmation = pendingKcp!.ReadConfirmation(Now);
        // A lost TCP connection outweighs a confirmation read in the same step.
        if (receiveResult is not (ZKClientError.Ok or ZKClientError.NoData))
            DropOrFail(receiveResult);
        else if (confirmation == ZKClientError.Ok)
        {
            log.Write(ConnectionLogLevel.Debug, $"RECV Gate confirm packet succ.");
            link.SwitchToKcp(pendingKcp);
            // The link has taken it over, so ReleaseLink must no longer dispose it through this
            // field.
            pendingKcp = null;
            EnterGame();
        }
        else if (confirmation != ZKClientError.NoData)
            DropOrFail(confirmation);
        else if (options.KcpConfirmTimeout >= 1 && Now - kcpStartTime >= options.KcpConfirmTimeout * Second)
        {
            log.Write(
                ConnectionLogLevel.Debug,
                $"Server does not respond kcp confirm packet for a long time, begin fire connect, last ttl:{lastRoundTrip}, now:{Now}"
            );
            DropOrFail(ZKClientError.ConnectionTimeout);
        }
    }
}
