using Engine;
using TamberEngine.Native;

namespace Ambrix.AssetBundles;

// The operating system writes data to the disk with a delay and in any order. After a power cut, the table can therefore contain
// an entry without the bytes of its member. Waiting for the disk after each addition would be slow. Instead, a new member is
// unproven at first: its entry contains a checksum, which is checked when the store is opened. In the background, many members
// are flushed to the disk together and then marked as proven, so that there is never much to check.
partial class StoreContent
{
    const long MostUnprovenBytes = 64 << 20;

    HashSet<PackedFileEntry> unproven = [];
    long unprovenBytes;
    bool isProving;

    /// <summary>Gets or sets whether the table on the disk may still contain members that were removed.</summary>
    public bool HasUnprovenRemovals { get; set; } = true;

    public void AwaitProof(PackedFileEntry entry)
    {
        if (entry.IsUnproven && unproven.Add(entry))
            unprovenBytes += entry.FileSize;
        if (unprovenBytes >= MostUnprovenBytes)
            ProveLater();
    }

    /// <summary>Flushes the unproven members to the disk in the background.</summary>
    public void ProveLater()
    {
        if (isProving || unproven.Count == 0)
            return;
        isProving = true;
        var (file, table) = (StoreFile!, TableFile);
        var members = TakeUnproven();
        Task.Run(() =>
        {
            bool isOnDisk = TryFlush(file);
            lock (Gate)
            {
                isProving = false;
                if (isOnDisk && table is not null && TableFile == table)
                    MarkAsProven(members);
            }
        });
    }

    /// <summary>Flushes all unproven members to the disk before the store is closed.</summary>
    void Prove()
    {
        if (TableFile is not null && unproven.Count > 0 && TryFlush(StoreFile!))
            MarkAsProven(TakeUnproven());
    }

    HashSet<PackedFileEntry> TakeUnproven()
    {
        var taken = unproven;
        unproven = [];
        unprovenBytes = 0;
        return taken;
    }

    /// <summary>
    /// Marks members as proven. The journal must not contain their entries: they would lose their members if the process ended
    /// now. It is not needed, because each entry is written completely or not at all.
    /// </summary>
    void MarkAsProven(HashSet<PackedFileEntry> members)
    {
        foreach (PackedFileEntry entry in members)
        {
            // The entry may have been freed in the meantime, and may contain another member.
            if (!entry.IsUnproven || unproven.Contains(entry))
                continue;
            entry.SetProven();
            StoreTable.WriteEntry(TableFile!, entry);
        }
    }

    /// <summary>
    /// Flushes removals to the disk. This must happen before a free block is overwritten. Otherwise, a removed member could
    /// return after a power cut with the bytes of another one.
    /// </summary>
    public void ProveRemovals()
    {
        if (HasUnprovenRemovals)
            TableFile!.Flush();
        HasUnprovenRemovals = false;
    }

    /// <summary>Flushes a file to the disk. If this fails, its members stay unproven.</summary>
    bool TryFlush(NativeFile file)
    {
        try
        {
            file.Flush();
            return true;
        }
        catch (ObjectDisposedException)
        {
            return false;
        }
        catch (IOException e)
        {
            Debug.LogError($"Cannot flush the members of {tablePath} to the disk: {e.Message}");
            return false;
        }
    }
}
