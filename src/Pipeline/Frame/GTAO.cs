using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>How dark corners and creases are.</summary>
[ScriptApi]
public sealed class GTAO : NBRPVolumeData
{
    public BoolParameter Enable = new(false, true);
    public ClampedFloatParameter Intensity = new(0.5f, 0f, 3f);

    /// <summary>Higher values leave open places brighter and make deep ones darker.</summary>
    public ClampedFloatParameter Power = new(0.2f, 0.01f, 1f);

    /// <summary>Nothing is darkened from this distance on, and on the last stretch before it ever less.</summary>
    public ClampedFloatParameter FadeDistance = new(500f, 0f, 2000f);
    public ClampedFloatParameter FadeRadius = new(80f, 0f, 200f);

    public override bool IsActive() => Intensity.value > 0f && Enable.share > 0f;

    public override bool IsTileCompatible() => false;
}
