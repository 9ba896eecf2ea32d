/*
 * Binds the textures and material values that effects with screen-space rays have in common.
 * IsSupported is the check to make before a pass is added, DeclareInputs belongs to the setup of
 * the pass, and SetMaterialProperties and SetFilter fill its material before it draws. Nothing is
 * kept between calls except the shader property IDs.
 */
using Engine;

namespace NimbraRenderer;

/// <summary>
/// The common parts of the effects that trace rays in screen space. See content/shaders/include/ScreenRays.glsl.
/// </summary>
static class ScreenRays
{
    const string HasHistory = "_HAS_HISTORY";

    static readonly int depthPyramid = Shader.PropertyToID("_HZBTexture");
    static readonly int scene = Shader.PropertyToID("_SceneTexture");
    static readonly int jitter = Shader.PropertyToID("_SSJitter");
    static readonly int maxMip = Shader.PropertyToID("_HZBMaxMip");
    static readonly int filter = Shader.PropertyToID("_TemporyParam");
    static readonly int scale = Shader.PropertyToID("_TemporyDownScale");

    /// <summary>
    /// Returns whether ray tracing is possible. It requires a perspective projection, the G-buffer and the hierarchical depth
    /// buffer.
    /// </summary>
    public static bool IsSupported(NBRPRenderGraph graph) =>
        !graph.FrameData.cameraData.camera.orthographic
        && graph.HasActiveRenderFeature<RenderFeatureDefer>()
        && graph.GetActiveRenderFeature<RenderFeatureHZB>()?.m_shader.Exists() == true;

    public static (ResourceProxy Normal, ResourceProxy Depth) DeclareInputs(PassSetUpContext ctx)
    {
        ctx.pass.InputTexture(RenderFeatureHZB.m_HZBOutput, depthPyramid);
        ctx.pass.InputTexture(RTNameConst.ColorBuffer, scene);
        // The shader reaches the two textures above through their IDs alone, while the proxies of
        // these two are also handed back to the caller.
        return (
            ctx.pass.InputTexture(RTNameConst.GBufferNormalMetallicSmoothness, ShaderPropertyID.NormalTexture),
            ctx.pass.InputTexture(RTNameConst.DepthBuffer, InputIDConst.DepthTexture)
        );
    }

    public static void SetMaterialProperties(PassRenderContext ctx, Material material, float downScale)
    {
        CameraData camera = ctx.graph.FrameData.cameraData;
        Vector2 offset = TemporyFilterUtils.GenerateRandomOffset();
        material.SetVector(jitter, new(camera.pixelWidth / 1024f, camera.pixelHeight / 1024f, offset.x, offset.y));
        material.SetFloat(maxMip, GetMaxMip(camera.pixelWidth, camera.pixelHeight));
        material.SetFloat(scale, downScale);
        NBRPRenderUtils.SetReprojection(ctx.cmd, camera);
    }

    /// <summary>
    /// Takes floor(log2) of the larger side, but at least 1: 2560 x 720 gives max(11, 9) = 11, and
    /// a size of 0 gives 1.
    /// </summary>
    public static float GetMaxMip(float width, float height) =>
        MathF.Max(1f, MathF.Max(MathF.Floor(MathF.Log2(width)), MathF.Floor(MathF.Log2(height))));

    /// <param name="hasHistory">Whether there is usable data from the previous frame.</param>
    public static void SetFilter(Material material, float tolerance, float historyWeight, float motionWeight, bool hasHistory)
    {
        material.SetVector(filter, new(tolerance, historyWeight, motionWeight, 0f));
        // Written for true and false, because a material keeps its keywords: otherwise the shader
        // would go on using the history after it became unusable.
        material.SetKeyword(HasHistory, hasHistory);
    }
}
