using Engine;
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

    static int losses;

    /// <summary>The number of calls of <see cref="CheckAllAgain"/>.</summary>
    static int rounds;

    /// <summary>The frame and the value of <see cref="rounds"/> in which the members' file was last known to exist.</summary>
    (int Frame, int Round) lastCheck = (-1, 0);

    int objects = 1;

    /// <summary>Grows whenever a store has lost members. Who waits for one may have missed it between its coming and its going.</summary>
    public static int Losses => Volatile.Read(ref losses);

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

    /// <summary>Somebody, perhaps another client, has deleted the files or put others in their places.</summary>
    public bool IsDeleted => TableFile?.IsDeleted == true || StoreFile?.IsDeleted == true;

    /// <summary>
    /// Whether the file that contains the members has been deleted; without the table they can still be read. The system is asked once per
    /// frame, because that takes 40 times as long as finding a member. Only for callers that hold the <see cref="Gate"/>.
    /// </summary>
    public bool AreMembersDeleted
    {
        get
        {
            var now = (Time.frameCount, Volatile.Read(ref rounds));
            if (lastCheck == now)
                return false;
            if ((IsReadOnly ? TableFile : StoreFile)?.IsDeleted == true)
                return true;
            lastCheck = now;
            return false;
        }
    }

    bool IsUsable => TableFile is not null && !IsDeleted;

    /// <summary>What other objects of the store have already, or else this.</summary>
    public StoreContent Share()
    {
        lock (shared)
        {
            if (
                !shared.TryGetValue((tablePath, storePath), out var known)
                || !known.TryGetTarget(out var content)
                || content.objects == 0
            )
                return this;
            content.objects++;
            return content;
        }
    }

    /// <summary>Opens files that are not open, or not those any more that have the names.</summary>
    public void Renew(Action open)
    {
        lock (Gate)
            if (IsUsable)
                return;
        lock (shared)
            lock (Gate)
            {
                if (IsUsable)
                    return;
                Close();
                open();
                if (IsWriter)
                    shared[(tablePath, storePath)] = new(this);
            }
    }

    /// <summary>An object does not need it any more. The last one closes the files.</summary>
    public void Dispose()
    {
        lock (shared)
            if (--objects == 0)
                Close();
    }

    /// <summary>
    /// Lets all stores ask the system again whether their files have been deleted, also if they have done so in this frame.
    /// </summary>
    public static void CheckAllAgain() => Interlocked.Increment(ref rounds);

    public static void CountLoss() => Interlocked.Increment(ref losses);

    /// <summary>Closes the files. Until they are opened again the store holds nothing.</summary>
    public void Close()
    {
        lock (Gate)
        {
            // What has the names now is not this store's.
            bool isDeleted = IsDeleted;
            if (!isDeleted)
                Prove();
            TableFile?.Dispose();
            StoreFile?.Dispose();
            TableFile = StoreFile = null;
            Users.Dispose();
            Journal.Close(isDeleted);
            if (UsedEntries.Count > 0)
                CountLoss();
            Entries = [];
            UsedEntries.Clear();
            FreeEntries.Clear();
            TakeUnproven();
            HasUnprovenRemovals = true;
            IsReadOnly = false;
        }
    }
}
