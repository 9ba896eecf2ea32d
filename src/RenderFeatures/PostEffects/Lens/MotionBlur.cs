using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

[ScriptApi]
public enum MotionBlurMode
{
    CameraOnly = 0,

    /// <summary>Not supported. This mode disables the effect.</summary>
    CameraAndObjects = 1,
}

[ScriptApi]
public enum MotionBlurQuality
{
    Low = 0,
    Medium = 1,
    High = 2,
}

[ScriptApi]
public sealed class MotionBlurModeParameter(MotionBlurMode value, bool overrideState = false)
    : VolumeParameter<MotionBlurMode>(value, overrideState);

[ScriptApi]
public sealed class MotionBlurQualityParameter(MotionBlurQuality value, bool overrideState = false)
    : VolumeParameter<MotionBlurQuality>(value, overrideState);

/// <summary>Volume settings for the motion blur that camera movements cause.</summary>
[ScriptApi]
public sealed class MotionBlur : NBRPVolumeData
{
    public MotionBlurModeParameter mode = new(MotionBlurMode.CameraOnly);

    /// <summary>Has no effect. The value is only stored for scripts.</summary>
    public MotionBlurQualityParameter quality = new(MotionBlurQuality.Low);

    /// <summary>The fraction of the frame time during which the shutter is open.</summary>
    public ClampedFloatParameter intensity = new(0f, 0f, 1f);

    /// <summary>The maximum length of the blur as a fraction of the frame size.</summary>
    public ClampedFloatParameter clamp = new(0.05f, 0f, 0.2f);

    public override bool IsActive() => intensity.value > 0f && mode.value == MotionBlurMode.CameraOnly;

    public override bool IsTileCompatible() => false;
}
