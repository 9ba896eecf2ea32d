using System.Diagnostics;
using System.Globalization;

namespace Benchmarks.Rendering;

/// <summary>
/// The base class for benchmarks that draw moving cubes and compare the time to raylib. Mesa's no-op driver ignores all calls,
/// so only the work of the program itself is measured. Each measurement runs in a separate process, because the driver is
/// selected when a process starts, and the engine and raylib cannot share a process.
/// </summary>
abstract class CubesBenchmark : Benchmark
{
    protected const int Cubes = 5000;
    const int Processes = 3;
    const string TaskVariable = "CUBES";

    public sealed override void Run()
    {
        if (Environment.GetEnvironmentVariable(TaskVariable) is { } task)
            RunTask(task.Split(' '));
        else
            Compare();
    }

    protected abstract void Compare();

    /// <summary>
    /// Returns the frame time in microseconds and the number of allocated bytes per frame. Called in the process of a
    /// measurement.
    /// </summary>
    protected abstract (double time, double bytes) Measure(int cubeCount, int hiddenCount);

    /// <summary>
    /// Runs a measurement in several processes and returns the shortest time, because an unfavorable memory layout can slow a
    /// process down.
    /// </summary>
    /// <param name="side">"raylib", or anything else for <see cref="Measure"/>.</param>
    protected (double time, double bytes) RunProcesses(string side, int cubeCount, int hiddenCount)
    {
        var results = Enumerable.Range(0, Processes).Select(_ => RunProcess(side, cubeCount, hiddenCount)).ToArray();
        return (results.Min(result => result.time), results.Max(result => result.bytes));
    }

    (double time, double bytes) RunProcess(string side, int cubeCount, int hiddenCount)
    {
        string program = typeof(CubesBenchmark).Assembly.Location;
        // raylib needs a display, the engine does not.
        ProcessStartInfo startInfo =
            side == "raylib"
                ? new ProcessStartInfo("xvfb-run", ["-a", "-s", "-screen 0 640x480x24", "dotnet", program, Name])
                : new ProcessStartInfo("dotnet", [program, Name]);
        startInfo.RedirectStandardOutput = true;
        startInfo.Environment["GALLIUM_NOOP"] = "true";
        startInfo.Environment[TaskVariable] = string.Create(CultureInfo.InvariantCulture, $"{side} {cubeCount} {hiddenCount}");
        using Process process = Process.Start(startInfo)!;
        string output = process.StandardOutput.ReadToEnd();
        process.WaitForExit();
        string resultLine =
            output.Split('\n').FirstOrDefault(line => line.StartsWith('='))
            ?? throw new InvalidOperationException($"The measurement of {side} returned no result:\n{output}");
        double[] values = [.. resultLine[1..].Split(' ').Select(value => double.Parse(value, CultureInfo.InvariantCulture))];
        return (values[0], values[1]);
    }

    void RunTask(string[] task)
    {
        int cubeCount = int.Parse(task[1], CultureInfo.InvariantCulture);
        int hiddenCount = int.Parse(task[2], CultureInfo.InvariantCulture);
        var (time, bytes) = task[0] == "raylib" ? (RaylibCubes.Measure(cubeCount), 0.0) : Measure(cubeCount, hiddenCount);
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture, $"={time} {bytes}"));
    }
}
