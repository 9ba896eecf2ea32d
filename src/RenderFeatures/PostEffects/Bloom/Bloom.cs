/*
 * Holds the blended volume values that control bloom. Each bloom feature compares the mode with
 * its own in IsActive, so only one of them matches at a time. An intensity of zero turns bloom off
 * in every mode.
 */
using NimbraRenderer;

namespace Engine.Rendering;

[ScriptApi]
public enum BloomMode
{
    Bloom = 0,
    DualKawaseBloom = 1,
    EnhancedBloom = 2,
}

[ScriptApi]
public sealed class BloomModeParameter(BloomMode value, bool overrideState = false)
    : VolumeParameter<BloomMode>(value, overrideState);

/// <summary>Volume settings of the glow around bright areas, and of the dirt on the lens that becomes visible in it.</summary>
[ScriptApi]
public sealed class Bloom : NBRPVolumeData
{
    public MinFloatParameter threshold = new(0.9f, 0f);
    public MinFloatParameter intensity = new(0f, 0f);
    /// <summary>
    /// Mapped by GetParameters to the range 0.05 to 0.95, so the default 0.7 reaches the material
    /// as 0.68.
    /// </summary>
    public ClampedFloatParameter scatter = new(0.7f, 0f, 1f);
    public MinFloatParameter clamp = new(65472f, 0f);
    public ColorParameter tint = new(Color.white);
    public BoolParameter highQualityFiltering = new(false);
    /// <summary>
    /// Subtracted from the level count in CountLevels, which never returns less than 2.
    /// </summary>
    public ClampedIntParameter skipIterations = new(1, 0, 16);
    public TextureParameter dirtTexture = new(null);
    public MinFloatParameter dirtIntensity = new(0f, 0f);
    public BoolParameter useBloomAlpha = new(false);
    public MinFloatParameter bloomAlplaIntensity = new(1f, 0f, true);
    public MinFloatParameter bloomOriginColorIntensity = new(1f, 0f, true);
    /// <summary>
    /// Only takes effect while BloomSettings.SelectedMode is null.
    /// </summary>
    public BloomModeParameter mode = new(BloomMode.Bloom);
    public ClampedFloatParameter blurRadius = new(0.5f, 0.1f, 10f, true);

    public override bool IsActive() => intensity.value > 0f;

    public override bool IsTileCompatible() => false;
}
