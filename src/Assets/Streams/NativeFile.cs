using Microsoft.Win32.SafeHandles;

namespace TamberEngine.Native;

/// <summary>
/// One open file. Stores read and write at positions of their own, from several threads at once; the moving
/// <see cref="Position"/> serves streams, one thread at a time. Bytes of a secured file are enciphered on the way.
/// </summary>
public sealed class NativeFile : IDisposable
{
    readonly SafeFileHandle handle;
    readonly SecuredBytes? secured;

    internal NativeFile(SafeFileHandle handle, SecuredBytes? secured)
    {
        this.handle = handle;
        this.secured = secured;
    }

    public long Position { get; set; }

    public long Length
    {
        get => Math.Max(0, RandomAccess.GetLength(handle) - Start);
        set => RandomAccess.SetLength(handle, value + Start);
    }

    /// <summary>The file has no name any more, or another one has it.</summary>
    internal bool IsDeleted =>
        new FileInfo($"/proc/self/fd/{handle.DangerousGetHandle()}").LinkTarget?.EndsWith(" (deleted)", StringComparison.Ordinal)
        == true;

    long Start => secured is null ? 0 : SecuredBytes.HeaderLength;

    /// <summary>Fills the buffer from a position; fewer bytes than asked for are read only at the end of the file.</summary>
    public int ReadAt(long position, Span<byte> buffer)
    {
        int done = 0;
        while (done < buffer.Length)
        {
            int read = RandomAccess.Read(handle, buffer[done..], Start + position + done);
            if (read == 0)
                break;
            done += read;
        }
        secured?.Apply(position, buffer[..done]);
        return done;
    }

    public void WriteAt(long position, ReadOnlySpan<byte> bytes)
    {
        if (secured is not null)
        {
            byte[] copy = bytes.ToArray();
            secured.Apply(position, copy);
            bytes = copy;
        }
        RandomAccess.Write(handle, bytes, Start + position);
    }

    public int Read(Span<byte> buffer)
    {
        int read = ReadAt(Position, buffer);
        Position += read;
        return read;
    }

    public void Write(ReadOnlySpan<byte> bytes)
    {
        WriteAt(Position, bytes);
        Position += bytes.Length;
    }

    /// <summary>Returns when everything that was written is on the disk, where a power cut cannot harm it.</summary>
    public void Flush() => RandomAccess.FlushToDisk(handle);

    public void Dispose() => handle.Dispose();
}
