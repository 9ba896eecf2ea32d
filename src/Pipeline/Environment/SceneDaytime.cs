using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Lighting for a time of day. While a <see cref="SceneSetting"/> is active, too, the values are written to the scene's main
/// light and ambient light. They remain there after the volume has become inactive.
/// </summary>
[ScriptApi]
public sealed class SceneDaytime : NBRPVolumeData
{
    public BoolParameter isActive = new(false, true);

    /// <summary>The ambient light from above.</summary>
    public ColorParameter skyColor = new(Color.white);
    public ColorParameter sunColor = new(new(1f, 0.9f, 0.65f));

    /// <summary>The direction in which the sunlight travels. A zero vector does not change the sun.</summary>
    public Vector3Parameter sunDirection = new(new(0f, -1f, 0f));
    public ClampedFloatParameter sunIntensity = new(1f, 0.1f, 5f);

    /// <summary>The brightness of lit windows, from 0 to 1. It affects materials whose _WindowLight is 1.</summary>
    public ClampedFloatParameter emissionBuilding = new(0f, 0f, 1f);

    public override bool IsActive() => isActive.value;

    public override bool IsTileCompatible() => true;
}
