using Engine;
using Microsoft.Win32.SafeHandles;

namespace TamberEngine.Native;

/// <summary>
/// A file that scripts read and write in chunks. Methods that read or write return the number of bytes, or a negative number if
/// they fail.
/// </summary>
[ScriptApi]
public sealed class FSNIStream : IDisposable
{
    const int Failed = -1;

    /// <summary>The buffer of <see cref="Read(int, int)"/>.</summary>
    public byte[] _readBuff = [];

    /// <summary>The buffer that <see cref="AppendFromFile"/> uses.</summary>
    public byte[] _writeBuff = [];

    readonly NativeFile file;
    readonly Mode mode;

    public FSNIStream(string path, Mode mode)
    {
        this.mode = mode & ~Mode.Security;
        file =
            FileStreamNI.Open(path, mode)
            ?? throw new IOException(
                $"[TamberEngine]: the file {path} cannot be open! It might not exists or path is not correct."
            );
    }

    /// <summary>Reads a file that the caller has open. The caller must close it.</summary>
    internal FSNIStream(SafeFileHandle source)
    {
        mode = Mode.Read;
        file = new(source, cipher: null);
    }

    public bool CanRead => mode is not Mode.Write;

    public bool CanWrite => mode is not Mode.Read;

    public bool CanSeek => true;

    public long Length => file.Length;

    public static FSNIStream OpenFileRead(string path) => new(path, Mode.Read);

    public static FSNIStream OpenFileWrite(string path) => new(path, Mode.Write);

    public static FSNIStream OpenFileReadWrite(string path) => new(path, Mode.Overlap);

    public static FSNIStream OpenFileAppend(string path) => new(path, Mode.Append);

    public int Read(int offset, int count) => Read(_readBuff, offset, count);

    public int Read(byte[] buffer, int offset, int count)
    {
        try
        {
            return file.Read(buffer.AsSpan(offset, count));
        }
        catch (Exception e) when (IsFileError(e))
        {
            return Failed;
        }
    }

    /// <summary>
    /// Reads into a new array of <paramref name="count"/> bytes, starting at index <paramref name="offset"/> of the array.
    /// </summary>
    public byte[] ReadAll(int offset, int count)
    {
        var bytes = new byte[CheckBufferSize(count)];
        Read(bytes, offset, count - offset);
        return bytes;
    }

    public int Write(byte[] buffer, int count) => WriteOffSet(buffer, 0, count);

    public int WriteOffSet(byte[] buffer, int offset, int count)
    {
        try
        {
            file.Write(buffer.AsSpan(offset, count));
            return count;
        }
        catch (Exception e) when (IsFileError(e))
        {
            return Failed;
        }
    }

    public long SeekFromBegin(long offset) => Seek(offset, 0);

    public long SeekFromCurrent(long offset) => Seek(offset, 1);

    public long SeekFromEnd(long offset) => Seek(offset, 2);

    /// <summary>
    /// Moves to an offset from the start (0), the current position (1) or the end (2), and returns the new position.
    /// </summary>
    public long Seek(long offset, int origin)
    {
        long position =
            offset
            + origin switch
            {
                0 => 0,
                1 => file.Position,
                2 => file.Length,
                _ => throw new ArgumentOutOfRangeException(nameof(origin), origin, null),
            };
        return position < 0 ? Failed : file.Position = position;
    }

    public void SetReadBuffSize(int n) => _readBuff = new byte[CheckBufferSize(n)];

    public void SetWriteBuffSize(int n) => _writeBuff = new byte[CheckBufferSize(n)];

    static int CheckBufferSize(int bytes)
    {
        Limits.ReadBytes.Check(bytes);
        return bytes;
    }

    /// <summary>
    /// Copies an entire file to the current position. The copy uses the write buffer, so call <see cref="SetWriteBuffSize"/>
    /// first. <paramref name="writeBufferSize"/> has no effect.
    /// </summary>
    public bool AppendFromFile(string path, int writeBufferSize)
    {
        using var source = FileStreamNI.Open(path, Mode.Read);
        if (source is null || _writeBuff.Length == 0)
            return false;
        try
        {
            int remaining = checked((int)source.Length);
            while (remaining > 0)
            {
                int count = source.Read(_writeBuff.AsSpan(0, Math.Min(remaining, _writeBuff.Length)));
                if (count == 0)
                    return false;
                file.Write(_writeBuff.AsSpan(0, count));
                remaining -= count;
            }
            return true;
        }
        catch (Exception e) when (IsFileError(e) || e is OverflowException)
        {
            return false;
        }
    }

    public void Dispose()
    {
        file.Dispose();
        _readBuff = [];
    }

    static bool IsFileError(Exception e) => e is IOException or UnauthorizedAccessException or ObjectDisposedException;
}
