using System.Buffers;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using System.Threading.Channels;
using Microsoft.Win32.SafeHandles;
using static Kaldor.KaldorDownloadErrorCode;

namespace Kaldor;

/// <summary>
/// An incomplete file. Its data is kept when the connection breaks or the process ends, and the next download continues with it.
/// The file is locked while it is open; another client that downloads the same file uses a separate part.
/// </summary>
sealed partial class PartFile : IDisposable
{
    const int BufferSize = 128 * 1024;
    const int MaxParts = 16;
    const int SpaceCheckThreshold = 1 << 20;
    const int BackgroundHashThreshold = 64 * 1024;
    const int MaxQueuedChunks = 6;

    readonly SafeFileHandle handle;
    readonly IncrementalHash? hash;
    string? version;

    /// <summary>The queue of data to be hashed on another thread, or null if that thread is not running.</summary>
    Channel<(byte[] Buffer, int Count)>? hashQueue;
    Task hashTask = Task.CompletedTask;

    PartFile(SafeFileHandle handle, string path, bool needsHash)
    {
        this.handle = handle;
        Path = path;
        hash = needsHash ? IncrementalHash.CreateHash(HashAlgorithmName.MD5) : null;
    }

    public string Path { get; }

    /// <summary>Gets the handle of the file, for callers that read its content.</summary>
    public SafeFileHandle Handle => handle;

    public long Length { get; private set; }

    /// <summary>
    /// Gets or sets the server's identifier for the version of the file, or an empty string if there is none. It is saved in a
    /// small file next to the part.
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

    /// <summary>
    /// Opens the part file at a path. If another client has opened this file, a part file with a number after its name is used.
    /// </summary>
    /// <param name="needsHash">Whether <see cref="GetMd5"/> will be called.</param>
    public static PartFile Open(string path, bool needsHash)
    {
        try
        {
            for (int number = 0; number < MaxParts; number++)
            {
                string partPath = GetPartPath(path, number);
                if (TryLock(partPath, FileMode.OpenOrCreate) is not { } handle)
                    continue;
                var part = new PartFile(handle, partPath, needsHash);
                part.ReadExisting();
                return part;
            }
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            throw DownloadException.FromDiskError(e, kSavePathCreateFailed);
        }
        throw new DownloadException(DownloadErrorKind.Disk, kSavePathCreateFailed, $"All parts of {path} are in use.");
    }

    /// <summary>Creates a part in memory, for small files that are read immediately.</summary>
    public static PartFile CreateInMemory() =>
        CreateMemoryFile("part", 0) is >= 0 and var handle
            ? new(new(handle, ownsHandle: true), "", needsHash: false) { version = "" }
            : throw new DownloadException(DownloadErrorKind.Disk, kUnknownLocalIo, "Cannot create a file in memory.");

    /// <summary>Deletes a part, unless a client has opened it.</summary>
    public static void Delete(string path)
    {
        if (!File.Exists(path) || TryLock(path, FileMode.Open) is not { } handle)
            return;
        using var part = new PartFile(handle, path, needsHash: false);
        part.Delete();
    }

    /// <summary>Deletes all parts of a file, except those that a client has opened.</summary>
    public static void DeleteAll(string path)
    {
        for (int number = 0; number < MaxParts; number++)
            Delete(GetPartPath(path, number));
    }

    /// <summary>
    /// Throws an exception if the disk does not have enough free space for the remaining bytes. Small amounts are not checked.
    /// </summary>
    public void CheckDiskSpace(long bytes)
    {
        if (
            bytes > SpaceCheckThreshold
            && !IsInMemory
            && new DriveInfo(System.IO.Path.GetDirectoryName(Path)!).AvailableFreeSpace < bytes
        )
            throw new DownloadException(
                DownloadErrorKind.Disk,
                kInsufficientSpace,
                $"Not enough disk space: {Path} needs {bytes} more bytes."
            );
    }

    /// <summary>
    /// Appends data from a buffer of the shared pool and returns the buffer to the pool. Large amounts of data are hashed on
    /// another thread, so <see cref="FinishHashing"/> must be called after the last data.
    /// </summary>
    public ValueTask Append(byte[] buffer, int count)
    {
        try
        {
            RandomAccess.Write(handle, buffer.AsSpan(0, count), Length);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            throw DownloadException.FromDiskError(e);
        }
        Length += count;
        if (hash is not null && (hashQueue is not null || count >= BackgroundHashThreshold))
        {
            if (hashQueue is null)
            {
                var chunks = hashQueue = Channel.CreateBounded<(byte[], int)>(MaxQueuedChunks);
                hashTask = Task.Run(() => HashChunks(chunks.Reader));
            }
            return hashQueue.Writer.WriteAsync((buffer, count));
        }
        hash?.AppendData(buffer, 0, count);
        ArrayPool<byte>.Shared.Return(buffer);
        return default;
    }

    /// <summary>Waits until all data has been hashed.</summary>
    public async ValueTask FinishHashing()
    {
        if (hashQueue is null)
            return;
        hashQueue.Writer.Complete();
        hashQueue = null;
        await hashTask;
    }

    /// <summary>Deletes the data, so that the download starts again.</summary>
    public void Clear()
    {
        if (Length > 0)
            RandomAccess.SetLength(handle, 0);
        Length = 0;
        Version = "";
        hash?.GetHashAndReset();
    }

    public async Task CopyTo(PartFile other)
    {
        for (long offset = 0; offset < Length; )
        {
            byte[] buffer = ArrayPool<byte>.Shared.Rent(BufferSize);
            int bytesRead = RandomAccess.Read(handle, buffer, offset);
            await other.Append(buffer, bytesRead);
            offset += bytesRead;
        }
    }

    public string GetMd5() => Convert.ToHexStringLower(hash!.GetCurrentHash());

    /// <summary>Moves the complete file to its final path, and replaces an existing file.</summary>
    public void MoveTo(string target)
    {
        try
        {
            try
            {
                File.Move(Path, target, overwrite: true);
            }
            catch (Exception e) when (IsDirectoryMissing(e))
            {
                Directory.CreateDirectory(System.IO.Path.GetDirectoryName(target)!);
                File.Move(Path, target, overwrite: true);
            }
            DeleteVersion();
            // Release the lock, because other processes may read the file now.
            handle.Dispose();
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            throw DownloadException.FromDiskError(e, kTempToTargetFailed);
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
        hash?.Dispose();
    }

    /// <summary>
    /// Opens and locks a file. Returns null if the file is missing, if another process has locked it, or if the path is a link.
    /// </summary>
    static SafeFileHandle? TryLock(string path, FileMode mode)
    {
        for (int remainingAttempts = 3; remainingAttempts > 0; remainingAttempts--)
        {
            SafeFileHandle handle;
            try
            {
                handle = File.OpenHandle(path, mode, FileAccess.ReadWrite, FileShare.None);
            }
            catch (Exception e) when (IsDirectoryMissing(e) && mode == FileMode.OpenOrCreate)
            {
                Directory.CreateDirectory(System.IO.Path.GetDirectoryName(path)!);
                continue;
            }
            catch (IOException e) when (e.HResult == CompletedFile.FileLockedError || e is FileNotFoundException)
            {
                return null;
            }
            // Another client may have moved or deleted the file between opening and locking.
            if (IsStillAt(path, handle))
                return handle;
            handle.Dispose();
        }
        return null;
    }

    /// <summary>
    /// Returns whether the directory of a file is missing. If another process has just created the directory, the system reports
    /// a missing file instead.
    /// </summary>
    static bool IsDirectoryMissing(Exception e) => e is DirectoryNotFoundException or FileNotFoundException;

    static string GetPartPath(string path, int number) => number == 0 ? path : $"{path}.{number}";

    static bool IsStillAt(string path, SafeFileHandle handle) =>
        System.IO.Path.GetFileName(new FileInfo($"/proc/self/fd/{handle.DangerousGetHandle()}").LinkTarget)
        == System.IO.Path.GetFileName(path);

    [LibraryImport("libc", EntryPoint = "memfd_create", StringMarshalling = StringMarshalling.Utf8)]
    private static partial int CreateMemoryFile(string name, uint flags);

    async Task HashChunks(ChannelReader<(byte[], int)> chunks)
    {
        await foreach (var (buffer, count) in chunks.ReadAllAsync())
        {
            hash!.AppendData(buffer, 0, count);
            ArrayPool<byte>.Shared.Return(buffer);
        }
    }

    void ReadExisting()
    {
        long length = RandomAccess.GetLength(handle);
        if (hash is null || length == 0)
        {
            Length = length;
            return;
        }
        byte[] buffer = ArrayPool<byte>.Shared.Rent(BufferSize);
        for (int bytesRead; (bytesRead = RandomAccess.Read(handle, buffer, Length)) > 0; Length += bytesRead)
            hash.AppendData(buffer, 0, bytesRead);
        ArrayPool<byte>.Shared.Return(buffer);
    }

    void DeleteVersion()
    {
        if (version is not "")
            File.Delete(VersionPath);
    }
}
