using Microsoft.Win32.SafeHandles;

namespace Ambrix.AssetBundles;

/// <summary>
/// Coordinates the clients on this computer that use a store. One client can change it, while any number of clients can read it.
/// Each client locks one of two small files next to the table. The operating system releases the lock when the process ends, even
/// after a crash.
/// </summary>
sealed class StoreLocks(string tablePath) : IDisposable
{
    const int WouldBlockError = 11;

    readonly string writerPath = tablePath + ".writer.lock";
    readonly string readersPath = tablePath + ".readers.lock";
    SafeFileHandle? fileLock;

    /// <summary>Gets whether any client other than the writer is reading the store.</summary>
    public bool HasReaders
    {
        get
        {
            using var exclusiveLock = TryLock(readersPath, FileAccess.ReadWrite, FileShare.None);
            return exclusiveLock is null;
        }
    }

    /// <summary>Tries to become the writer of the store. Returns false if there is already one.</summary>
    public bool TryLockForWriting()
    {
        fileLock = TryLock(writerPath, FileAccess.ReadWrite, FileShare.None);
        if (fileLock is null)
        {
            // The lock may belong to a store of this client that was discarded without being closed.
            GC.Collect();
            GC.WaitForPendingFinalizers();
            fileLock = TryLock(writerPath, FileAccess.ReadWrite, FileShare.None);
        }
        return fileLock is not null;
    }

    public void LockForReading()
    {
        try
        {
            // A writer locks the file exclusively for a moment while it checks for readers.
            while ((fileLock = TryLock(readersPath, FileAccess.Read, FileShare.Read)) is null)
                Thread.Sleep(1);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            // If this client may not create the file, no writer is expected that could change the store.
        }
    }

    public void Dispose() => fileLock?.Dispose();

    /// <summary>Opens and locks a file. Returns null if another client has locked it.</summary>
    static SafeFileHandle? TryLock(string path, FileAccess access, FileShare share)
    {
        try
        {
            return File.OpenHandle(path, FileMode.OpenOrCreate, access, share);
        }
        catch (IOException e) when (e.HResult == WouldBlockError)
        {
            return null;
        }
    }
}
