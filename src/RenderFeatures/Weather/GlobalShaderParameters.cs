/*
 * Declares a volume component with default values and limits for vegetation, wetness and wind, and
 * the enum parameter type that it needs. It holds data without processing it.
 */
using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>The texture scale of the terrain: for views from above or from nearby.</summary>
[ScriptApi]
public enum WorldTextureScale
{
    World = 0,
    Detail = 1,
}

/// <summary>
/// Gives the generic parameter a concrete type for the enum; the value does not override others
/// unless overrideState is passed as true.
/// </summary>
[ScriptApi]
public sealed class WorldTextureScaleParameter(WorldTextureScale value, bool overrideState = false)
    : VolumeParameter<WorldTextureScale>(value, overrideState);

/// <summary>Global settings of vegetation, wetness and wind for scripts. The client does not read them.</summary>
[ScriptApi]
public sealed class GlobalShaderParameters : NBRPVolumeData
{
    public BoolParameter m_IsActive = new(false, true);
    /// <summary>
    /// The arguments are the default, the minimum, the maximum and the override state, which
    /// several parameters below omit.
    /// </summary>
    public ClampedFloatParameter m_WorldHeightBlend = new(0.25f, 0.01f, 0.55f, true);
    public WorldTextureScaleParameter m_WorldTextureScale = new(WorldTextureScale.Detail, true);
    public ClampedFloatParameter m_ShadowDistance = new(50f, 0f, 200f, true);
    public ClampedFloatParameter m_FoliageColorLUTScale = new(0.005f, 0.001f, 0.5f);
    public ClampedFloatParameter m_GrassTiltFactor = new(0.5f, 0.1f, 1f);
    public ClampedFloatParameter m_ScatteringExponent = new(2f, 0.5f, 5f);
    public ClampedFloatParameter m_ScatteringFactor = new(3f, 1f, 10f);
    public ClampedFloatParameter m_WetnessFactor = new(0f, 0f, 1f);
    public ClampedFloatParameter m_WetnessSmoothness = new(0.5f, 0f, 1f);
    public FloatParameter m_WindSpeed = new(2f, true);
    public FloatParameter m_WindGrassSwayFactor = new(0.1f, true);
    public FloatParameter m_WindTreeSwayFactor = new(0.1f, true);
    public FloatParameter m_TreeHeightFactor = new(0.25f, true);
    /// <summary>
    /// Both components are about 1 / √2, so the default is a diagonal of length 1.
    /// </summary>
    public Vector2Parameter m_WindDirection = new(new(0.7071f, 0.7071f), true);
    public BoolParameter m_AdditionalShadowActive = new(false, true);

    /// <summary>
    /// Follows the switch itself, unlike GlobalWeather, which tests its blend factor.
    /// </summary>
    public override bool IsActive() => m_IsActive.value;

    public override bool IsTileCompatible() => true;
}
