using Engine;

namespace NimbraRenderer.RVT;

/// <summary>What a piece of ground is painted with, and where it lies.</summary>
public sealed class TerrainInfo(MeshRenderer shown, Material material)
{
    public readonly Matrix4x4 worldMat = shown.transform.localToWorldMatrix;
    public readonly Mesh? mesh = shown.GetComponent<MeshFilter>()?.sharedMesh;
    public readonly Material material = material;
    public readonly Texture? normalMap = material.GetTexture("_NormalMap");

    /// <summary>Its lowest and its highest place.</summary>
    public readonly Vector2 heights = new(shown.bounds.min.y, shown.bounds.max.y);
}
