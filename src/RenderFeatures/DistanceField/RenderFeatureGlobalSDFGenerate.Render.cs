using Engine;
using Engine.Rendering;

namespace NimbraRenderer.GlobalSDF;

// The update on the GPU. The clip maps are processed one after the other with the same intermediate buffers.
public sealed partial class RenderFeatureGlobalSDFGenerate
{
    /// <summary>The number of voxels that a thread group fills on each axis.</summary>
    const int FilledByGroup = 8;

    static readonly int inputSDFDataSize = Shader.PropertyToID(GlobalSDFConstants.INPUT_SDF_DATA_SIZE);
    static readonly int globalSDF0Size = Shader.PropertyToID("GlobalSDF0Size");
    static readonly int currClipMapIndex = Shader.PropertyToID(GlobalSDFConstants.INT_CURR_CLIPMAP_INDEX);
    static readonly int level = Shader.PropertyToID(GlobalSDFConstants.INT_GLOBAL_SDF_RESOLUTION);
    static readonly int storesShares = Shader.PropertyToID("StoresShares");

    void GlobalSDFGenerate(PassRenderContext ctx, ref GlobalSDFData data)
    {
        if (data.brickData.BinaryData is not null)
            CopyBricks(ctx, data);
        if (data.IsNew)
            FillClipMaps(ctx, data);
        if (!data.NoNeedUpdate)
            UpdatePages(ctx, data);
    }

    void UpdatePages(PassRenderContext ctx, in GlobalSDFData data)
    {
        GlobalSDFGenerateVolume settings = Settings;
        ComputeShader shader = GlobalSDFGenerateshader!;
        CommandBuffer cmd = ctx.cmd;
        cmd.SetBufferData(Buffer(ctx, data.UpdateBoundsBuffer), data.UpdateBounds);
        cmd.SetBufferData(Buffer(ctx, data.MeshSDFDatasBuffer), data.MeshDatas);
        cmd.SetBufferData(Buffer(ctx, data.RWMeshSDFBrickOffsetsTableBuffer), data.Table);
        cmd.SetComputeInt(shader, inputSDFDataSize, data.MeshDatas.Count);
        cmd.SetComputeFloat(shader, globalSDF0Size, 2f * settings.ClipMap0AreaSize.value);
        HandOver(ctx, data);
        ComputeBuffer pages = Buffer(ctx, data.RWGridIndirectArgBuffer);
        for (int i = 0; i < settings.ClipMaps.value; i++)
        {
            cmd.SetComputeInt(shader, currClipMapIndex, i);
            ResetIndirectBufferCS!.CtxDispatch(ctx, 1, 1, 1);
            SetClipMap(settings, i);
            CullObjectToClipMapCS!.CtxDispatch(ctx, GlobalSDFConstants.MAX_SDF_OBJECT_SIZE / 64, 1, 1);
            BuildGridTilesCS!.CtxDispatch(ctx, settings.Pages, settings.Pages, settings.Pages);
            CullObjectsToGridCS!.CtxDispatchIndirect(ctx, pages);
            RecalculateUsedPageBufferCS!.CtxDispatchIndirect(ctx, pages);
            RecalculatePageCS!.CtxDispatchIndirect(ctx, pages);
        }
    }

    void CopyBricks(PassRenderContext ctx, in GlobalSDFData data)
    {
        GenerateMeshSDFBrickAtlasCS kernel = GenerateMeshSDFBrickAtlasCS!;
        kernel.BinaryDataBuffer = Buffer(ctx, data.BinaryDataBuffer);
        kernel.MeshSDFBrickOffsetsBuffer = Buffer(ctx, data.OffsetsBuffer);
        ctx.cmd.SetBufferData(kernel.BinaryDataBuffer, data.brickData.BinaryData!);
        ctx.cmd.SetBufferData(kernel.MeshSDFBrickOffsetsBuffer, data.brickData.OffsetsInAtlas!);
        kernel.MeshSDFBrickAtlas = ctx.pass.GetGraphicIdentier(data.MeshSDFBricksAtlas);
        Vector3Int dimensions = data.brickData.Dimensions;
        Vector3Int resolution = data.brickData.Resolution;
        kernel.Dimensions = new(dimensions.x, dimensions.y, dimensions.z);
        kernel.Resolution = new(resolution.x, resolution.y, resolution.z);
        kernel.CtxDispatch(ctx, 0, 0, 0);
    }

    void FillClipMaps(PassRenderContext ctx, in GlobalSDFData data)
    {
        GlobalSDFGenerateVolume settings = Settings;
        bool isUNorm = settings.ColorFormat.value is GlobalSDFColorFormat.R8 or GlobalSDFColorFormat.RGBA8;
        ctx.cmd.SetComputeInt(GlobalSDFGenerateshader!, storesShares, isUNorm ? 1 : 0);
        ctx.cmd.SetComputeInt(GlobalSDFGenerateshader!, level, settings.GlobalSDFResolution.value);
        InitGlobalSDFTextureCS kernel = InitGlobalSDFTextureCS!;
        var unused = new uint[settings.Pages * settings.Pages * settings.Pages];
        for (int i = 0; i < clipMapNames.Length; i++)
        {
            kernel.GlobalSDF[i] = ctx.pass.GetGraphicIdentier(data.GlobalSDF[i]);
            kernel.InitSDFValue[i] = settings.VoxelSizeOf(i);
            ctx.cmd.SetBufferData(Buffer(ctx, data.RWGlobalSDFUsedPageListBuffer[i]), unused);
        }
        int groups = GlobalSDFUtils.DivideAndRoundUp(settings.GlobalSDFResolution.value, FilledByGroup);
        kernel.CtxDispatch(ctx, groups, groups, groups);
    }

    /// <summary>Sets the kernel inputs that are the same for all clip maps.</summary>
    void HandOver(PassRenderContext ctx, in GlobalSDFData data)
    {
        ComputeBuffer objects = Buffer(ctx, data.MeshSDFDatasBuffer);
        ComputeBuffer indices = Buffer(ctx, data.RWSDFDataIndexBuffer);
        ComputeBuffer indexCount = Buffer(ctx, data.RWSDFDataIndexNumBuffer);
        ComputeBuffer pages = Buffer(ctx, data.RWGridTileBuffer);
        ComputeBuffer pageCount = Buffer(ctx, data.RWGridIndirectArgBuffer);
        ComputeBuffer allocator = Buffer(ctx, data.RWCulGridAllocator);
        ComputeBuffer header = Buffer(ctx, data.RWCullGridObjectHeader);
        ComputeBuffer array = Buffer(ctx, data.RWCullGridObjectArray);

        ResetIndirectBufferCS reset = ResetIndirectBufferCS!;
        reset.RWCulGridAllocatorReset = allocator;
        reset.RWGridIndirectArgBufferReset = pageCount;
        reset.RWSDFDataIndexNumBufferReset = indexCount;

        CullObjectToClipMapCS toClipMap = CullObjectToClipMapCS!;
        toClipMap.MeshSDFDatasBuffer = objects;
        toClipMap.SDFDataIndexBuffer = indices;
        toClipMap.SDFDataIndexNumBuffer = indexCount;

        BuildGridTilesCS tiles = BuildGridTilesCS!;
        tiles.RWGridTileBuffer = pages;
        tiles.RWGridIndirectArgBuffer = pageCount;
        tiles.UpdateBoundsBuffer = Buffer(ctx, data.UpdateBoundsBuffer);
        tiles.NumUpdateBounds = data.UpdateBounds.Count;

        CullObjectsToGridCS toPages = CullObjectsToGridCS!;
        toPages.RWCulGridAllocator = allocator;
        toPages.RWCullGridObjectHeader = header;
        toPages.RWCullGridObjectArray = array;
        toPages.CullGridTileBuffer = pages;
        toPages.ObjectIndexBuffer = indices;
        toPages.ObjectIndexNumBuffer = indexCount;
        toPages.meshSDFDatasBuffer = objects;

        RecalculateUsedPageBufferCS used = RecalculateUsedPageBufferCS!;
        used.CullGridTileBuffer = pages;
        used.CullGridObjectHeader = header;
        used.CullGridObjectArray = array;
        for (int i = 0; i < clipMapNames.Length; i++)
            used.GlobalSDFPageStateListBuffer[i] = Buffer(ctx, data.RWGlobalSDFUsedPageListBuffer[i]);

        RecalculatePageCS distances = RecalculatePageCS!;
        distances.GridTileBuffer = pages;
        distances.CullGridObjectHeader = header;
        distances.CullGridObjectArray = array;
        distances.InputMashSDFDatas = objects;
        distances.MeshSDFBrickAtlas = ctx.pass.GetGraphicIdentier(data.MeshSDFBricksAtlas);
        distances.MeshSDFBrickOffsetTable = Buffer(ctx, data.RWMeshSDFBrickOffsetsTableBuffer);
        distances.sdf0Target = ctx.pass.GetGraphicIdentier(data.GlobalSDF[0]);
        distances.sdf1Target = ctx.pass.GetGraphicIdentier(data.GlobalSDF[1]);
        distances.sdf2Target = ctx.pass.GetGraphicIdentier(data.GlobalSDF[2]);
        distances.sdf3Target = ctx.pass.GetGraphicIdentier(data.GlobalSDF[3]);
    }

    /// <summary>Sets the kernel inputs that depend on the size of the clip map.</summary>
    void SetClipMap(GlobalSDFGenerateVolume settings, int clipMap)
    {
        float voxel = settings.VoxelSizeOf(clipMap);
        float influence = settings.GGlobalDistanceFieldInfluenceRangeInVoxels.value * voxel;
        float page = voxel * GlobalSDFGenerateVolume.GGlobalDistanceFieldPageResolution;
        CullObjectToClipMapCS!.InfluenceRadiusSq = influence * influence;
        BuildGridTilesCS tiles = BuildGridTilesCS!;
        tiles.InfluenceRadiusSq = influence * influence;
        tiles.GridResolution = Vector3.one * settings.Pages;
        tiles.GridCoordToWorldCenterScale = Vector3.one * page;
        tiles.GridCoordToWorldCenterBias = Vector3.one * (page / 2f - settings.ReachOf(clipMap));
        tiles.TileWorldExtent = Vector3.one * (page / 2f);
        RecalculatePageCS!.MaxDistance = voxel;
    }

    static ComputeBuffer Buffer(PassRenderContext ctx, ResourceProxy handle) => ctx.pass.GetGraphicBuffer(handle)!;
}
