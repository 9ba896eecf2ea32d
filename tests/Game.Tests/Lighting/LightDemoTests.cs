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
        demo.skyboxes = [CreateSkybox(Color.red), CreateSkybox(Color.blue)];
        demo.reflectionProbe = new SceneObject("Probe").AddComponent<ReflectionProbe>();
        demo.reflectionProbe.resolution = 16;
    }

    Color ReflectedColor => PixelOf(demo.reflectionProbe!.texture!, 8, 8);

    /// <summary>
    /// The first sky is selected at the start, its preview sphere shows it, and reflections follow the selection.
    /// </summary>
    [Fact]
    public void SelectedSkyIsVisibleAndReflected()
    {
        RenderFrame();
        Assert.Equal(demo.skyboxes[0], SceneLighting.skybox);
        Assert.True(ReflectedColor.r > 0.9f);
        // The center of the first preview sphere, which is 64 pixels large and has a margin of 10 pixels from the upper left
        // corner.
        Color previewColor = PixelOf(Device.Screen, 42, Height - 42);
        Assert.True(previewColor.r > 0.8f && previewColor.b < 0.1f, $"{previewColor}");
        demo.Select(demo.skyboxSpheres[1]!);
        RenderFrame();
        Assert.True(ReflectedColor.b > 0.9f);
    }

    [Theory]
    [InlineData("no skybox preview shader")]
    [InlineData("no skybox material specified")]
    public void MissingPartsDisableDemoWithWarning(string warning)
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
