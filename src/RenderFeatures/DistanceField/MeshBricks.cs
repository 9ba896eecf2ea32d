using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>The bricks of one mesh in the atlas, shared by all objects with that mesh.</summary>
sealed class MeshBricks(long key, GlobalSDFBrickAsset asset, List<int> offsetsInAtlas, int offsetInTable)
{
    public long Key => key;

    /// <summary>The voxels of the stored bricks, two in each number.</summary>
    public short[] Voxels { get; } = asset.SDFTexturesBinaryData!;

    /// <summary>The slot of each stored brick.</summary>
    public List<int> OffsetsInAtlas => offsetsInAtlas;

    /// <summary>Where its cells begin in the table of bricks.</summary>
    public int OffsetInTable { get; set; } = offsetInTable;
    public Vector3Int Dimensions { get; } = asset.Dimensions;
    public int CellCount => Dimensions.x * Dimensions.y * Dimensions.z;
    public int ReferenceCount { get; set; } = 1;

    /// <summary>The atlas holds the bricks: before that, objects with this mesh have no place in the field.</summary>
    public bool IsUploaded { get; set; }
}

/// <summary>The bricks of a mesh on their way into the atlas.</summary>
public struct AdditionalSDFBrickData
{
    /// <summary>The slot of each brick.</summary>
    public List<int>? OffsetsInAtlas;

    /// <summary>Cells of the mesh along each axis.</summary>
    public Vector3Int Dimensions;

    /// <summary>Voxels of a brick along each axis.</summary>
    public Vector3Int Resolution;

    /// <summary>The voxels, two in each number.</summary>
    public short[]? BinaryData;
}
