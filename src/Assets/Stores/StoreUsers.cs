using Microsoft.Win32.SafeHandles;

namespace Ambrix.AssetBundles;

/// <summary>
/// Who uses a store, among all clients on this machine: one may change it, any number can read it meanwhile. Each of them locks one of
/// two small files beside the table. The system ends a lock with its process, however that ends.
/// </summary>
sealed class StoreUsers(string tablePath) : IDisposable
{
    const int LockedByAnother = 11;

    readonly string writer = tablePath + ".writer.lock";
    readonly string readers = tablePath + ".readers.lock";
    SafeFileHandle? own;

    /// <summary>Whether somebody reads the store who is not its writer.</summary>
    public bool HasReaders
    {
        get
        {
            using var test = Lock(readers, FileAccess.ReadWrite, FileShare.None);
            return test is null;
        }
    }

    /// <summary>False when there is a writer already.</summary>
    public bool TryBeWriter()
    {
        own = Lock(writer, FileAccess.ReadWrite, FileShare.None);
        if (own is null)
        {
            // It may be a store of this client that was dropped without being closed.
            GC.Collect();
            GC.WaitForPendingFinalizers();
            own = Lock(writer, FileAccess.ReadWrite, FileShare.None);
        }
        return own is not null;
    }

    public void BeReader()
    {
        try
        {
            // A writer that looks for readers has the file to itself for a moment.
            while ((own = Lock(readers, FileAccess.Read, FileShare.Read)) is null)
                Thread.Sleep(1);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            // Where this client may not create a file, none that it has to fear can write.
        }
    }

    public void Dispose() => own?.Dispose();

    /// <summary>Null when another one's lock is in the way.</summary>
    static SafeFileHandle? Lock(string path, FileAccess access, FileShare share)
    {
        try
        {
            return File.OpenHandle(path, FileMode.OpenOrCreate, access, share);
        }
        catch (IOException e) when (e.HResult == LockedByAnother)
        {
            return null;
        }
    }
}
