using NimbraRenderer;

namespace Engine.Rendering;

[ScriptApi]
public enum BlurMode
{
    /// <summary>Away from a place in the picture.</summary>
    Point = 0,

    /// <summary>All the same way: from the middle of the picture to that place.</summary>
    Direction = 1,
}

[ScriptApi]
public sealed class BlurModeParameter(BlurMode value, bool overrideState = false)
    : VolumeParameter<BlurMode>(value, overrideState);

/// <summary>Draws the picture out, as for a blow or a fast ride.</summary>
[ScriptApi]
public sealed class RadialBlur : NBRPVolumeData
{
    public BlurModeParameter mode = new(BlurMode.Point, true);

    /// <summary>How far, in parts of the way to the place; below 0 towards the other side.</summary>
    public ClampedFloatParameter BlurRadius = new(0f, -1f, 1f);
    public ClampedFloatParameter RadialCenterX = new(0.5f, 0f, 1f);
    public ClampedFloatParameter RadialCenterY = new(0.5f, 0f, 1f);

    // Where only some things are blurred and all go one way: how high above their feet and how far around them.
    public ClampedFloatParameter BlurAreaHeight = new(5f, 0f, 20f);
    public ClampedFloatParameter BlurRange = new(10f, 0f, 100f);

    public override bool IsActive() => BlurRadius.value != 0f;

    public override bool IsTileCompatible() => false;
}
