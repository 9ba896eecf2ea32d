namespace Modules.GameServer.Connection;

/// <summary>The state of a connection. The numbers appear in its log, so they must not change.</summary>
enum ZKClientState
{
    Created,
    Connecting,

    /// <summary>Exchanging keys with the server.</summary>
    Negotiating,
    LoggingIn,

    /// <summary>Logged in, but possibly still in the server's queue.</summary>
    Normal,
    WaitingToReconnect,
    Stopped,

    /// <summary>Logged in and about to switch to KCP.</summary>
    KcpInit,
    KcpConfirm,
}
