using Modules.GameServer.Kcp;
using Modules.GameServer.Protocol;

namespace Modules.GameServer.Connection;

enum ConnectStrategy
{
    /// <summary>All hosts are tried at once, and the first that answers is taken.</summary>
    Parallel,
    OneAfterAnother,
}

/// <summary>How a connection is made and kept.</summary>
sealed class ZKClientOptions
{
    const int LongestProxyAppId = 32;
    const int ShortestHeartbeat = 2;

    public required Credentials Credentials { get; init; }
    public IReadOnlyList<ServerHost> Hosts { get; set; } = [];
    public ConnectStrategy ConnectStrategy { get; set; }

    /// <summary>How long the server may leave each step of a login unanswered, in seconds; below 0 for ever.</summary>
    public int ConnectTimeout { get; set; } = 3;

    /// <summary>Whether so many milliseconds are over that time. Only whole seconds count, so 0 leaves the server the first.</summary>
    public bool IsTooLong(long silence) => ConnectTimeout >= 0 && silence / 1000 > ConnectTimeout;

    /// <summary>Seconds between two heartbeats. A server that is silent for more than two of them is given up.</summary>
    public int HeartbeatInterval
    {
        get;
        set => field = Math.Max(value, ShortestHeartbeat);
    } = 5;

    /// <summary>How often in a row a lost connection is tried again; below 0 for ever.</summary>
    public int ResumeRetryCount { get; set; } = 2;

    public int SocketSendBufferSize { get; set; } = 131072;
    public int SocketReceiveBufferSize { get; set; } = 131072;
    public bool UseCompression { get; set; } = true;
    public bool UseCrypto { get; set; } = true;

    /// <summary>
    /// The server's public key, where it is known beforehand. Without it nothing tells the server from somebody in the middle.
    /// </summary>
    public byte[]? ServerPublicKey { get; set; }

    /// <summary>Names the application to a proxy that stands before the server; null where there is none.</summary>
    public string? ProxyAppId { get; set; }

    public ulong GameServerId { get; set; }

    /// <summary>Whether to go over to KCP when the server offers it.</summary>
    public bool UseKcp { get; set; }

    public KcpSettings Kcp { get; set; } =
        new(NoDelay: 1, Interval: 10, Resend: 2, NoCongestionControl: 1, Mtu: 1472, SendWindow: 128, ReceiveWindow: 128);

    /// <summary>Milliseconds from the start of KCP until it is first used.</summary>
    public int KcpUpdateDelay { get; set; } = 10;

    /// <summary>How long the server may take to confirm KCP, in seconds; below 1 for ever.</summary>
    public int KcpConfirmTimeout { get; set; } = 2;

    /// <summary>Says why no connection can be made with these, or null.</summary>
    public string? FindFault()
    {
        if (Hosts.Count == 0)
            return $"multi_host len must be greater than 0. len:{Hosts.Count}";
        if (ProxyAppId?.Length > LongestProxyAppId)
            return $"proxy_appid {ProxyAppId} too long.";
        if (UseKcp && Kcp.Mtu > KcpSettings.LargestMtu)
            return $"kcp_mtu {Kcp.Mtu} too large.";
        return Credentials.FindFault();
    }
}
