/*
 * Ties the C# side of the distance field update to its compute kernels through compile-time
 * constants. The strings have to keep the spelling that the kernels use, whereas the constants
 * themselves can be renamed freely. Prefixes such as INT_, VEC_ and FLOAT_ belong to the C# names
 * only and enforce no type.
 */
namespace NimbraRenderer.GlobalSDF;

/// <summary>The sizes on which the compute kernels depend, and the names of their textures, buffers and parameters.</summary>
static class GlobalSDFConstants
{
    /// <summary>
    /// A struct size that differs from the layout in the kernels would shift the elements after the
    /// first one in a buffer.
    /// </summary>
    public const int STRUCT_SDFAREA_SIZE = 24;
    public const int STRUCT_SDFTRANSFORM_SIZE = 36;
    public const int STRUCT_MESH_SDF_DATA_SIZE = 104;
    public const int STRUCT_SDF_TERRAIN_DATA_SIZE = 36;
    /// <summary>
    /// Equals GlobalSDFMeshSDFGenerate.UniqueBrickSize, as VOXEL_DENSITY equals its VoxelDensity.
    /// They are separate literals, so change them together. At scale 1, a length of 2 gives 2 * 20
    /// / 7 = 5.7, rounded to 6 bricks.
    /// </summary>
    public const int UNIQUE_DATA_BRICK_SIZE = 7;
    public const float VOXEL_DENSITY = 20f;

    /// <summary>The maximum number of objects per clip map.</summary>
    public const int MAX_SDF_OBJECT_SIZE = 1024;

    public const string BUFFER_INPUT_SDF_DATA = "InputSDFData";
    public const string INPUT_SDF_3DTEXTURE = "InputSDF";
    /// <summary>
    /// The suffixes 0 to 3 match the four handles of ClipMapHandles and the upper limit of
    /// GlobalSDFGenerateVolume.ClipMaps.
    /// </summary>
    public const string GLOBAL_SDF_3DTEXTURE0 = "GlobalSDF0";
    public const string GLOBAL_SDF_3DTEXTURE1 = "GlobalSDF1";
    public const string GLOBAL_SDF_3DTEXTURE2 = "GlobalSDF2";
    public const string GLOBAL_SDF_3DTEXTURE3 = "GlobalSDF3";
    public const string INT_CURR_CLIPMAP_INDEX = "CurrClipMapIndex";
    /// <summary>
    /// The string does not resemble the constant's name, so take care not to "correct" it.
    /// </summary>
    public const string INT_GLOBAL_SDF_RESOLUTION = "level";
    public const string INPUT_SDF_DATA_SIZE = "InputSDFDataSize";
    public const string INIT_GLOBAL_SDF_TEXTURE = "GlobalSDF";
    public const string MESH_SDF_BRICK_TEXTURE = "SDFBrickTexture";
    public const string RWBUFFER_SDF_DATA_INDEX_NUM = "RWSDFDataIndexNumBuffer";
    public const string RWBUFFER_SDF_DATA_INDEX = "RWSDFDataIndexBuffer";
    public const string RWBUFFER_GRID_TILE = "RWGridTileBuffer";
    public const string RWBUFFER_GRID_INDIRECT_ARG = "RWGridIndirectArgBuffer";
    public const string BUFFER_UPDATE_BOUNDS = "UpdateBoundsBuffer";
    public const string RWBUFFER_CULL_GRID_ALLOCATOR = "RWCullGridAllocator";
    public const string RWBUFFER_CULL_GRID_OBJECT_HEADER = "RWCullGridObjectHeader";
    public const string RWBUFFER_CULL_GRID_OBJECT_ARRAY = "RWCullGridObjectArray";
    public const string BUFFER_OBJECT_INDEX = "ObjectIndexBuffer";
    public const string BUFFER_OBJECT_INDEX_NUM = "ObjectIndexNumBuffer";
    public const string BUFFER_CULL_GRID_TILE = "CullGridTileBuffer";
    public const string BUFFER_CULL_GRID_OBJECT_HEADER = "CullGridObjectHeader";
    public const string BUFFER_CULL_GRID_OBJECT_ARRAY = "CullGridObjectArray";
    public const string INT_NUM_UPDATE_BOUNDS = "NumUpdateBounds";
    public const string VEC_GRID_RESOLUTION = "GridResolution";
    public const string VEC_GRIDCOORD_TO_WORLD_CENTER_SCALE = "GridCoordToWorldCenterScale";
    public const string VEC_GRIDCOORD_TO_WORLD_CENTER_BIAS = "GridCoordToWorldCenterBias";
    public const string VEC_TILE_WORLD_EXTENT = "TileWorldExtent";
    public const string FLOAT_INFLUENCESQ = "InfluenceRadiusSq";
    /// <summary>
    /// These strings differ from "GlobalSDF0" to "GlobalSDF3" above, so the two sets are not
    /// interchangeable.
    /// </summary>
    public const string RT_GLOBAL_SDF0 = "SDF0";
    public const string RT_GLOBAL_SDF1 = "SDF1";
    public const string RT_GLOBAL_SDF2 = "SDF2";
    public const string RT_GLOBAL_SDF3 = "SDF3";
    public const string RT_MESH_SDF_BRICK = "SDFBrick";
}
