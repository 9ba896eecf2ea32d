using Benchmarks.Rendering;
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace Benchmarks.Pipeline;

/// <summary>
/// A whole frame of the game's pipeline, from the moved objects to the final blit, with 5,000 visible cubes in one shadow
/// cascade: held to what raylib's DrawMesh takes for the cubes alone.
/// </summary>
sealed class WholeFrame : CubesBenchmark
{
    protected override void Compare()
    {
        double raylib = Ask("raylib", Cubes, 0).time;
        var (frame, bytes) = Ask("frame", Cubes, 0);
        Report("raylib, DrawMesh each", raylib, "us a frame");
        Report("the same scene with shadows, sky and final blit", frame, "us a frame", raylib * 0.08);
        Report("managed memory", bytes, "bytes a frame", 0);
    }

    protected override (double time, double bytes) Measure(int cubes, int hidden) =>
        EngineCubes.Measure(cubes, hidden, DrawFrame);

    static Action DrawFrame(Camera camera)
    {
        var asset = Resources.Load<NimbraRenderPipelineAsset>("pipeline/Pipeline.json")!;
        NBRPShadowConfig shadows = asset.m_DefaultConfig!.m_ShadowConfig;
        shadows.mainLightShadowCascadesCount = 1;
        shadows.maxShadowDistance = camera.farClipPlane;
        GraphicsSettings.renderPipelineAsset = asset;
        SceneLighting.skybox = new(Shader.Find("Sky/Gradient")!);
        Light sun = new SceneObject("Sun").AddComponent<Light>();
        sun.type = LightType.Directional;
        sun.shadows = LightShadows.Soft;
        sun.transform.rotation = Quaternion.Euler(45f, 30f, 0f);
        return CameraRendering.RenderFrame;
    }
}
