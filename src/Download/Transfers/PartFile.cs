using System.Buffers;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using System.Threading.Channels;
using Microsoft.Win32.SafeHandles;
using static Kaldor.KaldorDownloadErrorCode;

namespace Kaldor;

/// <summary>
/// A file that is still arriving. What it has stays on the disk when the line breaks or the program ends, and the next one who
/// fetches the file goes on behind it. It is locked while it is open: another client that fetches the same file gets a part of
/// its own.
/// </summary>
sealed partial class PartFile : IDisposable
{
    const int BufferSize = 128 * 1024;
    const int MostParts = 16;
    const int Large = 1 << 20;
    const int Many = 64 * 1024;
    const int MostUnhashed = 6;

    readonly SafeFileHandle handle;
    readonly IncrementalHash? digest;
    string? version;

    /// <summary>Pieces that wait to be hashed; null while none are hashed beside the other work.</summary>
    Channel<(byte[] Buffer, int Count)>? unhashed;
    Task hashing = Task.CompletedTask;

    PartFile(SafeFileHandle handle, string path, bool hasDigest)
    {
        this.handle = handle;
        Path = path;
        digest = hasDigest ? IncrementalHash.CreateHash(HashAlgorithmName.MD5) : null;
    }

    public string Path { get; }

    /// <summary>For whoever takes the content into a file of his own.</summary>
    public SafeFileHandle Content => handle;

    public long Length { get; private set; }

    /// <summary>
    /// What the server calls the version of the file that these bytes are from; empty when it has no name for it. It is kept in
    /// a small file beside the part.
    /// </summary>
    public string Version
    {
        get => version ??= Length > 0 && File.Exists(VersionPath) ? File.ReadAllText(VersionPath) : "";
        set
        {
            if (value == Version)
                return;
            if (!IsInMemory)
                File.WriteAllText(VersionPath, value);
            version = value;
        }
    }

    bool IsInMemory => Path == "";

    string VersionPath => Path + ".version";

    /// <summary>Opens the part of that path, or a further one when another client has that one open.</summary>
    /// <param name="hasDigest">Its MD5 will be asked for.</param>
    public static PartFile Open(string path, bool hasDigest)
    {
        try
        {
            for (int number = 0; number < MostParts; number++)
            {
                string name = NameOf(path, number);
                if (TryLock(name, FileMode.OpenOrCreate) is not { } handle)
                    continue;
                var part = new PartFile(handle, name, hasDigest);
                part.ReadExisting();
                return part;
            }
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            throw DownloadFault.OfDisk(e, kSavePathCreateFailed);
        }
        throw new DownloadFault(FaultKind.Disk, kSavePathCreateFailed, $"All parts of {path} are in use.");
    }

    /// <summary>A part that needs no room on the disk, for what is small and read at once.</summary>
    public static PartFile InMemory() =>
        CreateMemoryFile("part", 0) is >= 0 and var handle
            ? new(new(handle, ownsHandle: true), "", hasDigest: false) { version = "" }
            : throw new DownloadFault(FaultKind.Disk, kUnknownLocalIo, "The system gives no file in memory.");

    /// <summary>Deletes what is left of a part, unless somebody is at work on it.</summary>
    public static void Delete(string path)
    {
        if (!File.Exists(path) || TryLock(path, FileMode.Open) is not { } handle)
            return;
        using var part = new PartFile(handle, path, hasDigest: false);
        part.Delete();
    }

    /// <summary>The same for all parts of a file.</summary>
    public static void DeleteAll(string path)
    {
        for (int number = 0; number < MostParts; number++)
            Delete(NameOf(path, number));
    }

    /// <summary>Throws when the disk has no room for so many further bytes: better now than when it is full.</summary>
    public void CheckRoom(long bytes)
    {
        if (bytes > Large && !IsInMemory && new DriveInfo(System.IO.Path.GetDirectoryName(Path)!).AvailableFreeSpace < bytes)
            throw new DownloadFault(FaultKind.Disk, kInsufficientSpace, $"There is no room for {bytes} bytes at {Path}.");
    }

    /// <summary>
    /// Adds what is in a buffer of the shared pool, which goes back there. Many bytes are hashed beside the further work, so
    /// <see cref="Settle"/> has to come after the last ones.
    /// </summary>
    public ValueTask Append(byte[] buffer, int count)
    {
        try
        {
            RandomAccess.Write(handle, buffer.AsSpan(0, count), Length);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            throw DownloadFault.OfDisk(e);
        }
        Length += count;
        if (digest is not null && (unhashed is not null || count >= Many))
        {
            if (unhashed is null)
            {
                var pieces = unhashed = Channel.CreateBounded<(byte[], int)>(MostUnhashed);
                hashing = Task.Run(() => Hash(pieces.Reader));
            }
            return unhashed.Writer.WriteAsync((buffer, count));
        }
        digest?.AppendData(buffer, 0, count);
        ArrayPool<byte>.Shared.Return(buffer);
        return default;
    }

    /// <summary>Returns when all bytes are hashed.</summary>
    public async ValueTask Settle()
    {
        if (unhashed is null)
            return;
        unhashed.Writer.Complete();
        unhashed = null;
        await hashing;
    }

    /// <summary>Begins again from nothing.</summary>
    public void Clear()
    {
        if (Length > 0)
            RandomAccess.SetLength(handle, 0);
        Length = 0;
        Version = "";
        digest?.GetHashAndReset();
    }

    public async Task CopyTo(PartFile other)
    {
        for (long done = 0; done < Length; )
        {
            byte[] buffer = ArrayPool<byte>.Shared.Rent(BufferSize);
            int read = RandomAccess.Read(handle, buffer, done);
            await other.Append(buffer, read);
            done += read;
        }
    }

    public string GetMd5() => Convert.ToHexStringLower(digest!.GetCurrentHash());

    /// <summary>Makes the part, which is whole now, the file of that path, in place of an existing one.</summary>
    public void MoveTo(string target)
    {
        try
        {
            try
            {
                File.Move(Path, target, overwrite: true);
            }
            catch (Exception e) when (IsFolderMissing(e))
            {
                Directory.CreateDirectory(System.IO.Path.GetDirectoryName(target)!);
                File.Move(Path, target, overwrite: true);
            }
            DeleteVersion();
            // Others may read it from now on.
            handle.Dispose();
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            throw DownloadFault.OfDisk(e, kTempToTargetFailed);
        }
    }

    public void Delete()
    {
        File.Delete(Path);
        DeleteVersion();
    }

    public void Dispose()
    {
        handle.Dispose();
        digest?.Dispose();
    }

    /// <summary>Null when somebody else has the file locked, and for a link to somewhere else.</summary>
    static SafeFileHandle? TryLock(string path, FileMode mode)
    {
        for (int left = 3; left > 0; left--)
        {
            SafeFileHandle handle;
            try
            {
                handle = File.OpenHandle(path, mode, FileAccess.ReadWrite, FileShare.None);
            }
            catch (Exception e) when (IsFolderMissing(e) && mode == FileMode.OpenOrCreate)
            {
                Directory.CreateDirectory(System.IO.Path.GetDirectoryName(path)!);
                continue;
            }
            catch (IOException e) when (e.HResult == ArrivedFile.InUse || e is FileNotFoundException)
            {
                return null;
            }
            // Between opening and locking, another client may have made the part the finished file, or deleted it.
            if (IsStillAt(path, handle))
                return handle;
            handle.Dispose();
        }
        return null;
    }

    /// <summary>The file is said to be missing when somebody else has just made the folder.</summary>
    static bool IsFolderMissing(Exception e) => e is DirectoryNotFoundException or FileNotFoundException;

    static string NameOf(string path, int number) => number == 0 ? path : $"{path}.{number}";

    static bool IsStillAt(string path, SafeFileHandle handle) =>
        System.IO.Path.GetFileName(new FileInfo($"/proc/self/fd/{handle.DangerousGetHandle()}").LinkTarget)
        == System.IO.Path.GetFileName(path);

    [LibraryImport("libc", EntryPoint = "memfd_create", StringMarshalling = StringMarshalling.Utf8)]
    private static partial int CreateMemoryFile(string name, uint flags);

    async Task Hash(ChannelReader<(byte[], int)> pieces)
    {
        await foreach (var (buffer, count) in pieces.ReadAllAsync())
        {
            digest!.AppendData(buffer, 0, count);
            ArrayPool<byte>.Shared.Return(buffer);
        }
    }

    void ReadExisting()
    {
        long length = RandomAccess.GetLength(handle);
        if (digest is null || length == 0)
        {
            Length = length;
            return;
        }
        byte[] buffer = ArrayPool<byte>.Shared.Rent(BufferSize);
        for (int read; (read = RandomAccess.Read(handle, buffer, Length)) > 0; Length += read)
            digest.AppendData(buffer, 0, read);
        ArrayPool<byte>.Shared.Return(buffer);
    }

    void DeleteVersion()
    {
        if (version is not "")
            File.Delete(VersionPath);
    }
}
