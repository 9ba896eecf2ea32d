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
        SceneLighting.skybox = SkyOf(Color.red);
        ReflectionProbe probe = new SceneObject("Probe").AddComponent<ReflectionProbe>();
        probe.resolution = 16;
        for (int i = 0; i < 3; i++)
            RenderFrame();
        SceneLighting.skybox = SkyOf(Color.blue);
        probe.RenderProbe();
        for (int i = 0; i < 8; i++)
            RenderFrame();
        Assert.True(PixelOf(probe.texture!, 8, 8).b > 0.9f);
    }
}
