using Modules.GameServer.Kcp;
using Modules.GameServer.Protocol;

namespace Modules.GameServer.Connection;

enum ConnectStrategy
{
    /// <summary>All hosts are tried at the same time. The first that accepts the connection is used.</summary>
    Parallel,
    Sequential,
}

/// <summary>The settings of a connection to the game server.</summary>
sealed class ZKClientOptions
{
    const int MaxProxyAppIdLength = 32;
    const int MinHeartbeatInterval = 2;

    public required Credentials Credentials { get; init; }
    public IReadOnlyList<ServerHost> Hosts { get; set; } = [];
    public ConnectStrategy ConnectStrategy { get; set; }

    /// <summary>
    /// Gets or sets the time-out in seconds for each step of a login. A negative value means that there is none.
    /// </summary>
    public int ConnectTimeout { get; set; } = 3;

    /// <summary>
    /// Returns whether a silence in milliseconds exceeds the time-out. Only whole seconds count, so a time-out of 0 allows up to
    /// one second.
    /// </summary>
    public bool IsTimedOut(long milliseconds) => ConnectTimeout >= 0 && milliseconds / 1000 > ConnectTimeout;

    /// <summary>
    /// Gets or sets the number of seconds between two heartbeats, which is at least 2. If the server is silent for more than
    /// two intervals, the connection is dropped.
    /// </summary>
    public int HeartbeatInterval
    {
        get;
        set => field = Math.Max(value, MinHeartbeatInterval);
    } = 5;

    /// <summary>
    /// Gets or sets the maximum number of consecutive attempts to resume a lost connection. A negative value means that there is
    /// no limit.
    /// </summary>
    public int ResumeRetryCount { get; set; } = 2;

    public int SocketSendBufferSize { get; set; } = 131072;
    public int SocketReceiveBufferSize { get; set; } = 131072;
    public bool UseCompression { get; set; } = true;
    public bool UseCrypto { get; set; } = true;

    /// <summary>
    /// Gets or sets the expected public key of the server, or null. Without a key, the client cannot detect that it is connected
    /// to an attacker instead of the server.
    /// </summary>
    public byte[]? ServerPublicKey { get; set; }

    /// <summary>
    /// Gets or sets the ID that identifies the application to a proxy in front of the server, or null if there is no proxy.
    /// </summary>
    public string? ProxyAppId { get; set; }

    public ulong GameServerId { get; set; }

    /// <summary>Gets or sets whether to switch to KCP if the server supports it.</summary>
    public bool UseKcp { get; set; }

    public KcpSettings Kcp { get; set; } =
        new(NoDelay: 1, Interval: 10, Resend: 2, NoCongestionControl: 1, Mtu: 1472, SendWindow: 128, ReceiveWindow: 128);

    /// <summary>Gets or sets the number of milliseconds between the start of KCP and its first use.</summary>
    public int KcpUpdateDelay { get; set; } = 10;

    /// <summary>
    /// Gets or sets the time-out in seconds for the confirmation of KCP. A value below 1 means that there is none.
    /// </summary>
    public int KcpConfirmTimeout { get; set; } = 2;

    /// <summary>Returns why the settings are invalid, or null if they are valid.</summary>
    public string? GetValidationError()
    {
        if (Hosts.Count == 0)
            return $"multi_host len must be greater than 0. len:{Hosts.Count}";
        if (ProxyAppId?.Length > MaxProxyAppIdLength)
            return $"proxy_appid {ProxyAppId} too long.";
        if (UseKcp && Kcp.Mtu > KcpSettings.MaxMtu)
            return $"kcp_mtu {Kcp.Mtu} too large.";
        return Credentials.GetValidationError();
    }
}
