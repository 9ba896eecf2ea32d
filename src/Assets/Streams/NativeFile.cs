using System.Runtime.InteropServices;
using Engine;
using Microsoft.Win32.SafeHandles;

namespace TamberEngine.Native;

/// <summary>
/// An open file. Stores read and write at separate positions, on several threads at the same time. Streams use
/// <see cref="Position"/>, on one thread at a time. The content of secured files is encrypted and decrypted automatically.
/// </summary>
public sealed partial class NativeFile : IDisposable
{
    const int KeepSize = 1,
        PunchHole = 2;

    // Flags for the system function statx. With an empty path, it returns the status of an open file.
    const int EmptyPath = 0x1000;
    const uint NumberOfNames = 4;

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

    /// <summary>Gets whether the file was deleted or replaced by another one.</summary>
    internal bool IsDeleted => statx(handle, "", EmptyPath, NumberOfNames, out Status status) == 0 && status.Names == 0;

    long Start => secured is null ? 0 : SecuredBytes.HeaderLength;

    internal static string FullPath(string path) => Path.GetFullPath(path, Application.streamingAssetsPath);

    internal static NativeFile? Open(string path, Mode mode)
    {
        Mode kind = mode & ~Mode.Security;
        FileAccess access = kind switch
        {
            Mode.Read => FileAccess.Read,
            // The header of a secured file is read before data is appended.
            Mode.Append or Mode.Overlap => FileAccess.ReadWrite,
            Mode.Write => FileAccess.Write,
            _ => throw new ArgumentOutOfRangeException(nameof(mode), mode, null),
        };
        FileMode creation = kind switch
        {
            Mode.Read => FileMode.Open,
            Mode.Write => FileMode.Create,
            _ => FileMode.OpenOrCreate,
        };
        try
        {
            SafeFileHandle handle = File.OpenHandle(FullPath(path), creation, access, FileShare.ReadWrite | FileShare.Delete);
            try
            {
                bool isSecured = (mode & Mode.Security) != 0;
                var file = new NativeFile(handle, isSecured ? SecuredBytes.Of(handle, FileStreamNI.Seed) : null);
                if (kind == Mode.Append)
                    file.Position = file.Length;
                return file;
            }
            catch
            {
                handle.Dispose();
                throw;
            }
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            return null;
        }
    }

    /// <summary>
    /// Fills a buffer with the bytes from a position. Returns the number of bytes, which is smaller than the buffer only at the
    /// end of the file.
    /// </summary>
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

    /// <summary>
    /// Releases the disk space of a range, whose bytes then read as zeros. Does nothing if the file system does not support
    /// holes.
    /// </summary>
    public void MakeHole(long position, long length) => _ = fallocate(handle, PunchHole | KeepSize, Start + position, length);

    [LibraryImport("libc", StringMarshalling = StringMarshalling.Utf8)]
    private static partial int statx(SafeFileHandle file, string path, int flags, uint wanted, out Status status);

    [StructLayout(LayoutKind.Explicit, Size = 256)]
    struct Status
    {
        [FieldOffset(16)]
        public uint Names;
    }

    [LibraryImport("libc")]
    private static partial int fallocate(SafeFileHandle file, int mode, long offset, long length);

    /// <summary>Waits until all written data is on the disk, where a power cut does not affect it.</summary>
    public void Flush() => RandomAccess.FlushToDisk(handle);

    public void Dispose() => handle.Dispose();
}
