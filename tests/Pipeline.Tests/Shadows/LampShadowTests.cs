using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.Shadows;

/// <summary>Tests the texture that point and spot lights share for their shadows.</summary>
public class LampShadowTests : PipelineTest
{
    readonly List<Light> lamps = [];
    readonly Watcher watcher = new();

    public LampShadowTests()
    {
        config.m_RendererFeatures.Add(watcher);
        AddBox(new(0f, 0f, 5f), Vector3.one, Color.white);
        AddCamera(default, Vector3.forward);
    }

    /// <summary>The texture has 32 tiles. A point light needs six tiles, a spot light needs one.</summary>
    [Fact]
    public void WhereThereIsNoRoomForAllTheOthersHaveTheirsInFull()
    {
        for (int i = 0; i < 6; i++)
            AddLamp(LightType.Point, 4f + i * 0.1f);
        AddLamp(LightType.Spot, 9f);
        AddLamp(LightType.Spot, 9f);
        RunFrame();
        Assert.Equal([1f, 1f, 1f, 1f, 1f, 0f, 1f, 1f], Shadows());
        Assert.Contains("removed 6 shadow maps", TakeProblem());

        // The new light is the nearest one. Another light must fade out its shadow before the new shadow appears.
        AddLamp(LightType.Point, 1f);
        List<float[]> seen = [];
        for (int i = 0; i < 60; i++)
        {
            RunFrame();
            seen.Add(Shadows());
        }
        Assert.Contains("removed 12 shadow maps", TakeProblem());
        Assert.Equal([1f, 1f, 1f, 1f, 0f, 0f, 1f, 1f, 1f], seen[^1]);
        Assert.All(seen, static now => Assert.Equal([1f, 1f, 1f, 1f, 0f, 1f, 1f], [.. now[..4], now[5], .. now[6..8]]));
        Assert.All(seen.Zip(seen.Skip(1)), static pair => Assert.InRange(pair.First[4] - pair.Second[4], 0f, 0.1f));
        Assert.All(seen, static now => Assert.True(now[4] == 0f || now[8] == 0f));
    }

    static void RunFrame()
    {
        Engine.Frame.Run(1.0 / 60.0);
        CameraRendering.RenderFrame();
    }

    void AddLamp(LightType type, float distance)
    {
        Light lamp = new SceneObject("Lamp").AddComponent<Light>();
        (lamp.type, lamp.shadows, lamp.range) = (type, LightShadows.Hard, 20f);
        lamp.transform.position = new(0f, 0f, distance);
        lamps.Add(lamp);
    }

    /// <summary>Returns the strength of each light's shadow.</summary>
    float[] Shadows()
    {
        var strengths = new float[lamps.Count];
        foreach (ShadowSlice tile in AdditionalLightShadow.Slices)
            strengths[lamps.IndexOf(watcher.Lights!.visibleLights[tile.Light].light!)] = tile.Share;
        return strengths;
    }

    sealed class Watcher : INBRPRenderFeature
    {
        public LightData? Lights { get; private set; }

        public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) => Lights = graph.FrameData.lightData;
    }
}
