using System.Numerics;

namespace Modules.GameServer.Kcp;

/// <summary>
/// A segment of the stream. The sender stores it until it is acknowledged, the receiver until all earlier segments have arrived.
/// </summary>
sealed class KcpSegment
{
    byte[] data = [];
    int length;

    public ReadOnlySpan<byte> Data => data.AsSpan(0, length);

    /// <summary>The number of segments of the same message that follow.</summary>
    public byte Fragment;

    public int SendCount;
    public uint LastSendTime;
    public uint ResendTime;

    /// <summary>The time in milliseconds to wait for an acknowledgement after the segment was last sent.</summary>
    public int Timeout;

    /// <summary>The number of acknowledged segments that were sent after this segment.</summary>
    public int LaterAcknowledgments;

    public void SetData(ReadOnlySpan<byte> content)
    {
        if (data.Length < content.Length)
            data = new byte[content.Length];
        content.CopyTo(data);
        length = content.Length;
    }
}

/// <summary>The segments of a window by number, and a pool of free segments.</summary>
sealed class KcpSegments(int window)
{
    readonly KcpSegment?[] slots = new KcpSegment?[BitOperations.RoundUpToPowerOf2((uint)window)];
    readonly Stack<KcpSegment> freeSegments = [];

    public ref KcpSegment? this[uint number] => ref slots[number & (uint)(slots.Length - 1)];

    public KcpSegment Rent(ReadOnlySpan<byte> content)
    {
        KcpSegment segment = freeSegments.TryPop(out KcpSegment? pooledSegment) ? pooledSegment : new();
        segment.SetData(content);
        return segment;
    }

    public void Return(ref KcpSegment? slot)
    {
        if (slot is not null)
            freeSegments.Push(slot);
        slot = null;
    }
}
