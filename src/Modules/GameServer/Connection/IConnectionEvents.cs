namespace Modules.GameServer.Connection;

/// <summary>Receives the events of a connection. They are raised only during calls of the connection's methods.</summary>
interface IConnectionEvents
{
    /// <param name="isReconnect">Whether an earlier session continues after a lost connection.</param>
    void OnLoginSuccess(bool isReconnect, ulong userId);

    /// <summary>Called when the login has failed. The connection is closed.</summary>
    void OnLoginFailed(bool isReconnect, int code, string text);

    void OnQueueNotify(int position, long value);

    /// <summary>Called for each game packet. The packet is valid only during the call.</summary>
    void OnMessage(ReadOnlySpan<byte> packet);

    /// <summary>
    /// Called when the server has ended the session, or with the reason 0 when its messages cannot be read. The connection is
    /// closed.
    /// </summary>
    void OnClose(int reason);

    /// <summary>
    /// Called each time the connection is lost after the first successful login, also while the client tries to resume the
    /// session.
    /// </summary>
    void OnDisconnect();

    /// <summary>
    /// Gets whether the next log line is needed. If not, it is not formatted. Read the property once per line, because each
    /// read may count for a rate limit.
    /// </summary>
    bool IsLogEnabled { get; }

    void OnLog(ConnectionLogLevel level, ReadOnlySpan<char> line);
}
