/*
 * Checks how the engine's drawing time relates to raylib's and how it grows with the scene.
 * Compare runs in the parent process and starts the measurements, while Measure runs in the child
 * processes.
 */
namespace Benchmarks.Rendering;

/// <summary>
/// Measures culling, sorting and submitting 5,000 moving objects with 10 materials. The time is compared to raylib's DrawMesh.
/// </summary>
sealed class SceneDrawing : CubesBenchmark
{
    protected override void Compare()
    {
        double raylibTime = RunProcesses("raylib", Cubes, 0).time;
        var (engineTime, bytes) = RunProcesses("engine", Cubes, 0);
        double largeSceneTime = RunProcesses("engine", 4 * Cubes, 0).time;
        double hiddenCubesTime = RunProcesses("engine", Cubes, 45_000).time;
        Report($"frame time of {Cubes:N0} cubes, raylib with DrawMesh", raylibTime, "µs");
        // The goals are relative, so they hold on slow and fast computers alike. If the engine
        // takes 200 µs, four times the cubes may take 1,000 µs, and 45,000 hidden ones may raise
        // the time to 300 µs.
        Report($"frame time of {Cubes:N0} cubes", engineTime, "µs", raylibTime * 0.05);
        Report("    managed memory", bytes, "bytes per frame", 0);
        Report($"frame time of {4 * Cubes:N0} cubes", largeSceneTime, "µs", engineTime * 5);
        Report($"frame time of {Cubes:N0} cubes, 45,000 others outside the view", hiddenCubesTime, "µs", engineTime * 1.5);
    }

    protected override (double time, double bytes) Measure(int cubeCount, int hiddenCount) =>
        EngineCubes.Measure(cubeCount, hiddenCount, EngineCubes.CreateObjectAction);
}
