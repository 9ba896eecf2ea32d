using System.Net.Sockets;
using Modules.GameServer.Kcp;

namespace Modules.GameServer.Connection;

/// <summary>The steps from a login by TCP to a game by KCP.</summary>
sealed partial class ZKClientContext
{
    const int MostKcpStarts = 3;

    KcpLink? pendingKcp;
    long connectionId;
    ushort kcpPort;
    int kcpStarts;
    long kcpStartedAt;

    void StartKcp()
    {
        if (options.Kcp.Mtu < KcpSettings.LeastMtu)
        {
            log.Write(ConnectionLogLevel.Error, $"ikcp_setmtu client failed, Mtu={options.Kcp.Mtu}, lResult=-1");
            Fail(ZKClientError.InvalidArgument);
            return;
        }
        try
        {
            kcpStartedAt = Now;
            pendingKcp = new(new(server.Address!, kcpPort), options.Kcp, connectionId, kcpStartedAt, log);
            State = ZKClientState.KcpConfirm;
        }
        catch (SocketException e)
        {
            log.Write(ConnectionLogLevel.Error, $"udp socket create failed. error: {e.SocketErrorCode}");
            if (++kcpStarts == MostKcpStarts)
                DropOrFail(ZKClientError.SystemCall);
        }
    }

    void ConfirmKcp()
    {
        // What comes by TCP meanwhile waits for the game; only the connection's end matters now.
        ZKClientError tcp = link!.Receive(Now);
        ZKClientError confirmed = pendingKcp!.ReadConfirmation(Now);
        if (tcp is not (ZKClientError.Ok or ZKClientError.NoData))
            DropOrFail(tcp);
        else if (confirmed == ZKClientError.Ok)
        {
            log.Write(ConnectionLogLevel.Debug, $"RECV Gate confirm packet succ.");
            link.SwitchTo(pendingKcp);
            pendingKcp = null;
            EnterGame();
        }
        else if (confirmed != ZKClientError.NoData)
            DropOrFail(confirmed);
        else if (options.KcpConfirmTimeout >= 1 && Now - kcpStartedAt >= options.KcpConfirmTimeout * Second)
        {
            log.Write(
                ConnectionLogLevel.Debug,
                $"Server does not respond kcp confirm packet for a long time, begin fire connect, last ttl:{lastRoundTrip}, now:{Now}"
            );
            DropOrFail(ZKClientError.ConnectionTimeout);
        }
    }
}
