/*
 * Translates the grading components of a volume stack to shader parameters and hashes the same
 * settings, so that a change can be detected. SetGrading writes the grading itself and
 * SetTonemappingKeywords selects a fixed tone curve; GetHash covers both,
 * GetHashWithoutTonemapping only the first. SetTonemappingCurve serves the adjustable curves,
 * which bypass the table. The class keeps no state: everything is read from the arguments and
 * written to the material. A new setting that affects the table must be added to the hash as well
 * as to the method that writes it.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Converts the settings of all grading components to the parameters of the shader that creates the color lookup table.
/// </summary>
static class GradingParameters
{
    /// <summary>
    /// Returns a hash of the settings that affect the lookup table. Exposure is excluded, because it is applied before the table.
    /// </summary>
    public static int GetHash(VolumeStack volumes) =>
        HashCode.Combine(
            GetHashWithoutTonemapping(volumes),
            volumes.GetComponent<Tonemapping>().mode.value,
            volumes.GetComponent<TonemappingExt>().mode.value
        );

    /// <summary>
    /// ColorAdjustments is hashed field by field to leave out postExposure; the other components
    /// are hashed whole. The inner call also keeps the argument count down: HashCode.Combine
    /// accepts at most eight, and four fields plus six components would be ten. Its seed is random
    /// for each process, so the result must not be saved or compared between runs.
    /// </summary>
    public static int GetHashWithoutTonemapping(VolumeStack volumes)
    {
        ColorAdjustments colors = volumes.GetComponent<ColorAdjustments>();
        return HashCode.Combine(
            HashCode.Combine(colors.contrast.value, colors.colorFilter.value, colors.hueShift.value, colors.saturation.value),
            volumes.GetComponent<WhiteBalance>().GetValueHash(),
            volumes.GetComponent<ChannelMixer>().GetValueHash(),
            volumes.GetComponent<LiftGammaGain>().GetValueHash(),
            volumes.GetComponent<ShadowsMidtonesHighlights>().GetValueHash(),
            volumes.GetComponent<SplitToning>().GetValueHash(),
            volumes.GetComponent<ColorCurves>().GetValueHash()
        );
    }

    /// <summary>
    /// No component is asked whether it is active. Neutral settings are written like all others, so
    /// the material keeps no values from an earlier call.
    /// </summary>
    public static void SetGrading(Material material, VolumeStack volumes, int size)
    {
        // For a size of 32 this is (32, 0.000488, 0.015625, 1.0323). The middle values are half a
        // texel of a strip that is size * size wide and size high. Subtracting 0.015625 and
        // multiplying by 32/31 maps the first texel center to 0 and the last, 0.984375, to 1. The
        // size must be at least 2, because size - 1 is a divisor.
        material.SetVector(ShaderPropertyID._Lut_Params, new(size, 0.5f / (size * size), 0.5f / size, size / (size - 1f)));
        SetColorBalance(material, volumes.GetComponent<WhiteBalance>(), volumes.GetComponent<ColorAdjustments>());
        SetChannelMixer(material, volumes.GetComponent<ChannelMixer>());
        SetColorWheels(material, volumes);
        SetCurves(material, volumes.GetComponent<ColorCurves>());
    }

    /// <summary>Sets the keywords for the tone mapping curve.</summary>
    public static void SetTonemappingKeywords(Material material, VolumeStack volumes)
    {
        // Each keyword is set to true or false, so a curve chosen earlier is switched off again. A
        // curve offered by both components is enabled by either. NeutralAdvance and ReinhardLum
        // enable nothing here, because SetTonemappingCurve handles them.
        TonemappingMode mode = volumes.GetComponent<Tonemapping>().mode.value;
        TonemappingExtMode extendedMode = volumes.GetComponent<TonemappingExt>().mode.value;
        material.SetKeyword(
            NBRPShaderKeywords.TonemapACES,
            mode == TonemappingMode.ACES || extendedMode == TonemappingExtMode.ACES
        );
        material.SetKeyword(
            NBRPShaderKeywords.TonemapNeutral,
            mode == TonemappingMode.Neutral || extendedMode == TonemappingExtMode.Neutral
        );
        material.SetKeyword(
            NBRPShaderKeywords.TonemapMarmosetHejl,
            mode == TonemappingMode.PreACES || extendedMode == TonemappingExtMode.MarmosetHejl
        );
        material.SetKeyword(NBRPShaderKeywords.TonemapMarmosetAces, extendedMode == TonemappingExtMode.MarmosetACES);
    }

    /// <summary>Sets the parameters of the adjustable tone mapping curves. These are calculated without a lookup table.</summary>
    public static void SetTonemappingCurve(Material material, TonemappingExt tonemapping)
    {
        // Lower bound for the parameters that must stay above zero: a D of 0 is sent as 0.001,
        // while 0.2 is sent unchanged.
        const float MinValue = 0.001f;
        bool isNeutralAdvance = tonemapping.mode.value == TonemappingExtMode.NeutralAdvance;
        bool isReinhardLuminance = tonemapping.mode.value == TonemappingExtMode.ReinhardLum;
        // Both keywords are set for every mode, so they are cleared when another curve is chosen.
        // They can't both be on, because they test the same mode for different values.
        material.SetKeyword("_TONEMAP_SHAPED", isNeutralAdvance);
        material.SetKeyword("_TONEMAP_BRIGHTNESS", isReinhardLuminance);
        if (isNeutralAdvance)
        {
            material.SetFloat("m_A", tonemapping.A.value);
            material.SetFloat("m_B", tonemapping.B.value);
            material.SetFloat("m_C", tonemapping.C.value);
            material.SetFloat("m_D", MathF.Max(tonemapping.D.value, MinValue));
            material.SetFloat("m_E", tonemapping.E.value);
            material.SetFloat("m_F", MathF.Max(tonemapping.F.value, MinValue));
            material.SetFloat("m_WhiteLevel", MathF.Max(tonemapping.WhiteLevel.value, MinValue));
            material.SetFloat("m_WhiteClip", MathF.Max(tonemapping.WhiteClip.value, MinValue));
        }
        if (isReinhardLuminance)
            material.SetFloat("m_WhitePoint", MathF.Max(tonemapping.WhitePoint.value, MinValue));
    }

    static void SetColorBalance(Material material, WhiteBalance white, ColorAdjustments colors)
    {
        // Temperature and tint are merged into one set of coefficients, so the shader gets neither
        // of them directly.
        material.SetVector("_ColorBalance", GradingMath.ColorBalanceToLMSCoeffs(white.temperature.value, white.tint.value));
        material.SetVector("_ColorFilter", colors.colorFilter.value.linear);
        // Hue becomes a fraction of a full turn, and the other two become factors around 1. A hue
        // shift of 90, a saturation of -100 and a contrast of 50 give (0.25, 0, 1.5); the defaults
        // give (0, 1, 1).
        material.SetVector(
            "_HueSatCon",
            new(colors.hueShift.value / 360f, colors.saturation.value / 100f + 1f, colors.contrast.value / 100f + 1f, 0f)
        );
    }

    static void SetChannelMixer(Material material, ChannelMixer mixer)
    {
        // Each vector is the row of one output channel with its inputs in the order red, green,
        // blue. The defaults of red, 100, 0 and 0, become (1, 0, 0, 0).
        material.SetVector("_ChannelMixerRed", GetRow(mixer.redOutRedIn, mixer.redOutGreenIn, mixer.redOutBlueIn));
        material.SetVector("_ChannelMixerGreen", GetRow(mixer.greenOutRedIn, mixer.greenOutGreenIn, mixer.greenOutBlueIn));
        material.SetVector("_ChannelMixerBlue", GetRow(mixer.blueOutRedIn, mixer.blueOutGreenIn, mixer.blueOutBlueIn));

        static Vector4 GetRow(FloatParameter red, FloatParameter green, FloatParameter blue) =>
            new(red.value / 100f, green.value / 100f, blue.value / 100f, 0f);
    }

    static void SetColorWheels(Material material, VolumeStack volumes)
    {
        LiftGammaGain liftGammaGain = volumes.GetComponent<LiftGammaGain>();
        // The tuple is taken apart by position, so the order of the names must match the order in
        // which GradingMath returns the values.
        var (lift, gamma, gain) = GradingMath.PrepareLiftGammaGain(
            liftGammaGain.lift.value,
            liftGammaGain.gamma.value,
            liftGammaGain.gain.value
        );
        material.SetVector("_Lift", lift);
        material.SetVector("_Gamma", gamma);
        material.SetVector("_Gain", gain);
        ShadowsMidtonesHighlights ranges = volumes.GetComponent<ShadowsMidtonesHighlights>();
        var (shadows, midtones, highlights) = GradingMath.PrepareShadowsMidtonesHighlights(
            ranges.shadows.value,
            ranges.midtones.value,
            ranges.highlights.value
        );
        material.SetVector("_Shadows", shadows);
        material.SetVector("_Midtones", midtones);
        material.SetVector("_Highlights", highlights);
        // Packs the limits as start and end of the shadows, then start and end of the highlights.
        // Midtones have no limits of their own.
        material.SetVector(
            "_ShaHiLimits",
            new(ranges.shadowsStart.value, ranges.shadowsEnd.value, ranges.highlightsStart.value, ranges.highlightsEnd.value)
        );
        SplitToning toning = volumes.GetComponent<SplitToning>();
        // The balance has no shader property of its own; it acts only through the two prepared
        // colors.
        var (splitShadows, splitHighlights) = GradingMath.PrepareSplitToning(
            toning.shadows.value,
            toning.highlights.value,
            toning.balance.value
        );
        material.SetVector("_SplitShadows", splitShadows);
        material.SetVector("_SplitHighlights", splitHighlights);
    }

    static void SetCurves(Material material, ColorCurves curves)
    {
        // All curves are bound even if they are neutral, because no keyword here turns off their
        // lookup.
        material.SetTexture("_CurveMaster", curves.master.value.GetTexture());
        material.SetTexture("_CurveRed", curves.red.value.GetTexture());
        material.SetTexture("_CurveGreen", curves.green.value.GetTexture());
        material.SetTexture("_CurveBlue", curves.blue.value.GetTexture());
        material.SetTexture("_CurveHueVsHue", curves.hueVsHue.value.GetTexture());
        material.SetTexture("_CurveHueVsSat", curves.hueVsSat.value.GetTexture());
        material.SetTexture("_CurveLumVsSat", curves.lumVsSat.value.GetTexture());
        material.SetTexture("_CurveSatVsSat", curves.satVsSat.value.GetTexture());
    }
}
