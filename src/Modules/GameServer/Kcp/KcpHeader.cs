using System.Buffers.Binary;

namespace Modules.GameServer.Kcp;

enum KcpCommand : byte
{
    Push = 81,
    Acknowledge = 82,

    /// <summary>Requests the window of a peer that has reported a closed window.</summary>
    RequestWindow = 83,
    ReportWindow = 84,
}

/// <summary>The header before the data of each segment. A datagram contains one or more segments.</summary>
readonly record struct KcpHeader(
    uint Conversation,
    KcpCommand Command,
    byte Fragment,
    ushort Window,
    uint Timestamp,
    uint SequenceNumber,
    uint NextExpected,
    int Length
)
{
    public const int Size = 24;

    /// <summary>
    /// Reads a segment and removes it from the datagram. Returns false if the remaining data is not a valid segment.
    /// </summary>
    public static bool TryRead(ref ReadOnlySpan<byte> datagram, out KcpHeader header, out ReadOnlySpan<byte> data)
    {
        header = default;
        data = default;
        if (datagram.Length < Size)
            return false;
        header = new(
            BinaryPrimitives.ReadUInt32LittleEndian(datagram),
            (KcpCommand)datagram[4],
            datagram[5],
            BinaryPrimitives.ReadUInt16LittleEndian(datagram[6..]),
            BinaryPrimitives.ReadUInt32LittleEndian(datagram[8..]),
            BinaryPrimitives.ReadUInt32LittleEndian(datagram[12..]),
            BinaryPrimitives.ReadUInt32LittleEndian(datagram[16..]),
            BinaryPrimitives.ReadInt32LittleEndian(datagram[20..])
        );
        if ((uint)header.Length > (uint)(datagram.Length - Size))
            return false;
        data = datagram.Slice(Size, header.Length);
        datagram = datagram[(Size + header.Length)..];
        return header.Command is >= KcpCommand.Push and <= KcpCommand.ReportWindow;
    }

    public void Write(Span<byte> target)
    {
        BinaryPrimitives.WriteUInt32LittleEndian(target, Conversation);
        target[4] = (byte)Command;
        target[5] = Fragment;
        BinaryPrimitives.WriteUInt16LittleEndian(target[6..], Window);
        BinaryPrimitives.WriteUInt32LittleEndian(target[8..], Timestamp);
        BinaryPrimitives.WriteUInt32LittleEndian(target[12..], SequenceNumber);
        BinaryPrimitives.WriteUInt32LittleEndian(target[16..], NextExpected);
        BinaryPrimitives.WriteInt32LittleEndian(target[20..], Length);
    }
}
