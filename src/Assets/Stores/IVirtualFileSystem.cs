using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>
/// A store as the patch manager sees it: members found by name, their bytes lying in one piece in the data file, where the
/// engine opens them at their offset. This base holds nothing.
/// </summary>
[ScriptApi]
public abstract class IVirtualFileSystem
{
    /// <summary>The data file that offsets refer to.</summary>
    public virtual string GetStorePath()
    {
        if (HotFix.Replaces(730, out string result, this))
            return result;
        return "";
    }

    /// <summary>Copies a file into the store and answers its size, or -1 when the copy failed.</summary>
    public virtual int AddFile(string name, string readFullPath)
    {
        if (HotFix.Replaces(731, out int result, this, name, readFullPath))
            return result;
        return 0;
    }

    public virtual bool RemoveFile(string name)
    {
        if (HotFix.Replaces(732, out bool result, this, name))
            return result;
        return false;
    }

    /// <summary>Where a member starts in the data file; -1 when there is none of that name.</summary>
    public virtual long TryGetFileOffset(string name)
    {
        if (HotFix.Replaces(733, out long result, this, name))
            return result;
        return -1;
    }

    public virtual bool TryGetFileOffset(string name, out long offset)
    {
        offset = 0;
        return false;
    }

    public virtual bool Contains(string name)
    {
        if (HotFix.Replaces(734, out bool result, this, name))
            return result;
        return false;
    }

    /// <summary>The recorded MD5 of a member as text; empty when there is none.</summary>
    public virtual string TryGetFileMd5(string name)
    {
        if (HotFix.Replaces(735, out string result, this, name))
            return result;
        return "";
    }

    /// <summary>The bytes of a member, or null.</summary>
    public virtual byte[]? TryReadFile(string name)
    {
        if (HotFix.Replaces(736, out byte[]? result, this, name))
            return result;
        return null;
    }
}
