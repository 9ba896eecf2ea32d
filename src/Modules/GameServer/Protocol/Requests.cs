using Modules.GameServer.Tars;

namespace Modules.GameServer.Protocol;

/// <summary>
/// Writes the messages with which the client logs in and maintains the connection. Each message is the payload of an envelope.
/// Fields with default values are omitted where the server allows it.
/// </summary>
sealed class Requests
{
    readonly TarsWriter fields = new();
    readonly TarsWriter part = new();
    readonly TarsWriter envelope = new();

    public ReadOnlySpan<byte> ZKClientLoginReq(Credentials credentials, ulong gameServerId)
    {
        credentials.Write(part.Start());
        fields.Start();
        fields.Integer(0, credentials.Code);
        fields.Bytes(1, part.Written);

        fields.BeginStruct(2); // ZKVersionInfo
        for (int tag = 0; tag < 4; tag++)
            fields.Integer(tag, 0);
        fields.EndStruct();
        fields.BeginStruct(3); // ZKDeviceInfo
        fields.Text(0, "");
        fields.EndStruct();
        fields.BeginStruct(4); // ZKEnvironmentInfo
        fields.Text(0, "");
        fields.EndStruct();

        Optional(5, (long)gameServerId);
        return Seal();
    }

    public ReadOnlySpan<byte> ZKClientRelayLoginReq(Session session)
    {
        fields.Start();
        fields.Integer(0, (long)session.UserId);
        fields.Integer(1, (long)session.SessionId);
        fields.Text(2, session.Ticket);
        return Seal();
    }

    public ReadOnlySpan<byte> ZKClientLogoutReq()
    {
        fields.Start();
        return Seal();
    }

    public ReadOnlySpan<byte> ZKHeartbeatReq(long now, int lastRoundTrip)
    {
        fields.Start();
        Optional(1, now);
        Optional(2, lastRoundTrip);
        return Seal();
    }

    public ReadOnlySpan<byte> ZKQueueInfoReq(Session session, int position)
    {
        fields.Start();
        Optional(0, (long)session.UserId);
        Optional(1, (long)session.SessionId);
        Optional(2, position);
        return Seal();
    }

    /// <summary>Returns the message that reports the duration of the login and of its steps in milliseconds.</summary>
    public ReadOnlySpan<byte> ZKReportStatistics(
        bool relay,
        long connect,
        long negotiate,
        long authenticate,
        long total,
        ReadOnlySpan<byte> logId
    )
    {
        fields.Start();
        if (!relay)
            fields.Integer(0, 0);
        Optional(1, connect);
        Optional(2, negotiate);
        Optional(3, authenticate);
        Optional(4, total);
        if (!logId.IsEmpty)
            fields.Text(5, logId);
        return Seal();
    }

    void Optional(int tag, long value)
    {
        if (value != 0)
            fields.Integer(tag, value);
    }

    /// <summary>
    /// Writes the fields into the envelope (ZKCSMsg). The result code of the envelope is not used in this direction.
    /// </summary>
    ReadOnlySpan<byte> Seal()
    {
        envelope.Start();
        envelope.Bytes(0, fields.Written);
        envelope.Integer(1, 0);
        return envelope.Written;
    }
}
