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
    const int PixelSizeShift = 6;
    const int Slices = 8;
    const int LampsPerCell = 8;

    static readonly uint[] m_InitData = [0];

    static readonly int clearResource = Shader.PropertyToID("ClearResource");
    static readonly int maxBounds = Shader.PropertyToID("MaxBounds");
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

    public ComputeShader? m_Shader;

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
        const float Scale = 4.05f;
        float near = nearPlane + 0.095f;
        float lastSlice = MathF.Pow(2f, (Slices - 1) / Scale);
        float offset = (farPlane - near * lastSlice) / (farPlane - near);
        return ((1f - offset) / near, offset, Scale);
    }

    static void SetUp(PassSetUpContext ctx, ref LightGridData data)
    {
        CameraData camera = ctx.graph.FrameData.cameraData;
        data.Width = CellsOf(camera.pixelWidth);
        data.Height = CellsOf(camera.pixelHeight);
        int cells = data.Cells;
        data.Links = Internal("CulledLightLinks", cells * LampsPerCell * 2);
        data.Starts = Internal("StartOffsetGrid", cells);
        data.NextLink = Internal("NextCulledLightLink", 1);
        data.NextLamp = Internal("NextCulledLightData", 1);
        data.Counts = ctx.pass.OutputBuffer(
            ctx.graph.CreateComputeBuffer(RTNameConst.NumCulledLightsGrid, Words(RTNameConst.NumCulledLightsGrid, cells * 2))
        );
        data.Lamps = ctx.pass.OutputBuffer(
            ctx.graph.CreateComputeBuffer(
                RTNameConst.CulledLightDataGrid,
                Words(RTNameConst.CulledLightDataGrid, cells * LampsPerCell)
            )
        );

        static int CellsOf(float pixels) => (int)MathF.Ceiling(pixels / (1 << PixelSizeShift));
        static ComputeBufferDesc Words(string name, int count) =>
            new(name, count, sizeof(uint), ComputeBufferType.Default, ComputeBufferMode.Immutable);
        ResourceProxy Internal(string name, int count) =>
            ctx.graph.CreateInternalComputeBuffer(name, Words(name, count), ctx.pass);
    }

    void Render(PassRenderContext ctx, ref LightGridData data)
    {
        ComputeShader shader = m_Shader!;
        CommandBuffer cmd = ctx.cmd;
        NBRPRenderPass pass = ctx.pass;
        int clear = shader.FindKernel("ClearCS");
        cmd.SetComputeBuffer(shader, clear, clearResource, pass.GetGraphicBuffer(data.Starts));
        cmd.SetComputeInt(shader, maxBounds, data.Cells);
        cmd.Dispatch(shader, clear, (data.Cells + 63) / 64, 1, 1);
        cmd.SetBufferData(pass.GetGraphicBuffer(data.NextLamp)!, m_InitData);
        cmd.SetBufferData(pass.GetGraphicBuffer(data.NextLink)!, m_InitData);

        NBRPRenderingData frame = ctx.graph.FrameData;
        var (scale, offset, steps) = GetLightGridZParams(frame.cameraData.camera.nearClipPlane, FarthestLight(frame) + 0.1f);
        cmd.SetGlobalInt(pixelSizeShift, PixelSizeShift);
        cmd.SetGlobalVector(lightGridZParams, new(scale, offset, steps, 0f));
        cmd.SetGlobalVector(culledGridSize, new(data.Width, data.Height, Slices, 0f));
        cmd.SetGlobalInt(numLocalLights, frame.lightData.visibleLights.Count - (frame.lightData.mainLightIndex >= 0 ? 1 : 0));
        cmd.SetComputeInt(shader, numGridCells, data.Cells);
        cmd.SetComputeInt(shader, maxCulledLightsPerCell, LampsPerCell);

        int inject = shader.FindKernel("LightGridInjectionCS");
        cmd.SetComputeBuffer(shader, inject, nextCulledLightLink, pass.GetGraphicBuffer(data.NextLink));
        cmd.SetComputeBuffer(shader, inject, writtenCulledLightLinks, pass.GetGraphicBuffer(data.Links));
        cmd.SetComputeBuffer(shader, inject, writtenStartOffsetGrid, pass.GetGraphicBuffer(data.Starts));
        cmd.Dispatch(shader, inject, (data.Width + 3) / 4, (data.Height + 3) / 4, Slices / 4);

        int compact = shader.FindKernel("LightGridCompactCS");
        cmd.SetComputeBuffer(shader, compact, culledLightLinks, pass.GetGraphicBuffer(data.Links));
        cmd.SetComputeBuffer(shader, compact, startOffsetGrid, pass.GetGraphicBuffer(data.Starts));
        cmd.SetComputeBuffer(shader, compact, nextCulledLightData, pass.GetGraphicBuffer(data.NextLamp));
        cmd.SetComputeBuffer(shader, compact, numCulledLightsGrid, pass.GetGraphicBuffer(data.Counts));
        cmd.SetComputeBuffer(shader, compact, culledLightDataGrid, pass.GetGraphicBuffer(data.Lamps));
        cmd.Dispatch(shader, compact, (data.Width + 3) / 4, (data.Height + 3) / 4, Slices / 4);
    }

    /// <summary>Returns the maximum distance from the camera that any light reaches, but at least 10 meters.</summary>
    static float FarthestLight(NBRPRenderingData frame)
    {
        float farthest = 10f;
        foreach (VisibleLight light in frame.lightData.visibleLights)
            if (light.lightType != LightType.Directional)
            {
                Vector4 place = light.localToWorldMatrix.GetColumn(3);
                farthest = MathF.Max(farthest, MathF.Abs((frame.cameraData.ViewMatrix * place).z) + light.range);
            }
        return farthest;
    }

    struct LightGridData
    {
        public int Width;
        public int Height;
        public ResourceProxy Links;
        public ResourceProxy Starts;
        public ResourceProxy NextLink;
        public ResourceProxy NextLamp;
        public ResourceProxy Counts;
        public ResourceProxy Lamps;

        public readonly int Cells => Width * Height * Slices;
    }
}
