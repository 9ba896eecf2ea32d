using Engine;
using ScriptHost;
using TamberEngine.Native;

namespace Ambrix.AssetBundles;

/// <summary>
/// A writable store that is also used by the download engine. It reuses free blocks and stores the MD5 of each member.
/// </summary>
[ScriptApi]
public sealed class CppVirtualFileSystem : WritableStore
{
    public CppVirtualFileSystem(string tablePath, string storePath)
        : base(tablePath, storePath, new(ReusesBlocks: true, RecordsDigests: true, NeedsMarker: false)) => Open();

    /// <summary>Does nothing. Scripts call this method before they open the first store.</summary>
    public static void Init()
    {
        if (HotFix.Replaces(671))
            return;
    }

    /// <inheritdoc cref="Init"/>
    public static void InitInStatic()
    {
        if (HotFix.Replaces(672))
            return;
    }

    public override string GetStorePath()
    {
        if (HotFix.Replaces(673, out string result, this))
            return result;
        return base.GetStorePath();
    }

    public override int AddFile(string name, string readFullPath)
    {
        if (HotFix.Replaces(674, out int result, this, name, readFullPath))
            return result;
        return base.AddFile(name, readFullPath);
    }

    public override bool RemoveFile(string name)
    {
        if (HotFix.Replaces(675, out bool result, this, name))
            return result;
        return base.RemoveFile(name);
    }

    public override void Dispose()
    {
        if (HotFix.Replaces(676, this))
            return;
        base.Dispose();
    }

    public override long TryGetFileOffset(string name)
    {
        if (HotFix.Replaces(677, out long result, this, name))
            return result;
        return base.TryGetFileOffset(name);
    }

    public override bool Contains(string name)
    {
        if (HotFix.Replaces(678, out bool result, this, name))
            return result;
        return base.Contains(name);
    }

    public override string TryGetFileMd5(string name)
    {
        if (HotFix.Replaces(679, out string result, this, name))
            return result;
        return base.TryGetFileMd5(name);
    }

    public override byte[]? TryReadFile(string name)
    {
        if (HotFix.Replaces(680, out byte[]? result, this, name))
            return result;
        return base.TryReadFile(name);
    }

    /// <summary>Writes a member to a separate file. Returns false if this fails. An existing file is then not changed.</summary>
    public bool TryCopyFile(string name, string outputPath)
    {
        if (HotFix.Replaces(681, out bool result, this, name, outputPath))
            return result;
        byte[]? bytes = null;
        if (!Contains(name) || (!TryReadFile(name, ref bytes, out int length) && length > 0))
            return false;
        try
        {
            AtomicFile.Write(FileStreamNI.GetFullPath(outputPath), bytes ?? []);
            return true;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            return false;
        }
    }

    private protected override void DisposeImpl()
    {
        if (HotFix.Replaces(682, this))
            return;
        base.DisposeImpl();
    }
}
