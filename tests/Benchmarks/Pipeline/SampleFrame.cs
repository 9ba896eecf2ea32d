using Engine;
using Engine.Platform;
using Engine.Rendering;
using NimbraRenderer;

namespace Benchmarks.Pipeline;

/// <summary>
/// The sample scene where the processor draws: what a frame of 1280 by 720 costs all processors together, at each level of quality.
/// The time of the processors counts, and not the clock's: other programs are then less in the way.
/// </summary>
sealed class SampleFrame : Benchmark
{
    const int Frames = 40;

    /// <summary>Until then the reflections are not complete, and the tiles of the ground are still painted.</summary>
    const int FirstFrames = 50;

    /// <summary>The lowest is meant for 30 frames a second on eight idle processors.</summary>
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
            Report($"a frame, {asset}", (Environment.CpuUsage.TotalTime - start).TotalMilliseconds / Frames, "ms", goal);
        }
    }

    static void DrawFrames(int count)
    {
        for (int i = 0; i < count; i++)
            DrawFrame();
    }
}
