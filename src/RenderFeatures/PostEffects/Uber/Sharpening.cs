using NimbraRenderer;

namespace Engine.Rendering;

[ScriptApi]
public enum SharpeningMode
{
    Simple = 0,

    /// <summary>Sharpens depending on the local contrast. Strong edges are not changed.</summary>
    RCAS = 1,
}

[ScriptApi]
public sealed class SharpeningModeParameter(SharpeningMode value, bool overrideState = false)
    : VolumeParameter<SharpeningMode>(value, overrideState);

/// <summary>Volume settings for sharpening small details in the finished frame.</summary>
[ScriptApi]
public sealed class Sharpening : NBRPVolumeData
{
    public SharpeningModeParameter mode = new(SharpeningMode.RCAS, true);
    public ClampedFloatParameter intensity = new(2f, 0f, 10f, true);

    /// <summary>
    /// The distance in pixels of the neighbors with which a pixel is compared. Only used in the mode
    /// <see cref="SharpeningMode.Simple"/>.
    /// </summary>
    public ClampedFloatParameter step = new(1f, 0f, 2f, true);
    public ClampedFloatParameter maxLum = new(0.05f, 0f, 1f, true);
    public ClampedFloatParameter minLum = new(-0.025f, -0.3f, 0f, true);
    public ClampedFloatParameter RCASIntensity = new(0.125f, 0f, 0.25f, true);

    public override bool IsActive() => true;

    public override bool IsTileCompatible() => true;
}
