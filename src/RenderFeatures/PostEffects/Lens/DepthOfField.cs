using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

[ScriptApi]
public enum DepthOfFieldMode
{
    Off = 0,
    Bokeh = 1,
}

[ScriptApi]
public sealed class DepthOfFieldModeParameter(DepthOfFieldMode value, bool overrideState = false)
    : VolumeParameter<DepthOfFieldMode>(value, overrideState);

/// <summary>Volume settings for depth of field: the focus of the camera lens and the shape of the blur.</summary>
[ScriptApi]
public sealed class DepthOfField : NBRPVolumeData
{
    public DepthOfFieldModeParameter mode = new(DepthOfFieldMode.Off);
    public MinFloatParameter focusDistance = new(10f, 0.1f);

    /// <summary>The f-number of the lens. Lower values cause more blur.</summary>
    public ClampedFloatParameter aperture = new(5.6f, 1f, 32f);

    /// <summary>The focal length in millimeters.</summary>
    public ClampedFloatParameter focalLength = new(50f, 1f, 300f);
    public ClampedIntParameter bladeCount = new(5, 3, 9);

    /// <summary>The curvature of the aperture blades. 1 makes the aperture a circle.</summary>
    public ClampedFloatParameter bladeCurvature = new(1f, 0f, 1f);
    public ClampedFloatParameter bladeRotation = new(0f, -180f, 180f);

    public override bool IsActive() =>
        mode.value != DepthOfFieldMode.Off && DeviceInfo.graphicsShaderLevel > 34 && DeviceInfo.supportedRenderTargetCount > 1;

    public override bool IsTileCompatible() => false;
}
