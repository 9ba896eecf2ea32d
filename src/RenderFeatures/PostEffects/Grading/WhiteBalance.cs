using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>Volume settings for the white balance: the temperature (cool to warm) and the tint (green to magenta).</summary>
[ScriptApi]
public sealed class WhiteBalance : NBRPVolumeData
{
    public ClampedFloatParameter temperature = new(0f, -100f, 100f);
    public ClampedFloatParameter tint = new(0f, -100f, 100f);

    public override bool IsActive() => temperature.value != 0f || tint.value != 0f;

    public override bool IsTileCompatible() => true;
}
