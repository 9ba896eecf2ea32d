using System.Runtime.CompilerServices;

namespace NimbraRenderer.GlobalSDF;

/// <summary>The pass data of the distance field update: the changes in this frame, and the textures and buffers.</summary>
struct GlobalSDFData
{
    // These resources persist between frames.
    public ClipMapHandles GlobalSDF;
    public ClipMapHandles RWGlobalSDFUsedPageListBuffer;
    public ResourceProxy MeshSDFBricksAtlas;

    /// <summary>Whether the clip maps are empty or were created with other sizes.</summary>
    public bool IsNew;

    // The bricks of a new mesh, if there is one.
    public AdditionalSDFBrickData brickData;
    public ResourceProxy OffsetsBuffer;
    public ResourceProxy BinaryDataBuffer;

    // The changes since the previous update.
    public bool NoNeedUpdate;
    public List<SDFObjectData> MeshDatas;
    public List<SDFArea> UpdateBounds;
    public List<int> BrickTable;
    public ResourceProxy MeshSDFDatasBuffer;
    public ResourceProxy UpdateBoundsBuffer;
    public ResourceProxy RWMeshSDFBrickOffsetsTableBuffer;

    // Intermediate buffers of the kernels.
    public ResourceProxy RWSDFDataIndexBuffer;
    public ResourceProxy RWSDFDataIndexNumBuffer;
    public ResourceProxy RWGridTileBuffer;
    public ResourceProxy RWGridIndirectArgBuffer;
    public ResourceProxy RWCulGridAllocator;
    public ResourceProxy RWCullGridObjectHeader;
    public ResourceProxy RWCullGridObjectArray;
}

/// <summary>The handles of the four clip maps.</summary>
[InlineArray(4)]
struct ClipMapHandles
{
    ResourceProxy first;
}
