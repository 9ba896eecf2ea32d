using Engine;
using Engine.Platform;
using Engine.Rendering;
using NimbraRenderer;

namespace Benchmarks.Pipeline;

/// <summary>
/// Measures the CPU time on all cores for a frame of the sample scene, at 1280 x 720 with software rendering and at each
/// quality level. CPU time depends less on other processes than elapsed time.
/// </summary>
sealed class SampleFrame : Benchmark
{
    const int Frames = 40;

    /// <summary>The number of frames until the reflections are complete and the terrain tiles are painted.</summary>
    const int FirstFrames = 50;

    /// <summary>
    /// The pipeline assets of the quality levels and the maximum CPU time in milliseconds. At the lowest level, eight idle
    /// cores achieve 30 frames per second.
    /// </summary>
    static readonly (string asset, double goal)[] levels =
    [
        ("NBRPRenderPipelineAsset_Low", 200),
        ("NBRPRenderPipelineAsset_Mideum", 350),
        ("Pipeline", 550),
    ];

    public override void Run()
    {
        MainThread.Claim();
        using var window = new Window("sample", 1280, 720, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        SceneManager.LoadScene("Sample");
        foreach (var (asset, goal) in levels)
        {
            GraphicsSettings.renderPipelineAsset = Resources.Load<NimbraRenderPipelineAsset>($"pipeline/{asset}.json");
            DrawFrames(FirstFrames);
            TimeSpan start = Environment.CpuUsage.TotalTime;
            DrawFrames(Frames);
            Report(
                $"CPU time of a frame, {asset}",
                (Environment.CpuUsage.TotalTime - start).TotalMilliseconds / Frames,
                "ms",
                goal
            );
        }
    }

    static void DrawFrames(int count)
    {
        for (int i = 0; i < count; i++)
            DrawFrame();
    }
}
