using System.Security.Cryptography;
using Engine;

namespace Ambrix.AssetBundles;

// Manages the free space in the data file. A block is only overwritten if its old content cannot be read any more: no open bundle
// uses it, and no other client has the store open with the previous table.
public abstract partial class WritableStore
{
    /// <summary>
    /// Checks all blocks when the store is opened. Members whose bytes are missing are freed. If a crash during a replacement has
    /// left two members with the same name, the second one is freed. Overlapping blocks belong to damaged entries, which are
    /// freed as well. Finally, the data file is cut after its last block, which removes the remains of interrupted additions, or
    /// extended if a free block reaches beyond its end and can be reused.
    /// </summary>
    void CheckBlocks()
    {
        var names = new HashSet<string>(Content.Entries.Count);
        var invalidEntries = new List<PackedFileEntry>();
        long length = Content.StoreFile!.Length;
        long dataEnd = 0;
        foreach (PackedFileEntry entry in Content.Entries)
        {
            bool isLost = entry.IsUsed && (entry.BlockEnd > length || !IsIntact(entry) || !names.Add(entry.Name));
            bool hasNoBlock = entry.BlockOffset > length;
            if (isLost || hasNoBlock)
            {
                entry.SetFree();
                invalidEntries.Add(entry);
            }
            if (hasNoBlock)
                entry.DropBlock();
        }
        foreach (var find in new[] { FindWithWrongDigest, FindOverlapping })
        foreach (PackedFileEntry entry in find())
        {
            entry.SetFree();
            entry.DropBlock();
            invalidEntries.Add(entry);
        }
        foreach (PackedFileEntry entry in Content.Entries)
        {
            Content.AddUnflushed(entry);
            dataEnd = Math.Max(dataEnd, entry.BlockEnd);
        }
        WriteTables([.. invalidEntries], journaled: false);
        if (invalidEntries.Count > 0)
            Content.FlushRemovals();
        if (dataEnd < length ? !IsBeingRead() : dataEnd > length && options.ReusesBlocks)
            Content.StoreFile.Length = dataEnd;
    }

    /// <summary>
    /// Returns the members whose MD5 does not match their bytes. Only members with suspicious blocks are checked: blocks that
    /// overlap others, or that are larger than the member. If the MD5 matches, the block is reduced to the size of the member.
    /// </summary>
    List<PackedFileEntry> FindWithWrongDigest()
    {
        var damagedEntries = new List<PackedFileEntry>();
        var blocks = Content.Entries.FindAll(entry => entry.BlockSize > 0);
        blocks.Sort((a, b) => a.BlockOffset.CompareTo(b.BlockOffset));
        long end = 0;
        for (int i = 0; i < blocks.Count; i++)
        {
            PackedFileEntry entry = blocks[i];
            bool isSuspicious =
                entry.BlockOffset < end
                || i + 1 < blocks.Count && blocks[i + 1].BlockOffset < entry.BlockEnd
                || entry.FileSize < entry.BlockSize;
            end = Math.Max(end, entry.BlockEnd);
            if (!isSuspicious || !entry.IsUsed || entry.Md5 == "")
                continue;
            if (HasCorrectDigest(entry))
                entry.BlockSize = entry.FileSize;
            else
                damagedEntries.Add(entry);
        }
        return damagedEntries;
    }

    bool HasCorrectDigest(PackedFileEntry entry)
    {
        using var digest = IncrementalHash.CreateHash(HashAlgorithmName.MD5);
        Read(entry, digest.AppendData);
        return Convert.ToHexStringLower(digest.GetHashAndReset()) == entry.Md5;
    }

    /// <summary>
    /// Returns the entries whose blocks overlap. If a member and a free entry overlap, only the free entry is returned, because
    /// that loses no data. If two members without an MD5 overlap, both are returned, because it is unknown which of them is
    /// damaged.
    /// </summary>
    List<PackedFileEntry> FindOverlapping()
    {
        var overlapping = new List<PackedFileEntry>();
        var blocks = Content.Entries.FindAll(entry => entry.BlockSize > 0);
        blocks.Sort((a, b) => a.BlockOffset.CompareTo(b.BlockOffset));
        PackedFileEntry? previous = null;
        foreach (PackedFileEntry entry in blocks)
        {
            bool overlaps = entry.BlockOffset < previous?.BlockEnd;
            bool isPreviousInvalid = overlaps && (!previous!.IsUsed || entry.IsUsed && previous.Md5 == "");
            bool isInvalid = overlaps && (previous!.IsUsed || !entry.IsUsed);
            if (isPreviousInvalid)
                overlapping.Add(previous!);
            if (isInvalid)
                overlapping.Add(entry);
            previous =
                !isInvalid ? entry
                : isPreviousInvalid ? null
                : previous;
        }
        return overlapping;
    }

    /// <summary>
    /// Cancels an addition that has failed. Its bytes are cut off, so that a full disk has free space again, unless another
    /// addition has started behind them.
    /// </summary>
    void CancelAddition(PackedFileEntry entry)
    {
        lock (SyncRoot)
        {
            var (offset, size) = (entry.BlockOffset, entry.BlockSize);
            entry.SetFree();
            if (TableFile is not null && entry.BlockEnd == Content.StoreFile!.Length)
            {
                entry.DropBlock();
                try
                {
                    WriteTable(entry);
                    Content.StoreFile.Length = offset;
                }
                catch (IOException)
                {
                    (entry.BlockOffset, entry.BlockSize) = (offset, size);
                }
            }
            AddFreeEntry(entry);
        }
    }

    /// <summary>Makes an entry available to later additions.</summary>
    void AddFreeEntry(PackedFileEntry entry)
    {
        lock (SyncRoot)
        {
            int blockSize = GetFreeListKey(entry.BlockSize);
            if (!Content.FreeEntries.TryGetValue(blockSize, out var entries))
                Content.FreeEntries.Add(blockSize, entries = []);
            entries.Add(entry);
        }
    }

    /// <summary>Returns a free entry with a block of exactly this size that is no longer read, or null.</summary>
    PackedFileEntry? TakeFreeBlock(int size)
    {
        if (size == 0 || !Content.FreeEntries.TryGetValue(size, out var entries))
            return null;
        int index = entries.FindLastIndex(entry => !BundleContent.IsOpen(Content.StorePath, entry.BlockOffset));
        if (index < 0 || Content.Users.HasReaders)
            return null;
        PackedFileEntry entry = entries[index];
        entries.RemoveAt(index);
        return entry;
    }

    /// <summary>Returns an entry without a block.</summary>
    PackedFileEntry TakeEmptyEntry()
    {
        if (Content.FreeEntries.TryGetValue(GetFreeListKey(0), out var entries) && entries.Count > 0)
        {
            PackedFileEntry entry = entries[^1];
            entries.RemoveAt(entries.Count - 1);
            return entry;
        }
        Content.Entries.Add(new(Content.Entries.Count));
        return Content.Entries[^1];
    }

    /// <summary>Returns whether any client may still read the bytes of removed members.</summary>
    bool IsBeingRead() => BundleContent.IsOpen(Content.StorePath) || Content.Users.HasReaders;

    int GetFreeListKey(int size) => options.ReusesBlocks ? size : 0;
}
