using Engine;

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
}
