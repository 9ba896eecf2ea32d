using System.Globalization;
using Engine;
using Engine.Platform;
using Engine.Rendering;
using NimbraRenderer;
using NimbraRenderer.RVT;

namespace Benchmarks.Ground;

/// <summary>
/// Measures the main thread time for the mesh of the open-world terrain at the lowest quality. With software rendering, the
/// main thread also processes the vertices. The window is small, so that other work takes little time.
/// </summary>
sealed class TerrainMesh : Benchmark
{
    const int Rounds = 7;
    const int Frames = 20;

    Camera camera = null!;

    public override void Run()
    {
        MainThread.Claim();
        using var window = new Window("land", 160, 90, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        SceneManager.LoadScene("WideLand");
        GraphicsSettings.renderPipelineAsset = Resources.Load<NimbraRenderPipelineAsset>(
            "pipeline/NBRPRenderPipelineAsset_Low.json"
        );
        camera = Camera.main!;
        LandSurface surface = SceneObject.FindComponents<LandSurface>()[0];
        VirtualTextureSystem virtualTexture = surface.GetComponent<OpenWorldRVT>()!.RVTSystem;
        foreach (
            var (name, cameraPosition, target) in (ReadOnlySpan<(string, Vector3, Vector3)>)
                [
                    ("on the ground", new(1010f, 34f, 520f), new(1030f, 30f, 640f)),
                    ("from a hill", new(930f, 130f, 470f), new(1000f, 40f, 900f)),
                    ("from 600 m above", new(1200f, 600f, 100f), new(1000f, 0f, 1000f)),
                ]
        )
        {
            camera.transform.position = cameraPosition;
            camera.transform.LookAt(target);
            WaitForTiles(virtualTexture);
            // Alternate between both, because the speed of the computer varies.
            var costs = new double[Rounds];
            long triangles = 0;
            foreach (ref double cost in costs.AsSpan())
            {
                double timeWithTerrain = MeasureFrame();
                triangles = FrameStatistics.triangles;
                // The trees still cast shadows, and the other passes still run.
                surface.enabled = false;
                cost = timeWithTerrain - MeasureFrame();
                triangles -= FrameStatistics.triangles;
                surface.enabled = true;
            }
            Report($"main thread time {name}", GetMedian(costs), "ms", 4);
            Report("    triangles, including shadow maps", triangles, "", 50000);
        }
        DrawFrame();
        var (selectionTime, bytes) = Measure(() => MoveCamera(surface), callsPerRound: 20);
        Report("time to select the terrain sections for a moving camera", selectionTime / 1e6, "ms", 0.1);
        Report("    managed memory", bytes, "bytes per frame", 0);
    }

    /// <summary>Waits until all tiles are painted, because that work is not part of the measurement.</summary>
    static void WaitForTiles(VirtualTextureSystem virtualTexture)
    {
        for (int idleFrames = 0, i = 0; idleFrames < 10 && i < 1000; i++)
        {
            DrawFrame();
            idleFrames = virtualTexture is { m_Updated: true } && !virtualTexture.PendingData() ? idleFrames + 1 : 0;
        }
    }

    void MoveCamera(LandSurface surface)
    {
        Vector3 position = camera.transform.position;
        camera.transform.position = position with { x = 400f + (position.x - 398f) % 800f };
        surface.LateUpdate();
    }

    /// <summary>Returns the median CPU time of the main thread per frame in milliseconds.</summary>
    double MeasureFrame()
    {
        for (int i = 0; i < 10; i++)
            DrawFrame();
        var costs = new double[Frames];
        foreach (ref double cost in costs.AsSpan())
        {
            double start = GetThreadTime();
            DrawFrame();
            cost = GetThreadTime() - start;
        }
        return GetMedian(costs);
    }

    /// <summary>
    /// Returns the CPU time of this thread in milliseconds. The value of the kernel is accurate to a microsecond, that of .NET
    /// only to 10 ms.
    /// </summary>
    static double GetThreadTime() =>
        long.Parse(File.ReadAllText("/proc/thread-self/schedstat").Split(' ')[0], CultureInfo.InvariantCulture) / 1e6;
}
