using System.Diagnostics;
using System.Globalization;

namespace Benchmarks.Rendering;

/// <summary>
/// Culling, sorting and submitting 5,000 moving objects in 10 materials, held to what raylib's DrawMesh takes for them.
/// Mesa's no-op driver takes all calls and draws nothing, which leaves the program's own work. The driver is chosen when a
/// process starts and each library wants one for itself, so every measurement is a process of its own.
/// </summary>
sealed class SceneDrawing : Benchmark
{
    const string Task = "SCENE_DRAWING";
    const int Cubes = 5000;

    public override string Name => "SceneDrawing";

    public override void Run()
    {
        if (Environment.GetEnvironmentVariable(Task) is { } task)
        {
            RunTask(task.Split(' '));
            return;
        }
        double raylib = Ask("raylib", Cubes, 0).time;
        var (engine, bytes) = Ask("engine", Cubes, 0);
        double more = Ask("engine", 4 * Cubes, 0).time;
        double crowded = Ask("engine", Cubes, 45_000).time;
        Report("raylib, DrawMesh each", raylib, "us a frame");
        Report("the same scene", engine, "us a frame", raylib * 0.15);
        Report("managed memory", bytes, "bytes a frame", 0);
        Report("four times as many", more, "us a frame", engine * 4.5);
        Report("with 45,000 more out of sight", crowded, "us a frame", engine * 1.25);
    }

    static void RunTask(string[] task)
    {
        int cubes = int.Parse(task[1], CultureInfo.InvariantCulture);
        int hidden = int.Parse(task[2], CultureInfo.InvariantCulture);
        var (time, bytes) = task[0] == "raylib" ? (RaylibCubes.Measure(cubes), 0.0) : EngineCubes.Measure(cubes, hidden);
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture, $"={time} {bytes}"));
    }

    (double time, double bytes) Ask(string side, int cubes, int hidden)
    {
        string program = typeof(SceneDrawing).Assembly.Location;
        // raylib wants a display; the engine does without.
        var start =
            side == "raylib"
                ? new ProcessStartInfo("xvfb-run", ["-a", "-s", "-screen 0 640x480x24", "dotnet", program, Name])
                : new ProcessStartInfo("dotnet", [program, Name]);
        start.RedirectStandardOutput = true;
        start.Environment["GALLIUM_NOOP"] = "true";
        start.Environment[Task] = string.Create(CultureInfo.InvariantCulture, $"{side} {cubes} {hidden}");
        using Process process = Process.Start(start)!;
        string output = process.StandardOutput.ReadToEnd();
        process.WaitForExit();
        string answer =
            output.Split('\n').FirstOrDefault(line => line.StartsWith('='))
            ?? throw new InvalidOperationException($"no answer from {side}:\n{output}");
        double[] numbers = [.. answer[1..].Split(' ').Select(number => double.Parse(number, CultureInfo.InvariantCulture))];
        return (numbers[0], numbers[1]);
    }
}
