using Engine;

namespace NimbraRenderer.GlobalSDF;

// Determines the changes in a frame, and creates the textures and buffers for the update.
public sealed partial class RenderFeatureGlobalSDFGenerate
{
    static readonly string[] clipMapNames =
    [
        GlobalSDFConstants.RT_GLOBAL_SDF0,
        GlobalSDFConstants.RT_GLOBAL_SDF1,
        GlobalSDFConstants.RT_GLOBAL_SDF2,
        GlobalSDFConstants.RT_GLOBAL_SDF3,
    ];
    static readonly string[] usedPagesNames = ["UsedPages0", "UsedPages1", "UsedPages2", "UsedPages3"];

    void SetUp(PassSetUpContext ctx, ref GlobalSDFData data)
    {
        GlobalSDFScene scene = GlobalSDFScene.SceneInstance;
        // The pass must run, because the data that is taken from the scene here would otherwise be lost.
        ctx.pass.StaticBackgroundMode_use = true;
        MakeKernels();
        CreateField(ctx, ref data);
        CreateLists(ctx, ref data);

        scene.GetAdditionalSDFBricksData(ref data.brickData);
        if (data.brickData is { BinaryData: { } voxels, OffsetsInAtlas: { } slots })
        {
            data.OffsetsBuffer = Internal(ctx, "OffsetsBuffer", slots.Count);
            data.BinaryDataBuffer = Internal(ctx, "BinaryDataBuffer", voxels.Length / 2);
        }

        data.NoNeedUpdate = ++Timer < Settings.UpdateFrequency.value;
        if (data.NoNeedUpdate)
            return;
        Timer = 0;
        data.MeshDatas = scene.GetSDFDatas();
        data.UpdateBounds = scene.GetUpdateBounds();
        data.Table = scene.BrickOffsetAtlasTable;
        data.NoNeedUpdate = data.UpdateBounds.Count == 0;
        if (data.NoNeedUpdate)
            return;
        // The list of objects can be empty if the last object was removed and its area must be cleared.
        data.MeshSDFDatasBuffer = Internal(
            ctx,
            "MeshSDFDatas",
            Math.Max(data.MeshDatas.Count, 1),
            GlobalSDFConstants.STRUCT_MESH_SDF_DATA_SIZE
        );
        data.UpdateBoundsBuffer = Internal(ctx, "UpdateBounds", data.UpdateBounds.Count, GlobalSDFConstants.STRUCT_SDFAREA_SIZE);
        data.RWMeshSDFBrickOffsetsTableBuffer = Internal(ctx, "MeshSDFBrickOffsetsTable", Math.Max(data.Table.Count, 1));
    }

    void MakeKernels()
    {
        ComputeShader shader = GlobalSDFGenerateshader!;
        InitGlobalSDFTextureCS ??= new(shader);
        ResetIndirectBufferCS ??= new(shader);
        CullObjectToClipMapCS ??= new(shader);
        BuildGridTilesCS ??= new(shader);
        CullObjectsToGridCS ??= new(shader);
        RecalculateUsedPageBufferCS ??= new(shader);
        RecalculatePageCS ??= new(shader);
        GenerateMeshSDFBrickAtlasCS ??= new(MeshSDFAtlasShader!);
    }

    /// <summary>
    /// Creates the resources that persist between frames. New textures are filled again with all objects of the scene.
    /// </summary>
    void CreateField(PassSetUpContext ctx, ref GlobalSDFData data)
    {
        GlobalSDFGenerateVolume settings = Settings;
        GlobalSDFScene scene = GlobalSDFScene.SceneInstance;
        int resolution = settings.GlobalSDFResolution.value;
        var clipMap = new TextureDesc(resolution, resolution)
        {
            slices = resolution,
            dimension = TextureDimension.Tex3D,
            colorFormat = (GraphicsFormat)settings.ColorFormat.value,
            filterMode = FilterMode.Trilinear,
            enableRandomWrite = true,
        };
        int camera = ctx.graph.FrameData.cameraData.camera.GetInstanceID();
        bool isOther = scene.Holder != camera;
        scene.Holder = camera;
        data.IsNew = isOther;
        // The distances depend on the sizes of the clip maps, so recreate the textures if these change.
        int madeFrom = HashCode.Combine(settings.ClipMap0AreaSize.value, settings.ClipMaps.value);
        int pages = settings.Pages * settings.Pages * settings.Pages;
        for (int i = 0; i < clipMapNames.Length; i++)
        {
            data.GlobalSDF[i] = ctx.graph.CreateLastingTexture(clipMapNames[i], clipMap, out bool isNewMap, madeFrom);
            ctx.pass.OutputTexture(data.GlobalSDF[i], NBRPTextureUsage.Uniform);
            data.IsNew |= isNewMap;
            data.RWGlobalSDFUsedPageListBuffer[i] = ctx.pass.OutputBuffer(
                ctx.graph.CreateComputeBuffer(
                    usedPagesNames[i],
                    Description(usedPagesNames[i], pages, sizeof(uint)),
                    global: true
                )
            );
        }
        if (data.IsNew)
        {
            Timer = settings.UpdateFrequency.value;
            scene.ForgetField();
        }

        var atlas = new TextureDesc(scene.AtlasSize * GlobalSDFScene.BrickSize, scene.AtlasSize * GlobalSDFScene.BrickSize)
        {
            slices = GlobalSDFScene.BrickSize,
            dimension = TextureDimension.Tex3D,
            colorFormat = GraphicsFormat.R8_UNorm,
            // Filtering between voxels must stay within a brick.
            filterMode = FilterMode.Bilinear,
            wrapMode = TextureWrapMode.Repeat,
            enableRandomWrite = true,
        };
        data.MeshSDFBricksAtlas = ctx.graph.CreateLastingTexture("MeshSDFAtlas", atlas, out bool isNewAtlas, scene.AtlasSize);
        ctx.pass.OutputTexture(data.MeshSDFBricksAtlas, NBRPTextureUsage.Uniform);
        if (isNewAtlas || isOther)
            scene.RefillAtlas();
    }

    static void CreateLists(PassSetUpContext ctx, ref GlobalSDFData data)
    {
        int pages = Settings.Pages;
        int cells = (pages + 1) * (pages + 1) * (pages + 1);
        data.RWSDFDataIndexNumBuffer = Internal(ctx, "RWSDFDataIndexNumBuffer", 1);
        data.RWSDFDataIndexBuffer = Internal(ctx, "RWSDFDataIndexBuffer", GlobalSDFConstants.MAX_SDF_OBJECT_SIZE);
        data.RWGridTileBuffer = Internal(ctx, "RWGridTileBuffer", pages * pages * pages);
        data.RWGridIndirectArgBuffer = Internal(
            ctx,
            "RWGridIndirectArgBuffer",
            3,
            sizeof(uint),
            ComputeBufferType.IndirectArguments
        );
        data.RWCulGridAllocator = Internal(ctx, "RWCullGridAllocator", 1);
        data.RWCullGridObjectHeader = Internal(ctx, "RWCullGridObjectHeader", 2 * cells);
        data.RWCullGridObjectArray = Internal(ctx, "RWCullGridObjectArray", 4 * cells);
    }

    static ResourceProxy Internal(
        PassSetUpContext ctx,
        string name,
        int count,
        int stride = sizeof(uint),
        ComputeBufferType type = ComputeBufferType.Default
    ) => ctx.graph.CreateInternalComputeBuffer(name, Description(name, count, stride, type), ctx.pass);

    static ComputeBufferDesc Description(
        string name,
        int count,
        int stride,
        ComputeBufferType type = ComputeBufferType.Default
    ) => new(name, count, stride, type, ComputeBufferMode.Immutable);
}
