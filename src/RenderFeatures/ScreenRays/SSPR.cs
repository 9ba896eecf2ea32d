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

/// <summary>One level surface, such as a lake, mirrors what else is in the picture.</summary>
[ScriptApi]
public sealed class SSPR : NBRPVolumeData
{
    public BoolParameter Enable = new(false, true);
    public SSPRQualityParameter Quality = new(SSPRQuality.Full, true);

    /// <summary>How far from the middle, 0 to 1, the mirrored picture begins to be stretched to the sides.</summary>
    public ClampedFloatParameter StretchThreshold = new(1f, 0f, 1f, true);

    /// <summary>It is stretched the more, the more the camera looks down.</summary>
    public ClampedFloatParameter StretchCameraDirection = new(1f, 0f, 5f, true);
    public ClampedFloatParameter StretchIntensity = new(0.15f, 0f, 0.1f, true);

    /// <summary>How wide the strip is, as a part of the picture, in which what lies at its upper and lower edge fades.</summary>
    public ClampedFloatParameter FadeOutVerticle = new(0.1f, 0.001f, 1f, true);

    /// <summary>The same for its sides, by how far beyond them the reflection would end.</summary>
    public ClampedFloatParameter FadeOutHorizontal = new(1.2f, 1f, 3f, true);

    /// <summary>The surface is that of the object tagged "SSPRPlane"; otherwise it lies level at the height below.</summary>
    public BoolParameter UseTagObjectTransform = new(false, true);
    public ClampedFloatParameter WaterHeight = new(0f, -1000f, 1000f, true);

    /// <summary>What is nearer to the eye is not mirrored.</summary>
    public ClampedFloatParameter StartDistance = new(10f, 0.1f, 100f, true);

    public override bool IsActive() => Enable.share > 0f;
}
