namespace Modules.GameServer.Connection;

/// <summary>Receives what happens on one connection, always from inside its own calls.</summary>
interface IConnectionEvents
{
    /// <param name="resumed">Whether an earlier session goes on after a lost connection.</param>
    void OnLoginSuccess(bool resumed, ulong userId);

    /// <summary>The connection is over.</summary>
    void OnLoginFailed(bool resumed, int code, string text);

    void OnQueueNotify(int position, long value);

    /// <summary>A game packet, valid during the call.</summary>
    void OnMessage(ReadOnlySpan<byte> packet);

    /// <summary>The server has ended the session, and the connection is over.</summary>
    void OnClose(int reason);

    /// <summary>The connection is lost and will be resumed.</summary>
    void OnDisconnect();

    /// <summary>Whether log lines are wanted; otherwise they are never put into words.</summary>
    bool WantsLog { get; }

    void OnLog(ConnectionLogLevel level, ReadOnlySpan<char> line);
}
