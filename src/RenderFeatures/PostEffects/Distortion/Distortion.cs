using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>
/// Volume settings for the distortion of the background, for example by heat or magic.
/// <see cref="DRenderFeatureDistortion.m_Layer"/> selects the objects that cause it.
/// </summary>
[ScriptApi]
public sealed class Distortion : NBRPVolumeData
{
    public ClampedFloatParameter indensity = new(0f, 0f, 1f);

    /// <summary>The speed at which the texture moves.</summary>
    public ClampedFloatParameter timeaffect = new(0f, 0f, 2f);

    /// <summary>
    /// The texture with the offsets: horizontal in the red channel, vertical in the green channel. 0.5 causes no offset, and
    /// neither does black.
    /// </summary>
    public TextureParameter distortionTexture = new(null);

    public override bool IsActive() => indensity.value > 0f;

    public override bool IsTileCompatible() => false;
}
