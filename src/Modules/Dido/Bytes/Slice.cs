using System.Text;

namespace Modules.Dido;

/// <summary>
/// A range of bytes in a shared buffer. Copying or cutting a slice shares the buffer, so the buffer must not change as long as a
/// slice refers to it. Scripts see a slice as <c>bytes</c>.
/// </summary>
public readonly struct Slice
{
    /// <summary>The minimum size of a new buffer in bytes. A smaller slice is at the end of its buffer.</summary>
    const int MinBufferSize = 256;

    readonly byte[]? buffer;
    readonly int start;

    public int Size { get; }

    /// <summary>Creates a slice of a buffer without copying the bytes.</summary>
    public Slice(byte[] buffer, int start, int size)
    {
        ArgumentOutOfRangeException.ThrowIfGreaterThan((uint)start + (ulong)(uint)size, (ulong)buffer.Length);
        this.buffer = buffer;
        this.start = start;
        Size = size;
    }

    public ReadOnlySpan<byte> Span => buffer.AsSpan(start, Size);

    public ArraySegment<byte> Segment => buffer is null ? [] : new(buffer, start, Size);

    public static implicit operator Slice(ReadOnlySpan<byte> bytes) => Copy(bytes);

    public static implicit operator Slice(string text) => Copy(Encoding.UTF8.GetBytes(text));

    public static Slice Copy(ReadOnlySpan<byte> bytes)
    {
        var copy = Allocate(bytes.Length, out var target);
        bytes.CopyTo(target);
        return copy;
    }

    /// <summary>
    /// Creates a slice with a new buffer. The caller must fill <paramref name="content"/> before it passes the slice on.
    /// </summary>
    public static Slice Allocate(int size, out Span<byte> content)
    {
        if (size == 0)
        {
            content = default;
            return default;
        }
        var buffer = new byte[Math.Max(size, MinBufferSize)];
        int start = buffer.Length - size;
        content = buffer.AsSpan(start, size);
        return new(buffer, start, size);
    }

    /// <summary>
    /// Returns the bytes from <paramref name="begin"/> to <paramref name="end"/>, relative to the start of this slice, in
    /// reverse order if <paramref name="end"/> is less than <paramref name="begin"/>. For offsets outside this slice, the
    /// result contains the surrounding bytes of the buffer, or zeros if the range is reversed or exceeds the buffer.
    /// </summary>
    public Slice GetRange(int begin, int end)
    {
        if (begin == end)
            return default;
        int low = Math.Min(begin, end);
        int high = Math.Max(begin, end);
        if (begin < end && buffer is not null && start + (long)low >= 0 && start + (long)high <= buffer.Length)
            return new(buffer, start + low, high - low);

        var copy = Allocate(checked(high - low), out var target);
        int from = Math.Max(low, 0);
        int to = Math.Min(high, Size);
        if (from < to)
            Span[from..to].CopyTo(target[(from - low)..]);
        if (begin > end)
            target.Reverse();
        return copy;
    }

    public override string ToString() => Encoding.UTF8.GetString(Span);
}
