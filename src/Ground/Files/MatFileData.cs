using Engine;

namespace NimbraRenderer.RVT;

/// <summary>The material of a piece of exported ground, and the bundle that it comes from.</summary>
/// <param name="name">The material's name in the bundle.</param>
/// <param name="content">The whole file.</param>
public sealed class MatFileData(string name, byte[] content)
{
    readonly int assets = BundleFile.Count(content);
    AssetBundle? bundle;
    Material? mat;
    Material? onLand;
    bool isUnloaded;
    volatile bool isMade;

    /// <summary>Tiles can be painted with it.</summary>
    public bool IsMade => isMade;

    public Texture? normalMap { get; private set; }

    public Material? GetMaterial() => mat;

    /// <summary>
    /// Main thread: makes the material, unless nobody needs it any more. Other threads begin to unpack its pictures. False when the file
    /// does not hold it with all that belongs to it.
    /// </summary>
    public bool Make()
    {
        if (isUnloaded)
            return true;
        bundle = AssetBundle.LoadFromMemory(content);
        mat = bundle?.LoadAsset<Material>(name);
        normalMap = mat?.GetTexture("_NormalMap");
        return mat is not null && bundle!.LoadAllAssets(typeof(Engine.Object)).Length == assets;
    }

    /// <summary>
    /// Main thread, when the pictures are unpacked: brings them to the graphics device. Otherwise the painter would do that. False when one of
    /// them is damaged.
    /// </summary>
    public bool Upload()
    {
        if (isUnloaded)
            return true;
        bool isWhole = true;
        foreach (Engine.Object asset in bundle!.LoadAllAssets(typeof(Texture2D)))
        {
            var picture = (Texture2D)asset;
            picture.Apply();
            isWhole &= !picture.isDamaged;
        }
        return isMade = isWhole;
    }

    /// <summary>Main thread: the same layers for the mesh of the land, whose shader gives it its shape.</summary>
    public Material? OnLand(Material land)
    {
        if (onLand.Exists() || !mat.Exists())
            return onLand;
        onLand = new(mat) { shader = land.shader };
        onLand.EnableKeyword(TerrainInfo.InTiles);
        onLand.EnableKeyword("LAND_LAYERS");
        return onLand;
    }

    /// <summary>Main thread: closes the bundle, and destroys what came out of it.</summary>
    public void Unload()
    {
        isUnloaded = true;
        Engine.Object.DestroyImmediate(onLand);
        bundle?.Unload(unloadAllLoadedObjects: true);
    }
}
