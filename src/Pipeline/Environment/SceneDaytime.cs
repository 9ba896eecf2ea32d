using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The light of the hour. While a <see cref="SceneSetting"/> is active too it is written to the scene's main light and to the light from
/// all around, which keep it afterwards.
/// </summary>
[ScriptApi]
public sealed class SceneDaytime : NBRPVolumeData
{
    public BoolParameter isActive = new(false, true);

    /// <summary>The ambient light from above.</summary>
    public ColorParameter skyColor = new(Color.white);
    public ColorParameter sunColor = new(new(1f, 0.9f, 0.65f));

    /// <summary>The way that the light goes. A zero leaves the sun where it is.</summary>
    public Vector3Parameter sunDirection = new(new(0f, -1f, 0f));
    public ClampedFloatParameter sunIntensity = new(1f, 0.1f, 5f);

    /// <summary>How brightly windows shine, 0 to 1. Their materials have 1 as _WindowLight.</summary>
    public ClampedFloatParameter emissionBuilding = new(0f, 0f, 1f);

    public override bool IsActive() => isActive.value;

    public override bool IsTileCompatible() => true;
}
