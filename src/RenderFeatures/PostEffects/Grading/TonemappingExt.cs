using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

[ScriptApi]
public enum TonemappingExtMode
{
    None = 0,

    /// <summary>Not supported. This mode has no effect.</summary>
    Reinhard = 1,
    ReinhardLum = 2,
    Neutral = 3,
    NeutralAdvance = 4,
    MarmosetHejl = 5,
    MarmosetACES = 6,
    ACES = 7,
}

[ScriptApi]
public sealed class TonemappingModeExtParameter(TonemappingExtMode value, bool overrideState = false)
    : VolumeParameter<TonemappingExtMode>(value, overrideState);

/// <summary>
/// Volume settings of additional tone mapping curves. Two curves have parameters and only work with LowDynamicRange color
/// grading: A to F, WhiteLevel and WhiteClip define NeutralAdvance; WhitePoint is the brightness that ReinhardLum maps to white.
/// </summary>
[ScriptApi]
public sealed class TonemappingExt : NBRPVolumeData
{
    public TonemappingModeExtParameter mode = new(TonemappingExtMode.None);
    public ClampedFloatParameter A = new(0.2f, 0f, 1f);
    public ClampedFloatParameter B = new(0.29f, 0f, 1f);
    public ClampedFloatParameter C = new(0.24f, 0f, 1f);
    public ClampedFloatParameter D = new(0.272f, 0f, 1f);
    public ClampedFloatParameter E = new(0.02f, 0f, 0.1f);
    public ClampedFloatParameter F = new(0.3f, 0f, 1f);
    public ClampedFloatParameter WhiteLevel = new(5.3f, 0f, 10f);
    public ClampedFloatParameter WhiteClip = new(1.5f, 0f, 3f);
    public ClampedFloatParameter WhitePoint = new(1f, 0f, 2f);

    public override bool IsActive() => mode.value != TonemappingExtMode.None;

    public override bool IsTileCompatible() => true;
}
