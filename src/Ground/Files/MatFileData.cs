using Engine;

namespace NimbraRenderer.RVT;

/// <summary>The material of a piece of exported ground, and the bundle that it comes from.</summary>
/// <param name="name">The material's name in the bundle.</param>
/// <param name="content">The whole file.</param>
public sealed class MatFileData(string name, byte[] content)
{
    AssetBundle? bundle;
    Material? mat;
    bool isUnloaded;
    volatile bool isMade;

    /// <summary>Tiles can be painted with it.</summary>
    public bool IsMade => isMade;

    public Texture? normalMap { get; private set; }

    public Material? GetMaterial() => mat;

    /// <summary>
    /// Main thread: makes the material, unless nobody needs it any more. Other threads begin to unpack its pictures. False when the file
    /// holds none.
    /// </summary>
    public bool Make()
    {
        if (isUnloaded)
            return true;
        bundle = AssetBundle.LoadFromMemory(content);
        mat = bundle?.LoadAsset<Material>(name);
        normalMap = mat?.GetTexture("_NormalMap");
        return mat is not null;
    }

    /// <summary>Main thread, when the pictures are unpacked: brings them to the graphics device. Otherwise the painter would do that.</summary>
    public void Upload()
    {
        if (isUnloaded)
            return;
        foreach (Engine.Object picture in bundle!.LoadAllAssets(typeof(Texture2D)))
            ((Texture2D)picture).Apply();
        isMade = true;
    }

    /// <summary>Main thread: closes the bundle, and destroys what came out of it.</summary>
    public void Unload()
    {
        isUnloaded = true;
        bundle?.Unload(unloadAllLoadedObjects: true);
    }
}
