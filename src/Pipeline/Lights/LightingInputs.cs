using Engine;

namespace NimbraRenderer;

/// <summary>
/// Declares the inputs that passes need for lighting objects: shadow maps and sky light. Inputs that a frame does not have are
/// skipped.
/// </summary>
public static class LightingInputs
{
    const string UseSkylight = "_USE_SKYLIGHT";
    const string TintedMainLight = "_TRANSPARENT_SHADOWS";
    const string TintedLocalLights = "_TRANSPARENT_LAMP_SHADOWS";

    static readonly int skylight = Shader.PropertyToID("SkylightCaptureReflection");
    static readonly int skyIrradiance = Shader.PropertyToID("SkyIrradianceEnvironmentMap");
    static readonly int culledLightCounts = Shader.PropertyToID(RTNameConst.NumCulledLightsGrid);
    static readonly int culledLightData = Shader.PropertyToID(RTNameConst.CulledLightDataGrid);

    /// <param name="areTinted">
    /// Whether light that passes through transparent objects takes on their color. Use false for drawing the transparent objects
    /// themselves.
    /// </param>
    public static void DeclareShadows(PassSetUpContext ctx, bool areTinted = true)
    {
        DeclareTexture(ctx, RenderPassNameConst.MainLightCSMPass, RTNameConst.MainLightShadowMap, InputIDConst.MainShadowMap);
        DeclareTexture(
            ctx,
            RenderPassNameConst.AdditionalLightShadowPass,
            RTNameConst.AdditionalLightShadowMap,
            InputIDConst.AdditionalLightShadowmap
        );
        if (areTinted)
            DeclareTexture(
                ctx,
                RenderPassNameConst.TransparentShadowColorPass,
                RTNameConst.MainLightTransparentShadowColor,
                InputIDConst.TransparentShadowColor
            );
    }

    public static void DeclareSkylight(PassSetUpContext ctx)
    {
        if (!HasSkylight(ctx.graph))
            return;
        ctx.pass.InputTexture(RTNameConst.SkylightCaptureReflection, skylight);
        ctx.pass.InputBuffer(RTNameConst.SkyIrradianceEnvironmentMap, skyIrradiance);
    }

    /// <summary>
    /// Declares the light grid, which lists the lights in each part of the view frustum, for effects without per-object light
    /// lists. Returns false if the frame has no light grid. See content/shaders/include/LightGrid.glsl.
    /// </summary>
    public static bool DeclareLightGrid(PassSetUpContext ctx)
    {
        if (!ctx.graph.HasRenderPass(RenderFeatureComputeLightGrid.PassName))
            return false;
        ctx.pass.InputBuffer(RTNameConst.NumCulledLightsGrid, culledLightCounts);
        ctx.pass.InputBuffer(RTNameConst.CulledLightDataGrid, culledLightData);
        return true;
    }

    public static void SetSkylightKeyword(PassRenderContext ctx) => ctx.cmd.SetKeyword(UseSkylight, HasSkylight(ctx.graph));

    /// <inheritdoc cref="DeclareShadows"/>
    public static void SetTintKeyword(PassRenderContext ctx, bool areTinted = true)
    {
        RenderFeatureTransparentShadowColor.Type? tintedType =
            areTinted && ctx.graph.HasRenderPass(RenderPassNameConst.TransparentShadowColorPass)
                ? ctx.graph.GetActiveRenderFeature<RenderFeatureTransparentShadowColor>()?.m_LightType
                : null;
        ctx.cmd.SetKeyword(TintedMainLight, tintedType == RenderFeatureTransparentShadowColor.Type.Directional);
        ctx.cmd.SetKeyword(TintedLocalLights, tintedType == RenderFeatureTransparentShadowColor.Type.Spot);
    }

    /// <summary>Declares a texture as an input if the frame has the pass that creates it.</summary>
    public static void DeclareTexture(PassSetUpContext ctx, string pass, string texture, int property)
    {
        if (ctx.graph.HasRenderPass(pass))
            ctx.pass.InputTexture(texture, property);
    }

    static bool HasSkylight(NBRPRenderGraph graph) =>
        graph.GetActiveRenderFeature<RenderFeatureSkyAtmosphere>() is { CapturesSkylight: true };
}
