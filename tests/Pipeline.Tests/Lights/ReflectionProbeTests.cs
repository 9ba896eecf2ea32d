using Engine;
using Engine.Rendering;

namespace PipelineTests.Lights;

public class ReflectionProbeTests : PipelineTest
{
    /// <summary>It draws a side in each frame.</summary>
    [Fact]
    public void AProbeThatWasOffFinishesItsPicture()
    {
        ReflectionProbe probe = new SceneObject("Probe").AddComponent<ReflectionProbe>();
        probe.resolution = 16;
        RenderFrame();
        RenderFrame();
        probe.sceneObject.SetActive(false);
        RenderFrame();
        probe.sceneObject.SetActive(true);
        for (int i = 0; i < 8; i++)
            RenderFrame();
        Assert.Equal(16, probe.texture?.width);
    }

    [Fact]
    public void WhatIsAskedForIsNotReplacedByAnEarlierBeginning()
    {
        SceneLighting.skybox = Sky(Color.red);
        ReflectionProbe probe = new SceneObject("Probe").AddComponent<ReflectionProbe>();
        probe.resolution = 16;
        for (int i = 0; i < 3; i++)
            RenderFrame();
        SceneLighting.skybox = Sky(Color.blue);
        probe.RenderProbe();
        for (int i = 0; i < 8; i++)
            RenderFrame();
        Assert.True(PixelOf(probe.texture!, 8, 8).b > 0.9f);
    }

    static Material Sky(Color color)
    {
        var cube = new Cubemap(1, GraphicsFormat.R8G8B8A8_UNorm);
        for (int face = 0; face < 6; face++)
            cube.SetPixels([color], (CubemapFace)face);
        var sky = new Material(Shader.Find("Sky/Cube")!);
        sky.SetTexture("_Tex", cube);
        return sky;
    }
}
