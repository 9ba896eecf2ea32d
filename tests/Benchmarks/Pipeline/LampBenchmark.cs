using Benchmarks.Rendering;
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace Benchmarks.Pipeline;

/// <summary>
/// The base class for benchmarks that measure how much time lights add to a frame with deferred rendering and 5,000 moving
/// cubes.
/// </summary>
abstract class LampBenchmark : CubesBenchmark
{
    /// <summary>Returns the additional frame time for a number of lights in milliseconds.</summary>
    protected double CostOf(int lamps)
    {
        // Use the shortest times of alternating runs, because other processes can only slow a run down.
        double without = double.MaxValue;
        double with = double.MaxValue;
        for (int run = 0; run < 3; run++)
        {
            without = Math.Min(without, Ask("frame", Cubes, 0).time);
            with = Math.Min(with, Ask("frame", Cubes, lamps).time);
        }
        return (with - without) / 1000.0;
    }

    protected override (double time, double bytes) Measure(int cubes, int lamps) =>
        EngineCubes.Measure(
            cubes,
            0,
            camera =>
            {
                var asset = Resources.Load<NimbraRenderPipelineAsset>("pipeline/Pipeline.json")!;
                asset.m_DefaultConfig = Resources.Load<NBRPRenderConfig>("pipeline/Deferred.json");
                GraphicsSettings.renderPipelineAsset = asset;
                camera.clearFlags = CameraClearFlags.SolidColor;
                for (int i = 0; i < lamps; i++)
                    Place(new SceneObject("Lamp").AddComponent<Light>(), i);
                return CameraRendering.RenderFrame;
            }
        );

    protected abstract void Place(Light lamp, int index);
}

/// <summary>Measures lights without shadows that are distributed over the cubes.</summary>
sealed class ManyLamps : LampBenchmark
{
    const int Lamps = 200;

    protected override void Compare() => Report($"additional frame time of {Lamps} lights", CostOf(Lamps), "ms", 0.3);

    protected override void Place(Light lamp, int index)
    {
        lamp.type = index % 2 == 0 ? LightType.Point : LightType.Spot;
        lamp.range = 5f;
        lamp.transform.position = new((index % 20 - 9.5f) * 7f, 2f, (index / 20 - 4.5f) * 7f);
        lamp.transform.rotation = Quaternion.Euler(90f, 0f, 0f);
    }
}

/// <summary>
/// Measures the shadow tiles of spot lights that have no cubes in their cones, so no shadow casters are drawn.
/// </summary>
sealed class ShadowTiles : LampBenchmark
{
    const int Tiles = 31;

    protected override void Compare() =>
        Report("additional frame time of an empty shadow tile", CostOf(Tiles) / Tiles, "ms", 0.02);

    protected override void Place(Light lamp, int index)
    {
        (lamp.type, lamp.shadows, lamp.range) = (LightType.Spot, LightShadows.Soft, 5f);
        lamp.transform.position = new((index - 15f) * 4f, 3f, 0f);
        lamp.transform.rotation = Quaternion.Euler(-90f, 0f, 0f);
    }
}
