using Benchmarks.Rendering;
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace Benchmarks.Pipeline;

/// <summary>
/// Measures a complete frame of the game's pipeline, from the moved objects to the final blit, with 5,000 visible cubes and one
/// shadow cascade. The time is compared to raylib's DrawMesh for the cubes alone.
/// </summary>
sealed class CompleteFrame : CubesBenchmark
{
    protected override void Compare()
    {
        double raylibTime = RunProcesses("raylib", Cubes, 0).time;
        var (frameTime, bytes) = RunProcesses("frame", Cubes, 0);
        Report($"frame time of {Cubes:N0} cubes, raylib with DrawMesh", raylibTime, "µs");
        Report($"frame time of {Cubes:N0} cubes with shadows, sky and final blit", frameTime, "µs", raylibTime * 0.08);
        Report("    managed memory", bytes, "bytes per frame", 0);
    }

    protected override (double time, double bytes) Measure(int cubeCount, int hiddenCount) =>
        EngineCubes.Measure(cubeCount, hiddenCount, CreateFrameAction);

    static Action CreateFrameAction(Camera camera)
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
