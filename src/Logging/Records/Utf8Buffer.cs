using System.Globalization;
using System.Runtime.CompilerServices;
using System.Text;

namespace Logging;

/// <summary>
/// A growable buffer of UTF-8 text. Threads and sinks reuse their buffers, so logging allocates no managed memory.
/// </summary>
public sealed class Utf8Buffer
{
    const int MaxPooledSize = 1 << 16;

    [ThreadStatic]
    static Utf8Buffer? pooled;

    byte[] bytes = new byte[512];

    public int Length { get; private set; }

    public ReadOnlySpan<byte> Text => bytes.AsSpan(0, Length);

    /// <summary>
    /// Returns the empty buffer of the calling thread. If this buffer is already in use, for example because a formatted value
    /// writes a log record, a new buffer is returned.
    /// </summary>
    public static Utf8Buffer Rent()
    {
        Utf8Buffer buffer = pooled ?? new Utf8Buffer();
        pooled = null;
        buffer.Length = 0;
        return buffer;
    }

    public void Return()
    {
        if (bytes.Length <= MaxPooledSize)
            pooled = this;
    }

    public void Clear() => Length = 0;

    public void Append(byte character)
    {
        Reserve(1)[0] = character;
        Length++;
    }

    public void Append(ReadOnlySpan<byte> text)
    {
        text.CopyTo(Reserve(text.Length));
        Length += text.Length;
    }

    public void Append(ReadOnlySpan<char> text) => Length += Encoding.UTF8.GetBytes(text, Reserve(checked(text.Length * 3)));

    /// <summary>
    /// Appends a value, formatted with the invariant culture and without a temporary string if the type supports it.
    /// </summary>
    public void AppendValue<T>(T value, string? format = null)
    {
        if (value is IUtf8SpanFormattable)
        {
            int written;
            int size = 32;
            while (!((IUtf8SpanFormattable)value).TryFormat(Reserve(size), out written, format, CultureInfo.InvariantCulture))
                size *= 2;
            Length += written;
        }
        else if (value is IFormattable)
            Append(((IFormattable)value).ToString(format, CultureInfo.InvariantCulture).AsSpan());
        else
            Append((value?.ToString()).AsSpan());
    }

    /// <summary>Appends the last <paramref name="digits"/> digits of a number, with leading zeros.</summary>
    public void AppendDigits(long number, int digits)
    {
        var target = Reserve(digits);
        for (int i = digits - 1; i >= 0; i--, number /= 10)
            target[i] = (byte)('0' + number % 10);
        Length += digits;
    }

    /// <summary>Adds spaces before and after the text that starts at <paramref name="start"/>.</summary>
    public void Pad(int start, int before, int after)
    {
        Reserve(before + after);
        bytes.AsSpan(start, Length - start).CopyTo(bytes.AsSpan(start + before));
        bytes.AsSpan(start, before).Fill((byte)' ');
        bytes.AsSpan(Length + before, after).Fill((byte)' ');
        Length += before + after;
    }

    public void Truncate(int length) => Length = length;

    Span<byte> Reserve(int size)
    {
        if (bytes.Length - Length < size)
            Grow(size);
        return bytes.AsSpan(Length);
    }

    [MethodImpl(MethodImplOptions.NoInlining)]
    void Grow(int size) => Array.Resize(ref bytes, Math.Max(bytes.Length * 2, checked(Length + size)));
}
