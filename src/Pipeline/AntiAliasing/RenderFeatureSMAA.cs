/*
 * Smooths edges in the finished image with three full-screen draws that build on each other. SetUp
 * declares the textures and stores their proxies in SMAAData, which Render then receives. Render
 * writes the edges and a stencil buffer, then the blending weights with the same stencil buffer,
 * and finally combines the input with the weights in the output. The draws share the global color
 * texture, which is bound anew before each of them, so their order and the bindings belong
 * together.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Subpixel morphological antialiasing (SMAA): detects edges, calculates how much of each pixel an edge covers, and blends the
/// neighboring pixels accordingly.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureSMAA : RenderFeatureVolumeBase<SMAA>
{
    const string PassName = "SMAA";
    const string OutputName = "MSAAOuput";
    /// <summary>
    /// A single bit, given to the material as both the stencil reference and the mask.
    /// </summary>
    const int EdgeStencilBit = 64;

    static readonly int stencilRef = Shader.PropertyToID("_StencilRef");
    static readonly int stencilMask = Shader.PropertyToID("_StencilMask");

    readonly SetUpFunc<SMAAData> setUp;
    readonly RenderFunc<SMAAData> render;

    /// <summary>The material with three passes: edge detection, blending weights, and blending.</summary>
    public Material? m_SMAAMaterial;

    /// <summary>The lookup table of the area that an edge covers in a pixel.</summary>
    public Texture? m_SMAAAreaTex;

    /// <summary>The lookup table for finding the ends of an edge.</summary>
    public Texture? m_SMAASearchTex;

    /// <summary>
    /// The delegates are created once, because converting the methods for each added pass would
    /// allocate every time.
    /// </summary>
    public RenderFeatureSMAA() => (setUp, render) = (SetUp, Render);

    /// <summary>
    /// Returns the format of the edge texture: two channels on GPUs that render such textures fast, otherwise four channels.
    /// </summary>
    public GraphicsFormat GetEdgeFormat() =>
        DeviceInfo.graphicsDeviceVendor.Contains("arm", StringComparison.OrdinalIgnoreCase)
        && DeviceInfo.SupportsFormat(GraphicsFormat.R8G8_UNorm, FormatUsage.Render)
            ? GraphicsFormat.R8G8_UNorm
            : GraphicsFormat.R8G8B8A8_UNorm;

    /// <summary>
    /// Render relies on this check when it uses the material without testing it for null.
    /// </summary>
    public override bool IsActive(NBRPRenderGraph graph) => base.IsActive(graph) && m_SMAAMaterial.Exists();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(PassName, (int)PostEffectInjectPoint.RenderSMAA, setUp, render);

    void SetUp(PassSetUpContext ctx, ref SMAAData data)
    {
        CameraData camera = ctx.graph.FrameData.cameraData;
        TextureDesc edges = NBRPRenderUtils.GetDescription(camera, GetEdgeFormat(), 1f);
        // The size is truncated to whole pixels, as the camera stores it as floating-point
        // numbers.
        var weights = new TextureDesc((int)camera.pixelWidth, (int)camera.pixelHeight)
        {
            colorFormat = GraphicsFormat.R8G8B8A8_UNorm,
            filterMode = FilterMode.Point,
            useDynamicScale = camera.camera.allowDynamicResolution,
        };
        data.input = ctx.pass.InputTexture(RTNameConst.PrePassOut);
        // The last draw reads the input while it writes the output, so the two must be different
        // textures.
        data.output = ctx.graph.CreateTexture(OutputName, ctx.graph.GetDescription(), canAsPred: true);
        ctx.pass.OutputTexture(data.output, NBRPTextureUsage.Uniform);
        // Bound together with the edge texture and then the weight texture, to carry the stencil
        // values from the first draw to the second.
        data.depth = ctx.graph.CreateInternalTexture(
            "MSAAStencil",
            ctx.graph.GetDepthDescription(1f, DepthBits.Depth24),
            ctx.pass
        );
        data.edge = ctx.graph.CreateInternalTexture("MSAAEdge", edges, ctx.pass);
        data.blend = ctx.graph.CreateInternalTexture("MSAABlend", weights, ctx.pass);
        data.size = new(edges.width, edges.height);
    }

    void Render(PassRenderContext ctx, ref SMAAData data)
    {
        Material material = m_SMAAMaterial!;
        Vector2 size = data.size;
        // For 1920 by 1080 pixels, this is (1/1920, 1/1080, 1920, 1080).
        material.SetVector(ShaderPropertyID._Metrics, new(1f / size.x, 1f / size.y, size.x, size.y));
        material.SetTexture(ShaderPropertyID._AreaTexture, m_SMAAAreaTex);
        material.SetTexture(ShaderPropertyID._SearchTexture, m_SMAASearchTex);
        material.SetFloat(stencilRef, EdgeStencilBit);
        material.SetFloat(stencilMask, EdgeStencilBit);
        SMAAMode mode = volumeData.mode.value;
        // All three keywords are set each time, so that the one of a previously selected mode is
        // turned off.
        material.SetKeyword(NBRPShaderKeywords.SmaaLow, mode == SMAAMode.Low);
        material.SetKeyword(NBRPShaderKeywords.SmaaMedium, mode == SMAAMode.Medium);
        material.SetKeyword(NBRPShaderKeywords.SmaaHigh, mode == SMAAMode.High);

        // With identity matrices, the vertices of the full-screen triangle are not transformed by
        // the camera. RestoreView ends this state after the last draw.
        ctx.cmd.SetViewProjection(Matrix4x4.identity, Matrix4x4.identity);
        RenderTargetId depth = ctx.pass.GetGraphicIdentier(data.depth);
        ctx.cmd.SetRenderTarget(ctx.pass.GetGraphicIdentier(data.edge), depth);
        // The stencil starts at 0, so that no marks from earlier contents count as edges.
        ctx.cmd.ClearTargets(ClearFlags.Color | ClearFlags.Depth | ClearFlags.Stencil, Color.clear, 1f, 0);
        ctx.SetGlobalTexture(data.input, ShaderPropertyID._ColorTexture);
        DrawPass(ctx, material, 0);
        // The stencil buffer limits the calculation of the weights to the edges.
        ctx.cmd.SetRenderTarget(ctx.pass.GetGraphicIdentier(data.blend), depth);
        // Only the color is cleared, because the stencil values of the first draw are still
        // needed. Pixels that the draw skips keep a weight of 0.
        ctx.cmd.ClearTargets(ClearFlags.Color, Color.clear, 1f, 0);
        ctx.SetGlobalTexture(data.edge, ShaderPropertyID._ColorTexture);
        DrawPass(ctx, material, 1);
        // No depth buffer is bound here, so the stencil does not restrict the final draw.
        ctx.cmd.SetRenderTarget(ctx.pass.GetGraphicIdentier(data.output));
        ctx.SetGlobalTexture(data.input, ShaderPropertyID._ColorTexture);
        ctx.SetGlobalTexture(data.blend, ShaderPropertyID._BlendTexture);
        DrawPass(ctx, material, 2);
        ctx.RestoreView();
    }

    /// <summary>
    /// Draws with one pass of the material into the current render target. The caller must set the
    /// target and the global textures first.
    /// </summary>
    static void DrawPass(PassRenderContext ctx, Material material, int pass)
    {
        ctx.cmd.DrawMesh(NBRPDrawUtils.FullscreenTriangle, Matrix4x4.identity, material, 0, pass);
        ctx.Execute();
    }

    struct SMAAData
    {
        public ResourceProxy edge;
        public ResourceProxy blend;
        public ResourceProxy depth;
        public ResourceProxy output;
        public ResourceProxy input;
        public Vector2 size;
    }
}
