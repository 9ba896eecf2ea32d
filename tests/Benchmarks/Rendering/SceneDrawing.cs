namespace Benchmarks.Rendering;

/// <summary>Culling, sorting and submitting 5,000 moving objects in 10 materials, held to what raylib's DrawMesh takes for them.</summary>
sealed class SceneDrawing : CubesBenchmark
{
    protected override void Compare()
    {
        double raylib = Ask("raylib", Cubes, 0).time;
        var (engine, bytes) = Ask("engine", Cubes, 0);
        double more = Ask("engine", 4 * Cubes, 0).time;
        double crowded = Ask("engine", Cubes, 45_000).time;
        Report("raylib, DrawMesh each", raylib, "us a frame");
        Report("the same scene", engine, "us a frame", raylib * 0.05);
        Report("managed memory", bytes, "bytes a frame", 0);
        Report("four times as many", more, "us a frame", engine * 5);
        Report("with 45,000 more out of sight", crowded, "us a frame", engine * 1.5);
    }

    protected override (double time, double bytes) Measure(int cubes, int hidden) =>
        EngineCubes.Measure(cubes, hidden, EngineCubes.DrawObjects);
}
