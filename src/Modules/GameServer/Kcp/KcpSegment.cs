using System.Numerics;

namespace Modules.GameServer.Kcp;

/// <summary>A piece of the stream that waits: on the sending side for its acknowledgement, on the receiving side for its turn.</summary>
sealed class KcpSegment
{
    byte[] data = [];
    int length;

    public ReadOnlySpan<byte> Data => data.AsSpan(0, length);

    /// <summary>How many pieces of the same message follow.</summary>
    public byte Fragment;

    public int Sends;
    public uint LastSent;
    public uint ResendAt;

    /// <summary>Milliseconds to wait for the acknowledgement of the last sending.</summary>
    public int Timeout;

    /// <summary>Segments acknowledged that were sent after this one.</summary>
    public int Overtaken;

    public void Fill(ReadOnlySpan<byte> content)
    {
        if (data.Length < content.Length)
            data = new byte[content.Length];
        content.CopyTo(data);
        length = content.Length;
    }
}

/// <summary>The segments of a window by their number, and spare ones for the next.</summary>
sealed class KcpSegments(int window)
{
    readonly KcpSegment?[] slots = new KcpSegment?[BitOperations.RoundUpToPowerOf2((uint)window)];
    readonly Stack<KcpSegment> spare = [];

    public ref KcpSegment? this[uint number] => ref slots[number & (uint)(slots.Length - 1)];

    public KcpSegment Rent(ReadOnlySpan<byte> content)
    {
        KcpSegment segment = spare.TryPop(out KcpSegment? used) ? used : new();
        segment.Fill(content);
        return segment;
    }

    public void Return(ref KcpSegment? slot)
    {
        if (slot is not null)
            spare.Push(slot);
        slot = null;
    }
}
