using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace RenderFeaturesTests.Weather;

/// <summary>Tests exponential height fog and volumetric lighting.</summary>
public class HeightFogTests : EffectTest
{
    const int Left = Width / 4;
    const int Right = Width * 3 / 4;

    readonly ExponentialHeightFog fog;

    public HeightFogTests()
    {
        AddWallAndPane(400f);
        fog = look.Add<ExponentialHeightFog>();
        fog.Enable.Override(true);
        fog.FogIntensity.Override(0.05f);
        fog.SecFogIntensity.Override(0.05f);
        fog.FogHeightFallOff.Override(0.001f);
        fog.SecFogHeightFallOff.Override(0.001f);
        fog.FogInscatteringColor.Override(new(0f, 1f, 0f));
    }

    void SetVolumetric()
    {
        fog.VolumetricFog.Override(true);
        fog.ViewDistance.Override(60f);
    }

    /// <summary>Adds dense fog at a distance of 8 to 12 m from the camera, in the right half of the image.</summary>
    static LocalVolumetricFog AddBoxOfFog(float extinction)
    {
        LocalVolumetricFog box = new SceneObject("Fog").AddComponent<LocalVolumetricFog>();
        box.transform.position = new(10f, 0f, 10f);
        box.parameters = new(Color.white, extinction) { size = new(20f, 20f, 4f) };
        return box;
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void FarThingsVanishAndNearOnesDoNot(bool isVolumetric)
    {
        SceneLighting.ambientProbe = default;
        fog.VolumetricFog.Override(isVolumetric);
        RenderFrame();
        Color far = Seen(x: Right);
        Color near = Seen(x: Left);
        Assert.True(far.g > 0.5f && far.r < 0.1f, $"{far}");
        Assert.True(near.r > 0.9f && near.g < 0.05f, $"{near}");
    }

    /// <summary>Text, images, smoke and glass are covered by fog like opaque objects.</summary>
    [Theory]
    [InlineData("UI/Default")]
    [InlineData("Sprites/Default")]
    [InlineData("Objects/Transparent")]
    public void FogLiesOnAllThatIsSeeThrough(string shader)
    {
        SceneLighting.ambientProbe = default;
        AddSun(20f, 0f);
        SceneObject sign = AddGlow(new(100f, 0f, 200f), new(150f, 150f, 1f), Color.white);
        Material material = new(Shader.Find(shader)!);
        material.SetTexture("_MainTex", Texture2D.whiteTexture);
        sign.GetComponent<Renderer>()!.sharedMaterial = material;
        fog.FogInscatteringColor.Override(Color.black);
        fog.Enable.Override(false);
        RenderFrame();
        float clear = Seen(x: Right).r;
        fog.Enable.Override(true);
        RenderFrame();
        float foggy = Seen(x: Right).r;
        Assert.True(clear > 0.5f && foggy < 0.3f * clear, $"{clear} {foggy}");
    }

    [Fact]
    public void TheHeightsAreClear()
    {
        fog.FogHeight.Override(-100f);
        fog.FogHeightFallOff.Override(2f);
        fog.SecFogHeightFallOff.Override(2f);
        RenderFrame();
        Assert.True(Seen(x: Right).r > 0.95f);
        // The camera above the fog sees it below.
        camera.transform.rotation = Quaternion.Euler(40f, 0f, 0f);
        RenderFrame();
        Assert.True(Seen(x: Right).r < 0.1f);
    }

    /// <summary>Infinite densities are clamped to the valid range. A density of 0 draws no fog.</summary>
    [Theory]
    [InlineData(float.PositiveInfinity, true)]
    [InlineData(float.NegativeInfinity, false)]
    [InlineData(0f, false)]
    public void AnyDensityIsDrawn(float density, bool isThere)
    {
        fog.SecFogIntensity.Override(0f);
        fog.FogIntensity.Override(density);
        RenderFrame();
        Assert.Equal(isThere, passes.Names.Contains("ExponentialHeightFog"));
        Assert.Equal(isThere, Seen(x: Right).r < 0.5f);
        Assert.True(Seen(x: Left).r > 0.9f);
    }

    [Fact]
    public void TheStrongerOfTwoVolumesDecides()
    {
        Volume other = new SceneObject("Other").AddComponent<Volume>();
        other.priority = 1f;
        ExponentialHeightFog clear = other.profile.Add<ExponentialHeightFog>();
        clear.Enable.Override(false);
        RenderFrame();
        Assert.DoesNotContain("ExponentialHeightFog", passes.Names);
        Assert.True(Seen(x: Right).r > 0.95f);
        other.priority = -1f;
        RenderFrame();
        Assert.True(Seen(x: Right).r < 0.1f);
    }

    [Theory]
    [InlineData(0f, 0.00002f, 0f)]
    [InlineData(50f, 0.00001f, 5000f)]
    [InlineData(100000f, 0.00002f / 8832f, 65536f)]
    public void AnEyeSeesTheFogOfItsHeight(float height, float density, float observer)
    {
        fog.FogIntensity.Override(0.02f);
        fog.FogHeightFallOff.Override(0.2f);
        fog.SecFogIntensity.Override(0f);
        fog.SecFogHeight.Override(7f);
        RenderFrame();
        new RenderFeatureExponentialHeightFog().ComputeFogParams(height, out Vector4 p1, out Vector4 p2, out Vector4 p3);
        Assert.Equal(1f, p1.x / density, 0.01f);
        Assert.Equal((0f, 700f), (p2.x, p2.w));
        Assert.Equal(observer, p3.z);
    }

    [Fact]
    public void CellsGetLongerWithTheDistance()
    {
        Assert.Equal(
            new(480, 270, 128),
            RenderFeatureExponentialHeightFog.GetVolumetricFogGridSize(new(1920, 1080), out int pixels)
        );
        Assert.Equal(4, pixels);
        Assert.Equal(2000, RenderFeatureExponentialHeightFog.GetVolumetricFogGridSize(new(10000, 100), out pixels).x);
        Assert.Equal(5, pixels);
        Vector3 z = RenderFeatureExponentialHeightFog.GetVolumetricFogGridZParams(0.3f, 10f, 128);
        Assert.Equal(0f, MathF.Log2(0.395f * z.x + z.y) * z.z, 0.001f);
        Assert.Equal(127f, MathF.Log2(10f * z.x + z.y) * z.z, 0.001f);
        Assert.Equal(default, RenderFeatureExponentialHeightFog.VolumetricFogTemporalRandom(1024));
        Assert.Equal(new(0.75f, 1f / 9f, 0.6f, 0f), RenderFeatureExponentialHeightFog.VolumetricFogTemporalRandom(1027));
    }

    [Theory]
    [InlineData(2f)]
    [InlineData(float.PositiveInfinity)]
    public void ABoxOfFogHidesWhatIsBehindIt(float extinction)
    {
        SetVolumetric();
        fog.FogIntensity.Override(0.0001f);
        fog.SecFogIntensity.Override(0f);
        SceneLighting.ambientProbe = default;
        LocalVolumetricFog box = AddBoxOfFog(extinction);
        // The pane on the left is in front of the fog box, and the wall on the right is behind it.
        RenderFrame();
        Assert.True(Seen(x: Right).r < 0.1f);
        Assert.True(Seen(x: Left).r > 0.9f);
        box.enabled = false;
        for (int i = 0; i < 60; i++)
            RenderFrame();
        Assert.True(Seen(x: Right).r > 0.9f);
    }

    /// <summary>Each frame samples the cells at the edge of the box at different positions.</summary>
    [Fact]
    public void TheEdgeOfABoxOfFogStandsStill()
    {
        SetVolumetric();
        fog.FogIntensity.Override(0.0001f);
        fog.SecFogIntensity.Override(0f);
        LocalVolumetricFog box = AddBoxOfFog(extinction: 5f);
        (box.parameters.albedo, box.parameters.border) = (Color.black, 0f);
        box.transform.eulerAngles = new(0f, 0f, 20f);
        float[]? last = null;
        float most = 0f;
        for (int i = 0; i < 60; i++)
        {
            RenderFrame();
            float[] now = [.. PixelsOf(Device.Screen).Select(static pixel => pixel.g)];
            if (i > 40)
                most = MathF.Max(most, now.Zip(last!, static (a, b) => MathF.Abs(a - b)).Max());
            last = now;
        }
        Assert.InRange(most, 0f, 0.2f);
    }

    /// <summary>Volumetric fog near the camera uses the general settings, too.</summary>
    [Fact]
    public void LitFogStartsWhereItIsTold()
    {
        SetVolumetric();
        AddSun(40f, 0f);
        fog.StartDistance.Override(500f);
        RenderFrame();
        Assert.True(Seen(x: Right).r > 0.95f, $"{Seen(x: Right)}");
    }

    [Fact]
    public void EvenViewsShowTheFog()
    {
        SetVolumetric();
        (camera.orthographic, camera.orthographicSize) = (true, 3f);
        RenderFrame();
        Color far = Seen(x: Right);
        Assert.True(far.g > 0.5f && far.r < 0.1f, $"{far}");
    }

    /// <summary>Each frame reuses the result of the previous one, but must not keep NaN values.</summary>
    [Fact]
    public void ABadColorDoesNotStay()
    {
        SetVolumetric();
        AddSun(40f, 0f);
        fog.FogInscatteringColor.Override(Color.black);
        RenderFrame();
        float before = Seen(x: Right).r;
        fog.Albedo = new(new(float.NaN, 1f, 1f), true);
        RenderFrame();
        fog.Albedo.Override(Color.white);
        RenderFrame();
        Assert.Equal(before, Seen(x: Right).r, 0.1f);
    }

    /// <summary>Fog near a light is lit more strongly than fog farther away.</summary>
    [Fact]
    public void LampsShineInTheFog()
    {
        SetVolumetric();
        SceneLighting.ambientProbe = default;
        fog.FogInscatteringColor.Override(Color.black);
        Light lamp = new SceneObject("Lamp").AddComponent<Light>();
        (lamp.transform.position, lamp.range, lamp.intensity, lamp.color) = (new(3f, 0f, 12f), 8f, 30f, Color.blue);
        AddBoxOfFog(0.3f);
        RenderFrame();
        Color around = Seen(x: Width / 2 + 30);
        Color beside = Seen(x: Width - 8);
        Assert.True(around.b > 2f * around.r && around.b > beside.b, $"{around} {beside}");
    }

    /// <summary>A configuration can omit the compute shader that assigns lights to the grid.</summary>
    [Fact]
    public void LitFogIsDrawnWithoutLampsToo()
    {
        SetVolumetric();
        config.m_RendererFeatures.OfType<RenderFeatureComputeLightGrid>().Single().m_Shader = null;
        RenderFrame();
        Assert.True(Seen(x: Right).r < 0.1f);
    }

    /// <summary>An object between the sun and the fog casts a shadow into the fog.</summary>
    [Fact]
    public void TheFogHasShadowsInIt()
    {
        SetVolumetric();
        SceneLighting.ambientProbe = default;
        fog.FogInscatteringColor.Override(Color.black);
        AddSun(90f, 0f);
        AddBoxOfFog(0.5f);
        RenderFrame();
        float open = Seen(x: Right).g;
        AddBox(new(10f, 30f, 10f), new(60f, 1f, 60f), Color.white);
        for (int i = 0; i < 40; i++)
            RenderFrame();
        Assert.True(Seen(x: Right).g < 0.5f * open, $"{open} {Seen(x: Right)}");
    }

    /// <summary>The small cubemap of the sky, which lights objects, is rendered once and then reused.</summary>
    [Fact]
    public void TheFirstPictureOfTheSkyHasAllOfTheFog()
    {
        AddSun(40f, 10f);
        SkyAtmosphere air = look.Add<SkyAtmosphere>();
        air.Enable.Override(true);
        air.SkyLuminanceFactor.Override(new(0.2f, 0.2f, 0.2f));
        fog.FogInscatteringColor.Override(Color.black);
        AddBox(new(3f, 0f, 6f), Vector3.one * 4f, new(0.15f, 0.15f, 0.15f));
        RenderFrame();
        Color first = Seen(x: Right);
        fog.FogIntensity.Override(0.0499f);
        RenderFrame();
        Assert.Equal(Seen(x: Right).b, first.b, 0.004f);
    }

    [Fact]
    public void ThingsAreLitByTheFoggySky()
    {
        AddSun(40f, 90f);
        SkyAtmosphere air = look.Add<SkyAtmosphere>();
        air.Enable.Override(true);
        AddBox(new(2f, 0f, 4f), Vector3.one * 2f, Color.white);
        fog.Enable.Override(false);
        RenderFrame();
        Color before = Seen(x: Right);
        fog.Enable.Override(true);
        RenderFrame();
        Color after = Seen(x: Right);
        Assert.True(after.g / after.r > 1.2f * before.g / before.r, $"{before} {after}");
    }

    /// <summary>
    /// If one volume limits the distance of the fog and another does not, the limit decreases gradually with the weight.
    /// </summary>
    [Theory]
    [InlineData(0.1f, 5000f)]
    [InlineData(1f, 500f)]
    public void TheEndOfTheFogComesFromFarAway(float weight, float expected)
    {
        Volume other = new SceneObject("Other").AddComponent<Volume>();
        (other.priority, other.weight) = (1f, weight);
        other.profile.Add<ExponentialHeightFog>().FogCutOffDistance.Override(500f);
        RenderFrame();
        Assert.Equal(expected, VolumeManager.stack.GetComponent<ExponentialHeightFog>().FogCutOffDistance.value, 0.1f);
    }

    /// <summary>A small weight of a volume that changes the fog has a small effect.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void TheFogBeforeTheSkyChangesWithTheWeight(bool becomesVolumetric)
    {
        AddSun(30f, 0f);
        look.Add<SkyAtmosphere>().Enable.Override(true);
        camera.clearFlags = CameraClearFlags.Skybox;
        camera.transform.forward = Vector3.back;
        Volume other = new SceneObject("Other").AddComponent<Volume>();
        other.priority = 1f;
        ExponentialHeightFog there = other.profile.Add<ExponentialHeightFog>();
        there.Enable.Override(true);
        if (becomesVolumetric)
            there.VolumetricFog.Override(true);
        else
            there.FogCutOffDistance.Override(9000f);
        Color Sky(float weight)
        {
            other.weight = weight;
            for (int i = 0; i < 4; i++)
                RenderFrame();
            return Seen();
        }
        Color without = Sky(0f);
        Assert.NotEqual(without.r, Sky(1f).r, 0.1f);
        Assert.Equal(without.r, Sky(0.01f).r, 0.03f);
    }
}
