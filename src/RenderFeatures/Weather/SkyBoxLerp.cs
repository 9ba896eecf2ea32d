using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>Volume settings for blending skyboxes. Of the three skyboxes, the two with the highest weights are visible.</summary>
[ScriptApi]
public sealed class SkyBoxLerp : NBRPVolumeData
{
    /// <summary>Has no effect. The skyboxes are visible if <see cref="sky0"/> and <see cref="sky1"/> are set.</summary>
    public BoolParameter isActive = new(false, true);
    public ClampedFloatParameter skyScale = new(100f, 10f, 1000f);
    public ClampedFloatParameter exposure = new(1f, 0.1f, 10f);

    /// <summary>The rotation of the skyboxes in degrees.</summary>
    public ClampedFloatParameter rotation = new(0f, 0f, 360f);
    public CubemapParameter sky0 = new(null, true);
    public CubemapParameter sky1 = new(null, true);
    public CubemapParameter sky2 = new(null, true);
    public ClampedFloatParameter weight0 = new(0f, 0f, 1f, true);
    public ClampedFloatParameter weight1 = new(0f, 0f, 1f, true);
    public ClampedFloatParameter weight2 = new(0f, 0f, 1f, true);

    public override bool IsActive() => isActive.value;

    public override bool IsTileCompatible() => true;
}
