/*
 * Lets scripts replace the operations of an append-only store one at a time. Each method first
 * asks HotFix.Replaces with its own number, this object and its arguments. On true the replacement
 * has done the work, its result if any is returned, and the base class does nothing; on false the
 * call goes on to WritableStore. The class keeps no state of its own, and its constructor asks no
 * slot.
 */
using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>
/// The older writable store. It always appends to the data file and stores the MD5 of each member. If it cannot be opened, it
/// logs the error and is empty and closed.
/// </summary>
[ScriptApi]
public sealed class VirtualFileSystem : WritableStore
{
    /// <summary>
    /// Without ReusesBlocks, GetFreeListKey puts every free entry under key 0. After a 500-byte
    /// member is removed, TakeFreeBlock(500) therefore finds nothing under 500 and returns null.
    /// </summary>
    public VirtualFileSystem(string tablePath, string storePath)
        : base(tablePath, storePath, new(ReusesBlocks: false, RecordsDigests: true, NeedsMarker: false))
    {
        try
        {
            Open();
        }
        catch (Exception e)
        {
            XLog.Error($"[VFS] {e.Message}");
        }
    }

    /// <summary>Removes all members whose names are not in the list.</summary>
    public void RemoveFilesByManifest(string[] names)
    {
        if (HotFix.Replaces(713, this, names))
            return;
        // The set compares names by case, so "Hero" does not keep "hero". Duplicates do no harm,
        // and an empty array keeps nothing.
        RemoveAllExcept(names.ToHashSet());
    }

    /// <summary>
    /// AddInBackground calls Add directly, so a replacement in slot 712 does not see those
    /// additions.
    /// </summary>
    public override int AddFile(string name, string readFullPath)
    {
        if (HotFix.Replaces(712, out int result, this, name, readFullPath))
            return result;
        return base.AddFile(name, readFullPath);
    }

    public override bool RemoveFile(string name)
    {
        if (HotFix.Replaces(714, out bool result, this, name))
            return result;
        return base.RemoveFile(name);
    }

    public override void Dispose()
    {
        if (HotFix.Replaces(715, this))
            return;
        base.Dispose();
    }

    public override long TryGetFileOffset(string name)
    {
        if (HotFix.Replaces(716, out long result, this, name))
            return result;
        return base.TryGetFileOffset(name);
    }

    public override string TryGetFileMd5(string name)
    {
        if (HotFix.Replaces(718, out string result, this, name))
            return result;
        return base.TryGetFileMd5(name);
    }

    public override bool Contains(string name)
    {
        if (HotFix.Replaces(717, out bool result, this, name))
            return result;
        return base.Contains(name);
    }

    /// <summary>Returns the bytes of a member, an empty array for an empty member, or null for an unknown one.</summary>
    public override byte[]? TryReadFile(string name)
    {
        if (HotFix.Replaces(719, out byte[]? result, this, name))
            return result;
        byte[]? bytes = null;
        if (TryReadFile(name, ref bytes, out int length))
            return bytes;
        // Reached when the read gave no bytes. A length of 0 fits both an empty and an unknown
        // member, so the name decides; any other length gives null.
        return length == 0 && base.Contains(name) ? [] : null;
    }

    private protected override PackedFileEntry CreateFreeTableEntry(string name, int size)
    {
        if (HotFix.Replaces(720, out PackedFileEntry result, this, name, size))
            return result;
        return base.CreateFreeTableEntry(name, size);
    }

    private protected override PackedFileEntry? SetEntryUsed(PackedFileEntry entry)
    {
        if (HotFix.Replaces(721, out PackedFileEntry? result, this, entry))
            return result;
        return base.SetEntryUsed(entry);
    }

    /// <summary>
    /// CancelAddition calls this while it holds SyncRoot, and restores the entry's block only on an
    /// IOException. A replacement has to report failed writes with that type.
    /// </summary>
    private protected override void WriteTable(PackedFileEntry entry)
    {
        if (HotFix.Replaces(722, this, entry))
            return;
        base.WriteTable(entry);
    }

    private protected override void RebuildPackedFile()
    {
        if (HotFix.Replaces(723, this))
            return;
        base.RebuildPackedFile();
    }

    private protected override void CheckWriteLogFile()
    {
        if (HotFix.Replaces(724, this))
            return;
        base.CheckWriteLogFile();
    }

    private protected override void CheckWritable()
    {
        if (HotFix.Replaces(725, this))
            return;
        base.CheckWritable();
    }

    private protected override void WriteDefaultTableHeader()
    {
        if (HotFix.Replaces(726, this))
            return;
        base.WriteDefaultTableHeader();
    }

    /// <summary>
    /// CheckBlocks passes an empty array when it found no invalid entries, so a replacement must
    /// accept one.
    /// </summary>
    private protected override void WriteTables(PackedFileEntry[] changedEntries, bool journaled)
    {
        if (HotFix.Replaces(727, this, changedEntries, journaled))
            return;
        base.WriteTables(changedEntries, journaled);
    }

    private protected override long ExpendStoreFile(int n)
    {
        if (HotFix.Replaces(728, out long result, this, n))
            return result;
        return base.ExpendStoreFile(n);
    }

    /// <summary>
    /// TakeOver bypasses this override, because it may run on a thread where scripts cannot.
    /// </summary>
    private protected override void DisposeImpl()
    {
        if (HotFix.Replaces(729, this))
            return;
        base.DisposeImpl();
    }
}
