using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The common parts of the passes that apply the final post effects with the shader PostEffects/Uber. All parameters are set in
/// each frame, so disabled effects leave no values behind.
/// </summary>
static class UberPostParameters
{
    const string SmoothEdges = "_SMOOTH_EDGES";
    const string Vignette = "_VIGNETTE";
    const string Lut = "_COLOR_LUT";
    const string UserLut = "_USER_LUT";
    const int CombinedLutSize = 32;

    public static void DeclareInputs(PassSetUpContext ctx)
    {
        if (HasBloom(ctx.graph))
            ctx.pass.InputTexture(RTNameConst.BloomOutput, InputIDConst.BloomTexture);
        if (GetLutSize(ctx.graph) > 0)
            ctx.pass.InputTexture(
                RenderFeatureCombineLut.IsUsed(ctx.graph) ? RTNameConst.CombineLUT : RTNameConst.ColorGrading,
                InputIDConst.InternalLut
            );
    }

    /// <param name="userLut">An additional color lookup table for display colors, or null.</param>
    /// <param name="isForDisplay">Whether the output is the camera's target.</param>
    public static void SetMaterialProperties(PassRenderContext ctx, Material material, Texture2D? userLut, bool isForDisplay)
    {
        VolumeStack volumes = VolumeManager.stack;
        CameraData camera = ctx.graph.FrameData.cameraData;
        SetLens(material, volumes, camera.aspectRatio);
        SetBloom(material, volumes.GetComponent<Bloom>(), HasBloom(ctx.graph), camera.aspectRatio);
        SetGrading(material, volumes, ctx.graph, userLut);
        material.SetKeyword(SmoothEdges, SmoothsEdges(ctx.graph));
        float brightness = BrightnessData.brightness;
        bool isBrightnessChanged = MathF.Abs(brightness - 1f) >= 0.01f;
        material.SetKeyword(NBRPShaderKeywords.BRIGHTNESS, isBrightnessChanged);
        material.SetFloat(ShaderPropertyID._Brightness, isBrightnessChanged ? brightness : 1f);
        material.SetKeyword(NBRPShaderKeywords.LinearToSRGBConversion, isForDisplay && camera.needConvertBackBuffer);
        // Formats with more bits need no dithering, and the noise would stay in the texture.
        material.SetKeyword(
            NBRPShaderKeywords.Dithering,
            (camera.targetTexture ?? Device.Screen).graphicsFormat.GetBlockSize() <= 4
        );
    }

    /// <summary>Returns whether edges are smoothed here, because no antialiasing feature is active.</summary>
    public static bool SmoothsEdges(NBRPRenderGraph graph) =>
        VolumeManager.stack.GetComponent<EdgeSmoothing>().IsActive()
        && !graph.HasActiveRenderFeature<RenderFeatureTAA>()
        && !graph.HasActiveRenderFeature<RenderFeatureSMAA>();

    /// <summary>Returns the edge length of the color lookup table, or 0 if there is none.</summary>
    static int GetLutSize(NBRPRenderGraph graph) =>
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
        material.SetKeyword(Vignette, vignette.IsActive());
        material.SetVector(
            ShaderPropertyID._Vignette_Params1,
            new(color.r, color.g, color.b, vignette.rounded.value ? aspect : 1f)
        );
        material.SetVector(
            ShaderPropertyID._Vignette_Params2,
            new(center.x, center.y, vignette.intensity.value * 3f, vignette.smoothness.value * 5f)
        );
        ChromaticAberration aberration = volumes.GetComponent<ChromaticAberration>();
        material.SetKeyword(NBRPShaderKeywords.ChromaticAberration, aberration.IsActive());
        material.SetFloat(ShaderPropertyID._Chroma_Params, aberration.intensity.value * 0.05f);
    }

    static void SetBloom(Material material, Bloom bloom, bool hasBloom, float aspect)
    {
        bool isHighQuality = bloom.highQualityFiltering.value;
        bool hasDirt = bloom.dirtIntensity.value > 0f;
        material.SetKeyword(NBRPShaderKeywords.BloomHQDirt, hasBloom && isHighQuality && hasDirt);
        material.SetKeyword(NBRPShaderKeywords.BloomHQ, hasBloom && isHighQuality && !hasDirt);
        material.SetKeyword(NBRPShaderKeywords.BloomLQDirt, hasBloom && !isHighQuality && hasDirt);
        material.SetKeyword(NBRPShaderKeywords.BloomLQ, hasBloom && !isHighQuality && !hasDirt);
        if (!hasBloom)
            return;
        material.SetVector(ShaderPropertyID._Bloom_Params, GetBloomParameters(bloom));
        material.SetFloat(ShaderPropertyID._Bloom_RGBM, 0f);
        if (!hasDirt)
            return;
        Texture dirt = bloom.dirtTexture.value is { } dirtTexture && dirtTexture.Exists() ? dirtTexture : Texture2D.blackTexture;
        material.SetTexture(ShaderPropertyID._LensDirt_Texture, dirt);
        material.SetVector(ShaderPropertyID._LensDirt_Params, GetDirtScaleOffset((float)dirt.width / dirt.height, aspect));
        material.SetFloat(ShaderPropertyID._LensDirt_Intensity, bloom.dirtIntensity.value);
    }

    /// <summary>
    /// Returns the bloom intensity (x) and the tint with a luminance of 1 (y, z and w). All components are 1 for the enhanced
    /// bloom, which already contains both.
    /// </summary>
    internal static Vector4 GetBloomParameters(Bloom bloom)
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
    internal static Vector4 GetDirtScaleOffset(float dirtAspect, float cameraAspect) =>
        cameraAspect < dirtAspect ? new(cameraAspect / dirtAspect, 1f, (1f - cameraAspect / dirtAspect) * 0.5f, 0f)
        : cameraAspect > dirtAspect ? new(1f, dirtAspect / cameraAspect, 0f, (1f - dirtAspect / cameraAspect) * 0.5f)
        : new(1f, 1f, 0f, 0f);

    static void SetGrading(Material material, VolumeStack volumes, NBRPRenderGraph graph, Texture2D? userLut)
    {
        int tableSize = GetLutSize(graph);
        // Until the shader variant without a lookup table is ready, the previous table is still used.
        int size =
            tableSize > 0 ? tableSize : graph.GetActiveRenderFeature<RenderFeatureColorGrading>()?.m_LutSize ?? CombinedLutSize;
        float exposure = MathF.Pow(2f, volumes.GetComponent<ColorAdjustments>().postExposure.value);
        material.SetVector(ShaderPropertyID._Lut_Params, new(1f / (size * size), 1f / size, size - 1f, exposure));
        bool isHdr = RenderFeatureCombineLut.IsUsed(graph) || graph.Config.m_GradingMode == ColorGradingMode.HighDynamicRange;
        material.SetKeyword(Lut, tableSize > 0);
        material.SetKeyword(NBRPShaderKeywords.HDRGrading, isHdr);
        // HDR lookup tables already include the tone mapping curve.
        if (!isHdr)
        {
            GradingParameters.SetTonemappingKeywords(material, volumes);
            GradingParameters.SetTonemappingCurve(material, volumes.GetComponent<TonemappingExt>());
        }
        material.SetKeyword(UserLut, userLut.Exists());
        if (userLut.Exists())
            material.SetTexture(ShaderPropertyID._UserLut, userLut);
    }
}
