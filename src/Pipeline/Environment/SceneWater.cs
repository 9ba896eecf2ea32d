using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The appearance of all water surfaces in the scene.</summary>
[ScriptApi]
public sealed class SceneWater : NBRPVolumeData
{
    public BoolParameter isActive = new(false, true);

    /// <summary>The direction to the sun, for the specular highlights on the water.</summary>
    public Vector3Parameter sunDirection = new(Vector3.one);
    public ClampedFloatParameter roughness = new(0.177f, 0.05f, 1f);
    public ClampedFloatParameter specular = new(0.022f, 0.001f, 0.25f);
    public ClampedFloatParameter waterMotion = new(0.05f, 0.01f, 0.1f);

    /// <summary>The depth in meters from which the water has its full color.</summary>
    public ClampedFloatParameter waterDepth = new(3f, 0.1f, 10f);
    public ClampedFloatParameter waterDensity = new(1.15f, 0.001f, 5f);
    public ColorParameter waterColor = new(new(0.028f, 0.08f, 0.16f));
    public ColorParameter shoreColor = new(new(0.35f, 0.49f, 0.5f));
    public ClampedFloatParameter waterOpacity = new(2f, 0.001f, 5f);

    // The waves at the shore, and their foam.
    public ClampedFloatParameter waveDepth = new(0.45f, 0.1f, 5f);

    /// <summary>The height of the waves. Higher waves run farther up the shore.</summary>
    public ClampedFloatParameter waveHeight = new(0.125f, 0.01f, 1f);
    public ClampedFloatParameter waveSpeed = new(0.1f, 0.01f, 0.2f);
    public ClampedFloatParameter waveSteps = new(1.5f, 0.1f, 5f);
    public ClampedFloatParameter waveOpacity = new(0.1f, 0.1f, 1f);
    public ClampedFloatParameter sprayDepth = new(0.45f, 0.1f, 5f);
    public ClampedFloatParameter sprayFactor = new(0.5f, 0.01f, 2f);
    public ClampedFloatParameter sprayExponent = new(0.5f, 0.01f, 16f);

    public override bool IsActive() => isActive.value;

    public override bool IsTileCompatible() => true;
}
