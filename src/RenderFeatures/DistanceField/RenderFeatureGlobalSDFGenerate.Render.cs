/*
 * Records the GPU work for the data that SetUp has collected: copying new bricks to the atlas,
 * initializing new clip maps, and recalculating changed pages. GlobalSDFGenerate selects the steps
 * that a frame needs. For an update, UpdatePages uploads the scene data, lets SetKernelInputs
 * connect the kernels through shared buffers, and then runs the same chain of kernels for each
 * active clip map. In that chain, a kernel reads what the ones before it have written, so the
 * order of the dispatches is fixed.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer.GlobalSDF;

// The update on the GPU. The clip maps are processed one after the other with the same intermediate buffers.
public sealed partial class RenderFeatureGlobalSDFGenerate
{
    /// <summary>The number of voxels that a thread group fills on each axis.</summary>
    const int VoxelsPerGroup = 8;

    static readonly int inputSDFDataSize = Shader.PropertyToID(GlobalSDFConstants.INPUT_SDF_DATA_SIZE);
    static readonly int globalSDF0Size = Shader.PropertyToID("GlobalSDF0Size");
    static readonly int currClipMapIndex = Shader.PropertyToID(GlobalSDFConstants.INT_CURR_CLIPMAP_INDEX);
    static readonly int level = Shader.PropertyToID(GlobalSDFConstants.INT_GLOBAL_SDF_RESOLUTION);
    static readonly int storesNormalizedDistances = Shader.PropertyToID("StoresShares");

    /// <summary>
    /// The order matters. Bricks must be in the atlas before pages sample them, and the
    /// initialization overwrites whole clip maps, so it would erase pages that were calculated
    /// before it.
    /// </summary>
    void GlobalSDFGenerate(PassRenderContext ctx, ref GlobalSDFData data)
    {
        if (data.brickData.BinaryData is not null)
            CopyBricks(ctx, data);
        if (data.IsNew)
            InitializeClipMaps(ctx, data);
        if (!data.NoNeedUpdate)
            UpdatePages(ctx, data);
    }

    /// <summary>
    /// Requires NoNeedUpdate to be false, because SetUp creates the three uploaded buffers only in
    /// that case.
    /// </summary>
    void UpdatePages(PassRenderContext ctx, in GlobalSDFData data)
    {
        GlobalSDFGenerateVolume settings = Settings;
        ComputeShader shader = GlobalSDFGenerateshader!;
        CommandBuffer cmd = ctx.cmd;
        cmd.SetBufferData(GetBuffer(ctx, data.UpdateBoundsBuffer), data.UpdateBounds);
        cmd.SetBufferData(GetBuffer(ctx, data.MeshSDFDatasBuffer), data.MeshDatas);
        cmd.SetBufferData(GetBuffer(ctx, data.RWMeshSDFBrickOffsetsTableBuffer), data.BrickTable);
        // The kernels get the real number of objects and not the size of the buffer, which has one
        // element even if the list is empty.
        cmd.SetComputeInt(shader, inputSDFDataSize, data.MeshDatas.Count);
        cmd.SetComputeFloat(shader, globalSDF0Size, 2f * settings.ClipMap0AreaSize.value);
        SetKernelInputs(ctx, data);
        ComputeBuffer pageArguments = GetBuffer(ctx, data.RWGridIndirectArgBuffer);
        // Only the active clip maps are updated, although all four are bound and initialized.
        for (int i = 0; i < settings.ClipMaps.value; i++)
        {
            cmd.SetComputeInt(shader, currClipMapIndex, i);
            ResetIndirectBufferCS!.CtxDispatch(ctx, 1, 1, 1);
            SetClipMapInputs(settings, i);
            // The group count follows from the capacity of the object list, not from the current
            // number of objects. A capacity of 4096 would give 64 groups.
            CullObjectToClipMapCS!.CtxDispatch(ctx, GlobalSDFConstants.MAX_SDF_OBJECT_SIZE / 64, 1, 1);
            BuildGridTilesCS!.CtxDispatch(ctx, settings.PagesPerAxis, settings.PagesPerAxis, settings.PagesPerAxis);
            // The group counts of the last three kernels come from the buffer that
            // BuildGridTilesCS has just written, so the work follows the number of pages found on
            // the GPU without a readback. The object lists written here are read by the two
            // kernels that follow.
            CullObjectsToGridCS!.CtxDispatchIndirect(ctx, pageArguments);
            RecalculateUsedPageBufferCS!.CtxDispatchIndirect(ctx, pageArguments);
            RecalculatePageCS!.CtxDispatchIndirect(ctx, pageArguments);
        }
    }

    /// <summary>
    /// Requires new bricks in the data, because SetUp creates both buffers only then. They are
    /// filled before the dispatch that reads them.
    /// </summary>
    void CopyBricks(PassRenderContext ctx, in GlobalSDFData data)
    {
        GenerateMeshSDFBrickAtlasCS kernel = GenerateMeshSDFBrickAtlasCS!;
        kernel.BinaryDataBuffer = GetBuffer(ctx, data.BinaryDataBuffer);
        kernel.MeshSDFBrickOffsetsBuffer = GetBuffer(ctx, data.OffsetsBuffer);
        ctx.cmd.SetBufferData(kernel.BinaryDataBuffer, data.brickData.BinaryData!);
        ctx.cmd.SetBufferData(kernel.MeshSDFBrickOffsetsBuffer, data.brickData.OffsetsInAtlas!);
        kernel.MeshSDFBrickAtlas = ctx.pass.GetGraphicIdentier(data.MeshSDFBricksAtlas);
        Vector3Int dimensions = data.brickData.Dimensions;
        Vector3Int resolution = data.brickData.Resolution;
        kernel.Dimensions = new(dimensions.x, dimensions.y, dimensions.z);
        kernel.Resolution = new(resolution.x, resolution.y, resolution.z);
        kernel.CtxDispatch(ctx, 0, 0, 0);
    }

    void InitializeClipMaps(PassRenderContext ctx, in GlobalSDFData data)
    {
        GlobalSDFGenerateVolume settings = Settings;
        // UNorm formats can only store values from 0 to 1, so the shader must know whether to
        // convert distances. This value and the resolution are set only here, and later updates
        // rely on them.
        bool isUNorm = settings.ColorFormat.value is GlobalSDFColorFormat.R8 or GlobalSDFColorFormat.RGBA8;
        ctx.cmd.SetComputeInt(GlobalSDFGenerateshader!, storesNormalizedDistances, isUNorm ? 1 : 0);
        ctx.cmd.SetComputeInt(GlobalSDFGenerateshader!, level, settings.GlobalSDFResolution.value);
        InitGlobalSDFTextureCS kernel = InitGlobalSDFTextureCS!;
        // A new array contains zeros, which clears the page lists. With 16 pages on each axis, it
        // has 4096 elements.
        var unusedPages = new uint[settings.PagesPerAxis * settings.PagesPerAxis * settings.PagesPerAxis];
        for (int i = 0; i < clipMapNames.Length; i++)
        {
            kernel.GlobalSDF[i] = ctx.pass.GetGraphicIdentier(data.GlobalSDF[i]);
            // One voxel is also the MaxDistance of RecalculatePageCS, so pages that are never
            // calculated agree with calculated pages that are far from a surface. Change both
            // together.
            kernel.InitSDFValue[i] = settings.GetVoxelSize(i);
            ctx.cmd.SetBufferData(GetBuffer(ctx, data.RWGlobalSDFUsedPageListBuffer[i]), unusedPages);
        }
        // Rounding up covers a remainder: a resolution of 128 needs 16 groups on each axis, and
        // 130 needs 17.
        int groups = GlobalSDFUtils.DivideAndRoundUp(settings.GlobalSDFResolution.value, VoxelsPerGroup);
        kernel.CtxDispatch(ctx, groups, groups, groups);
    }

    /// <summary>Sets the kernel inputs that are the same for all clip maps.</summary>
    void SetKernelInputs(PassRenderContext ctx, in GlobalSDFData data)
    {
        // Kernels pass results on through these buffers, so writer and readers must get the same
        // one. For example, BuildGridTilesCS fills the page list that all three indirect kernels
        // read.
        ComputeBuffer objects = GetBuffer(ctx, data.MeshSDFDatasBuffer);
        ComputeBuffer indices = GetBuffer(ctx, data.RWSDFDataIndexBuffer);
        ComputeBuffer indexCount = GetBuffer(ctx, data.RWSDFDataIndexNumBuffer);
        ComputeBuffer pages = GetBuffer(ctx, data.RWGridTileBuffer);
        ComputeBuffer pageCount = GetBuffer(ctx, data.RWGridIndirectArgBuffer);
        ComputeBuffer allocator = GetBuffer(ctx, data.RWCulGridAllocator);
        ComputeBuffer header = GetBuffer(ctx, data.RWCullGridObjectHeader);
        ComputeBuffer array = GetBuffer(ctx, data.RWCullGridObjectArray);

        ResetIndirectBufferCS reset = ResetIndirectBufferCS!;
        reset.RWCulGridAllocatorReset = allocator;
        reset.RWGridIndirectArgBufferReset = pageCount;
        reset.RWSDFDataIndexNumBufferReset = indexCount;

        CullObjectToClipMapCS cullToClipMap = CullObjectToClipMapCS!;
        cullToClipMap.MeshSDFDatasBuffer = objects;
        cullToClipMap.SDFDataIndexBuffer = indices;
        cullToClipMap.SDFDataIndexNumBuffer = indexCount;

        BuildGridTilesCS buildTiles = BuildGridTilesCS!;
        buildTiles.RWGridTileBuffer = pages;
        buildTiles.RWGridIndirectArgBuffer = pageCount;
        buildTiles.UpdateBoundsBuffer = GetBuffer(ctx, data.UpdateBoundsBuffer);
        buildTiles.NumUpdateBounds = data.UpdateBounds.Count;

        CullObjectsToGridCS cullToPages = CullObjectsToGridCS!;
        cullToPages.RWCulGridAllocator = allocator;
        cullToPages.RWCullGridObjectHeader = header;
        cullToPages.RWCullGridObjectArray = array;
        cullToPages.CullGridTileBuffer = pages;
        cullToPages.ObjectIndexBuffer = indices;
        cullToPages.ObjectIndexNumBuffer = indexCount;
        cullToPages.meshSDFDatasBuffer = objects;

        RecalculateUsedPageBufferCS updateUsedPages = RecalculateUsedPageBufferCS!;
        updateUsedPages.CullGridTileBuffer = pages;
        updateUsedPages.CullGridObjectHeader = header;
        updateUsedPages.CullGridObjectArray = array;
        // All maps are bound at once, and the clip map index that is set before each round selects
        // the one to use. The bindings therefore stay valid for the whole loop.
        for (int i = 0; i < clipMapNames.Length; i++)
            updateUsedPages.GlobalSDFPageStateListBuffer[i] = GetBuffer(ctx, data.RWGlobalSDFUsedPageListBuffer[i]);

        RecalculatePageCS recalculatePages = RecalculatePageCS!;
        recalculatePages.GridTileBuffer = pages;
        recalculatePages.CullGridObjectHeader = header;
        recalculatePages.CullGridObjectArray = array;
        recalculatePages.InputMashSDFDatas = objects;
        recalculatePages.MeshSDFBrickAtlas = ctx.pass.GetGraphicIdentier(data.MeshSDFBricksAtlas);
        recalculatePages.MeshSDFBrickOffsetTable = GetBuffer(ctx, data.RWMeshSDFBrickOffsetsTableBuffer);
        recalculatePages.sdf0Target = ctx.pass.GetGraphicIdentier(data.GlobalSDF[0]);
        recalculatePages.sdf1Target = ctx.pass.GetGraphicIdentier(data.GlobalSDF[1]);
        recalculatePages.sdf2Target = ctx.pass.GetGraphicIdentier(data.GlobalSDF[2]);
        recalculatePages.sdf3Target = ctx.pass.GetGraphicIdentier(data.GlobalSDF[3]);
    }

    /// <summary>Sets the kernel inputs that depend on the size of the clip map.</summary>
    void SetClipMapInputs(GlobalSDFGenerateVolume settings, int clipMap)
    {
        float voxelSize = settings.GetVoxelSize(clipMap);
        // The range is set in voxels, so it grows with the clip map. With voxels of 0.5 and a
        // range of 4, the radius is 2 and its square is 4.
        float influenceRadius = settings.GGlobalDistanceFieldInfluenceRangeInVoxels.value * voxelSize;
        float pageSize = voxelSize * GlobalSDFGenerateVolume.GGlobalDistanceFieldPageResolution;
        CullObjectToClipMapCS!.InfluenceRadiusSq = influenceRadius * influenceRadius;
        BuildGridTilesCS buildTiles = BuildGridTilesCS!;
        buildTiles.InfluenceRadiusSq = influenceRadius * influenceRadius;
        buildTiles.GridResolution = Vector3.one * settings.PagesPerAxis;
        buildTiles.GridCoordToWorldCenterScale = Vector3.one * pageSize;
        // Maps a page coordinate to the center of the page, in a grid around the origin. With a
        // page size of 10 and an extent of 50, the bias is -45, so page 0 is centered at -45 and
        // page 9 at 45.
        buildTiles.GridCoordToWorldCenterBias = Vector3.one * (pageSize / 2f - settings.GetClipMapExtent(clipMap));
        buildTiles.TileWorldExtent = Vector3.one * (pageSize / 2f);
        RecalculatePageCS!.MaxDistance = voxelSize;
    }

    /// <summary>
    /// The result is assumed not to be null, so pass only handles that SetUp has created for this
    /// frame.
    /// </summary>
    static ComputeBuffer GetBuffer(PassRenderContext ctx, ResourceProxy handle) => ctx.pass.GetGraphicBuffer(handle)!;
}
