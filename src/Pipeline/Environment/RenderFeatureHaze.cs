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
    const string PassName = "Haze";
    const string EndPassName = "HazeEnd";
    const float MetersPerKilometer = 1000f;

    /// <summary>
    /// Returns whether the haze is active. It requires post effects in the shared frame, so a camera that draws into the frame
    /// of another camera uses the haze of that frame.
    /// </summary>
    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && graph.FrameData.sharedFrame.HasPostEffects && VolumeManager.stack.GetComponent<Haze>().IsActive();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        // Run after the atmosphere tables, which contain the color of the haze.
        graph.AddRenderPass<DummyData>(
            PassName,
            (int)InjectPoint.RenderSkyAtmosphereLUTs + 1,
            PreventCulling,
            SetShaderParameters
        );
        graph.AddRenderPass<DummyData>(EndPassName, InjectPoint.RenderPostEffect, PreventCulling, DisableHaze);
    }

    static void PreventCulling(PassSetUpContext ctx, ref DummyData data) => ctx.pass.AvoidCull = true;

    static void SetShaderParameters(PassRenderContext ctx, ref DummyData data)
    {
        Haze settings = VolumeManager.stack.GetComponent<Haze>();
        Color color = settings.color.value.linear;
        // The atmosphere provides separate colors towards the sun and away from it. Without it, use the ambient light.
        Color hazeColor = color * GetAmbientLight();
        Color glow = default;
        float density = settings.density.value;
        if (ctx.graph.HasActiveRenderFeature<RenderFeatureSkyAtmosphere>())
        {
            SkyAtmosphere atmosphere = VolumeManager.stack.GetComponent<SkyAtmosphere>();
            density *= atmosphere.AerialPespectiveViewDistanceScale.value;
            if (ctx.graph.FrameData.atmosphereColors.Latest is { } skyColors)
                (hazeColor, glow) = (color * skyColors.Away, color * (skyColors.Towards - skyColors.Away));
            glow.a = atmosphere.AerialPerspectiveStartDepth.value * MetersPerKilometer;
        }
        ctx.cmd.SetGlobalVector(NBRPRenderUtils.haze, new(hazeColor.r, hazeColor.g, hazeColor.b, -density / MathF.Log(2f)));
        ctx.cmd.SetGlobalVector(NBRPRenderUtils.hazeGlow, glow);
    }

    static Color GetAmbientLight()
    {
        SphericalHarmonics light = SceneLighting.ambientProbe;
        Color sum = light.Evaluate(Vector3.forward) + light.Evaluate(Vector3.back);
        return (sum + light.Evaluate(Vector3.left) + light.Evaluate(Vector3.right)) * 0.25f;
    }

    /// <summary>Disables the haze for everything that is drawn over the finished scene, such as the UI.</summary>
    static void DisableHaze(PassRenderContext ctx, ref DummyData data) => ctx.cmd.SetGlobalVector(NBRPRenderUtils.haze, default);
}
