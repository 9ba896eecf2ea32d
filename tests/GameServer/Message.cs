using System.Buffers.Binary;

namespace GameServer;

/// <summary>A message in a frame: a header of 30 bytes and the body.</summary>
public sealed record Message(int Id, ulong Tag1, ulong Tag2, ulong SessionId, byte[] Body)
{
    public static Message Parse(byte[] data) =>
        new(
            BinaryPrimitives.ReadUInt16BigEndian(data.AsSpan(4)),
            BinaryPrimitives.ReadUInt64BigEndian(data.AsSpan(6)),
            BinaryPrimitives.ReadUInt64BigEndian(data.AsSpan(14)),
            BinaryPrimitives.ReadUInt64BigEndian(data.AsSpan(22)),
            data[30..]
        );

    public byte[] ToBytes()
    {
        byte[] data = new byte[30 + Body.Length];
        BinaryPrimitives.WriteUInt16BigEndian(data.AsSpan(4), (ushort)Id);
        BinaryPrimitives.WriteUInt64BigEndian(data.AsSpan(6), Tag1);
        BinaryPrimitives.WriteUInt64BigEndian(data.AsSpan(14), Tag2);
        BinaryPrimitives.WriteUInt64BigEndian(data.AsSpan(22), SessionId);
        Body.CopyTo(data, 30);
        return data;
    }

    /// <summary>Gets the fields of a message of the login protocol, which are inside an envelope.</summary>
    public TarsFields Fields => TarsFields.Parse(TarsFields.Parse(Body).Blob(0));

    /// <summary>Gets the ID and the fields of a game packet.</summary>
    public (long Id, TarsFields Fields) Packet
    {
        get
        {
            var packet = TarsFields.Parse(Body);
            return (packet.Number(0), TarsFields.Parse(packet.Blob(1)));
        }
    }
}
