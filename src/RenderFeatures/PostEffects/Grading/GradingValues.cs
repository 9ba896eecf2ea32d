using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The settings of all grading components, as the shader that makes the table of colours takes them.</summary>
static class GradingValues
{
    /// <summary>Equal where the settings make equal tables. Exposure comes before the table.</summary>
    public static int Hash(VolumeStack volumes) =>
        HashCode.Combine(
            HashWithoutTones(volumes),
            volumes.GetComponent<Tonemapping>().mode.value,
            volumes.GetComponent<TonemappingExt>().mode.value
        );

    public static int HashWithoutTones(VolumeStack volumes)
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

    public static void Write(Material builder, VolumeStack volumes, int size)
    {
        builder.SetVector(ShaderPropertyID._Lut_Params, new(size, 0.5f / (size * size), 0.5f / size, size / (size - 1f)));
        WriteBalance(builder, volumes.GetComponent<WhiteBalance>(), volumes.GetComponent<ColorAdjustments>());
        WriteMixer(builder, volumes.GetComponent<ChannelMixer>());
        WriteWheels(builder, volumes);
        WriteCurves(builder, volumes.GetComponent<ColorCurves>());
    }

    /// <summary>The curve that brings the light into the range of the display.</summary>
    public static void WriteTones(Material builder, VolumeStack volumes)
    {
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

    /// <summary>The curves that have numbers of their own. A white of 0 switches them off.</summary>
    public static void WriteShapedTones(Material material, TonemappingExt tones)
    {
        TonemappingExtMode mode = tones.mode.value;
        material.SetFloat("m_A", tones.A.value);
        material.SetFloat("m_B", tones.B.value);
        material.SetFloat("m_C", tones.C.value);
        material.SetFloat("m_D", tones.D.value);
        material.SetFloat("m_E", tones.E.value);
        material.SetFloat("m_F", tones.F.value);
        material.SetFloat("m_WhiteLevel", mode == TonemappingExtMode.NeutralAdvance ? tones.WhiteLevel.value : 0f);
        material.SetFloat("m_WhiteClip", tones.WhiteClip.value);
        material.SetFloat("m_WhitePoint", mode == TonemappingExtMode.ReinhardLum ? tones.WhitePoint.value : 0f);
    }

    static void WriteBalance(Material builder, WhiteBalance white, ColorAdjustments colors)
    {
        builder.SetVector("_ColorBalance", GradingMath.ColorBalanceToLMSCoeffs(white.temperature.value, white.tint.value));
        builder.SetVector("_ColorFilter", colors.colorFilter.value.linear);
        builder.SetVector(
            "_HueSatCon",
            new(colors.hueShift.value / 360f, colors.saturation.value / 100f + 1f, colors.contrast.value / 100f + 1f, 0f)
        );
    }

    static void WriteMixer(Material builder, ChannelMixer mixer)
    {
        builder.SetVector("_ChannelMixerRed", Row(mixer.redOutRedIn, mixer.redOutGreenIn, mixer.redOutBlueIn));
        builder.SetVector("_ChannelMixerGreen", Row(mixer.greenOutRedIn, mixer.greenOutGreenIn, mixer.greenOutBlueIn));
        builder.SetVector("_ChannelMixerBlue", Row(mixer.blueOutRedIn, mixer.blueOutGreenIn, mixer.blueOutBlueIn));

        static Vector4 Row(FloatParameter red, FloatParameter green, FloatParameter blue) =>
            new(red.value / 100f, green.value / 100f, blue.value / 100f, 0f);
    }

    static void WriteWheels(Material builder, VolumeStack volumes)
    {
        LiftGammaGain all = volumes.GetComponent<LiftGammaGain>();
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
        builder.SetVector(
            "_ShaHiLimits",
            new(parts.shadowsStart.value, parts.shadowsEnd.value, parts.highlightsStart.value, parts.highlightsEnd.value)
        );
        SplitToning toning = volumes.GetComponent<SplitToning>();
        var (dark, bright) = GradingMath.PrepareSplitToning(toning.shadows.value, toning.highlights.value, toning.balance.value);
        builder.SetVector("_SplitShadows", dark);
        builder.SetVector("_SplitHighlights", bright);
    }

    static void WriteCurves(Material builder, ColorCurves curves)
    {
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
