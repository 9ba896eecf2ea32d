using System.Text;

namespace Modules.Dido;

/// <summary>
/// A run of bytes inside a shared buffer. Copying or cutting one shares the buffer; nobody writes to a buffer that a
/// slice shows. Scripts see a slice as <c>bytes</c>.
/// </summary>
public readonly struct Slice
{
    /// <summary>Small slices stand at the end of a buffer of this size, which leaves room to put a head in front.</summary>
    const int SmallBuffer = 256;

    readonly byte[]? buffer;
    readonly int start;

    public int Size { get; }

    /// <summary>Shows part of a buffer without copying it.</summary>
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

    /// <summary>A slice on a new buffer, and the bytes to fill before anyone else sees it.</summary>
    public static Slice Allocate(int size, out Span<byte> content)
    {
        if (size == 0)
        {
            content = default;
            return default;
        }
        var buffer = new byte[Math.Max(size, SmallBuffer)];
        int start = buffer.Length - size;
        content = buffer.AsSpan(start, size);
        return new(buffer, start, size);
    }

    /// <summary>
    /// The bytes from <paramref name="begin"/> to <paramref name="end"/>, counted from this slice's first byte. Offsets
    /// outside the slice reach the bytes around it while they stay in the buffer; beyond it they read as 0. With the end
    /// before the beginning the bytes come in reverse order.
    /// </summary>
    public Slice Cut(int begin, int end)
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
