using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Sets the haze parameters for the shaders of the scene. The shaders apply the haze at the distance of each object. See
/// content/shaders/include/Air.glsl.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureHaze : INBRPRenderFeature
{
    const string Begin = "Haze";
    const string End = "HazeEnd";
    const float MetresPerKilometre = 1000f;

    /// <summary>
    /// Returns whether the haze is active. A camera that draws into the frame of another camera uses the same haze.
    /// </summary>
    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && graph.FrameData.picture.HasPostEffects && VolumeManager.stack.GetComponent<Haze>().IsActive();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        // Run after the atmosphere tables, which contain the color of the haze.
        graph.AddRenderPass<DummyData>(Begin, (int)InjectPoint.RenderSkyAtmosphereLUTs + 1, KeepPass, TellShaders);
        graph.AddRenderPass<DummyData>(End, InjectPoint.RenderPostEffect, KeepPass, Clear);
    }

    static void KeepPass(PassSetUpContext ctx, ref DummyData data) => ctx.pass.AvoidCull = true;

    static void TellShaders(PassRenderContext ctx, ref DummyData data)
    {
        Haze air = VolumeManager.stack.GetComponent<Haze>();
        Color color = air.color.value.linear;
        // The atmosphere provides separate colors towards the sun and away from it. Without it, use the ambient light.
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

    /// <summary>Disables the haze for everything that is drawn over the finished scene, such as the UI.</summary>
    static void Clear(PassRenderContext ctx, ref DummyData data) => ctx.cmd.SetGlobalVector(NBRPRenderUtils.haze, default);
}
