using Engine;
using Engine.Platform;
using Engine.Rendering;
using NimbraRenderer;
using NimbraRenderer.RVT;

namespace Benchmarks.Ground;

/// <summary>
/// The ground of the sample scene, painted in tiles and read: what that costs, and how long it is to be seen that something is missing.
/// The time of all processors counts, as they draw.
/// </summary>
sealed class GroundFromTiles : Benchmark
{
    const int Rounds = 6;
    const int Frames = 10;

    /// <summary>Until the tiles show everything; it is a fault if it never does.</summary>
    const int MostFrames = 500;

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
        VirtualTextureSystem ground = camera.GetComponent<NimbraAdditionalCameraData>()!.m_RVTVolume!.RVTSystem;

        Report("frames until all tiles are there", FramesUntilShown(ground), "", 70);
        camera.transform.rotation = Quaternion.Euler(0f, 180f, 0f) * camera.transform.rotation;
        Frame.Run(0.016);
        Report("frames after a turn", FramesUntilShown(ground), "", 70);

        // Pages and tiles are the same in a small picture, which is drawn sooner.
        Resize(window, 160, 90);
        double small = Cost(() => { });
        Report("painting 8 tiles", Cost(ground.Refresh) - small, "ms", 3 * Environment.ProcessorCount);
        FramesUntilShown(ground);
        Resize(window, 1280, 720);
        Report("a frame with the ground from tiles", Cost(() => { }), "ms");
        NimbraAdditionalCameraData.RenderTerrainWithRVT = false;
        Report("a frame with the ground blended", Cost(() => { }), "ms");
        long bytes = ground.GetSpace(0).Tiles.Textures.Sum(texture => 4L * texture.width * texture.height);
        Report("memory", bytes / 1e6, "MB", 152);
    }

    static void Resize(Window window, int width, int height)
    {
        Screen.SetResolution(width, height, fullScreen: false);
        window.PollEvents();
        Device.Present();
    }

    static int FramesUntilShown(VirtualTextureSystem ground)
    {
        int frames = 0;
        for (; frames < MostFrames && !ShowsAll(ground); frames++)
            Frame.Run(0.016);
        return frames;
    }

    static bool ShowsAll(VirtualTextureSystem ground) =>
        ground is { m_Updated: true, IsBehind: false }
        && ground.SpaceCount() > 0
        && ground.GetSpace(0).IsShown
        && !ground.PendingData();

    /// <summary>The least of some rounds: others are at work on the same machine.</summary>
    static double Cost(Action before)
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
