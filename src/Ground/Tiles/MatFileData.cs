using Engine;

namespace NimbraRenderer.RVT;

/// <summary>The material of a piece of ground that was exported.</summary>
public sealed class MatFileData(Material material)
{
    public Texture? normalMap;

    public Material GetMaterial() => material;
}
