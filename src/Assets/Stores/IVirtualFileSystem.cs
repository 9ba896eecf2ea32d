using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>
/// The base class for stores. A store contains named members. The bytes of a member are contiguous in the data file, so that the
/// engine can open a bundle at its offset. This class itself is an empty store.
/// </summary>
[ScriptApi]
public abstract class IVirtualFileSystem
{
    /// <summary>Returns the path of the data file.</summary>
    public virtual string GetStorePath()
    {
        if (HotFix.Replaces(730, out string result, this))
            return result;
        return "";
    }

    /// <summary>Copies a file into the store. Returns its size, or -1 if the copy failed.</summary>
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

    /// <summary>Returns the offset of a member in the data file, or -1 if there is no member with this name.</summary>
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

    /// <summary>Returns the stored MD5 of a member, or an empty string if there is none.</summary>
    public virtual string TryGetFileMd5(string name)
    {
        if (HotFix.Replaces(735, out string result, this, name))
            return result;
        return "";
    }

    /// <summary>
    /// Returns the bytes of a member, or null if there is none. For an empty member, some stores return null as well.
    /// </summary>
    public virtual byte[]? TryReadFile(string name)
    {
        if (HotFix.Replaces(736, out byte[]? result, this, name))
            return result;
        return null;
    }
}
