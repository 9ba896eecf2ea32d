/*
 * Draws the last full-screen pass over the scene's picture, after writing the volume settings into
 * its material. SetUp declares the textures and leaves in Data what Render needs: both proxies,
 * the size of the table and whether it is the combined one. Render then calls SetLens, SetBloom
 * and SetGrading, sets edge smoothing, brightness and output conversion itself, and blits. The
 * material keeps its state between frames, so every keyword is set on or off each time; a value
 * may stay old only while its keyword is off.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Gives the finished picture of the scene its look, in one go: glow, vignette, colour fringes, exposure, grading with its tone
/// curve, brightness. What it ends with has no steps in it that the eye could see. Where no other effect smooths the edges, it
/// does that too.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureUberPostEffect : INBRPRenderFeaturePostEffect
{
    const string Output = "PostEffectOutput";
    const string SmoothEdges = "_SMOOTH_EDGES";
    const string Vignetting = "_VIGNETTE";
    const string Lut = "_COLOR_LUT";
    const string UserLut = "_USER_LUT";
    /// <summary>
    /// Edge assumed for the combined table, which is not asked for its size. SetGrading derives its
    /// steps from this number, so it has to equal the real edge.
    /// </summary>
    const int CombinedLutSize = 32;

    /// <summary>
    /// Made once in the constructor, so that AddRenderPasses does not allocate a new delegate on
    /// each call.
    /// </summary>
    readonly RenderFunc<Data> render;

    /// <summary>Draws "_SourceTex" with its first pass.</summary>
    public Material? m_Mat;

    /// <summary>A second table of colours, for the picture as it is seen: as many squares in a row as it is high.</summary>
    public Texture2D? m_Lut;

    public RenderFeatureUberPostEffect() => render = Render;

    public Material? UberMaterial => m_Mat;
    public Texture2D? UberLutTex => m_Lut;

    /// <summary>The brightness that the player has chosen, for all cameras.</summary>
    public float brightness
    {
        get => BrightnessData.brightness;
        set => BrightnessData.SetBrightness(value);
    }

    /// <summary>
    /// Render uses m_Mat without a check, so a missing material has to switch the feature off here.
    /// </summary>
    public override bool IsActive(NBRPRenderGraph graph) => base.IsActive(graph) && m_Mat.Exists();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(RenderPassNameConst.UberPostPass, (int)PostEffectInjectPoint.RenderUberCombine, SetUp, render);

    static void SetUp(PassSetUpContext ctx, ref Data data)
    {
        if (HasBloom(ctx.graph))
            ctx.pass.InputTexture(RTNameConst.BloomOutput, InputIDConst.BloomTexture);
        // The combined table goes first and counts as 32; otherwise the size comes from the
        // grading feature, whose pass is in the graph only while it is active. With neither,
        // LutSize is not assigned and has to arrive as 0, so that no table is declared below.
        if (RenderFeatureCombineLut.IsUsed(ctx.graph))
            data.LutSize = CombinedLutSize;
        else if (ctx.graph.HasRenderPass(RenderPassNameConst.ColorGradingPass))
            data.LutSize = ctx.graph.GetActiveRenderFeature<RenderFeatureColorGrading>()!.m_LutSize;
        data.IsCombined = RenderFeatureCombineLut.IsUsed(ctx.graph);
        if (data.LutSize > 0)
            ctx.pass.InputTexture(data.IsCombined ? RTNameConst.CombineLUT : RTNameConst.ColorGrading, InputIDConst.InternalLut);
        data.Input = ctx.pass.InputTexture(RTNameConst.PrePassOut, InputIDConst.SourceTexture);
        data.Output = ctx.pass.OutputTexture(ctx.graph.CreateOutputOfEffect(Output, ctx.pass));
    }

    void Render(PassRenderContext ctx, ref Data data)
    {
        Material material = m_Mat!;
        VolumeStack volumes = VolumeManager.stack;
        CameraData camera = ctx.graph.FrameData.cameraData;
        // The graph chooses the target in SetUp, so only its name tells whether this pass draws to
        // the display or to a texture in between. Only the display gets the sRGB conversion.
        bool isForDisplay = data.Output.Name == RTNameConst.BackBuffer;
        SetLens(material, volumes, camera.aspectRatio);
        SetBloom(material, volumes.GetComponent<Bloom>(), HasBloom(ctx.graph), camera.aspectRatio);
        SetGrading(material, volumes, ctx.graph.Config, data);
        material.SetKeyword(
            SmoothEdges,
            volumes.GetComponent<EdgeSmoothing>().IsActive()
                && !ctx.graph.HasActiveRenderFeature<RenderFeatureTAA>()
                && !ctx.graph.HasActiveRenderFeature<RenderFeatureSMAA>()
        );
        // Differences below 0.01 count as none: 1.005 leaves the keyword off and sends exactly 1,
        // while 0.95 switches it on.
        bool isBrightnessChosen = MathF.Abs(brightness - 1f) >= 0.01f;
        material.SetKeyword(NBRPShaderKeywords.BRIGHTNESS, isBrightnessChosen);
        material.SetFloat(ShaderPropertyID._Brightness, isBrightnessChosen ? brightness : 1f);
        material.SetKeyword(NBRPShaderKeywords.LinearToSRGBConversion, isForDisplay && camera.needConvertBackBuffer);
        // Another display range needs no help, and would keep the noise.
        material.SetKeyword(
            NBRPShaderKeywords.Dithering,
            (camera.targetTexture ?? Device.Screen).graphicsFormat.BlockSize() <= 4
        );
        ctx.pass.DoFullScreenBlit(ctx, material, 0, data.Output, data.Input);
    }

    /// <summary>
    /// SetUp and Render both ask here, so the bloom texture is declared exactly when a bloom
    /// keyword can be on.
    /// </summary>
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
        // The fourth number is the camera's aspect for a round vignette, such as 2 for a picture
        // of 2:1, and 1 for one that follows the shape of the picture.
        material.SetVector(
            ShaderPropertyID._Vignette_Params1,
            new(color.r, color.g, color.b, vignette.rounded.value ? aspect : 1f)
        );
        // The settings are scaled to the range of the shader: intensity 0.5 and smoothness 0.2
        // become 1.5 and 1.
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
        // Quality and dirt choose one of four keywords, and without bloom all are off. Low quality
        // with a dirt intensity of 0.5 gives BloomLQDirt alone.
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
        // An intensity above 0 does not promise a texture. Black stands in for a missing one, and
        // gives the lines below a width and height to read.
        Texture dirt = bloom.dirtTexture.value is { } own && own.Exists() ? own : Texture2D.blackTexture;
        material.SetTexture(ShaderPropertyID._LensDirt_Texture, dirt);
        // The cast prevents a division of whole numbers. Dirt of 2:1 on a square picture gives
        // scale (0.5, 1) and offset (0.25, 0), so its middle half is shown.
        material.SetVector(ShaderPropertyID._LensDirt_Params, DirtPlace((float)dirt.width / dirt.height, aspect));
        material.SetFloat(ShaderPropertyID._LensDirt_Intensity, bloom.dirtIntensity.value);
    }

    /// <summary>The strength, and the tint at full brightness. The enhanced bloom has both in it already.</summary>
    internal static Vector4 BloomParameters(Bloom bloom)
    {
        if (bloom.mode.value == BloomMode.EnhancedBloom)
            return Vector4.one;
        Color tint = bloom.tint.value;
        float luminance = GradingMath.Luminance(new(tint.r, tint.g, tint.b));
        // Dividing by the luminance keeps the hue but not the darkness of the tint, so that only
        // the intensity sets the strength. Black has no hue and would divide by 0, so white is
        // used.
        tint = luminance > 0f ? tint * (1f / luminance) : Color.white;
        return new(bloom.intensity.value, tint.r, tint.g, tint.b);
    }

    /// <summary>Scale and offset that show the middle of the dirt, undistorted, over the whole picture.</summary>
    internal static Vector4 DirtPlace(float dirt, float camera) =>
        camera < dirt ? new(camera / dirt, 1f, (1f - camera / dirt) * 0.5f, 0f)
        : camera > dirt ? new(1f, dirt / camera, 0f, (1f - dirt / camera) * 0.5f)
        : new(1f, 1f, 0f, 0f);

    void SetGrading(Material material, VolumeStack volumes, NBRPRenderConfig config, in Data data)
    {
        // Without a table the size is 0, and the lower limit keeps the divisions below finite. The
        // vector is needed even then, because its last number is the exposure.
        int size = Math.Max(data.LutSize, 2);
        float exposure = MathF.Pow(2f, volumes.GetComponent<ColorAdjustments>().postExposure.value);
        // A size of 32 gives 1/1024, 1/32 and 31, the steps of a strip of 32 squares. A
        // postExposure of 1 doubles the light, 0 leaves it and -1 halves it.
        material.SetVector(ShaderPropertyID._Lut_Params, new(1f / (size * size), 1f / size, size - 1f, exposure));
        bool isHdr = data.IsCombined || config.m_GradingMode == ColorGradingMode.HighDynamicRange;
        material.SetKeyword(Lut, data.LutSize > 0);
        material.SetKeyword(NBRPShaderKeywords.HDRGrading, isHdr);
        // Tables for all light have the curve in them.
        TonemappingMode curve = isHdr ? TonemappingMode.None : volumes.GetComponent<Tonemapping>().mode.value;
        // At most one of the three is on. None, as well as a mode not named here, switches them
        // all off.
        material.SetKeyword(NBRPShaderKeywords.TonemapACES, curve == TonemappingMode.ACES);
        material.SetKeyword(NBRPShaderKeywords.TonemapNeutral, curve == TonemappingMode.Neutral);
        material.SetKeyword(NBRPShaderKeywords.TonemapMarmosetHejl, curve == TonemappingMode.PreACES);
        material.SetKeyword(UserLut, m_Lut.Exists());
        if (m_Lut.Exists())
            material.SetTexture(ShaderPropertyID._UserLut, m_Lut);
    }

    /// <summary>
    /// Filled by SetUp and read by Render, so both work from the same choice of table.
    /// </summary>
    struct Data
    {
        public ResourceProxy Input;
        public ResourceProxy Output;

        /// <summary>The edge of the table of colours; 0 when there is none.</summary>
        public int LutSize;
        /// <summary>
        /// Picks the name of the table in SetUp, and in SetGrading forces the HDR path whatever the
        /// config says.
        /// </summary>
        public bool IsCombined;
    }
}
