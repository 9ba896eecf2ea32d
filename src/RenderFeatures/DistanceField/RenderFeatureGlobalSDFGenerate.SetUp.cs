/*
 * Prepares the data that the render function consumes. SetUp creates the kernels, the persistent
 * clip maps and atlas, and the temporary buffers, and then takes new bricks and changed areas from
 * the shared GlobalSDFScene. New bricks are taken in any frame, but changed areas only when the
 * frame counter reaches the update frequency. CreateField must run before the scene is queried,
 * because it can request a refill and force an update in the same frame.
 */
using Engine;

namespace NimbraRenderer.GlobalSDF;

// Determines the changes in a frame, and creates the textures and buffers for the update.
public sealed partial class RenderFeatureGlobalSDFGenerate
{
    /// <summary>
    /// The position in this list is the clip map index. Its length controls the loops over the
    /// maps, so usedPagesNames needs the same length and order.
    /// </summary>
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
        CreateKernels();
        CreateField(ctx, ref data);
        CreateIntermediateBuffers(ctx, ref data);

        scene.GetAdditionalSDFBricksData(ref data.brickData);
        if (data.brickData is { BinaryData: { } voxels, OffsetsInAtlas: { } slots })
        {
            data.OffsetsBuffer = CreateInternalBuffer(ctx, "OffsetsBuffer", slots.Count);
            // An element of the buffer has four bytes and holds two shorts, which are four voxels.
            // 1024 shorts therefore need 512 elements.
            data.BinaryDataBuffer = CreateInternalBuffer(ctx, "BinaryDataBuffer", voxels.Length / 2);
        }

        // With a frequency of 3, the counter skips at 1 and 2 and updates at 3. A frequency of 1
        // or less updates in each frame.
        data.NoNeedUpdate = ++framesSinceUpdate < Settings.UpdateFrequency.value;
        if (data.NoNeedUpdate)
            return;
        // The counter also restarts if no area has changed, so the next check is a full interval
        // away.
        framesSinceUpdate = 0;
        data.MeshDatas = scene.GetSDFDatas();
        data.UpdateBounds = scene.GetUpdateBounds();
        data.BrickTable = scene.BrickOffsetAtlasTable;
        // Without changed areas, the buffers below are not created, and the render function must
        // not touch them. Bricks taken above are still copied.
        data.NoNeedUpdate = data.UpdateBounds.Count == 0;
        if (data.NoNeedUpdate)
            return;
        // The list of objects can be empty if the last object was removed and its area must be cleared.
        data.MeshSDFDatasBuffer = CreateInternalBuffer(
            ctx,
            "MeshSDFDatas",
            Math.Max(data.MeshDatas.Count, 1),
            GlobalSDFConstants.STRUCT_MESH_SDF_DATA_SIZE
        );
        data.UpdateBoundsBuffer = CreateInternalBuffer(
            ctx,
            "UpdateBounds",
            data.UpdateBounds.Count,
            GlobalSDFConstants.STRUCT_SDFAREA_SIZE
        );
        // The brick table can be empty too, but a buffer needs at least one element.
        data.RWMeshSDFBrickOffsetsTableBuffer = CreateInternalBuffer(
            ctx,
            "MeshSDFBrickOffsetsTable",
            Math.Max(data.BrickTable.Count, 1)
        );
    }

    /// <summary>
    /// IsActive has checked that both shaders exist. The kernels are created in the first run and
    /// then reused, which avoids looking them up again in each frame.
    /// </summary>
    void CreateKernels()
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
        var clipMapDesc = new TextureDesc(resolution, resolution)
        {
            slices = resolution,
            dimension = TextureDimension.Tex3D,
            colorFormat = (GraphicsFormat)settings.ColorFormat.value,
            filterMode = FilterMode.Trilinear,
            enableRandomWrite = true,
        };
        // Object positions are relative to the main camera, so the stored field is of no use to
        // another camera and counts as new.
        int cameraId = ctx.graph.FrameData.cameraData.camera.GetInstanceID();
        bool isOtherCamera = scene.CameraId != cameraId;
        scene.CameraId = cameraId;
        data.IsNew = isOtherCamera;
        // The distances depend on the sizes of the clip maps, so recreate the textures if these change.
        int contentHash = HashCode.Combine(settings.ClipMap0AreaSize.value, settings.ClipMaps.value);
        int pageCount = settings.PagesPerAxis * settings.PagesPerAxis * settings.PagesPerAxis;
        for (int i = 0; i < clipMapNames.Length; i++)
        {
            // All four maps are created, whatever the number of active ones. One new map is enough
            // to mark the whole field as new, because the initialization handles them together.
            data.GlobalSDF[i] = ctx.graph.CreatePersistentTexture(clipMapNames[i], clipMapDesc, out bool isNewMap, contentHash);
            ctx.pass.OutputTexture(data.GlobalSDF[i], NBRPTextureUsage.Uniform);
            data.IsNew |= isNewMap;
            data.RWGlobalSDFUsedPageListBuffer[i] = ctx.pass.OutputBuffer(
                ctx.graph.CreateComputeBuffer(
                    usedPagesNames[i],
                    DescribeBuffer(usedPagesNames[i], pageCount, sizeof(uint)),
                    global: true
                )
            );
        }
        if (data.IsNew)
        {
            // SetUp increments the counter before it compares, so this value passes the check in
            // the same frame: with a frequency of 5, it compares 6 with 5. Otherwise the field
            // would stay empty until the interval ends.
            framesSinceUpdate = settings.UpdateFrequency.value;
            scene.ResetCoveredAreas();
        }

        // The atlas is a flat sheet that is one brick deep. With an AtlasSize of 64 and bricks of
        // 8 voxels, it has 512 x 512 x 8 voxels and 4096 slots.
        var atlasDesc = new TextureDesc(scene.AtlasSize * GlobalSDFScene.BrickSize, scene.AtlasSize * GlobalSDFScene.BrickSize)
        {
            slices = GlobalSDFScene.BrickSize,
            dimension = TextureDimension.Tex3D,
            colorFormat = GraphicsFormat.R8_UNorm,
            // Filtering between voxels must stay within a brick.
            filterMode = FilterMode.Bilinear,
            wrapMode = TextureWrapMode.Repeat,
            enableRandomWrite = true,
        };
        data.MeshSDFBricksAtlas = ctx.graph.CreatePersistentTexture(
            "MeshSDFAtlas",
            atlasDesc,
            out bool isNewAtlas,
            scene.AtlasSize
        );
        ctx.pass.OutputTexture(data.MeshSDFBricksAtlas, NBRPTextureUsage.Uniform);
        // A new atlas has lost its bricks, so the scene must supply them again.
        if (isNewAtlas || isOtherCamera)
            scene.RefillAtlas();
    }

    static void CreateIntermediateBuffers(PassSetUpContext ctx, ref GlobalSDFData data)
    {
        int pagesPerAxis = Settings.PagesPerAxis;
        // There is one more cell than pages on each axis: 16 pages give 17 x 17 x 17 = 4913 cells.
        // The header has two values for each cell, and the object array has room for four entries
        // per cell on average.
        int cellCount = (pagesPerAxis + 1) * (pagesPerAxis + 1) * (pagesPerAxis + 1);
        data.RWSDFDataIndexNumBuffer = CreateInternalBuffer(ctx, "RWSDFDataIndexNumBuffer", 1);
        data.RWSDFDataIndexBuffer = CreateInternalBuffer(ctx, "RWSDFDataIndexBuffer", GlobalSDFConstants.MAX_SDF_OBJECT_SIZE);
        data.RWGridTileBuffer = CreateInternalBuffer(ctx, "RWGridTileBuffer", pagesPerAxis * pagesPerAxis * pagesPerAxis);
        // An indirect dispatch reads three unsigned integers, the group counts for x, y and z, and
        // needs a buffer of this type.
        data.RWGridIndirectArgBuffer = CreateInternalBuffer(
            ctx,
            "RWGridIndirectArgBuffer",
            3,
            sizeof(uint),
            ComputeBufferType.IndirectArguments
        );
        data.RWCulGridAllocator = CreateInternalBuffer(ctx, "RWCullGridAllocator", 1);
        data.RWCullGridObjectHeader = CreateInternalBuffer(ctx, "RWCullGridObjectHeader", 2 * cellCount);
        data.RWCullGridObjectArray = CreateInternalBuffer(ctx, "RWCullGridObjectArray", 4 * cellCount);
    }

    /// <summary>
    /// These buffers are tied to the pass, so their contents must be written again before use in
    /// each frame. The used page lists are created differently because they belong to the lasting
    /// field.
    /// </summary>
    static ResourceProxy CreateInternalBuffer(
        PassSetUpContext ctx,
        string name,
        int count,
        int stride = sizeof(uint),
        ComputeBufferType type = ComputeBufferType.Default
    ) => ctx.graph.CreateInternalComputeBuffer(name, DescribeBuffer(name, count, stride, type), ctx.pass);

    static ComputeBufferDesc DescribeBuffer(
        string name,
        int count,
        int stride,
        ComputeBufferType type = ComputeBufferType.Default
    ) => new(name, count, stride, type, ComputeBufferMode.Immutable);
}
