using Engine;
using Engine.Rendering;
using NimbraRenderer;
using SampleScene.Scenery;

namespace SampleScene;

/// <summary>
/// The appearance of a lake from below the surface: objects take on the color of the water with increasing distance.
/// </summary>
static class UnderwaterVolume
{
    const float Depth = 20f;

    /// <param name="surface">The center of the surface.</param>
    /// <param name="size">The width and length of the lake.</param>
    public static void Add(SceneBuilder builder, Vector3 surface, float size, VolumeProfile profile)
    {
        // Scripts keep volumes at the root of a scene active in other scenes, too.
        Volume water = builder.Add("Water", "Under Water", surface, Quaternion.identity).AddComponent<Volume>();
        water.isGlobal = false;
        water.box = new(new(0f, -0.5f * Depth, 0f), new(size, Depth, size));
        // Higher than the priority of the weather, which scripts create.
        water.priority = 10f;
        water.sharedProfile = profile;
    }

    /// <param name="surfaceHeight">The height of the surface.</param>
    public static VolumeProfile CreateProfile(float surfaceHeight)
    {
        VolumeProfile profile = new() { name = "UnderWater" };
        SceneWeather water = profile.Add<SceneWeather>();
        water.SetAllOverridesTo(false);
        water.fogColor.Override(new(0.07f, 0.25f, 0.26f));
        water.fogDepthStart.Override(0f);
        water.fogDepthDensity.Override(0.06f);
        water.fogHeightStart.Override(surfaceHeight);
        water.fogHeightDensity.Override(0.15f);
        return profile;
    }
}
