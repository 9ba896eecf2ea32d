using Engine;
using Engine.Platform;
using Engine.Rendering;
using NimbraRenderer;
using NimbraRenderer.RVT;

namespace Benchmarks.Ground;

/// <summary>
/// Measures the terrain of the sample scene with virtual texturing: the cost of painting tiles and of drawing with them, and
/// the number of frames until all visible tiles are loaded. With software rendering all cores draw, so the CPU time of all
/// threads is measured.
/// </summary>
sealed class TerrainTiles : Benchmark
{
    const int Rounds = 6;
    const int Frames = 10;

    /// <summary>The maximum number of frames to wait for the tiles.</summary>
    const int MaxFrames = 500;

    public override void Run()
    {
        MainThread.Claim();
        using var window = new Window("ground", 1280, 720, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        Frame.Rendering.Add(CameraRendering.RenderFrame);
        Frame.Present.Add(Device.Present);
        SceneManager.LoadScene("Sample");
        GraphicsSettings.renderPipelineAsset = Resources.Load<NimbraRenderPipelineAsset>("pipeline/Pipeline.json");
        Camera camera = Camera.main!;
        camera.GetComponent<NimbraAdditionalCameraData>()!.renderPostProcessing = false;
        foreach (Renderer renderer in SceneObject.FindComponents<Renderer>())
            renderer.enabled = renderer.GetComponent<SandBoxTerrain>() is not null;
        camera.transform.position = new(0f, 14f, -30f);
        camera.transform.LookAt(new(20f, 0f, 20f));
        Frame.Run(0.016);
        VirtualTextureSystem virtualTexture = camera.GetComponent<NimbraAdditionalCameraData>()!.m_RVTVolume!.RVTSystem;

        Report("frames until all tiles are loaded", CountFramesUntilLoaded(virtualTexture), "", 70);
        camera.transform.rotation = Quaternion.Euler(0f, 180f, 0f) * camera.transform.rotation;
        Frame.Run(0.016);
        Report("frames until all tiles are loaded after a camera rotation", CountFramesUntilLoaded(virtualTexture), "", 70);

        // A small window has the same pages and tiles, but the remainder of the frame takes less time.
        Resize(window, 160, 90);
        double smallWindowTime = MeasureFrame(() => { });
        Report(
            "CPU time to paint 8 tiles",
            MeasureFrame(virtualTexture.Refresh) - smallWindowTime,
            "ms",
            3 * Environment.ProcessorCount
        );
        CountFramesUntilLoaded(virtualTexture);
        Resize(window, 1280, 720);
        Report("CPU time of a frame with virtual texturing", MeasureFrame(() => { }), "ms");
        NimbraAdditionalCameraData.RenderTerrainWithRVT = false;
        Report("CPU time of a frame with blended terrain layers", MeasureFrame(() => { }), "ms");
        long bytes = virtualTexture.GetSpace(0).Tiles.Textures.Sum(texture => 4L * texture.width * texture.height);
        Report("memory of the tiles", bytes / 1e6, "MB", 152);
    }

    static void Resize(Window window, int width, int height)
    {
        Screen.SetResolution(width, height, fullScreen: false);
        window.PollEvents();
        Device.Present();
    }

    static int CountFramesUntilLoaded(VirtualTextureSystem virtualTexture)
    {
        int frames = 0;
        for (; frames < MaxFrames && !IsLoaded(virtualTexture); frames++)
            Frame.Run(0.016);
        return frames;
    }

    static bool IsLoaded(VirtualTextureSystem virtualTexture) =>
        virtualTexture is { m_Updated: true, IsOutdated: false }
        && virtualTexture.SpaceCount() > 0
        && virtualTexture.GetSpace(0).IsDisplayable
        && !virtualTexture.PendingData();

    /// <summary>
    /// Returns the CPU time of a frame in milliseconds. It is the minimum of several rounds, because other processes can only
    /// slow a frame down.
    /// </summary>
    static double MeasureFrame(Action before)
    {
        var rounds = new double[Rounds];
        for (int i = 0; i < Rounds; i++)
        {
            Frame.Run(0.016);
            TimeSpan start = Environment.CpuUsage.TotalTime;
            for (int frame = 0; frame < Frames; frame++)
            {
                before();
                Frame.Run(0.016);
            }
            rounds[i] = (Environment.CpuUsage.TotalTime - start).TotalMilliseconds / Frames;
        }
        return rounds.Min();
    }
}
