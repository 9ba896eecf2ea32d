using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>The bricks of a mesh in the atlas. All objects with this mesh share them.</summary>
sealed class MeshBricks(long key, GlobalSDFBrickAsset asset, List<int> offsetsInAtlas, int offsetInTable)
{
    public long Key => key;

    /// <summary>Gets the voxels of the bricks, two in each element.</summary>
    public short[] Voxels { get; } = asset.SDFTexturesBinaryData!;

    /// <summary>Gets the atlas slot of each brick that has voxels.</summary>
    public List<int> OffsetsInAtlas => offsetsInAtlas;

    /// <summary>Gets or sets the index of the mesh's first cell in the brick table.</summary>
    public int OffsetInTable { get; set; } = offsetInTable;
    public Vector3Int Dimensions { get; } = asset.Dimensions;
    public int CellCount => Dimensions.x * Dimensions.y * Dimensions.z;
    public int ReferenceCount { get; set; } = 1;

    /// <summary>
    /// Gets or sets whether the bricks have been copied to the atlas. Before that, objects with this mesh are not drawn to the
    /// field.
    /// </summary>
    public bool IsUploaded { get; set; }
}

/// <summary>The bricks of a mesh that must be copied to the atlas.</summary>
public struct AdditionalSDFBrickData
{
    /// <summary>The atlas slot of each brick.</summary>
    public List<int>? OffsetsInAtlas;

    /// <summary>The number of grid cells of the mesh on each axis.</summary>
    public Vector3Int Dimensions;

    /// <summary>The number of voxels of a brick on each axis.</summary>
    public Vector3Int Resolution;

    /// <summary>The voxels, two in each element.</summary>
    public short[]? BinaryData;
}
