using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>Heat, magic and the like, which bend what is behind them: how things on the layer "Distortion" do that.</summary>
[ScriptApi]
public sealed class Distortion : NBRPVolumeData
{
    public ClampedFloatParameter indensity = new(0f, 0f, 1f);

    /// <summary>How fast the texture moves.</summary>
    public ClampedFloatParameter timeaffect = new(0f, 0f, 2f);

    /// <summary>Red says how far to shift to the side, green how far up; 0.5 is not at all, and neither is black.</summary>
    public TextureParameter distortionTexture = new(null);

    public override bool IsActive() => indensity.value > 0f;

    public override bool IsTileCompatible() => false;
}
