namespace Modules.GameServer.Connection;

/// <summary>How far a connection is. The numbers stand in its log.</summary>
enum ZKClientState
{
    Created,
    Connecting,

    /// <summary>Exchanging keys.</summary>
    Negotiating,
    LoggingIn,

    /// <summary>Logged in, though perhaps in the server's queue.</summary>
    Normal,
    WaitingToReconnect,
    Stopped,

    /// <summary>Logged in and on the way to KCP.</summary>
    KcpInit,
    KcpConfirm,
}
