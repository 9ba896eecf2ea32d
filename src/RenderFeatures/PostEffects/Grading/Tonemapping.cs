using NimbraRenderer;

namespace Engine.Rendering;

[ScriptApi]
public enum TonemappingMode
{
    None = 0,
    Neutral = 1,
    ACES = 2,
    PreACES = 3,
}

[ScriptApi]
public sealed class TonemappingModeParameter(TonemappingMode value, bool overrideState = false)
    : VolumeParameter<TonemappingMode>(value, overrideState);

/// <summary>Volume settings for the tone mapping curve, which maps HDR colors to the range of the display.</summary>
[ScriptApi]
public sealed class Tonemapping : NBRPVolumeData
{
    public TonemappingModeParameter mode = new(TonemappingMode.None);

    public override bool IsActive() => mode.value != TonemappingMode.None;

    public override bool IsTileCompatible() => true;
}
