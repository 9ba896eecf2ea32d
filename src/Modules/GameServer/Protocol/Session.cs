namespace Modules.GameServer.Protocol;

/// <summary>What the server gave at the login, and what resumes the session after a lost connection.</summary>
/// <param name="ticket">Whoever has it can take over the session, so it never goes into a log.</param>
sealed class Session(ulong userId, ulong sessionId, byte[] ticket)
{
    public static Session None { get; } = new(0, 0, []);

    public ulong UserId => userId;
    public ulong SessionId => sessionId;
    public byte[] Ticket => ticket;
}
