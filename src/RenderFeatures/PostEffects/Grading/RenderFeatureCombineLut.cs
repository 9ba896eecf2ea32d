/*
 * Bakes the grading settings of the CombineLUT volume component into a texture that is kept
 * between frames. SetUp requests the texture with a hash of its inputs and receives IsNew, which
 * travels through Data to Render; Render draws only if the texture is new. SetMaterialProperties
 * copies the volume values to the material just before that draw. While this feature is active,
 * RenderFeatureColorGrading adds no pass, because it asks IsUsed first.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Creates the color lookup table of <see cref="CombineLUT"/>, which replaces the one of <see cref="RenderFeatureColorGrading"/>.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureCombineLut : INBRPRenderFeaturePostEffect
{
    const string PassName = "CombineLUT";
    const string HdrDisplay = "HDR_DISPLAY";
    const string SkipTemperature = "SKIP_TEMPERATURE";
    /// <summary>
    /// The table has 32 steps per channel and is stored as a strip of 32 slices with 32 x 32
    /// texels, hence 1024 x 32 in SetUp.
    /// </summary>
    const int LutSize = 32;

    readonly RenderFunc<Data> render;

    /// <summary>The material whose first pass creates the lookup table.</summary>
    public Material? m_mat;

    /// <summary>
    /// Converting an instance method to a delegate allocates an object, so this is done once
    /// instead of in each frame.
    /// </summary>
    public RenderFeatureCombineLut() => render = Render;

    static CombineLUT Settings => VolumeManager.stack.GetComponent<CombineLUT>();

    /// <summary>Returns whether the frame uses the lookup table of this feature.</summary>
    internal static bool IsUsed(NBRPRenderGraph graph) => graph.HasActiveRenderFeature<RenderFeatureCombineLut>();

    /// <summary>
    /// Returns whether the table is used. Only the volumes determine this; <see cref="INBRPRenderFeature.Enable"/> has no effect.
    /// </summary>
    public override bool IsActive(NBRPRenderGraph graph) => Settings.IsActive() && m_mat.Exists();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(PassName, (int)PostEffectInjectPoint.RenderCombineLut, SetUp, render);

    static void SetUp(PassSetUpContext ctx, ref Data data)
    {
        // The hash identifies the contents of the table. A new setting that influences Render must
        // become part of it, or a stored table would stay in use with old values. The HDR display
        // flag is not a volume setting, so it is combined separately.
        data.Lut = ctx.graph.CreatePersistentTexture(
            RTNameConst.CombineLUT,
            new(LutSize * LutSize, LutSize) { colorFormat = GraphicsFormat.B10G11R11_UFloat },
            out data.IsNew,
            HashCode.Combine(Settings.GetValueHash(), ctx.graph.Config.m_HdrDisplay)
        );
        ctx.pass.OutputTexture(data.Lut);
    }

    void Render(PassRenderContext ctx, ref Data data)
    {
        // The stored table already matches the settings. isPassRendered also stays untouched in
        // this case.
        if (!data.IsNew)
            return;
        SetMaterialProperties(m_mat!, Settings);
        m_mat!.SetKeyword(HdrDisplay, ctx.graph.Config.m_HdrDisplay);
        ctx.pass.DoFullScreenBlit(ctx, m_mat, 0, data.Lut, ctx.pass.GetParam());
        ctx.graph.FrameData.isPassRendered[(int)PostEffectInjectPoint.RenderCombineLut] = true;
    }

    static void SetMaterialProperties(Material material, CombineLUT lut)
    {
        // Both conditions are necessary: at 6500 with a tint of 0.1, the keyword stays off. The
        // tolerance absorbs rounding errors of blended values.
        bool isDaylight = Mathf.Approximately(lut.Temp.value, 6500f) && Mathf.Approximately(lut.Tint.value, 0f);
        material.SetKeyword(SkipTemperature, isDaylight);
        material.SetInt("bIsTemperatureWhiteBalance", lut.temperatureType.value == TemperatureType.WhiteBalance ? 1 : 0);
        material.SetFloat("WhiteTemp", lut.Temp.value);
        material.SetFloat("WhiteTint", lut.Tint.value);

        SetRangeProperties(material, "", lut.Saturation, lut.Contrast, lut.Gamma, lut.Gain, lut.Offset);
        SetRangeProperties(
            material,
            "Shadows",
            lut.SaturationShadows,
            lut.ContrastShadows,
            lut.GammaShadows,
            lut.GainShadows,
            lut.OffsetShadows
        );
        SetRangeProperties(
            material,
            "Midtones",
            lut.SaturationMidtones,
            lut.ContrastMidtones,
            lut.GammaMidtones,
            lut.GainMidtones,
            lut.OffsetMidtones
        );
        SetRangeProperties(
            material,
            "Highlights",
            lut.SaturationHighlights,
            lut.ContrastHighlights,
            lut.GammaHighlights,
            lut.GainHighlights,
            lut.OffsetHighlights
        );
        material.SetFloat("ColorCorrectionShadowsMax", lut.ShadowsMax.value);
        material.SetFloat("ColorCorrectionHighlightsMin", lut.HighlightsMin.value);
        material.SetFloat("ColorCorrectionHighlightsMax", lut.HighlightsMax.value);
        material.SetFloat("BlueCorrection", lut.BlueCorrection.value);
        material.SetFloat("ExpandGamut", lut.ExpandGamut.value);
        material.SetFloat("ToneCurveAmount", lut.ToneCurveAmount.value);
        material.SetFloat("FilmSlope", lut.Slope.value);
        material.SetFloat("FilmToe", lut.Toe.value);
        material.SetFloat("FilmShoulder", lut.Shoulder.value);
        material.SetFloat("FilmBlackClip", lut.BlackClip.value);
        material.SetFloat("FilmWhiteClip", lut.WhiteClip.value);
    }

    /// <summary>
    /// Appends the range to each property name, so "Shadows" sets ColorSaturationShadows.
    /// </summary>
    static void SetRangeProperties(
        Material material,
        string range,
        ColorParameter saturation,
        ColorParameter contrast,
        ColorParameter gamma,
        ColorParameter gain,
        ColorParameter offset
    )
    {
        // Doubling puts the neutral value in the middle of the color range: 0.5 becomes the factor
        // 1, and 0.75 becomes 1.5.
        material.SetVector("ColorSaturation" + range, saturation.value * 2f);
        material.SetVector("ColorContrast" + range, contrast.value * 2f);
        material.SetVector("ColorGamma" + range, gamma.value * 2f);
        material.SetVector("ColorGain" + range, gain.value * 2f);
        // Offsets are added instead of multiplied, so their neutral value is 0: 0.5 becomes 0, and
        // 0.25 becomes -0.5. This includes alpha, because Color.white has an alpha of 1.
        material.SetVector("ColorOffset" + range, offset.value * 2f - Color.white);
    }

    struct Data
    {
        public ResourceProxy Lut;
        public bool IsNew;
    }
}
