using Engine;

namespace NimbraRenderer.RVT;

/// <summary>The material of an exported terrain chunk and the bundle that contains it.</summary>
/// <param name="name">The name of the material in the bundle.</param>
/// <param name="content">The content of the bundle file.</param>
public sealed class MatFileData(string name, byte[] content)
{
    readonly int assetCount = BundleFile.Count(content);
    AssetBundle? bundle;
    Material? material;
    Material? meshMaterial;
    bool isUnloaded;
    volatile bool isReady;

    /// <summary>Gets whether the material is ready for painting tiles.</summary>
    public bool IsReady => isReady;

    public Texture? normalMap { get; private set; }

    public Material? GetMaterial() => material;

    /// <summary>
    /// Loads the material from the bundle. Other threads then decode its textures. Returns false if the file is incomplete.
    /// Does nothing and returns true after <see cref="Unload"/>. Must be called on the main thread.
    /// </summary>
    public bool Load()
    {
        if (isUnloaded)
            return true;
        bundle = AssetBundle.LoadFromMemory(content);
        material = bundle?.LoadAsset<Material>(name);
        normalMap = material?.GetTexture("_NormalMap");
        return material is not null && bundle!.LoadAllAssets(typeof(Engine.Object)).Length == assetCount;
    }

    /// <summary>
    /// Uploads the decoded textures to the GPU, so that the painter does not have to wait for this. Returns false if a texture is
    /// damaged. Must be called on the main thread.
    /// </summary>
    public bool Upload()
    {
        if (isUnloaded)
            return true;
        bool isValid = true;
        foreach (Engine.Object asset in bundle!.LoadAllAssets(typeof(Texture2D)))
        {
            var texture = (Texture2D)asset;
            texture.Apply();
            isValid &= !texture.isDamaged;
        }
        return isReady = isValid;
    }

    /// <summary>
    /// Returns a copy of the material for the terrain mesh, with the shader of that mesh. Must be called on the main thread.
    /// </summary>
    public Material? GetMeshMaterial(Material terrainMaterial)
    {
        if (meshMaterial.Exists() || !material.Exists())
            return meshMaterial;
        meshMaterial = new(material) { shader = terrainMaterial.shader };
        meshMaterial.EnableKeyword(TerrainInfo.TilesKeyword);
        meshMaterial.EnableKeyword("LAND_LAYERS");
        return meshMaterial;
    }

    /// <summary>Unloads the bundle and destroys all its assets. Must be called on the main thread.</summary>
    public void Unload()
    {
        isUnloaded = true;
        Engine.Object.DestroyImmediate(meshMaterial);
        bundle?.Unload(unloadAllLoadedObjects: true);
    }
}
