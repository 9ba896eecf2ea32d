using Engine;
using Engine.Rendering;
using PipelineTests;
using VOSK.Rendering.GameLight;

namespace GameTests.Lighting;

public sealed class LightDemoTests : PipelineTest
{
    readonly LightDemoController demo;

    public LightDemoTests()
    {
        AddCamera(default, Vector3.forward);
        demo = new SceneObject("Demo").AddComponent<LightDemoController>();
        demo.sun = AddSun(30f, 0f);
        demo.skyboxSphereShader = Shader.Find("UI/SkyPreview");
        demo.skyboxes = [SkyOf(Color.red), SkyOf(Color.blue)];
        demo.reflectionProbe = new SceneObject("Probe").AddComponent<ReflectionProbe>();
        demo.reflectionProbe.resolution = 16;
    }

    Color Reflected => PixelOf(demo.reflectionProbe!.texture!, 8, 8);

    /// <summary>
    /// The first sky is selected at the start, its preview sphere shows it, and reflections follow the selection.
    /// </summary>
    [Fact]
    public void AChosenSkyIsSeenAndReflected()
    {
        RenderFrame();
        Assert.Equal(demo.skyboxes[0], SceneLighting.skybox);
        Assert.True(Reflected.r > 0.9f);
        // The center of the first preview sphere, which is 64 pixels large and has a margin of 10 pixels from the upper left
        // corner.
        Color ball = PixelOf(Device.Screen, 42, Height - 42);
        Assert.True(ball.r > 0.8f && ball.b < 0.1f, $"{ball}");
        demo.Select(demo.skyboxSpheres[1]!);
        RenderFrame();
        Assert.True(Reflected.b > 0.9f);
    }

    [Theory]
    [InlineData("no skybox preview shader")]
    [InlineData("no skybox material specified")]
    public void WithoutItsPartsItIsSwitchedOff(string warning)
    {
        if (warning.Contains("shader"))
            demo.skyboxSphereShader = null;
        else
            demo.skyboxes = [demo.skyboxes[0], null];
        RenderFrame();
        Assert.False(demo.enabled);
        Assert.Equal(warning, TakeProblem());
    }
}
