using Engine;
using TamberEngine.Native;

namespace Ambrix.AssetBundles;

/// <summary>
/// The open files of a store and their contents. All objects through which this client changes the store share them, because
/// scripts may open a store again while their previous object is still open, for example when they restart after a patch.
/// </summary>
/// <param name="tablePath">The full path of the table file.</param>
/// <param name="storePath">The full path of the data file.</param>
sealed partial class SharedStore(string tablePath, string storePath) : IDisposable
{
    static readonly Dictionary<(string, string), WeakReference<SharedStore>> openStores = [];

    static int lossCount;

    /// <summary>A number that increases when all stores must check again whether their files were deleted.</summary>
    static int deletionCheckVersion;

    /// <summary>
    /// The frame and the value of <see cref="deletionCheckVersion"/> in which the file with the members was last known to exist.
    /// </summary>
    (int Frame, int Version) lastCheck = (-1, 0);

    int userCount = 1;

    /// <summary>
    /// Gets a number that increases when any store loses members. A caller that waits for a member can thus notice that the
    /// member may have been added and removed again.
    /// </summary>
    public static int LossCount => Volatile.Read(ref lossCount);

    /// <summary>Gets the full path of the data file.</summary>
    public string StorePath => storePath;

    /// <summary>Gets the lock for all data of the store and for both files.</summary>
    public Lock SyncRoot { get; } = new();

    /// <summary>Gets or sets the table file, which is null if the store is closed.</summary>
    public NativeFile? TableFile { get; set; }

    public NativeFile? StoreFile { get; set; }

    public StoreLocks Users { get; } = new(tablePath);

    public StoreJournal Journal { get; } = new(tablePath);

    /// <summary>Gets or sets whether this client can change the store. Only one client at a time can.</summary>
    public bool IsWriter { get; set; }

    /// <summary>Gets or sets whether the table is marked as read-only. The table file itself then contains the members.</summary>
    public bool IsReadOnly { get; set; }

    public List<PackedFileEntry> Entries { get; set; } = [];

    /// <summary>Gets the members by their names.</summary>
    public Dictionary<string, PackedFileEntry> UsedEntries { get; } = [];

    public Dictionary<int, List<PackedFileEntry>> FreeEntries { get; } = [];

    /// <summary>Gets whether the files were deleted or replaced, possibly by another client.</summary>
    public bool IsDeleted => TableFile?.IsDeleted == true || StoreFile?.IsDeleted == true;

    /// <summary>
    /// Gets whether the file that contains the members was deleted. Without the table, the members can still be read. The
    /// operating system is asked only once per frame, because that takes 40 times as long as finding a member. The caller must
    /// hold the <see cref="SyncRoot"/>.
    /// </summary>
    public bool AreMembersDeleted
    {
        get
        {
            var now = (Time.frameCount, Volatile.Read(ref deletionCheckVersion));
            if (lastCheck == now)
                return false;
            if ((IsReadOnly ? TableFile : StoreFile)?.IsDeleted == true)
                return true;
            lastCheck = now;
            return false;
        }
    }

    bool IsUsable => TableFile is not null && !IsDeleted;

    /// <summary>Returns the object that is already in use for the same store, or this object if there is none.</summary>
    public SharedStore GetShared()
    {
        lock (openStores)
        {
            if (
                !openStores.TryGetValue((tablePath, storePath), out var reference)
                || !reference.TryGetTarget(out var store)
                || store.userCount == 0
            )
                return this;
            store.userCount++;
            return store;
        }
    }

    /// <summary>Opens the files if they are not open, or if they were deleted or replaced.</summary>
    public void Reopen(Action openFiles)
    {
        lock (SyncRoot)
            if (IsUsable)
                return;
        lock (openStores)
            lock (SyncRoot)
            {
                if (IsUsable)
                    return;
                Close();
                openFiles();
                if (IsWriter)
                    openStores[(tablePath, storePath)] = new(this);
            }
    }

    /// <summary>Releases the content for one object. The last object closes the files.</summary>
    public void Dispose()
    {
        lock (openStores)
            if (--userCount == 0)
                Close();
    }

    /// <summary>
    /// Makes all stores ask the operating system again whether their files were deleted, even if they have already done so in
    /// this frame.
    /// </summary>
    public static void InvalidateDeletionChecks() => Interlocked.Increment(ref deletionCheckVersion);

    public static void IncrementLossCount() => Interlocked.Increment(ref lossCount);

    /// <summary>Closes the files. The store is empty until they are opened again.</summary>
    public void Close()
    {
        lock (SyncRoot)
        {
            // If the files were replaced, the new ones do not belong to this store.
            bool isDeleted = IsDeleted;
            if (!isDeleted)
                FlushMembers();
            TableFile?.Dispose();
            StoreFile?.Dispose();
            TableFile = StoreFile = null;
            Users.Dispose();
            Journal.Close(isDeleted);
            if (UsedEntries.Count > 0)
                IncrementLossCount();
            Entries = [];
            UsedEntries.Clear();
            FreeEntries.Clear();
            TakeUnflushed();
            HasUnflushedRemovals = true;
            IsReadOnly = false;
        }
    }
}
