using Engine;

namespace NimbraRenderer;

/// <summary>What every pass reads that lights objects: the shadows of all lamps and the light of the sky, in frames that have them.</summary>
public static class LitInputs
{
    const string UseSkylight = "_USE_SKYLIGHT";
    const string TintedSun = "_TRANSPARENT_SHADOWS";
    const string TintedLamps = "_TRANSPARENT_LAMP_SHADOWS";

    static readonly int skylight = Shader.PropertyToID("SkylightCaptureReflection");
    static readonly int skyIrradiance = Shader.PropertyToID("SkyIrradianceEnvironmentMap");
    static readonly int lampsOfCells = Shader.PropertyToID(RTNameConst.NumCulledLightsGrid);
    static readonly int culledLamps = Shader.PropertyToID(RTNameConst.CulledLightDataGrid);

    /// <param name="areTinted">The light behind glass has the glass's colour: not for the glass itself.</param>
    public static void DeclareShadows(PassSetUpContext ctx, bool areTinted = true)
    {
        ReadFrom(ctx, RenderPassNameConst.MainLightCSMPass, RTNameConst.MainLightShadowMap, InputIDConst.MainShadowMap);
        ReadFrom(
            ctx,
            RenderPassNameConst.AdditionalLightShadowPass,
            RTNameConst.AdditionalLightShadowMap,
            InputIDConst.AdditionalLightShadowmap
        );
        if (areTinted)
            ReadFrom(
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
    /// The lamps that reach into each part of the view, for what has no list of its own: see content/shaders/include/LightGrid.glsl. False in
    /// frames that don't have them.
    /// </summary>
    public static bool DeclareLightGrid(PassSetUpContext ctx)
    {
        if (!ctx.graph.HasRenderPass(RenderFeatureComputeLightGrid.PassName))
            return false;
        ctx.pass.InputBuffer(RTNameConst.NumCulledLightsGrid, lampsOfCells);
        ctx.pass.InputBuffer(RTNameConst.CulledLightDataGrid, culledLamps);
        return true;
    }

    public static void SetSkylightKeyword(PassRenderContext ctx) => ctx.cmd.SetKeyword(UseSkylight, HasSkylight(ctx.graph));

    /// <inheritdoc cref="DeclareShadows"/>
    public static void SetTintKeyword(PassRenderContext ctx, bool areTinted = true)
    {
        RenderFeatureTransparentShadowColor.Type? tinted =
            areTinted && ctx.graph.HasRenderPass(RenderPassNameConst.TransparentShadowColorPass)
                ? ctx.graph.GetActiveRenderFeature<RenderFeatureTransparentShadowColor>()?.m_LightType
                : null;
        ctx.cmd.SetKeyword(TintedSun, tinted == RenderFeatureTransparentShadowColor.Type.Directional);
        ctx.cmd.SetKeyword(TintedLamps, tinted == RenderFeatureTransparentShadowColor.Type.Spot);
    }

    /// <summary>Reads what another pass makes, in frames that have that pass.</summary>
    public static void ReadFrom(PassSetUpContext ctx, string pass, string texture, int property)
    {
        if (ctx.graph.HasRenderPass(pass))
            ctx.pass.InputTexture(texture, property);
    }

    static bool HasSkylight(NBRPRenderGraph graph) =>
        graph.GetActiveRenderFeature<RenderFeatureSkyAtmosphere>() is { CapturesSkylight: true };
}
