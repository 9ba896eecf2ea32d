using Engine;
using ScriptHost;
using TamberEngine.Native;

namespace Ambrix.AssetBundles;

/// <summary>
/// A packed store that can only be read, such as the one that comes with the application. If it cannot be opened, it logs an
/// error and is empty.
/// </summary>
[ScriptApi]
public sealed class ReadOnlyFile : PackedStore
{
    public ReadOnlyFile(string tablePath)
        : base(tablePath, tablePath + StoreTable.StoreFilenameSuffix)
    {
        if (TryOpen() is { } error)
        {
            Debug.LogError(error);
            DisposeImpl();
        }
    }

    /// <summary>Throws an exception, because the store is read-only.</summary>
    public override int AddFile(string name, string readFullPath)
    {
        if (HotFix.Replaces(703, out int result, this, name, readFullPath))
            return result;
        throw CreateReadOnlyException(name);
    }

    /// <summary>Throws an exception, because the store is read-only.</summary>
    public override bool RemoveFile(string name)
    {
        if (HotFix.Replaces(704, out bool result, this, name))
            return result;
        throw CreateReadOnlyException(name);
    }

    public override string GetStorePath()
    {
        if (HotFix.Replaces(705, out string result, this))
            return result;
        return base.GetStorePath();
    }

    public override void Dispose()
    {
        if (HotFix.Replaces(706, this))
            return;
        base.Dispose();
    }

    public override long TryGetFileOffset(string name)
    {
        if (HotFix.Replaces(707, out long result, this, name))
            return result;
        return base.TryGetFileOffset(name);
    }

    public override bool Contains(string name)
    {
        if (HotFix.Replaces(708, out bool result, this, name))
            return result;
        return base.Contains(name);
    }

    public override string TryGetFileMd5(string name)
    {
        if (HotFix.Replaces(709, out string result, this, name))
            return result;
        return base.TryGetFileMd5(name);
    }

    public override byte[]? TryReadFile(string name)
    {
        if (HotFix.Replaces(710, out byte[]? result, this, name))
            return result;
        return base.TryReadFile(name);
    }

    private protected override void DisposeImpl()
    {
        if (HotFix.Replaces(711, this))
            return;
        base.DisposeImpl();
    }

    /// <summary>Opens the store. Returns an error message, or null if it was opened.</summary>
    string? TryOpen()
    {
        Content.TableFile = FileStreamNI.Open(TablePath, Mode.Read);
        if (TableFile is null)
            return $"{TablePath} can not be open by tamberengine";
        if (TableFile.Length < StoreTable.HeaderSize)
            return $"[TamberEngine]: Packed File {TablePath} has error Header for ReadOnly Mode {TableFile.Length}";
        if (!StoreTable.TryReadHeader(TableFile, out _))
            return $"[TamberEngine]: Packed File {TablePath} has error Header for ReadOnly Mode";
        Content.StoreFile = FileStreamNI.Open(GetStorePath(), Mode.Read);
        if (Content.StoreFile is null)
            return $"[TamberEngine]: Cannot open store file '{GetStorePath()}' ";
        if (ReadMembers() is > 0 and var damagedCount)
            Debug.LogError($"{GetStorePath()} is damaged. Incomplete members: {damagedCount}");
        return null;
    }

    static NotImplementedException CreateReadOnlyException(string name) => new("ReadonlyFile CanNot AddFile " + name);
}
