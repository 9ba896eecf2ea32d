using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>
/// Finds the atlas that contains an image, by the path of the image. Images in the same atlas are drawn together, which makes
/// screens with many small images faster.
/// </summary>
[ScriptApi]
public sealed class AtlasInformation
{
    static AtlasInformationCollection? info;
    static AtlasInformation? sharedInstance;

    AssetOperationHandle? op;

    public AtlasInformation() => InitInfo();

    public static AtlasInformation instance => sharedInstance ??= new();

    /// <summary>Loads the list of images if it is not loaded yet.</summary>
    public void InitInfo()
    {
        if (HotFix.Replaces(23, this))
            return;
        if (info.Exists())
            return;
        op = AssetSystem.LoadAssetSync(Config.atlasInformationCollectionPath, typeof(AtlasInformationCollection));
        info = op.AssetObject as AtlasInformationCollection;
    }

    /// <summary>Returns the name of the sprite and the name of its atlas, or null if no atlas contains the image.</summary>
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
        string assetPath = AssetSystem.GetAssetRealPatah(path);
        return info.info_list?.Find(sprite => sprite.path == assetPath) is { } sprite ? [sprite.sprite, sprite.atlas] : null;
    }

    /// <summary>Releases the list of images. Scripts that still have this object can continue to use it.</summary>
    public void Destroy()
    {
        if (HotFix.Replaces(25, this))
            return;
        op?.Release();
        op = null;
        sharedInstance = null;
    }
}
