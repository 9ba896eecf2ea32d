using TamberEngine.Native;

namespace Ambrix.AssetBundles;

/// <summary>
/// The files of an open store, and what they hold. All objects through which this client changes a store share it: scripts may open one
/// anew while their former object of it is still open, as when they set everything up again after a patch.
/// </summary>
/// <param name="tablePath">The full path of the table file.</param>
/// <param name="storePath">The full path of the data file.</param>
sealed partial class StoreContent(string tablePath, string storePath) : IDisposable
{
    static readonly Dictionary<(string, string), WeakReference<StoreContent>> shared = [];

    int objects = 1;

    /// <summary>The full path of the data file.</summary>
    public string StorePath => storePath;

    /// <summary>Guards everything here, and both files.</summary>
    public Lock Gate { get; } = new();

    /// <summary>Null when the store is closed.</summary>
    public NativeFile? TableFile { get; set; }

    public NativeFile? StoreFile { get; set; }

    public StoreUsers Users { get; } = new(tablePath);

    public StoreJournal Journal { get; } = new(tablePath);

    /// <summary>False when another client can change the store.</summary>
    public bool IsWriter { get; set; }

    /// <summary>The table is marked as read-only; its members then lie in the table file itself.</summary>
    public bool IsReadOnly { get; set; }

    /// <summary>All slots of the table.</summary>
    public List<PackedFileEntry> Entries { get; set; } = [];

    /// <summary>The members by their names.</summary>
    public Dictionary<string, PackedFileEntry> UsedEntries { get; } = [];

    public Dictionary<int, List<PackedFileEntry>> FreeEntries { get; } = [];

    /// <summary>What other objects of the store have already, or else this, which is then opened.</summary>
    public StoreContent Share(Action open)
    {
        lock (shared)
        {
            if (
                shared.TryGetValue((tablePath, storePath), out var known)
                && known.TryGetTarget(out var content)
                && content is { TableFile: { } table, StoreFile: { } store }
            )
            {
                if (!table.IsDeleted && !store.IsDeleted)
                {
                    content.objects++;
                    return content;
                }
                content.Empty();
            }
            open();
            if (IsWriter)
                shared[(tablePath, storePath)] = new(this);
            return this;
        }
    }

    /// <summary>An object does not need it any more. The last one closes the files.</summary>
    public void Dispose()
    {
        lock (shared)
            if (--objects == 0)
                Close();
    }

    /// <summary>Closes files that are deleted, for all objects.</summary>
    public void Empty()
    {
        lock (Gate)
        {
            Close();
            UsedEntries.Clear();
        }
    }

    void Close()
    {
        lock (Gate)
        {
            Prove();
            TableFile?.Dispose();
            StoreFile?.Dispose();
            TableFile = null;
            Users.Dispose();
            Journal.Dispose();
        }
    }
}
