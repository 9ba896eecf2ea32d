/*
 * Checks planar reflections by looking for red pixels where the mirror image of a red box must
 * appear, first on horizontal water and then on an upright mirror. Ambient light is switched off,
 * so that red on the surface comes from the reflection. An object with the tag of the feature has
 * to exist for a reflection to appear, and depending on the settings its transform also defines
 * the mirror plane.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace RenderFeaturesTests.ScreenRays;

public class PlanarReflectionTests : EffectTest
{
    [Theory]
    [InlineData(SSPRQuality.Full, false)]
    [InlineData(SSPRQuality.Half, true)]
    [InlineData(SSPRQuality.Mobile, false)]
    public void WaterReflectsObjectsBehindIt(SSPRQuality quality, bool usesTaggedObject)
    {
        SceneLighting.ambientProbe = default;
        camera.transform.position = new(0f, 3f, 0f);
        camera.transform.LookAt(new(0f, 0f, 12f));
        // The mirror image at the water level y = 1 spans y from -2 to 1. The central view ray
        // falls by 3 units over 12, so at the front of the box, z = 19.75, it is at y = -1.94 and
        // hits that image.
        AddUnlitBox(new(0f, 2.5f, 20f), new(8f, 3f, 0.5f), Color.red);
        SceneObject water = AddBox(new(0f, 0.5f, 15f), new(60f, 1f, 30f), Color.white);
        water.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Water")!);
        SSPR settings = profile.Add<SSPR>();
        settings.Enable.Override(true);
        settings.Quality.Override(quality);
        settings.UseTagObjectTransform.Override(usesTaggedObject);
        // With the tagged object, the height in the settings is deliberately wrong, so the
        // reflection only appears if the transform is used. Otherwise 1 matches the top of the
        // water.
        settings.WaterHeight.Override(usesTaggedObject ? -50f : 1f);
        RenderFrame();
        Color initialColor = ScreenColor(Width / 2, Height / 2 - 2);

        // Created in both cases, because the reflection is expected only from this point on, even
        // if the height comes from the settings.
        var plane = new SceneObject("Plane") { tag = RenderFeatureSSPR.SSPRTagName };
        plane.transform.position = new(0f, 1f, 0f);
        RenderFrame();
        Color reflectedColor = ScreenColor(Width / 2, Height / 2 - 2);
        Assert.True(
            reflectedColor.r > initialColor.r + 0.02f && reflectedColor.r > reflectedColor.g * 2f,
            $"The reflection is not red: the color changed from {initialColor} to {reflectedColor}."
        );

        // When the camera looks down, the reflection is stretched horizontally.
        int initialWidth = CountRedPixels();
        settings.StretchCameraDirection.Override(5f);
        settings.StretchThreshold.Override(0f);
        settings.StretchIntensity.Override(0.1f);
        RenderFrame();
        Assert.True(
            CountRedPixels() > initialWidth,
            $"The reflection was not stretched: its width changed from {initialWidth} to {CountRedPixels()} pixels."
        );
    }

    /// <summary>
    /// The reflections of the box and of the sky behind it have the same position in the image. The mirror must show the box,
    /// because it is nearer.
    /// </summary>
    [Fact]
    public void WallMirrorReflectsObjectsInFront()
    {
        SceneLighting.ambientProbe = default;
        AddUnlitBox(new(0f, 0f, 10f), Vector3.one, Color.red);
        var mirror = new SceneObject("Mirror") { tag = RenderFeatureSSPR.SSPRTagName };
        // The rotation turns the up axis to -x, so the mirror plane is x = 2 and faces the box.
        // The left face of the glass lies in this plane.
        mirror.transform.SetPositionAndRotation(new(2f, 0f, 5f), Quaternion.Euler(0f, 0f, 90f));
        SceneObject glass = AddBox(new(2.05f, 0f, 5f), new(0.1f, 4f, 6f), Color.white);
        glass.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Water")!);
        SSPR settings = profile.Add<SSPR>();
        settings.Enable.Override(true);
        settings.UseTagObjectTransform.Override(true);
        settings.StartDistance.Override(0.1f);
        RenderFrame();
        // The reflection appears 4 units to the right of the box, at the same distance.
        int column = Width / 2 + (int)(Height / 2 * 0.4f / MathF.Tan(30f * Mathf.Deg2Rad));
        // An offset of 4 at a distance of 10 is a slope of 0.4. Divided by the tangent of half the
        // field of view, this is about 0.35 of the image height to the right of the center.
        Color pixel = ScreenColor(column, Height / 2);
        Assert.True(pixel.r > 0.02f && pixel.r > pixel.g * 2f, $"{pixel}");

        // The reflection fades with the weight of its volume.
        SceneObject.Find("Volume")!.GetComponent<Volume>()!.weight = 0.5f;
        RenderFrame();
        Assert.InRange(ScreenColor(column, Height / 2).r, 0.3f * pixel.r, 0.7f * pixel.r);
    }

    /// <summary>
    /// Reads the last rendered frame without rendering, so call RenderFrame() after a change of the
    /// settings.
    /// </summary>
    static int CountRedPixels() =>
        Enumerable
            .Range(0, Width)
            .Count(x => ScreenColor(x, Height / 2 - 2) is var pixel && pixel.r > 0.02f && pixel.r > pixel.g * 2f);
}
