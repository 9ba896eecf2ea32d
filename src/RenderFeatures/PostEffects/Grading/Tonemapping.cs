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

/// <summary>The curve that brings the scene's range of light into that of the screen.</summary>
[ScriptApi]
public sealed class Tonemapping : NBRPVolumeData
{
    public TonemappingModeParameter mode = new(TonemappingMode.None);

    public override bool IsActive() => mode.value != TonemappingMode.None;

    public override bool IsTileCompatible() => true;
}
