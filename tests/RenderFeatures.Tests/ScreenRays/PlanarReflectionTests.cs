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
    public void WaterMirrorsWhatStandsBehindIt(SSPRQuality quality, bool byObject)
    {
        SceneLighting.ambientProbe = default;
        camera.transform.position = new(0f, 3f, 0f);
        camera.transform.LookAt(new(0f, 0f, 12f));
        AddGlow(new(0f, 2.5f, 20f), new(8f, 3f, 0.5f), Color.red);
        SceneObject water = AddBox(new(0f, 0.5f, 15f), new(60f, 1f, 30f), Color.white);
        water.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Water")!);
        SSPR settings = look.Add<SSPR>();
        settings.Enable.Override(true);
        settings.Quality.Override(quality);
        settings.UseTagObjectTransform.Override(byObject);
        settings.WaterHeight.Override(byObject ? -50f : 1f);
        RenderFrame();
        Color without = Seen(Width / 2, Height / 2 - 2);

        var plane = new SceneObject("Plane") { tag = RenderFeatureSSPR.SSPRTagName };
        plane.transform.position = new(0f, 1f, 0f);
        RenderFrame();
        Color with = Seen(Width / 2, Height / 2 - 2);
        Assert.True(
            with.r > without.r + 0.02f && with.r > with.g * 2f,
            $"The reflection is not red: the color changed from {without} to {with}."
        );

        // When the camera looks down, the reflection is stretched horizontally.
        int before = RedInRow();
        settings.StretchCameraDirection.Override(5f);
        settings.StretchThreshold.Override(0f);
        settings.StretchIntensity.Override(0.1f);
        RenderFrame();
        Assert.True(
            RedInRow() > before,
            $"The reflection was not stretched: its width changed from {before} to {RedInRow()} pixels."
        );
    }

    /// <summary>The mirror reflects the sky at the same position of the image, but from farther away.</summary>
    [Fact]
    public void AMirrorOnAWallShowsWhatStandsBeforeIt()
    {
        SceneLighting.ambientProbe = default;
        AddGlow(new(0f, 0f, 10f), Vector3.one, Color.red);
        var mirror = new SceneObject("Mirror") { tag = RenderFeatureSSPR.SSPRTagName };
        mirror.transform.SetPositionAndRotation(new(2f, 0f, 5f), Quaternion.Euler(0f, 0f, 90f));
        SceneObject glass = AddBox(new(2.05f, 0f, 5f), new(0.1f, 4f, 6f), Color.white);
        glass.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Water")!);
        SSPR settings = look.Add<SSPR>();
        settings.Enable.Override(true);
        settings.UseTagObjectTransform.Override(true);
        settings.StartDistance.Override(0.1f);
        RenderFrame();
        // The reflection appears 4 units to the right of the box, at the same distance.
        int column = Width / 2 + (int)(Height / 2 * 0.4f / MathF.Tan(30f * Mathf.Deg2Rad));
        Color seen = Seen(column, Height / 2);
        Assert.True(seen.r > 0.02f && seen.r > seen.g * 2f, $"{seen}");

        // The reflection fades with the weight of its volume.
        SceneObject.Find("Look")!.GetComponent<Volume>()!.weight = 0.5f;
        RenderFrame();
        Assert.InRange(Seen(column, Height / 2).r, 0.3f * seen.r, 0.7f * seen.r);
    }

    static int RedInRow() =>
        Enumerable.Range(0, Width).Count(x => Seen(x, Height / 2 - 2) is var seen && seen.r > 0.02f && seen.r > seen.g * 2f);
}
