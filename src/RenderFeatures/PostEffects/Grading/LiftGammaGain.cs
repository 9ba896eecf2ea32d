using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>
/// Volume settings of color wheels for the whole brightness range. The components x, y and z are the color, w is a brightness
/// offset.
/// </summary>
[ScriptApi]
public sealed class LiftGammaGain : NBRPVolumeData
{
    static readonly Vector4 neutral = new(1f, 1f, 1f, 0f);

    public Vector4Parameter lift = new(neutral);
    public Vector4Parameter gamma = new(neutral);
    public Vector4Parameter gain = new(neutral);

    public override bool IsActive() => lift.value != neutral || gamma.value != neutral || gain.value != neutral;

    public override bool IsTileCompatible() => true;
}
