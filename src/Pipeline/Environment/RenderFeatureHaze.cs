using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Tells the shaders of the scene what the air does to the light on its way to the eye. They reckon with it themselves, each thing at
/// its own distance: see content/shaders/include/Air.glsl.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureHaze : INBRPRenderFeature
{
    const string Begin = "Haze";
    const string End = "HazeEnd";
    const float MetresPerKilometre = 1000f;

    /// <summary>A camera that adds to another one's picture shows things in the same air.</summary>
    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && graph.FrameData.picture.HasPostEffects && VolumeManager.stack.GetComponent<Haze>().IsActive();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        // The tables of the sky tell what the air looks like.
        graph.AddRenderPass<DummyData>(Begin, (int)InjectPoint.RenderSkyAtmosphereLUTs + 1, KeepPass, TellShaders);
        graph.AddRenderPass<DummyData>(End, InjectPoint.RenderPostEffect, KeepPass, Clear);
    }

    static void KeepPass(PassSetUpContext ctx, ref DummyData data) => ctx.pass.AvoidCull = true;

    static void TellShaders(PassRenderContext ctx, ref DummyData data)
    {
        Haze air = VolumeManager.stack.GetComponent<Haze>();
        Color color = air.color.value.linear;
        // The sky knows what the air looks like, which is not the same all around.
        Color own = color * LightAround();
        Color glow = default;
        float density = air.density.value;
        if (ctx.graph.HasActiveRenderFeature<RenderFeatureSkyAtmosphere>())
        {
            SkyAtmosphere atmosphere = VolumeManager.stack.GetComponent<SkyAtmosphere>();
            density *= atmosphere.AerialPespectiveViewDistanceScale.value;
            if (ctx.graph.FrameData.airLight.Latest is { } sky)
                (own, glow) = (color * sky.Away, color * (sky.Towards - sky.Away));
            glow.a = atmosphere.AerialPerspectiveStartDepth.value * MetresPerKilometre;
        }
        ctx.cmd.SetGlobalVector(NBRPRenderUtils.haze, new(own.r, own.g, own.b, -density / MathF.Log(2f)));
        ctx.cmd.SetGlobalVector(NBRPRenderUtils.hazeGlow, glow);
    }

    static Color LightAround()
    {
        SphericalHarmonics light = SceneLighting.ambientProbe;
        Color along = light.Evaluate(Vector3.forward) + light.Evaluate(Vector3.back);
        return (along + light.Evaluate(Vector3.left) + light.Evaluate(Vector3.right)) * 0.25f;
    }

    /// <summary>What is drawn over the finished scene, such as the UI, is in no air.</summary>
    static void Clear(PassRenderContext ctx, ref DummyData data) => ctx.cmd.SetGlobalVector(NBRPRenderUtils.haze, default);
}
