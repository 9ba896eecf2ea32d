using NimbraRenderer;

namespace Engine.Rendering;

[ScriptApi]
public enum BlurMode
{
    /// <summary>Blurs away from a point on the screen.</summary>
    Point = 0,

    /// <summary>
    /// Blurs the entire frame in the direction from the center to the point, or horizontally if the point is the center.
    /// </summary>
    Direction = 1,
}

[ScriptApi]
public sealed class BlurModeParameter(BlurMode value, bool overrideState = false)
    : VolumeParameter<BlurMode>(value, overrideState);

/// <summary>Volume settings of a directional blur, for example for hits or high speed.</summary>
[ScriptApi]
public sealed class RadialBlur : NBRPVolumeData
{
    public BlurModeParameter mode = new(BlurMode.Point, true);

    /// <summary>
    /// The strength of the blur. With 1, the blur is half as long as the distance to the point. Negative values blur in the
    /// opposite direction.
    /// </summary>
    public ClampedFloatParameter BlurRadius = new(0f, -1f, 1f);
    public ClampedFloatParameter RadialCenterX = new(0.5f, 0f, 1f);
    public ClampedFloatParameter RadialCenterY = new(0.5f, 0f, 1f);

    // The height above the objects' feet and the range around them that are blurred, in meters. Only used in the Direction mode
    // if the blur is limited to selected objects.
    public ClampedFloatParameter BlurAreaHeight = new(5f, 0f, 20f);
    public ClampedFloatParameter BlurRange = new(10f, 0f, 100f);

    public override bool IsActive() => BlurRadius.value != 0f;

    public override bool IsTileCompatible() => false;
}
