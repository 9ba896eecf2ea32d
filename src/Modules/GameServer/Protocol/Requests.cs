using Modules.GameServer.Tars;

namespace Modules.GameServer.Protocol;

/// <summary>
/// Writes the messages with which the client logs in and maintains the connection. Each message is the payload of an envelope.
/// Fields with default values are omitted where the server allows it.
/// </summary>
sealed class Requests
{
    readonly TarsWriter fields = new();
    readonly TarsWriter credentialsWriter = new();
    readonly TarsWriter envelope = new();

    public ReadOnlySpan<byte> ZKClientLoginReq(Credentials credentials, ulong gameServerId)
    {
        credentials.Write(credentialsWriter.Reset());
        fields.Reset();
        fields.WriteInteger(0, credentials.Code);
        fields.WriteBytes(1, credentialsWriter.WrittenData);

        fields.BeginStruct(2); // ZKVersionInfo
        for (int tag = 0; tag < 4; tag++)
            fields.WriteInteger(tag, 0);
        fields.EndStruct();
        fields.BeginStruct(3); // ZKDeviceInfo
        fields.WriteText(0, "");
        fields.EndStruct();
        fields.BeginStruct(4); // ZKEnvironmentInfo
        fields.WriteText(0, "");
        fields.EndStruct();

        WriteOptional(5, (long)gameServerId);
        return WriteEnvelope();
    }

    public ReadOnlySpan<byte> ZKClientRelayLoginReq(Session session)
    {
        fields.Reset();
        fields.WriteInteger(0, (long)session.UserId);
        fields.WriteInteger(1, (long)session.SessionId);
        fields.WriteText(2, session.Ticket);
        return WriteEnvelope();
    }

    public ReadOnlySpan<byte> ZKClientLogoutReq()
    {
        fields.Reset();
        return WriteEnvelope();
    }

    public ReadOnlySpan<byte> ZKHeartbeatReq(long now, int lastRoundTrip)
    {
        fields.Reset();
        WriteOptional(1, now);
        WriteOptional(2, lastRoundTrip);
        return WriteEnvelope();
    }

    public ReadOnlySpan<byte> ZKQueueInfoReq(Session session, int position)
    {
        fields.Reset();
        WriteOptional(0, (long)session.UserId);
        WriteOptional(1, (long)session.SessionId);
        WriteOptional(2, position);
        return WriteEnvelope();
    }

    /// <summary>Returns the message that reports the duration of the login and of its steps in milliseconds.</summary>
    public ReadOnlySpan<byte> ZKReportStatistics(
        bool isRelay,
        long connectDuration,
        long negotiationDuration,
        long authenticationDuration,
        long totalDuration,
        ReadOnlySpan<byte> logId
    )
    {
        fields.Reset();
        if (!isRelay)
            fields.WriteInteger(0, 0);
        WriteOptional(1, connectDuration);
        WriteOptional(2, negotiationDuration);
        WriteOptional(3, authenticationDuration);
        WriteOptional(4, totalDuration);
        if (!logId.IsEmpty)
            fields.WriteText(5, logId);
        return WriteEnvelope();
    }

    void WriteOptional(int tag, long value)
    {
        if (value != 0)
            fields.WriteInteger(tag, value);
    }

    /// <summary>
    /// Writes the fields into the envelope (ZKCSMsg). The result code of the envelope is always 0, because only responses use it.
    /// </summary>
    ReadOnlySpan<byte> WriteEnvelope()
    {
        envelope.Reset();
        envelope.WriteBytes(0, fields.WrittenData);
        envelope.WriteInteger(1, 0);
        return envelope.WrittenData;
    }
}
