using Engine;

namespace NimbraRenderer.RVT;

/// <summary>The material of an exported terrain chunk and the bundle that contains it.</summary>
/// <param name="name">The name of the material in the bundle.</param>
/// <param name="content">The content of the bundle file.</param>
public sealed class MatFileData(string name, byte[] content)
{
    readonly int assets = BundleFile.Count(content);
    AssetBundle? bundle;
    Material? mat;
    Material? onLand;
    bool isUnloaded;
    volatile bool isMade;

    /// <summary>Gets whether the material is ready for painting tiles.</summary>
    public bool IsMade => isMade;

    public Texture? normalMap { get; private set; }

    public Material? GetMaterial() => mat;

    /// <summary>
    /// Loads the material, unless it has been unloaded. Other threads then decode its textures. Returns false if the file is
    /// incomplete. Must be called on the main thread.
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
    /// Uploads the decoded textures to the GPU, so that the painter does not have to wait for this. Returns false if a texture is
    /// damaged. Must be called on the main thread.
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

    /// <summary>
    /// Returns a copy of the material for the terrain mesh, with the shader of that mesh. Must be called on the main thread.
    /// </summary>
    public Material? OnLand(Material land)
    {
        if (onLand.Exists() || !mat.Exists())
            return onLand;
        onLand = new(mat) { shader = land.shader };
        onLand.EnableKeyword(TerrainInfo.InTiles);
        onLand.EnableKeyword("LAND_LAYERS");
        return onLand;
    }

    /// <summary>Unloads the bundle and destroys all its assets. Must be called on the main thread.</summary>
    public void Unload()
    {
        isUnloaded = true;
        Engine.Object.DestroyImmediate(onLand);
        bundle?.Unload(unloadAllLoadedObjects: true);
    }
}
