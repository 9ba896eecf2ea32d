using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>
/// A writable store for downloaded content. The path of its data file is the path of its table with ".npk" at the end.
/// </summary>
[ScriptApi]
public sealed class PackedFile : WritableStore
{
    public PackedFile(string tablePath)
        : base(
            tablePath,
            tablePath + StoreTable.StoreFilenameSuffix,
            new(ReusesBlocks: true, RecordsDigests: false, NeedsMarker: true)
        ) => Open();

    /// <summary>Adds a member without content.</summary>
    public bool AddEmptyFile(string name)
    {
        if (HotFix.Replaces(685, out bool result, this, name))
            return result;
        return Add(name, source: null) == 0;
    }

    /// <summary>Removes all members whose names are not in the list.</summary>
    public void RemoveFilesByManifest(IEnumerable<string> manifest)
    {
        if (HotFix.Replaces(688, this, manifest))
            return;
        RemoveAllExcept(manifest.ToHashSet());
    }

    public override string GetStorePath()
    {
        if (HotFix.Replaces(683, out string result, this))
            return result;
        return base.GetStorePath();
    }

    public override int AddFile(string name, string readFullPath)
    {
        if (HotFix.Replaces(684, out int result, this, name, readFullPath))
            return result;
        return base.AddFile(name, readFullPath);
    }

    public override bool RemoveFile(string name)
    {
        if (HotFix.Replaces(689, out bool result, this, name))
            return result;
        return base.RemoveFile(name);
    }

    public override void Dispose()
    {
        if (HotFix.Replaces(696, this))
            return;
        base.Dispose();
    }

    public override long TryGetFileOffset(string name)
    {
        if (HotFix.Replaces(698, out long result, this, name))
            return result;
        return base.TryGetFileOffset(name);
    }

    public override string TryGetFileMd5(string name)
    {
        if (HotFix.Replaces(699, out string result, this, name))
            return result;
        return base.TryGetFileMd5(name);
    }

    public override bool Contains(string name)
    {
        if (HotFix.Replaces(700, out bool result, this, name))
            return result;
        return base.Contains(name);
    }

    public override byte[]? TryReadFile(string name)
    {
        if (HotFix.Replaces(701, out byte[]? result, this, name))
            return result;
        return base.TryReadFile(name);
    }

    private protected override PackedFileEntry CreateFreeTableEntry(string name, int size)
    {
        if (HotFix.Replaces(686, out PackedFileEntry result, this, name, size))
            return result;
        return base.CreateFreeTableEntry(name, size);
    }

    private protected override PackedFileEntry? SetEntryUsed(PackedFileEntry entry)
    {
        if (HotFix.Replaces(687, out PackedFileEntry? result, this, entry))
            return result;
        return base.SetEntryUsed(entry);
    }

    private protected override void WriteTable(PackedFileEntry entry)
    {
        if (HotFix.Replaces(690, this, entry))
            return;
        base.WriteTable(entry);
    }

    private protected override void RebuildPackedFile()
    {
        if (HotFix.Replaces(691, this))
            return;
        base.RebuildPackedFile();
    }

    private protected override void CheckWriteLogFile()
    {
        if (HotFix.Replaces(692, this))
            return;
        base.CheckWriteLogFile();
    }

    private protected override void CheckWritable()
    {
        if (HotFix.Replaces(693, this))
            return;
        base.CheckWritable();
    }

    private protected override void WriteDefaultTableHeader()
    {
        if (HotFix.Replaces(694, this))
            return;
        base.WriteDefaultTableHeader();
    }

    private protected override void WriteTables(PackedFileEntry[] changedEntries, bool journaled)
    {
        if (HotFix.Replaces(695, this, changedEntries, journaled))
            return;
        base.WriteTables(changedEntries, journaled);
    }

    private protected override long ExpendStoreFile(int n)
    {
        if (HotFix.Replaces(697, out long result, this, n))
            return result;
        return base.ExpendStoreFile(n);
    }

    private protected override void DisposeImpl()
    {
        if (HotFix.Replaces(702, this))
            return;
        base.DisposeImpl();
    }
}
