using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

[ScriptApi]
public enum SceneType
{
    /// <summary>A place that figures stand in.</summary>
    Detail = 0,

    /// <summary>A wide land seen from afar.</summary>
    World = 1,

    /// <summary>A stage on which figures are shown from near.</summary>
    HDStage = 2,
}

/// <summary>What the fog that lies over the picture is mixed from.</summary>
[ScriptApi]
public enum FogType
{
    Default = 0,
    Volumes = 1,
    Skybox = 2,
    HDStage = 3,
}

/// <summary>The look of a scene that does not change with the hour: its plants, shadows and figures.</summary>
[ScriptApi]
public sealed class SceneSetting : NBRPVolumeData
{
    public BoolParameter isActive = new(false, true);

    /// <summary>A <see cref="SceneType"/>.</summary>
    public IntParameter sceneType = new((int)SceneType.Detail, true);

    /// <summary>A <see cref="FogType"/>.</summary>
    public IntParameter fogType = new((int)FogType.Default, true);

    /// <summary>How dark shadows in the main light are, as a share of what the light says.</summary>
    public ClampedFloatParameter realtimeShadowIntensity = new(1f, 0f, 5f);

    /// <summary>How far from the camera things still cast shadows in the main light, whatever the configuration says.</summary>
    public ClampedFloatParameter shadowDistance = new(100f, 20f, 200f, true);

    /// <summary>Light and dark patches over a whole land, which hide that its textures repeat. Half light leaves it as it is.</summary>
    public TextureParameter sceneMacroMap = new(null);
    public ClampedFloatParameter sceneMacroMapScale = new(0.1f, 0.01f, 0.1f);
    public ClampedFloatParameter sceneMacroMapFactor = new(0.1f, 0.01f, 0.1f);
    public TextureParameter cloudTexture = new(null, true);

    /// <summary>Where a whole land begins, and with it those patches, x and z; and its size.</summary>
    public Vector4Parameter sceneDimensions = new(new(0f, 0f, 2048f, 2048f), true);

    /// <summary>The higher, the more the light has to stand behind leaves to shine through them.</summary>
    public ClampedFloatParameter scatterExponent = new(0.66f, 0.1f, 5f, true);

    /// <summary>From this height on a plant moves with the wind as far as it can.</summary>
    public ClampedFloatParameter treeMaximumHeight = new(5f, 1f, 50f, true);
    public ClampedFloatParameter grassMaximumHeight = new(1f, 0.1f, 5f, true);
    public ClampedFloatParameter grassWindFrequency = new(0.1f, 0.01f, 1f, true);

    // Figures.

    /// <summary>How many times the light from all around they get.</summary>
    public ClampedFloatParameter lightProbeIntensityActor = new(1f, 1f, 10f);

    /// <summary>What they mirror, as far as the weight says, in the place of their surroundings.</summary>
    public CubemapParameter blendSpecCubemapActor = new(null, true);
    public ClampedFloatParameter blendSpecCubeWeightActor = new(0.8f, 0f, 1f, true);
    public ClampedFloatParameter blendSpecCubeExposureActor = new(1f, 1f, 5f, true);
    public ColorParameter customSpotColorActor = new(new(10f, 10f, 10f), true, hdr: true);
    public ClampedFloatParameter customSpotInnerAngleActor = new(10f, 1f, 179f, true);
    public ClampedFloatParameter customSpotOuterAngleActor = new(60f, 1f, 179f, true);
    public MinFloatParameter customSpotRangeActor = new(1f, 0f, true);
    public ClampedFloatParameter specularAOFactor = new(0.5f, 0f, 1f, true);
    public ClampedFloatParameter specularAOContrast = new(1f, 0.1f, 16f, true);
    public ClampedFloatParameter specularAOThreshold = new(0f, -1f, 1f, true);

    /// <summary>The same share for a stage alone; both count there.</summary>
    public ClampedFloatParameter globalShadowDensity = new(1f, 0f, 1f, true);

    // What is left of it on the metal and the skin of figures.
    public ClampedFloatParameter metallicShadowDensity = new(0.65f, 0f, 1f, true);
    public ClampedFloatParameter skinShadowDensity = new(0.5f, 0f, 1f, true);

    /// <summary>By how much that is turned on a stage.</summary>
    public ClampedFloatParameter reflectRotateEulerActor = new(0f, 0f, 360f, true);
    public ColorParameter decalGIIntensity = new(Color.white, true);

    public override bool IsActive() => isActive.value;

    public override bool IsTileCompatible() => true;
}
