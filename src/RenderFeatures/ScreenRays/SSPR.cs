using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

[ScriptApi]
public enum SSPRQuality
{
    Full = 0,
    Half = 1,
    Mobile = 2,
}

[ScriptApi]
public sealed class SSPRQualityParameter(SSPRQuality value, bool overrideState = false)
    : VolumeParameter<SSPRQuality>(value, overrideState);

/// <summary>Volume settings of the reflections on a plane, such as a lake.</summary>
[ScriptApi]
public sealed class SSPR : NBRPVolumeData
{
    public BoolParameter Enable = new(false, true);
    public SSPRQualityParameter Quality = new(SSPRQuality.Full, true);

    /// <summary>
    /// The distance from the center of the frame, from 0 to 1, at which the horizontal stretching of the reflection starts.
    /// </summary>
    public ClampedFloatParameter StretchThreshold = new(1f, 0f, 1f, true);

    /// <summary>The amount by which the stretching increases when the camera looks down.</summary>
    public ClampedFloatParameter StretchCameraDirection = new(1f, 0f, 5f, true);
    public ClampedFloatParameter StretchIntensity = new(0.15f, 0f, 0.1f, true);

    /// <summary>
    /// The height of the area at the upper and lower edges of the frame in which the reflection fades out, as a fraction of the
    /// frame height.
    /// </summary>
    public ClampedFloatParameter FadeOutVerticle = new(0.1f, 0.001f, 1f, true);

    /// <summary>
    /// The horizontal distance from the center of the frame at which the reflection has faded out. 1 is the edge of the frame.
    /// </summary>
    public ClampedFloatParameter FadeOutHorizontal = new(1.2f, 1f, 3f, true);

    /// <summary>
    /// Whether the plane is defined by the object tagged "SSPRPlane". Otherwise, it is horizontal at <see cref="WaterHeight"/>.
    /// </summary>
    public BoolParameter UseTagObjectTransform = new(false, true);
    public ClampedFloatParameter WaterHeight = new(0f, -1000f, 1000f, true);

    /// <summary>The distance from the camera at which the reflection starts. Nearer objects are not reflected.</summary>
    public ClampedFloatParameter StartDistance = new(10f, 0.1f, 100f, true);

    public override bool IsActive() => Enable.blendFactor > 0f;
}
