/*
 * Divides the view into cells of 64 by 64 pixels and 8 depth slices, and lets three compute
 * kernels fill them. AddRenderPasses registers the pass, SetUp sizes the buffers from the camera
 * and keeps their handles in LightGridData, and Render gets that struct back to record the
 * commands. The kernels depend on their order: clearing resets the start offsets, injection writes
 * links and start offsets, and compaction turns these into a count and a light list for each cell.
 * GetLightGridZParams supplies the depth mapping that is published with the grid.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Builds the light grid, which lists the lights in each part of the view frustum, for effects without per-object light lists,
/// such as fog. Only runs if a pass of the frame reads the result. See content/shaders/include/LightGrid.glsl.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureComputeLightGrid : INBRPRenderFeature
{
    internal const string PassName = "ComputeLightGrid";
    /// <summary>
    /// The cell size as a power of two: 1 &lt;&lt; 6 gives 64 pixels. The shader gets the shift
    /// itself, so both sides must use this constant.
    /// </summary>
    const int PixelSizeShift = 6;
    /// <summary>
    /// Must stay a multiple of 4, because Render dispatches SliceCount / 4 groups and the division
    /// drops a remainder.
    /// </summary>
    const int SliceCount = 8;
    const int MaxLightsPerCell = 8;

    /// <summary>
    /// Resets both counters at the start of Render. It has one element because each counter buffer
    /// has one.
    /// </summary>
    static readonly uint[] initData = [0];

    static readonly int clearResource = Shader.PropertyToID("ClearResource");
    static readonly int maxBounds = Shader.PropertyToID("MaxBounds");
    /// <summary>
    /// The start offsets and the links have two names each: the RW name is bound while injection
    /// writes the buffer, the plain name while compaction reads it.
    /// </summary>
    static readonly int startOffsetGrid = Shader.PropertyToID("StartOffsetGrid");
    static readonly int writtenStartOffsetGrid = Shader.PropertyToID("RWStartOffsetGrid");
    static readonly int culledLightLinks = Shader.PropertyToID("CulledLightLinks");
    static readonly int writtenCulledLightLinks = Shader.PropertyToID("RWCulledLightLinks");
    static readonly int nextCulledLightLink = Shader.PropertyToID("RWNextCulledLightLink");
    static readonly int nextCulledLightData = Shader.PropertyToID("RWNextCulledLightData");
    static readonly int numCulledLightsGrid = Shader.PropertyToID("RWNumCulledLightsGrid");
    static readonly int culledLightDataGrid = Shader.PropertyToID("RWCulledLightDataGrid");
    static readonly int pixelSizeShift = Shader.PropertyToID("LightGridPixelSizeShift");
    static readonly int lightGridZParams = Shader.PropertyToID("LightGridZParams");
    static readonly int numLocalLights = Shader.PropertyToID("NumLocalLights");
    static readonly int numGridCells = Shader.PropertyToID("NumGridCells");
    static readonly int maxCulledLightsPerCell = Shader.PropertyToID("MaxCulledLightsPerCell");
    static readonly int culledGridSize = Shader.PropertyToID("CulledGridSize");

    /// <summary>
    /// If no shader is assigned, AddRenderPasses adds no pass, which is why Render can use this
    /// field without a check.
    /// </summary>
    public ComputeShader? m_Shader;

    /// <summary>
    /// Created once in the constructor, since converting the instance method to a delegate in
    /// AddRenderPasses would allocate a new one on each call.
    /// </summary>
    readonly RenderFunc<LightGridData> render;

    public RenderFeatureComputeLightGrid() => render = Render;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        if (m_Shader.Exists())
            graph.AddRenderPass(PassName, InjectPoint.RenderComputeLightGrid, SetUp, render);
    }

    /// <summary>
    /// Returns the parameters for converting a distance to a slice: the scale and offset of the distance, and the scale of its
    /// logarithm.
    /// </summary>
    public static (float B, float O, float S) GetLightGridZParams(float nearPlane, float farPlane)
    {
        // Slices follow log2(distance * B + O) * S. B and O are chosen so that the logarithm's
        // argument is 1 at the near end, which gives slice 0, and 2^(7 / 4.05), about 3.31, at
        // farPlane, which gives slice 7. Slices therefore get thicker with distance.
        const float Scale = 4.05f;
        float near = nearPlane + 0.095f;
        float lastSlice = MathF.Pow(2f, (SliceCount - 1) / Scale);
        // For nearPlane 0.3 and farPlane 10.1, near is 0.395, O is about 0.906 and B about 0.238.
        // At 10.1 this gives 10.1 * 0.238 + 0.906, or about 3.31. farPlane must differ from near,
        // or this divides by zero.
        float offset = (farPlane - near * lastSlice) / (farPlane - near);
        return ((1f - offset) / near, offset, Scale);
    }

    static void SetUp(PassSetUpContext ctx, ref LightGridData data)
    {
        CameraData camera = ctx.graph.FrameData.cameraData;
        data.Width = CountCells(camera.pixelWidth);
        data.Height = CountCells(camera.pixelHeight);
        // A view of 1920 by 1080 pixels has 30 * 17 * 8 = 4080 cells. All buffers except the two
        // counters scale with this number.
        int cellCount = data.CellCount;
        // Reserves two uints for each of the 8 possible lights of a cell, so 4080 cells need 65280
        // elements.
        data.Links = CreateInternalBuffer("CulledLightLinks", cellCount * MaxLightsPerCell * 2);
        data.StartOffsets = CreateInternalBuffer("StartOffsetGrid", cellCount);
        data.NextLink = CreateInternalBuffer("NextCulledLightLink", 1);
        data.NextLight = CreateInternalBuffer("NextCulledLightData", 1);
        // The counts and the light list are outputs with shared names, so that other passes can
        // read them. The four buffers above are internal to this pass.
        data.Counts = ctx.pass.OutputBuffer(
            ctx.graph.CreateComputeBuffer(
                RTNameConst.NumCulledLightsGrid,
                DescribeBuffer(RTNameConst.NumCulledLightsGrid, cellCount * 2)
            )
        );
        data.Lights = ctx.pass.OutputBuffer(
            ctx.graph.CreateComputeBuffer(
                RTNameConst.CulledLightDataGrid,
                DescribeBuffer(RTNameConst.CulledLightDataGrid, cellCount * MaxLightsPerCell)
            )
        );

        // Rounds up so that a partly covered cell at the edge still exists: 1080 / 64 is 16.875
        // and gives 17 rows. The float parameter keeps the division from truncating.
        static int CountCells(float pixels) => (int)MathF.Ceiling(pixels / (1 << PixelSizeShift));
        static ComputeBufferDesc DescribeBuffer(string name, int count) =>
            new(name, count, sizeof(uint), ComputeBufferType.Default, ComputeBufferMode.Immutable);
        ResourceProxy CreateInternalBuffer(string name, int count) =>
            ctx.graph.CreateInternalComputeBuffer(name, DescribeBuffer(name, count), ctx.pass);
    }

    void Render(PassRenderContext ctx, ref LightGridData data)
    {
        ComputeShader shader = m_Shader!;
        CommandBuffer cmd = ctx.cmd;
        NBRPRenderPass pass = ctx.pass;
        int clearKernel = shader.FindKernel("ClearCS");
        cmd.SetComputeBuffer(shader, clearKernel, clearResource, pass.GetGraphicBuffer(data.StartOffsets));
        cmd.SetComputeInt(shader, maxBounds, data.CellCount);
        // Rounds up to groups of 64 cells: 4080 cells need 64 groups. Without the added 63, the
        // last 48 cells would keep old offsets.
        cmd.Dispatch(shader, clearKernel, (data.CellCount + 63) / 64, 1, 1);
        // Both counters must be zero before the kernels that use them run: the link counter for
        // injection, the light counter for compaction.
        cmd.SetBufferData(pass.GetGraphicBuffer(data.NextLight)!, initData);
        cmd.SetBufferData(pass.GetGraphicBuffer(data.NextLink)!, initData);

        NBRPRenderingData frame = ctx.graph.FrameData;
        // The slices end just beyond the farthest reach of the local lights instead of at the
        // camera's far plane, so none are spent on depths that no local light reaches.
        var (scale, offset, logScale) = GetLightGridZParams(
            frame.cameraData.camera.nearClipPlane,
            GetMaxLightDistance(frame) + 0.1f
        );
        // The grid's dimensions and depth mapping are set globally, so that shaders of later
        // passes can find the cell of a point with the same values. The two limits below are set
        // only on this compute shader.
        cmd.SetGlobalInt(pixelSizeShift, PixelSizeShift);
        cmd.SetGlobalVector(lightGridZParams, new(scale, offset, logScale, 0f));
        cmd.SetGlobalVector(culledGridSize, new(data.Width, data.Height, SliceCount, 0f));
        // Leaves out the main light, if there is one: 5 visible lights with main light index 0
        // give 4, and with index -1 they give 5. Other directional lights are still counted.
        cmd.SetGlobalInt(numLocalLights, frame.lightData.visibleLights.Count - (frame.lightData.mainLightIndex >= 0 ? 1 : 0));
        cmd.SetComputeInt(shader, numGridCells, data.CellCount);
        cmd.SetComputeInt(shader, maxCulledLightsPerCell, MaxLightsPerCell);

        int injectionKernel = shader.FindKernel("LightGridInjectionCS");
        cmd.SetComputeBuffer(shader, injectionKernel, nextCulledLightLink, pass.GetGraphicBuffer(data.NextLink));
        cmd.SetComputeBuffer(shader, injectionKernel, writtenCulledLightLinks, pass.GetGraphicBuffer(data.Links));
        cmd.SetComputeBuffer(shader, injectionKernel, writtenStartOffsetGrid, pass.GetGraphicBuffer(data.StartOffsets));
        // One group covers 4 cells along each axis, rounded up in x and y: a grid of 30 by 17 by 8
        // cells needs 8 by 5 by 2 groups.
        cmd.Dispatch(shader, injectionKernel, (data.Width + 3) / 4, (data.Height + 3) / 4, SliceCount / 4);

        int compactionKernel = shader.FindKernel("LightGridCompactCS");
        cmd.SetComputeBuffer(shader, compactionKernel, culledLightLinks, pass.GetGraphicBuffer(data.Links));
        cmd.SetComputeBuffer(shader, compactionKernel, startOffsetGrid, pass.GetGraphicBuffer(data.StartOffsets));
        cmd.SetComputeBuffer(shader, compactionKernel, nextCulledLightData, pass.GetGraphicBuffer(data.NextLight));
        cmd.SetComputeBuffer(shader, compactionKernel, numCulledLightsGrid, pass.GetGraphicBuffer(data.Counts));
        cmd.SetComputeBuffer(shader, compactionKernel, culledLightDataGrid, pass.GetGraphicBuffer(data.Lights));
        // Uses the same group counts as injection, so that it visits the same cells. It must be
        // recorded after injection, whose links and start offsets it reads.
        cmd.Dispatch(shader, compactionKernel, (data.Width + 3) / 4, (data.Height + 3) / 4, SliceCount / 4);
    }

    /// <summary>Returns the maximum distance from the camera that any light reaches, but at least 10 meters.</summary>
    static float GetMaxLightDistance(NBRPRenderingData frame)
    {
        // Also the result if there are no local lights, which keeps the depth range from
        // collapsing.
        float maxDistance = 10f;
        foreach (VisibleLight light in frame.lightData.visibleLights)
            if (light.lightType != LightType.Directional)
            {
                Vector4 position = light.localToWorldMatrix.GetColumn(3);
                // The absolute value makes the sign of view space depth irrelevant, so a light
                // behind the camera counts too: a depth of 5 on either side with range 20 gives
                // 25. The column's w of 1 makes the view matrix apply its translation.
                maxDistance = MathF.Max(maxDistance, MathF.Abs((frame.cameraData.ViewMatrix * position).z) + light.range);
            }
        return maxDistance;
    }

    /// <summary>
    /// Carries the grid size and buffer handles from SetUp to Render. SetUp must set Width and
    /// Height before it reads CellCount.
    /// </summary>
    struct LightGridData
    {
        public int Width;
        public int Height;
        public ResourceProxy Links;
        public ResourceProxy StartOffsets;
        public ResourceProxy NextLink;
        public ResourceProxy NextLight;
        public ResourceProxy Counts;
        public ResourceProxy Lights;

        public readonly int CellCount => Width * Height * SliceCount;
    }
}
