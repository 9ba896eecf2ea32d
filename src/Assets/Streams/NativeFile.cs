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
    const int EmptyPathFlag = 0x1000;
    const uint LinkCountField = 4;

    readonly SafeFileHandle handle;
    readonly FileCipher? cipher;

    internal NativeFile(SafeFileHandle handle, FileCipher? cipher)
    {
        this.handle = handle;
        this.cipher = cipher;
    }

    public long Position { get; set; }

    public long Length
    {
        get => Math.Max(0, RandomAccess.GetLength(handle) - DataOffset);
        set => RandomAccess.SetLength(handle, value + DataOffset);
    }

    /// <summary>Gets whether the file was deleted or replaced by another one.</summary>
    internal bool IsDeleted =>
        statx(handle, "", EmptyPathFlag, LinkCountField, out FileStatus status) == 0 && status.LinkCount == 0;

    long DataOffset => cipher is null ? 0 : FileCipher.HeaderLength;

    internal static string GetFullPath(string path) => Path.GetFullPath(path, Application.streamingAssetsPath);

    internal static NativeFile? Open(string path, Mode mode)
    {
        Mode baseMode = mode & ~Mode.Security;
        FileAccess access = baseMode switch
        {
            Mode.Read => FileAccess.Read,
            // The header of a secured file is read before data is appended.
            Mode.Append or Mode.Overlap => FileAccess.ReadWrite,
            Mode.Write => FileAccess.Write,
            _ => throw new ArgumentOutOfRangeException(nameof(mode), mode, null),
        };
        FileMode creation = baseMode switch
        {
            Mode.Read => FileMode.Open,
            Mode.Write => FileMode.Create,
            _ => FileMode.OpenOrCreate,
        };
        try
        {
            SafeFileHandle handle = File.OpenHandle(GetFullPath(path), creation, access, FileShare.ReadWrite | FileShare.Delete);
            try
            {
                bool isSecured = (mode & Mode.Security) != 0;
                var file = new NativeFile(handle, isSecured ? FileCipher.Open(handle, FileStreamNI.Seed) : null);
                if (baseMode == Mode.Append)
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
        int total = 0;
        while (total < buffer.Length)
        {
            int count = RandomAccess.Read(handle, buffer[total..], DataOffset + position + total);
            if (count == 0)
                break;
            total += count;
        }
        cipher?.Apply(position, buffer[..total]);
        return total;
    }

    public void WriteAt(long position, ReadOnlySpan<byte> bytes)
    {
        if (cipher is not null)
        {
            byte[] copy = bytes.ToArray();
            cipher.Apply(position, copy);
            bytes = copy;
        }
        RandomAccess.Write(handle, bytes, DataOffset + position);
    }

    public int Read(Span<byte> buffer)
    {
        int count = ReadAt(Position, buffer);
        Position += count;
        return count;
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
    public void ReleaseRange(long position, long length) =>
        _ = fallocate(handle, PunchHole | KeepSize, DataOffset + position, length);

    [LibraryImport("libc", StringMarshalling = StringMarshalling.Utf8)]
    private static partial int statx(SafeFileHandle file, string path, int flags, uint fields, out FileStatus status);

    [StructLayout(LayoutKind.Explicit, Size = 256)]
    struct FileStatus
    {
        [FieldOffset(16)]
        public uint LinkCount;
    }

    [LibraryImport("libc")]
    private static partial int fallocate(SafeFileHandle file, int mode, long offset, long length);

    /// <summary>Waits until all written data is on the disk, where a power cut does not affect it.</summary>
    public void Flush() => RandomAccess.FlushToDisk(handle);

    public void Dispose() => handle.Dispose();
}
