using System.Net.Sockets;
using Modules.GameServer.Kcp;

namespace Modules.GameServer.Connection;

// The switch from TCP to KCP after the login.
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
        // Messages that arrive over TCP in the meantime are processed later. Only the end of the connection matters here.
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
