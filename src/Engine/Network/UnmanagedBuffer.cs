using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// A growing buffer in unmanaged memory. Disposing the buffer returns its memory to the system immediately. A large managed array
/// would remain until the next full garbage collection.
/// </summary>
public sealed unsafe class UnmanagedBuffer : IDisposable
{
    const int MinCapacity = 1 << 16;

    byte* bytes;
    int capacity;

    public int Length { get; private set; }

    /// <summary>
    /// Gets the content, which is valid until the next call of <see cref="Append"/> or <see cref="Dispose"/>.
    /// </summary>
    public ReadOnlySpan<byte> Span => new(bytes, Length);

    public void Append(ReadOnlySpan<byte> data)
    {
        int length = checked(Length + data.Length);
        if (length > capacity)
        {
            capacity = (int)Math.Clamp(2L * capacity, Math.Max(length, MinCapacity), int.MaxValue);
            bytes = (byte*)NativeMemory.Realloc(bytes, (nuint)capacity);
        }
        data.CopyTo(new Span<byte>(bytes + Length, data.Length));
        Length = length;
    }

    public void Dispose()
    {
        NativeMemory.Free(bytes);
        bytes = null;
        capacity = Length = 0;
    }
}
