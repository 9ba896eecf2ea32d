using System.Security.Cryptography;
using Engine;

namespace Ambrix.AssetBundles;

// Which bytes of the data file are free. A block is written to again only when nobody can read what it held: no open bundle lies there,
// and no other client has the store open, which would go by the table that it has read.
public abstract partial class WritableStore
{
    /// <summary>
    /// Frees members whose bytes are not there and, of two members with one name, which a crash while replacing leaves, the
    /// second. Blocks that overlap belong to damaged slots. Then the data file ends where its last block does: what an
    /// interrupted addition left behind is cut off, and a free block that reached beyond the end is whole again if it is to be
    /// reused.
    /// </summary>
    void CheckBlocks()
    {
        var names = new HashSet<string>(Content.Entries.Count);
        var bad = new List<PackedFileEntry>();
        long length = Content.StoreFile!.Length;
        long end = 0;
        foreach (PackedFileEntry entry in Content.Entries)
        {
            bool isLost = entry.IsUsed && (entry.BlockEnd > length || !IsIntact(entry) || !names.Add(entry.Name));
            bool hasNoBlock = entry.BlockOffset > length;
            if (isLost || hasNoBlock)
            {
                entry.SetFree();
                bad.Add(entry);
            }
            if (hasNoBlock)
                entry.DropBlock();
        }
        foreach (var find in new[] { FindWithWrongDigest, FindOverlapping })
        foreach (PackedFileEntry entry in find())
        {
            entry.SetFree();
            entry.DropBlock();
            bad.Add(entry);
        }
        foreach (PackedFileEntry entry in Content.Entries)
        {
            Content.AwaitProof(entry);
            end = Math.Max(end, entry.BlockEnd);
        }
        WriteTables([.. bad], journaled: false);
        if (bad.Count > 0)
            Content.ProveRemovals();
        if (end < length ? !IsRead() : end > length && rules.ReusesBlocks)
            Content.StoreFile.Length = end;
    }

    /// <summary>
    /// The members with a digest that is not that of their bytes, among those whose blocks cannot be right: others have a part of them, too,
    /// or the member does not fill them. The block of one whose digest is right ends with its bytes.
    /// </summary>
    List<PackedFileEntry> FindWithWrongDigest()
    {
        var found = new List<PackedFileEntry>();
        var blocks = Content.Entries.FindAll(entry => entry.BlockSize > 0);
        blocks.Sort((a, b) => a.BlockOffset.CompareTo(b.BlockOffset));
        long end = 0;
        for (int i = 0; i < blocks.Count; i++)
        {
            PackedFileEntry entry = blocks[i];
            bool isDoubtful =
                entry.BlockOffset < end
                || i + 1 < blocks.Count && blocks[i + 1].BlockOffset < entry.BlockEnd
                || entry.FileSize < entry.BlockSize;
            end = Math.Max(end, entry.BlockEnd);
            if (!isDoubtful || !entry.IsUsed || entry.Md5 == "")
                continue;
            if (HasRightDigest(entry))
                entry.BlockSize = entry.FileSize;
            else
                found.Add(entry);
        }
        return found;
    }

    bool HasRightDigest(PackedFileEntry entry)
    {
        using var digest = IncrementalHash.CreateHash(HashAlgorithmName.MD5);
        Read(entry, digest.AppendData);
        return Convert.ToHexStringLower(digest.GetHashAndReset()) == entry.Md5;
    }

    /// <summary>
    /// The entries with blocks that others have too. A free one costs nothing; of two members without digests nobody knows whose slot is the
    /// damaged one.
    /// </summary>
    List<PackedFileEntry> FindOverlapping()
    {
        var found = new List<PackedFileEntry>();
        var blocks = Content.Entries.FindAll(entry => entry.BlockSize > 0);
        blocks.Sort((a, b) => a.BlockOffset.CompareTo(b.BlockOffset));
        PackedFileEntry? last = null;
        foreach (PackedFileEntry entry in blocks)
        {
            bool overlap = entry.BlockOffset < last?.BlockEnd;
            bool isLastBad = overlap && (!last!.IsUsed || entry.IsUsed && last.Md5 == "");
            bool isBad = overlap && (last!.IsUsed || !entry.IsUsed);
            if (isLastBad)
                found.Add(last!);
            if (isBad)
                found.Add(entry);
            last =
                !isBad ? entry
                : isLastBad ? null
                : last;
        }
        return found;
    }

    /// <summary>
    /// Ends an addition that has failed. What it has written is cut off, so that a full disk has the room again, unless another
    /// addition has begun behind it.
    /// </summary>
    void GiveUp(PackedFileEntry entry)
    {
        lock (Gate)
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
            Release(entry);
        }
    }

    /// <summary>Offers an entry to later additions.</summary>
    void Release(PackedFileEntry entry)
    {
        lock (Gate)
        {
            int list = FreeListOf(entry.BlockSize);
            if (!Content.FreeEntries.TryGetValue(list, out var free))
                Content.FreeEntries.Add(list, free = []);
            free.Add(entry);
        }
    }

    /// <summary>A free entry with a block of exactly that size which nobody reads any more.</summary>
    PackedFileEntry? TakeBlock(int size)
    {
        if (size == 0 || !Content.FreeEntries.TryGetValue(size, out var free))
            return null;
        int found = free.FindLastIndex(entry => !BundleContent.IsOpen(Content.StorePath, entry.BlockOffset));
        if (found < 0 || Content.Users.HasReaders)
            return null;
        PackedFileEntry entry = free[found];
        free.RemoveAt(found);
        return entry;
    }

    /// <summary>An entry that needs a new block.</summary>
    PackedFileEntry TakeSlot()
    {
        if (Content.FreeEntries.TryGetValue(FreeListOf(0), out var free) && free.Count > 0)
        {
            PackedFileEntry entry = free[^1];
            free.RemoveAt(free.Count - 1);
            return entry;
        }
        Content.Entries.Add(new(Content.Entries.Count));
        return Content.Entries[^1];
    }

    /// <summary>Whether anybody may read bytes that no member has any more.</summary>
    bool IsRead() => BundleContent.IsOpen(Content.StorePath) || Content.Users.HasReaders;

    int FreeListOf(int size) => rules.ReusesBlocks ? size : 0;
}
