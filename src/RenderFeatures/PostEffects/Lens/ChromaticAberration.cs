using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>Splits the colours towards the picture's edges, as a cheap lens does.</summary>
[ScriptApi]
public sealed class ChromaticAberration : NBRPVolumeData
{
    public ClampedFloatParameter intensity = new(0f, 0f, 1f);

    public override bool IsActive() => intensity.value > 0f;

    public override bool IsTileCompatible() => false;
}
