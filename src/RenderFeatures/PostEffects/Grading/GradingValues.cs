/*
 * Turns the grading components of a volume stack into shader parameters, and into a hash that
 * tells whether those parameters have changed. Write covers the grading and matches
 * HashWithoutTones; a table that also contains the tone curve needs WriteTones too and matches
 * Hash. WriteShapedTones is separate, because its curves are calculated directly in the effect
 * material. GradingParameters does the same conversions with the same shader names, so the two
 * must be changed together to give equal results. All methods are static and hold no state between
 * calls.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Converts the settings of all grading components to the parameters of the shader that creates the color lookup table.
/// </summary>
static class GradingValues
{
    /// <summary>
    /// Returns a hash of the settings that affect the lookup table. Exposure is excluded, because it is applied before the table.
    /// </summary>
    public static int Hash(VolumeStack volumes) =>
        HashCode.Combine(
            HashWithoutTones(volumes),
            volumes.GetComponent<Tonemapping>().mode.value,
            volumes.GetComponent<TonemappingExt>().mode.value
        );

    /// <summary>
    /// Equal settings give equal hashes only within one run of the program, because HashCode uses a
    /// random seed for each process.
    /// </summary>
    public static int HashWithoutTones(VolumeStack volumes)
    {
        ColorAdjustments colors = volumes.GetComponent<ColorAdjustments>();
        // Four fields of ColorAdjustments are combined first, so that the outer call has seven
        // arguments, within the limit of eight. Hashing the whole component instead would include
        // postExposure, and the hash would change with each change of exposure.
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
    /// Tone mapping is not written here, so a builder that needs it must also go through
    /// WriteTones. Every parameter is written on each call, even for inactive components, whose
    /// neutral values have no effect.
    /// </summary>
    public static void Write(Material builder, VolumeStack volumes, int size)
    {
        // A size of 16 gives (16, 0.001953, 0.03125, 1.0667). The second and third values are half
        // a texel across 256 columns and 16 rows. They move a coordinate from texel centers to the
        // edge, and 16/15 then stretches the range to end exactly at 1: (0.96875 - 0.03125) *
        // 16/15 = 1. A size of 1 would divide by zero.
        builder.SetVector(ShaderPropertyID._Lut_Params, new(size, 0.5f / (size * size), 0.5f / size, size / (size - 1f)));
        WriteBalance(builder, volumes.GetComponent<WhiteBalance>(), volumes.GetComponent<ColorAdjustments>());
        WriteMixer(builder, volumes.GetComponent<ChannelMixer>());
        WriteWheels(builder, volumes);
        WriteCurves(builder, volumes.GetComponent<ColorCurves>());
    }

    /// <summary>Sets the keywords for the tone mapping curve.</summary>
    public static void WriteTones(Material builder, VolumeStack volumes)
    {
        // The two components name their curves differently: PreACES in one and MarmosetHejl in the
        // other lead to the same keyword. MarmosetACES exists only in the extended modes. Passing
        // false is as important as passing true, because keywords stay on the material until they
        // are changed.
        TonemappingMode mode = volumes.GetComponent<Tonemapping>().mode.value;
        TonemappingExtMode more = volumes.GetComponent<TonemappingExt>().mode.value;
        builder.SetKeyword(NBRPShaderKeywords.TonemapACES, mode == TonemappingMode.ACES || more == TonemappingExtMode.ACES);
        builder.SetKeyword(
            NBRPShaderKeywords.TonemapNeutral,
            mode == TonemappingMode.Neutral || more == TonemappingExtMode.Neutral
        );
        builder.SetKeyword(
            NBRPShaderKeywords.TonemapMarmosetHejl,
            mode == TonemappingMode.PreACES || more == TonemappingExtMode.MarmosetHejl
        );
        builder.SetKeyword(NBRPShaderKeywords.TonemapMarmosetAces, more == TonemappingExtMode.MarmosetACES);
    }

    /// <summary>Sets the parameters of the adjustable tone mapping curves. These are calculated without a lookup table.</summary>
    public static void WriteShapedTones(Material effect, TonemappingExt tones)
    {
        // Keeps D, F, both white limits and the white point above zero. A, B, C and E are passed
        // on as they are, so they may be zero.
        const float Least = 0.001f;
        bool isShaped = tones.mode.value == TonemappingExtMode.NeutralAdvance;
        bool isByBrightness = tones.mode.value == TonemappingExtMode.ReinhardLum;
        effect.SetKeyword("_TONEMAP_SHAPED", isShaped);
        effect.SetKeyword("_TONEMAP_BRIGHTNESS", isByBrightness);
        // The numbers are sent only for the curve in use. Older ones may remain on the material,
        // but the keywords above are off for them.
        if (isShaped)
        {
            effect.SetFloat("m_A", tones.A.value);
            effect.SetFloat("m_B", tones.B.value);
            effect.SetFloat("m_C", tones.C.value);
            effect.SetFloat("m_D", MathF.Max(tones.D.value, Least));
            effect.SetFloat("m_E", tones.E.value);
            effect.SetFloat("m_F", MathF.Max(tones.F.value, Least));
            effect.SetFloat("m_WhiteLevel", MathF.Max(tones.WhiteLevel.value, Least));
            effect.SetFloat("m_WhiteClip", MathF.Max(tones.WhiteClip.value, Least));
        }
        if (isByBrightness)
            effect.SetFloat("m_WhitePoint", MathF.Max(tones.WhitePoint.value, Least));
    }

    static void WriteBalance(Material builder, WhiteBalance white, ColorAdjustments colors)
    {
        // The order of the arguments matters: temperature first, then tint.
        builder.SetVector("_ColorBalance", GradingMath.ColorBalanceToLMSCoeffs(white.temperature.value, white.tint.value));
        // The filter color is converted from gamma to linear space before it is sent.
        builder.SetVector("_ColorFilter", colors.colorFilter.value.linear);
        // The hue range of -180 to 180 becomes -0.5 to 0.5, and the range of -100 to 100 for
        // saturation and contrast becomes 0 to 2. A saturation of 25 is sent as 1.25, and 0 as 1.
        builder.SetVector(
            "_HueSatCon",
            new(colors.hueShift.value / 360f, colors.saturation.value / 100f + 1f, colors.contrast.value / 100f + 1f, 0f)
        );
    }

    static void WriteMixer(Material builder, ChannelMixer mixer)
    {
        // Percentages become factors: 200 is sent as 2 and -50 as -0.5. The rows stand for output
        // channels, so swapping rows and columns would mix the wrong colors.
        builder.SetVector("_ChannelMixerRed", Row(mixer.redOutRedIn, mixer.redOutGreenIn, mixer.redOutBlueIn));
        builder.SetVector("_ChannelMixerGreen", Row(mixer.greenOutRedIn, mixer.greenOutGreenIn, mixer.greenOutBlueIn));
        builder.SetVector("_ChannelMixerBlue", Row(mixer.blueOutRedIn, mixer.blueOutGreenIn, mixer.blueOutBlueIn));

        static Vector4 Row(FloatParameter red, FloatParameter green, FloatParameter blue) =>
            new(red.value / 100f, green.value / 100f, blue.value / 100f, 0f);
    }

    static void WriteWheels(Material builder, VolumeStack volumes)
    {
        LiftGammaGain all = volumes.GetComponent<LiftGammaGain>();
        // The wheel values pass through GradingMath first; the shader never gets the raw settings.
        var (lift, gamma, gain) = GradingMath.PrepareLiftGammaGain(all.lift.value, all.gamma.value, all.gain.value);
        builder.SetVector("_Lift", lift);
        builder.SetVector("_Gamma", gamma);
        builder.SetVector("_Gain", gain);
        ShadowsMidtonesHighlights parts = volumes.GetComponent<ShadowsMidtonesHighlights>();
        var (shadows, midtones, highlights) = GradingMath.PrepareShadowsMidtonesHighlights(
            parts.shadows.value,
            parts.midtones.value,
            parts.highlights.value
        );
        builder.SetVector("_Shadows", shadows);
        builder.SetVector("_Midtones", midtones);
        builder.SetVector("_Highlights", highlights);
        // Unlike the colors above, the limits are sent without conversion. Their order, shadows
        // before highlights and start before end, is part of the agreement with the shader.
        builder.SetVector(
            "_ShaHiLimits",
            new(parts.shadowsStart.value, parts.shadowsEnd.value, parts.highlightsStart.value, parts.highlightsEnd.value)
        );
        SplitToning toning = volumes.GetComponent<SplitToning>();
        // Three settings become two vectors, with the balance worked into them.
        var (dark, bright) = GradingMath.PrepareSplitToning(toning.shadows.value, toning.highlights.value, toning.balance.value);
        builder.SetVector("_SplitShadows", dark);
        builder.SetVector("_SplitHighlights", bright);
    }

    static void WriteCurves(Material builder, ColorCurves curves)
    {
        // The curves reach the shader as textures. HashWithoutTones includes the same component,
        // so an edited curve also changes the hash.
        builder.SetTexture("_CurveMaster", curves.master.value.GetTexture());
        builder.SetTexture("_CurveRed", curves.red.value.GetTexture());
        builder.SetTexture("_CurveGreen", curves.green.value.GetTexture());
        builder.SetTexture("_CurveBlue", curves.blue.value.GetTexture());
        builder.SetTexture("_CurveHueVsHue", curves.hueVsHue.value.GetTexture());
        builder.SetTexture("_CurveHueVsSat", curves.hueVsSat.value.GetTexture());
        builder.SetTexture("_CurveLumVsSat", curves.lumVsSat.value.GetTexture());
        builder.SetTexture("_CurveSatVsSat", curves.satVsSat.value.GetTexture());
    }
}
