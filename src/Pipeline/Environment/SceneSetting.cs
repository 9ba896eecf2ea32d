using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

[ScriptApi]
public enum SceneType
{
    /// <summary>A normal scene with characters.</summary>
    Detail = 0,

    /// <summary>An open world that is seen from afar.</summary>
    World = 1,

    /// <summary>A stage that shows characters in close-up.</summary>
    HDStage = 2,
}

/// <summary>
/// The variant of the scene fog: with a single color, with additional fog clouds, with the colors of a sky texture, or with a
/// density that does not depend on the height.
/// </summary>
[ScriptApi]
public enum FogType
{
    Default = 0,
    Volumes = 1,
    Skybox = 2,
    HDStage = 3,
}

/// <summary>Scene settings that do not depend on the time of day, for vegetation, shadows and characters.</summary>
[ScriptApi]
public sealed class SceneSetting : NBRPVolumeData
{
    public BoolParameter isActive = new(false, true);

    /// <summary>The type of the scene, as a <see cref="SceneType"/> value.</summary>
    public IntParameter sceneType = new((int)SceneType.Detail, true);

    /// <summary>The fog type, as a <see cref="FogType"/> value.</summary>
    public IntParameter fogType = new((int)FogType.Default, true);

    /// <summary>A factor for the shadow strength of the main light.</summary>
    public ClampedFloatParameter realtimeShadowIntensity = new(1f, 0f, 5f);

    /// <summary>The shadow distance of the main light in meters. It overrides the distance in the render configuration.</summary>
    public ClampedFloatParameter shadowDistance = new(100f, 20f, 200f, true);

    /// <summary>
    /// A texture of large light and dark areas on the open-world terrain, which hides the repetition of the ground textures.
    /// Medium gray causes no change.
    /// </summary>
    public TextureParameter sceneMacroMap = new(null);
    public ClampedFloatParameter sceneMacroMapScale = new(0.1f, 0.01f, 0.1f);
    public ClampedFloatParameter sceneMacroMapFactor = new(0.1f, 0.01f, 0.1f);
    public TextureParameter cloudTexture = new(null, true);

    /// <summary>The origin (x, z) and the size of the open-world terrain, which the macro map covers.</summary>
    public Vector4Parameter sceneDimensions = new(new(0f, 0f, 2048f, 2048f), true);

    /// <summary>
    /// The exponent of the light that shines through leaves. Higher values require the light to be more directly behind the
    /// leaves.
    /// </summary>
    public ClampedFloatParameter scatterExponent = new(0.66f, 0.1f, 5f, true);

    /// <summary>The height in meters from which trees move with the full strength of the wind.</summary>
    public ClampedFloatParameter treeMaximumHeight = new(5f, 1f, 50f, true);

    /// <summary>The height in meters from which grass moves with the full strength of the wind.</summary>
    public ClampedFloatParameter grassMaximumHeight = new(1f, 0.1f, 5f, true);
    public ClampedFloatParameter grassWindFrequency = new(0.1f, 0.01f, 1f, true);

    // Characters.

    /// <summary>A factor for the ambient light on characters.</summary>
    public ClampedFloatParameter lightProbeIntensityActor = new(1f, 1f, 10f);

    /// <summary>
    /// The cubemap that characters reflect instead of their surroundings. <see cref="blendSpecCubeWeightActor"/> is its weight.
    /// </summary>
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

    /// <summary>
    /// A factor for the shadow strength in <see cref="SceneType.HDStage"/> scenes. It is multiplied by
    /// <see cref="realtimeShadowIntensity"/>.
    /// </summary>
    public ClampedFloatParameter globalShadowDensity = new(1f, 0f, 1f, true);

    // The fractions of the shadow strength on metal and on skin of characters.
    public ClampedFloatParameter metallicShadowDensity = new(0.65f, 0f, 1f, true);
    public ClampedFloatParameter skinShadowDensity = new(0.5f, 0f, 1f, true);

    /// <summary>
    /// The rotation of the character's reflection cubemap in degrees, in <see cref="SceneType.HDStage"/> scenes.
    /// </summary>
    public ClampedFloatParameter reflectRotateEulerActor = new(0f, 0f, 360f, true);
    public ColorParameter decalGIIntensity = new(Color.white, true);

    public override bool IsActive() => isActive.value;

    public override bool IsTileCompatible() => true;
}
