/*
 * Holds the settings of a complete color grade behind one switch, Enable. The same five
 * corrections exist four times: for the whole range, shadows, midtones and highlights. ShadowsMax,
 * HighlightsMin and HighlightsMax set the limits of these ranges.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The explicit numbers keep stored values valid if members are reordered.
/// </summary>
[ScriptApi]
public enum TemperatureType
{
    WhiteBalance = 0,
    ColorTemperature = 1,
}

/// <summary>
/// Passes both arguments on to the generic base. Without the second one, overrideState is false, as
/// for temperatureType below.
/// </summary>
[ScriptApi]
public sealed class TemperatureTypeParameter(TemperatureType value, bool overrideState = false)
    : VolumeParameter<TemperatureType>(value, overrideState);

/// <summary>
/// Volume settings of cinematic color grading, which replaces the other grading settings: white point, corrections for shadows,
/// midtones and highlights, and a film tone curve. Correction colors of 0.5 cause no change.
/// </summary>
[ScriptApi]
public sealed class CombineLUT : NBRPVolumeData
{
    /// <summary>
    /// The neutral correction. Alpha is 0.5 as well, so a neutral value has all four components at
    /// 0.5.
    /// </summary>
    static readonly Color half = new(0.5f, 0.5f, 0.5f, 0.5f);

    public BoolParameter Enable = new(false, true);
    public TemperatureTypeParameter temperatureType = new(TemperatureType.WhiteBalance);
    public ClampedFloatParameter Temp = new(6500f, 1500f, 15000f);
    public ClampedFloatParameter Tint = new(0f, -1f, 1f);

    public ColorParameter Saturation = new(half);
    public ColorParameter Contrast = new(half);
    public ColorParameter Gamma = new(half);
    public ColorParameter Gain = new(half);
    public ColorParameter Offset = new(half);

    public ColorParameter SaturationShadows = new(half);
    public ColorParameter ContrastShadows = new(half);
    public ColorParameter GammaShadows = new(half);
    public ColorParameter GainShadows = new(half);
    public ColorParameter OffsetShadows = new(half);
    public ClampedFloatParameter ShadowsMax = new(0.09f, -1f, 1f);

    public ColorParameter SaturationMidtones = new(half);
    public ColorParameter ContrastMidtones = new(half);
    public ColorParameter GammaMidtones = new(half);
    public ColorParameter GainMidtones = new(half);
    public ColorParameter OffsetMidtones = new(half);

    public ColorParameter SaturationHighlights = new(half);
    public ColorParameter ContrastHighlights = new(half);
    public ColorParameter GammaHighlights = new(half);
    public ColorParameter GainHighlights = new(half);
    public ColorParameter OffsetHighlights = new(half);
    /// <summary>
    /// The two ranges meet at 1, so HighlightsMax can't fall below HighlightsMin. ShadowsMax also
    /// reaches 1 and can exceed HighlightsMin.
    /// </summary>
    public ClampedFloatParameter HighlightsMin = new(0.5f, -1f, 1f);
    public ClampedFloatParameter HighlightsMax = new(1f, 1f, 10f);

    public ClampedFloatParameter BlueCorrection = new(0.6f, 0f, 1f);
    public ClampedFloatParameter ExpandGamut = new(1f, 0f, 1f);
    public ClampedFloatParameter ToneCurveAmount = new(1f, 0f, 1f);

    public ClampedFloatParameter Slope = new(0.88f, 0f, 1f);
    public ClampedFloatParameter Toe = new(0.55f, 0f, 1f);
    public ClampedFloatParameter Shoulder = new(0.26f, 0f, 1f);
    public ClampedFloatParameter BlackClip = new(0f, 0f, 1f);
    public ClampedFloatParameter WhiteClip = new(0.04f, 0f, 1f);

    /// <summary>
    /// Neutral corrections don't make the component inactive, because BlueCorrection, ExpandGamut
    /// and ToneCurveAmount are above zero by default.
    /// </summary>
    public override bool IsActive() => Enable.value;

    public override bool IsTileCompatible() => false;
}
