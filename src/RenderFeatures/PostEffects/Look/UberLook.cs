using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The common parts of the passes that apply the final post effects with the shader PostEffects/Uber. All parameters are set in
/// each frame, so disabled effects leave no values behind.
/// </summary>
static class UberLook
{
    const string SmoothEdges = "_SMOOTH_EDGES";
    const string Vignetting = "_VIGNETTE";
    const string Lut = "_COLOR_LUT";
    const string UserLut = "_USER_LUT";
    const int CombinedLutSize = 32;

    public static void DeclareInputs(PassSetUpContext ctx)
    {
        if (HasBloom(ctx.graph))
            ctx.pass.InputTexture(RTNameConst.BloomOutput, InputIDConst.BloomTexture);
        if (LutSizeOf(ctx.graph) > 0)
            ctx.pass.InputTexture(
                RenderFeatureCombineLut.IsUsed(ctx.graph) ? RTNameConst.CombineLUT : RTNameConst.ColorGrading,
                InputIDConst.InternalLut
            );
    }

    /// <param name="userLut">An additional color lookup table for display colors, or null.</param>
    /// <param name="isForDisplay">Whether the output is the camera's target.</param>
    public static void Write(PassRenderContext ctx, Material material, Texture2D? userLut, bool isForDisplay)
    {
        VolumeStack volumes = VolumeManager.stack;
        CameraData camera = ctx.graph.FrameData.cameraData;
        SetLens(material, volumes, camera.aspectRatio);
        SetBloom(material, volumes.GetComponent<Bloom>(), HasBloom(ctx.graph), camera.aspectRatio);
        SetGrading(material, volumes, ctx.graph, userLut);
        material.SetKeyword(SmoothEdges, SmoothsEdges(ctx.graph));
        float brightness = BrightnessData.brightness;
        bool isBrightnessChosen = MathF.Abs(brightness - 1f) >= 0.01f;
        material.SetKeyword(NBRPShaderKeywords.BRIGHTNESS, isBrightnessChosen);
        material.SetFloat(ShaderPropertyID._Brightness, isBrightnessChosen ? brightness : 1f);
        material.SetKeyword(NBRPShaderKeywords.LinearToSRGBConversion, isForDisplay && camera.needConvertBackBuffer);
        // Formats with more bits need no dithering, and the noise would stay in the texture.
        material.SetKeyword(
            NBRPShaderKeywords.Dithering,
            (camera.targetTexture ?? Device.Screen).graphicsFormat.BlockSize() <= 4
        );
    }

    /// <summary>Returns whether edges are smoothed here, because no antialiasing feature is active.</summary>
    public static bool SmoothsEdges(NBRPRenderGraph graph) =>
        VolumeManager.stack.GetComponent<EdgeSmoothing>().IsActive()
        && !graph.HasActiveRenderFeature<RenderFeatureTAA>()
        && !graph.HasActiveRenderFeature<RenderFeatureSMAA>();

    /// <summary>Returns the edge length of the color lookup table, or 0 if there is none.</summary>
    static int LutSizeOf(NBRPRenderGraph graph) =>
        RenderFeatureCombineLut.IsUsed(graph) ? CombinedLutSize
        : graph.HasRenderPass(RenderPassNameConst.ColorGradingPass)
            ? graph.GetActiveRenderFeature<RenderFeatureColorGrading>()!.m_LutSize
        : 0;

    static bool HasBloom(NBRPRenderGraph graph) =>
        graph.HasActiveRenderFeature<RenderFeatureBloom>()
        || graph.HasActiveRenderFeature<RenderFeatureDualKawaseBloom>()
        || graph.HasActiveRenderFeature<RenderFeatureEnhancedBloom>();

    static void SetLens(Material material, VolumeStack volumes, float aspect)
    {
        Vignette vignette = volumes.GetComponent<Vignette>();
        Color color = vignette.color.value;
        Vector2 center = vignette.center.value;
        material.SetKeyword(Vignetting, vignette.IsActive());
        material.SetVector(
            ShaderPropertyID._Vignette_Params1,
            new(color.r, color.g, color.b, vignette.rounded.value ? aspect : 1f)
        );
        material.SetVector(
            ShaderPropertyID._Vignette_Params2,
            new(center.x, center.y, vignette.intensity.value * 3f, vignette.smoothness.value * 5f)
        );
        ChromaticAberration fringes = volumes.GetComponent<ChromaticAberration>();
        material.SetKeyword(NBRPShaderKeywords.ChromaticAberration, fringes.IsActive());
        material.SetFloat(ShaderPropertyID._Chroma_Params, fringes.intensity.value * 0.05f);
    }

    static void SetBloom(Material material, Bloom bloom, bool isThere, float aspect)
    {
        bool isFine = bloom.highQualityFiltering.value;
        bool hasDirt = bloom.dirtIntensity.value > 0f;
        material.SetKeyword(NBRPShaderKeywords.BloomHQDirt, isThere && isFine && hasDirt);
        material.SetKeyword(NBRPShaderKeywords.BloomHQ, isThere && isFine && !hasDirt);
        material.SetKeyword(NBRPShaderKeywords.BloomLQDirt, isThere && !isFine && hasDirt);
        material.SetKeyword(NBRPShaderKeywords.BloomLQ, isThere && !isFine && !hasDirt);
        if (!isThere)
            return;
        material.SetVector(ShaderPropertyID._Bloom_Params, BloomParameters(bloom));
        material.SetFloat(ShaderPropertyID._Bloom_RGBM, 0f);
        if (!hasDirt)
            return;
        Texture dirt = bloom.dirtTexture.value is { } own && own.Exists() ? own : Texture2D.blackTexture;
        material.SetTexture(ShaderPropertyID._LensDirt_Texture, dirt);
        material.SetVector(ShaderPropertyID._LensDirt_Params, DirtPlace((float)dirt.width / dirt.height, aspect));
        material.SetFloat(ShaderPropertyID._LensDirt_Intensity, bloom.dirtIntensity.value);
    }

    /// <summary>Returns the bloom intensity and the tint at full brightness. The enhanced bloom already contains both.</summary>
    internal static Vector4 BloomParameters(Bloom bloom)
    {
        if (BloomSettings.Mode == BloomMode.EnhancedBloom)
            return Vector4.one;
        Color tint = bloom.tint.value;
        float luminance = GradingMath.Luminance(new(tint.r, tint.g, tint.b));
        tint = luminance > 0f ? tint * (1f / luminance) : Color.white;
        return new(bloom.intensity.value, tint.r, tint.g, tint.b);
    }

    /// <summary>
    /// Returns the scale and offset that show the center of the dirt texture on the entire frame without distortion.
    /// </summary>
    internal static Vector4 DirtPlace(float dirt, float camera) =>
        camera < dirt ? new(camera / dirt, 1f, (1f - camera / dirt) * 0.5f, 0f)
        : camera > dirt ? new(1f, dirt / camera, 0f, (1f - dirt / camera) * 0.5f)
        : new(1f, 1f, 0f, 0f);

    static void SetGrading(Material material, VolumeStack volumes, NBRPRenderGraph graph, Texture2D? userLut)
    {
        int table = LutSizeOf(graph);
        // Until the shader variant without a lookup table is ready, the previous table is still used.
        int size = table > 0 ? table : graph.GetActiveRenderFeature<RenderFeatureColorGrading>()?.m_LutSize ?? CombinedLutSize;
        float exposure = MathF.Pow(2f, volumes.GetComponent<ColorAdjustments>().postExposure.value);
        material.SetVector(ShaderPropertyID._Lut_Params, new(1f / (size * size), 1f / size, size - 1f, exposure));
        bool isHdr = RenderFeatureCombineLut.IsUsed(graph) || graph.Config.m_GradingMode == ColorGradingMode.HighDynamicRange;
        material.SetKeyword(Lut, table > 0);
        material.SetKeyword(NBRPShaderKeywords.HDRGrading, isHdr);
        // HDR lookup tables already include the tone mapping curve.
        if (!isHdr)
        {
            GradingValues.WriteTones(material, volumes);
            GradingValues.WriteShapedTones(material, volumes.GetComponent<TonemappingExt>());
        }
        material.SetKeyword(UserLut, userLut.Exists());
        if (userLut.Exists())
            material.SetTexture(ShaderPropertyID._UserLut, userLut);
    }
}
