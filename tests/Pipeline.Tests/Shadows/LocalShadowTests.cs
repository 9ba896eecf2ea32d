/*
 * Asks for more shadow tiles than the shared texture holds and checks, frame by frame, which
 * shadows stay and which fade. The lightFeature is registered with the renderer to capture the
 * light data of each rendered frame. ShadowStrengths uses that data to map each shadow slice back
 * to its entry in the lights list, so a frame must have run before it is called. Its results
 * follow the order of the AddLight calls.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.Shadows;

/// <summary>Tests the texture that point and spot lights share for their shadows.</summary>
public class LocalShadowTests : PipelineTest
{
    readonly List<Light> lights = [];
    readonly LightDataFeature lightFeature = new();

    public LocalShadowTests()
    {
        config.m_RendererFeatures.Add(lightFeature);
        AddBox(new(0f, 0f, 5f), Vector3.one, Color.white);
        AddCamera(default, Vector3.forward);
    }

    /// <summary>The texture has 32 tiles. A point light needs six tiles, a spot light needs one.</summary>
    [Fact]
    public void ShadowsAboveLimitFadeAndOthersStayFull()
    {
        for (int i = 0; i < 6; i++)
            AddLight(LightType.Point, 4f + i * 0.1f);
        AddLight(LightType.Spot, 9f);
        AddLight(LightType.Spot, 9f);
        RunFrame();
        // Five point lights and two spot lights take 5 * 6 + 2 = 32 tiles. The point light at 4.5,
        // the farthest of its type, gets none, although the spot lights are farther away.
        Assert.Equal([1f, 1f, 1f, 1f, 1f, 0f, 1f, 1f], ShadowStrengths());
        Assert.Contains("removed 6 shadow maps", TakeProblem());

        // The new light is the nearest one. Another light must fade out its shadow before the new shadow appears.
        AddLight(LightType.Point, 1f);
        List<float[]> history = [];
        for (int i = 0; i < 60; i++)
        {
            RunFrame();
            history.Add(ShadowStrengths());
        }
        // Seven point lights and two spot lights want 44 tiles, 12 more than there are.
        Assert.Contains("removed 12 shadow maps", TakeProblem());
        Assert.Equal([1f, 1f, 1f, 1f, 0f, 0f, 1f, 1f, 1f], history[^1]);
        // Leaves out index 4, which loses its tiles, and index 8, which takes them over. The other
        // shadows must not flicker in any frame.
        Assert.All(
            history,
            static strengths => Assert.Equal([1f, 1f, 1f, 1f, 0f, 1f, 1f], [.. strengths[..4], strengths[5], .. strengths[6..8]])
        );
        // A shadow that fades may not grow again, and may lose at most 0.1 per frame.
        Assert.All(history.Zip(history.Skip(1)), static pair => Assert.InRange(pair.First[4] - pair.Second[4], 0f, 0.1f));
        // Both shadows at once would need 38 tiles.
        Assert.All(history, static strengths => Assert.True(strengths[4] == 0f || strengths[8] == 0f));
    }

    static void RunFrame()
    {
        Engine.Frame.Run(1.0 / 60.0);
        CameraRendering.RenderFrame();
    }

    void AddLight(LightType type, float distance)
    {
        Light light = new SceneObject("Light").AddComponent<Light>();
        (light.type, light.shadows, light.range) = (type, LightShadows.Hard, 20f);
        light.transform.position = new(0f, 0f, distance);
        lights.Add(light);
    }

    /// <summary>Returns the strength of each light's shadow.</summary>
    float[] ShadowStrengths()
    {
        // Lights without a slice keep the strength 0. The slices of a point light all write to the
        // same entry.
        var strengths = new float[lights.Count];
        foreach (ShadowSlice tile in AdditionalLightShadow.Slices)
            strengths[lights.IndexOf(lightFeature.Lights!.visibleLights[tile.LightIndex].light!)] = tile.FadeWeight;
        return strengths;
    }

    sealed class LightDataFeature : INBRPRenderFeature
    {
        public LightData? Lights { get; private set; }

        public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) => Lights = graph.FrameData.lightData;
    }
}
