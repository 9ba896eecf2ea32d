using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>
/// Volume settings of color wheels for shadows, midtones and highlights. The components x, y and z are the color, w is a
/// brightness offset.
/// </summary>
[ScriptApi]
public sealed class ShadowsMidtonesHighlights : NBRPVolumeData
{
    static readonly Vector4 neutral = new(1f, 1f, 1f, 0f);

    public Vector4Parameter shadows = new(neutral);
    public Vector4Parameter midtones = new(neutral);
    public Vector4Parameter highlights = new(neutral);
    public MinFloatParameter shadowsStart = new(0f, 0f);
    public MinFloatParameter shadowsEnd = new(0.3f, 0f);
    public MinFloatParameter highlightsStart = new(0.55f, 0f);
    public MinFloatParameter highlightsEnd = new(1f, 0f);

    public override bool IsActive() => shadows.value != neutral || midtones.value != neutral || highlights.value != neutral;

    public override bool IsTileCompatible() => true;
}
