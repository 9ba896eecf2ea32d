using Engine;

namespace NimbraRenderer.RVT;

/// <summary>A request for a page of the virtual texture.</summary>
public sealed class RVTRequest
{
    /// <summary>The position of the page in level 0 pages: x in the lower 12 bits, z in the next 12 bits.</summary>
    public uint vAddress;

    /// <summary>The level of the page. The side length doubles with each level.</summary>
    public byte mipLevel;

    /// <summary>Whether the page is far from the camera. Distant pages are painted after all others.</summary>
    public bool isDistant;

    /// <summary>The material for painting the page, unless the volume's callback returns another one.</summary>
    public Material? mat;
    public Texture? normalMap;
    public Matrix4x4 worldMat;
    public Mesh? mesh;

    public static uint Address(int x, int z) => (uint)(x | z << 12);
}
