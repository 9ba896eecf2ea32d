namespace Modules.GameServer.Protocol;

/// <summary>
/// The data that the server assigned at the login. The client needs it to resume the session after a lost connection.
/// </summary>
/// <param name="ticket">
/// The secret of the session. It must never be logged, because anyone who knows it can take over the session.
/// </param>
sealed class Session(ulong userId, ulong sessionId, byte[] ticket)
{
    public static Session None { get; } = new(0, 0, []);

    public ulong UserId => userId;
    public ulong SessionId => sessionId;
    public byte[] Ticket => ticket;
}
