using Engine;

namespace NimbraRenderer.RVT;

/// <summary>A tile that is to be painted.</summary>
public sealed class TileEntry
{
    public TexturePage page;

    /// <summary>The number of the tile.</summary>
    public int pAddress;

    /// <summary>The piece of ground that is painted, with the tile's border, as the ground's shader knows it.</summary>
    public Rect world;

    /// <summary>The same in the texture coordinates of the piece of ground that has the material.</summary>
    public Rect uv;
    public Material? mat;
    public Texture? normalMap;
    public MatFileData? matData;

    /// <summary>What lies on the ground there, in the order in which it is painted.</summary>
    public ItemRenderInfo[]? itemInfo;

    /// <summary>The ground itself, where its height is wanted.</summary>
    public Mesh? mesh;
    public Matrix4x4 worldMat;
    public HeightData? heightmap;

    /// <summary>What the ground is painted with. A file of its own comes before what the request says.</summary>
    public Material? Material => matData?.GetMaterial() ?? mat;
    public Texture? NormalMap => Material == mat ? normalMap : matData?.normalMap;

    /// <summary>Lets go of everything.</summary>
    public void Clear() => (mat, normalMap, matData, itemInfo, mesh, heightmap) = (null, null, null, null, null, null);
}
