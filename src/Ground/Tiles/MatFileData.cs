using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// The material of a piece of exported ground. The worker has its file read; the material is made of that when the ground is first
/// painted, as that takes the main thread.
/// </summary>
public sealed class MatFileData(Func<Material?> make)
{
    Material? mat;

    public Texture? normalMap { get; private set; }

    /// <summary>Null when the file holds none.</summary>
    public Material? GetMaterial()
    {
        if (!mat.Exists())
        {
            mat = make();
            normalMap = mat?.GetTexture("_NormalMap");
        }
        return mat;
    }
}
