using Engine;
using TamberEngine.Native;

namespace Ambrix.AssetBundles;

// The system writes the files to the disk when it likes and in any order, so after a power cut a slot can be there without the
// bytes of its member. To wait for the disk at each addition would be slow. A new member is therefore unproven at first: its slot
// has a check sum, by which the next opening tells whether the bytes are there. Beside the other work many members at once are
// brought to the disk and then marked as proven, so that there is never much to read at an opening.
partial class StoreContent
{
    const long MostUnprovenBytes = 64 << 20;

    HashSet<PackedFileEntry> unproven = [];
    long unprovenBytes;
    bool isProving;

    /// <summary>The table on the disk may still name members that were removed.</summary>
    public bool HasUnprovenRemovals { get; set; } = true;

    public void AwaitProof(PackedFileEntry entry)
    {
        if (entry.IsUnproven && unproven.Add(entry))
            unprovenBytes += entry.FileSize;
        if (unprovenBytes >= MostUnprovenBytes)
            ProveLater();
    }

    /// <summary>Proves the members that wait for it now, beside the other work.</summary>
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

    /// <summary>Proves all members before the store is closed.</summary>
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
    /// No journal names the slots: they would lose their members if the process ended now, and a slot is written whole or not
    /// at all.
    /// </summary>
    void MarkAsProven(HashSet<PackedFileEntry> members)
    {
        foreach (PackedFileEntry entry in members)
        {
            // Its slot may have been freed meanwhile, and may have got another member.
            if (!entry.IsUnproven || unproven.Contains(entry))
                continue;
            entry.SetProven();
            StoreTable.WriteEntry(TableFile!, entry);
        }
    }

    /// <summary>Before a free block is written to, so that no removed member can come back with the bytes of another one.</summary>
    public void ProveRemovals()
    {
        if (HasUnprovenRemovals)
            TableFile!.Flush();
        HasUnprovenRemovals = false;
    }

    /// <summary>Members that could not be brought to the disk stay unproven.</summary>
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
            Debug.LogError($"The members of {tablePath} cannot be brought to the disk: {e.Message}");
            return false;
        }
    }
}
