using Engine;

namespace NimbraRenderer.RVT;

/// <summary>A tile that must be painted.</summary>
public sealed class TileEntry
{
    public TexturePage page;

    /// <summary>The index of the tile in its texture, row by row.</summary>
    public int pAddress;

    /// <summary>The painted area including the border of the tile, in the coordinates of the terrain shader.</summary>
    public Rect world;

    /// <summary>The painted area in the texture coordinates of the chunk that has the material.</summary>
    public Rect uv;
    public Material? mat;
    public Texture? normalMap;
    public MatFileData? matData;

    /// <summary>The items in the painted area, in painting order.</summary>
    public ItemRenderInfo[]? itemInfo;

    /// <summary>The terrain mesh, used for painting heights.</summary>
    public Mesh? mesh;
    public Matrix4x4 worldMat;
    public HeightData? heightmap;

    /// <summary>Gets the terrain material. A material from a file has priority over the material of the request.</summary>
    public Material? Material => matData?.GetMaterial() ?? mat;
    public Texture? NormalMap => Material == mat ? normalMap : matData?.normalMap;

    /// <summary>Releases all references.</summary>
    public void Clear() => (mat, normalMap, matData, itemInfo, mesh, heightmap) = (null, null, null, null, null, null);
}
