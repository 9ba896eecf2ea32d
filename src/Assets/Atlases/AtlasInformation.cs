using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>
/// Tells which atlas has a picture, by that picture's path. Pictures of one atlas are drawn together, which a screen of many small ones
/// is quicker for.
/// </summary>
[ScriptApi]
public sealed class AtlasInformation
{
    static AtlasInformationCollection? info;
    static AtlasInformation? _instance;

    AssetOperationHandle? op;

    public AtlasInformation() => InitInfo();

    public static AtlasInformation instance => _instance ??= new();

    /// <summary>Loads the list, once for all.</summary>
    public void InitInfo()
    {
        if (HotFix.Replaces(23, this))
            return;
        if (info.Exists())
            return;
        op = AssetSystem.LoadAssetSync(Config.atlasInformationCollectionPath, typeof(AtlasInformationCollection));
        info = op.AssetObject as AtlasInformationCollection;
    }

    /// <summary>The name of the sprite and that of its atlas; null for a picture that is in none.</summary>
    public string[]? GetInfo(string path)
    {
        if (HotFix.Replaces(24, out string[]? result, this, path))
            return result;
        InitInfo();
        if (!info.Exists())
        {
            XLog.Info("Cant found AtlasInformation");
            return null;
        }
        string real = AssetSystem.GetAssetRealPatah(path);
        return info.info_list?.Find(each => each.path == real) is { } found ? [found.sprite, found.atlas] : null;
    }

    /// <summary>Gives the list back. Who still has it goes on using it.</summary>
    public void Destroy()
    {
        if (HotFix.Replaces(25, this))
            return;
        op?.Release();
        op = null;
        _instance = null;
    }
}
