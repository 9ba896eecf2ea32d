using System.Runtime.CompilerServices;

namespace NimbraRenderer.GlobalSDF;

/// <summary>What one frame does for the field, and with which textures and buffers.</summary>
struct GlobalSDFData
{
    // From frame to frame.
    public ClipMapHandles GlobalSDF;
    public ClipMapHandles RWGlobalSDFUsedPageListBuffer;
    public ResourceProxy MeshSDFBricksAtlas;

    /// <summary>The clip maps hold nothing yet, or distances of other sizes.</summary>
    public bool IsNew;

    // The bricks of a new mesh, if there is one.
    public AdditionalSDFBrickData brickData;
    public ResourceProxy OffsetsBuffer;
    public ResourceProxy BinaryDataBuffer;

    // What has changed.
    public bool NoNeedUpdate;
    public List<SDFObjectData> MeshDatas;
    public List<SDFArea> UpdateBounds;
    public List<int> Table;
    public ResourceProxy MeshSDFDatasBuffer;
    public ResourceProxy UpdateBoundsBuffer;
    public ResourceProxy RWMeshSDFBrickOffsetsTableBuffer;

    // Lists that the kernels make for each other.
    public ResourceProxy RWSDFDataIndexBuffer;
    public ResourceProxy RWSDFDataIndexNumBuffer;
    public ResourceProxy RWGridTileBuffer;
    public ResourceProxy RWGridIndirectArgBuffer;
    public ResourceProxy RWCulGridAllocator;
    public ResourceProxy RWCullGridObjectHeader;
    public ResourceProxy RWCullGridObjectArray;
}

/// <summary>One for each clip map.</summary>
[InlineArray(4)]
struct ClipMapHandles
{
    ResourceProxy first;
}
