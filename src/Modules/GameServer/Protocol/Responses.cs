using Modules.GameServer.Tars;

namespace Modules.GameServer.Protocol;

/// <summary>The envelope (ZKCSMsg) of a message from the server.</summary>
readonly ref struct Envelope
{
    /// <summary>
    /// Gets the result code. Values other than 0 mean that the server has rejected the request; see <see cref="ServerResult"/>.
    /// </summary>
    public int Code { get; }

    public TarsReader Payload { get; }

    public Envelope(ReadOnlySpan<byte> body)
    {
        var reader = new TarsReader(body);
        ReadOnlySpan<byte> payload = reader.ReadBytes(0);
        Code = reader.ReadInt32(1);
        Payload = reader.IsBroken ? TarsReader.Broken : new(payload);
    }
}

/// <summary>The response to a login. <see cref="Session"/> is null if the login has resumed a session.</summary>
readonly ref struct LoginResponse
{
    public bool IsBroken { get; private init; }
    public Session? Session { get; private init; }
    public ReadOnlySpan<byte> LogId { get; private init; }

    /// <summary>Gets the position in the server's queue. 0 means that the player can enter immediately.</summary>
    public int QueuePosition { get; private init; }

    /// <summary>
    /// Gets the ID with which the client must identify itself over KCP, or 0 if the server does not support KCP.
    /// </summary>
    public long ConnectionId { get; private init; }

    public int UdpPort { get; private init; }

    public static LoginResponse ReadZKClientLoginRsp(TarsReader reader)
    {
        reader.EnterStruct(0); // ZKSessionInfo
        var session = new Session((ulong)reader.ReadInt64(0), (ulong)reader.ReadInt64(1), reader.ReadText(2).ToArray());
        reader.LeaveStruct();
        return new()
        {
            Session = session,
            LogId = reader.ReadText(1, optional: true),
            QueuePosition = reader.ReadInt32(3, optional: true),
            ConnectionId = reader.ReadInt64(4, optional: true),
            UdpPort = reader.ReadInt32(5, optional: true),
            IsBroken = reader.IsBroken,
        };
    }

    public static LoginResponse ReadZKClientRelayLoginRsp(TarsReader reader) =>
        new()
        {
            LogId = reader.ReadText(1, optional: true),
            QueuePosition = reader.ReadInt32(2, optional: true),
            ConnectionId = reader.ReadInt64(3, optional: true),
            UdpPort = reader.ReadInt32(4, optional: true),
            IsBroken = reader.IsBroken,
        };
}

/// <summary>A notification about the player's position in the login queue.</summary>
readonly ref struct ZKQueueInfoNotify
{
    public int Position { get; }
    public long Value { get; }

    /// <summary>Gets whether the player can enter now.</summary>
    public bool IsReady { get; }
    public bool IsBroken { get; }

    public ZKQueueInfoNotify(TarsReader reader)
    {
        Position = reader.ReadInt32(0);
        Value = reader.ReadInt64(1);
        IsReady = reader.ReadInt32(2, optional: true) != 0;
        IsBroken = reader.IsBroken;
    }
}
