using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>
/// Volume settings for chromatic aberration, the color fringes of a simple lens towards the edges of the frame.
/// </summary>
[ScriptApi]
public sealed class ChromaticAberration : NBRPVolumeData
{
    public ClampedFloatParameter intensity = new(0f, 0f, 1f);

    public override bool IsActive() => intensity.value > 0f;

    public override bool IsTileCompatible() => false;
}
