using Engine;
using TamberEngine.Native;

namespace Ambrix.AssetBundles;

// The operating system writes data to the disk with a delay and in any order. After a power cut, the table can therefore contain
// an entry without the bytes of its member. Waiting for the disk after each addition would be slow. Instead, a new member is
// unproven at first: its entry contains a checksum, which is checked when the store is opened. In the background, many members
// are flushed to the disk together and then marked as proven, so that there is never much to check.
partial class SharedStore
{
    const long MaxUnflushedBytes = 64 << 20;

    HashSet<PackedFileEntry> unflushedMembers = [];
    long unflushedBytes;
    bool isFlushing;

    /// <summary>Gets or sets whether the table on the disk may still contain members that were removed.</summary>
    public bool HasUnflushedRemovals { get; set; } = true;

    public void AddUnflushed(PackedFileEntry entry)
    {
        if (entry.IsUnproven && unflushedMembers.Add(entry))
            unflushedBytes += entry.FileSize;
        if (unflushedBytes >= MaxUnflushedBytes)
            FlushInBackground();
    }

    /// <summary>Flushes the unproven members to the disk in the background.</summary>
    public void FlushInBackground()
    {
        if (isFlushing || unflushedMembers.Count == 0)
            return;
        isFlushing = true;
        var (file, table) = (StoreFile!, TableFile);
        var members = TakeUnflushed();
        Task.Run(() =>
        {
            bool isOnDisk = TryFlush(file);
            lock (SyncRoot)
            {
                isFlushing = false;
                if (isOnDisk && table is not null && TableFile == table)
                    MarkAsFlushed(members);
            }
        });
    }

    /// <summary>Flushes all unproven members to the disk before the store is closed.</summary>
    void FlushMembers()
    {
        if (TableFile is not null && unflushedMembers.Count > 0 && TryFlush(StoreFile!))
            MarkAsFlushed(TakeUnflushed());
    }

    HashSet<PackedFileEntry> TakeUnflushed()
    {
        var members = unflushedMembers;
        unflushedMembers = [];
        unflushedBytes = 0;
        return members;
    }

    /// <summary>
    /// Marks members as proven in the table. This write must not use the journal: if the process ended now, the next start
    /// would free the entries in the journal. Each entry is written completely or not at all anyway.
    /// </summary>
    void MarkAsFlushed(HashSet<PackedFileEntry> members)
    {
        foreach (PackedFileEntry entry in members)
        {
            // The entry may have been freed in the meantime, and may contain another member.
            if (!entry.IsUnproven || unflushedMembers.Contains(entry))
                continue;
            entry.SetProven();
            StoreTable.WriteEntry(TableFile!, entry);
        }
    }

    /// <summary>
    /// Flushes removals to the disk. This must happen before a free block is overwritten. Otherwise, a removed member could
    /// return after a power cut with the bytes of another one.
    /// </summary>
    public void FlushRemovals()
    {
        if (HasUnflushedRemovals)
            TableFile!.Flush();
        HasUnflushedRemovals = false;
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
