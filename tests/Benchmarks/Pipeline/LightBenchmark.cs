using Benchmarks.Rendering;
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace Benchmarks.Pipeline;

/// <summary>
/// The base class for benchmarks that measure how much time lights add to a frame with deferred rendering and 5,000 moving
/// cubes.
/// </summary>
abstract class LightBenchmark : CubesBenchmark
{
    /// <summary>Returns the additional frame time for a number of lights in milliseconds.</summary>
    protected double MeasureLights(int lightCount)
    {
        // Use the shortest times of alternating runs, because other processes can only slow a run down.
        double timeWithoutLights = double.MaxValue;
        double timeWithLights = double.MaxValue;
        for (int run = 0; run < 3; run++)
        {
            timeWithoutLights = Math.Min(timeWithoutLights, RunProcesses("frame", Cubes, 0).time);
            timeWithLights = Math.Min(timeWithLights, RunProcesses("frame", Cubes, lightCount).time);
        }
        return (timeWithLights - timeWithoutLights) / 1000.0;
    }

    protected override (double time, double bytes) Measure(int cubeCount, int lightCount) =>
        EngineCubes.Measure(
            cubeCount,
            0,
            camera =>
            {
                var asset = Resources.Load<NimbraRenderPipelineAsset>("pipeline/Pipeline.json")!;
                asset.m_DefaultConfig = Resources.Load<NBRPRenderConfig>("pipeline/Deferred.json");
                GraphicsSettings.renderPipelineAsset = asset;
                camera.clearFlags = CameraClearFlags.SolidColor;
                for (int i = 0; i < lightCount; i++)
                    SetUpLight(new SceneObject("Lamp").AddComponent<Light>(), i);
                return CameraRendering.RenderFrame;
            }
        );

    protected abstract void SetUpLight(Light light, int index);
}

/// <summary>Measures lights without shadows that are distributed over the cubes.</summary>
sealed class ManyLights : LightBenchmark
{
    const int LightCount = 200;

    protected override void Compare() =>
        Report($"additional frame time of {LightCount} lights", MeasureLights(LightCount), "ms", 0.3);

    protected override void SetUpLight(Light light, int index)
    {
        light.type = index % 2 == 0 ? LightType.Point : LightType.Spot;
        light.range = 5f;
        light.transform.position = new((index % 20 - 9.5f) * 7f, 2f, (index / 20 - 4.5f) * 7f);
        light.transform.rotation = Quaternion.Euler(90f, 0f, 0f);
    }
}

/// <summary>
/// Measures the shadow tiles of spot lights that have no cubes in their cones, so no shadow casters are drawn.
/// </summary>
sealed class ShadowTiles : LightBenchmark
{
    const int Tiles = 31;

    protected override void Compare() =>
        Report("additional frame time of an empty shadow tile", MeasureLights(Tiles) / Tiles, "ms", 0.02);

    protected override void SetUpLight(Light light, int index)
    {
        (light.type, light.shadows, light.range) = (LightType.Spot, LightShadows.Soft, 5f);
        light.transform.position = new((index - 15f) * 4f, 3f, 0f);
        light.transform.rotation = Quaternion.Euler(-90f, 0f, 0f);
    }
}
