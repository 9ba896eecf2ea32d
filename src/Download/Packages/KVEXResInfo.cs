using Engine;

namespace Kaldor;

[ScriptApi]
public enum KvexResinfoProperty
{
    Name = 0,
    Md5 = 1,
    SavePath = 2,
    AbsPath = 3,
    ResPath = 4,
}

/// <summary>
/// A file of a package, identified by its index in the file list. The properties are read from the latest list.
/// </summary>
[ScriptApi]
public struct KVEXResInfo(long pKvexId, int pIndex)
{
    public int kvexId = (int)pKvexId;
    public int index = pIndex;

    public readonly string name => GetResInfoProperty(KvexResinfoProperty.Name);
    public readonly string md5 => GetResInfoProperty(KvexResinfoProperty.Md5);

    /// <summary>Gets the path relative to the package's directory.</summary>
    public readonly string savePath => GetResInfoProperty(KvexResinfoProperty.SavePath);
    public readonly string absPath => GetResInfoProperty(KvexResinfoProperty.AbsPath);

    /// <summary>Gets the path as it is written in the file list.</summary>
    public readonly string resPath => GetResInfoProperty(KvexResinfoProperty.ResPath);

    /// <summary>Returns a property of the file, or an empty string if the file is unknown.</summary>
    public readonly string GetResInfoProperty(KvexResinfoProperty property)
    {
        var package = Package.Find(kvexId);
        if (package?.Resources?.Find(index) is not { } resource)
            return "";
        return property switch
        {
            KvexResinfoProperty.Name => Path.GetFileName(resource.SavePath),
            KvexResinfoProperty.Md5 => resource.Md5,
            KvexResinfoProperty.SavePath => resource.SavePath,
            KvexResinfoProperty.AbsPath => package.GetPath(resource),
            KvexResinfoProperty.ResPath => resource.Path,
            _ => "",
        };
    }

    public readonly string Description() =>
        $"index:{index}; name:{name}; md5:{md5}; savePath:{savePath}; absPath:{absPath}; resPath:{resPath}";
}
