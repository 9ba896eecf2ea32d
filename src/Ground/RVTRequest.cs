using Engine;

namespace NimbraRenderer.RVT;

/// <summary>A page of the ground that is needed.</summary>
public sealed class RVTRequest
{
    /// <summary>The page's place: x and z of a level 0 page in it, 12 bits each, x in the low ones.</summary>
    public uint vAddress;

    /// <summary>Each level has pages of twice the size.</summary>
    public byte mipLevel;

    /// <summary>It can wait until nothing else is missing.</summary>
    public bool isDistant;

    /// <summary>What the ground there is painted with, where the volume's callback gives nothing else.</summary>
    public Material? mat;
    public Texture? normalMap;
    public Matrix4x4 worldMat;
    public Mesh? mesh;

    public static uint Address(int x, int z) => (uint)(x | z << 12);
}
