using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>Volume settings of the vignette, which darkens the edges of the frame.</summary>
[ScriptApi]
public sealed class Vignette : NBRPVolumeData
{
    public ColorParameter color = new(Color.black);
    public Vector2Parameter center = new(new(0.5f, 0.5f));
    public ClampedFloatParameter intensity = new(0f, 0f, 1f);
    public ClampedFloatParameter smoothness = new(0.2f, 0.01f, 1f);

    /// <summary>Whether the vignette is a circle, regardless of the aspect ratio.</summary>
    public BoolParameter rounded = new(false);

    public override bool IsActive() => intensity.value > 0f;

    public override bool IsTileCompatible() => true;
}
