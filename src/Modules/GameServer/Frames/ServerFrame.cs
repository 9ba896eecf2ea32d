using System.Buffers.Binary;

namespace Modules.GameServer.Frames;

/// <summary>The header before the body of every message.</summary>
/// <param name="Tag1">Together with <paramref name="Tag2"/>, information for the servers that relay a game packet.</param>
readonly record struct FrameHeader(ushort MessageId, ulong Tag1, ulong Tag2, ulong SessionId)
{
    public const int Size = 30;

    public static FrameHeader Read(ReadOnlySpan<byte> source) =>
        new(
            BinaryPrimitives.ReadUInt16BigEndian(source[4..]),
            BinaryPrimitives.ReadUInt64BigEndian(source[6..]),
            BinaryPrimitives.ReadUInt64BigEndian(source[14..]),
            BinaryPrimitives.ReadUInt64BigEndian(source[22..])
        );

    public void Write(Span<byte> target)
    {
        BinaryPrimitives.WriteUInt32BigEndian(target, 0);
        BinaryPrimitives.WriteUInt16BigEndian(target[4..], MessageId);
        BinaryPrimitives.WriteUInt64BigEndian(target[6..], Tag1);
        BinaryPrimitives.WriteUInt64BigEndian(target[14..], Tag2);
        BinaryPrimitives.WriteUInt64BigEndian(target[22..], SessionId);
    }
}

/// <summary>A received message. Its body is valid until the next message is read.</summary>
readonly ref struct ServerFrame(FrameHeader header, ReadOnlySpan<byte> body)
{
    public FrameHeader Header { get; } = header;
    public ReadOnlySpan<byte> Body { get; } = body;
}

/// <summary>The reasons why received bytes are not a valid frame. The numbers appear in the log.</summary>
enum FrameError
{
    None,
    UnknownSize = -1,
    TooShort = -1001,
    TooLarge = -1003,
    InvalidMarker = -2000,
    DecryptionFailed = -6003,
    DecompressionFailed = -6005,
}
