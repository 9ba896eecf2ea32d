using Engine;
using Engine.Platform;
using Engine.Rendering;
using NimbraRenderer;

namespace Benchmarks.Pipeline;

/// <summary>
/// The sample scene as a newcomer without a graphics card sees it: what a frame of 1280 by 720 costs all processors
/// together. The time of the processors counts, and not the clock's: other programs are then less in the way.
/// </summary>
sealed class SampleFrame : Benchmark
{
    const int Frames = 40;

    /// <summary>Until then the reflections are not complete.</summary>
    const int FirstFrames = 10;

    public override void Run()
    {
        MainThread.Claim();
        using var window = new Window("sample", 1280, 720, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        SceneManager.LoadScene("Sample");
        GraphicsSettings.renderPipelineAsset = Resources.Load<NimbraRenderPipelineAsset>("pipeline/Pipeline.json");
        DrawFrames(FirstFrames);
        TimeSpan start = Environment.CpuUsage.TotalTime;
        DrawFrames(Frames);
        // Eight idle processors then draw more than 20 frames a second.
        Report("a frame", (Environment.CpuUsage.TotalTime - start).TotalMilliseconds / Frames, "ms", 350);
    }

    static void DrawFrames(int count)
    {
        for (int i = 0; i < count; i++)
        {
            Frame.Run(0.016);
            CameraRendering.RenderFrame();
            Device.Present();
        }
    }
}
