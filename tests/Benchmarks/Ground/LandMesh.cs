using System.Globalization;
using Engine;
using Engine.Platform;
using Engine.Rendering;
using NimbraRenderer;
using NimbraRenderer.RVT;

namespace Benchmarks.Ground;

/// <summary>
/// What the mesh of the wide land costs the main thread at the lowest quality, where it works on vertices itself. The picture is small, so
/// that little else is to be done.
/// </summary>
sealed class LandMesh : Benchmark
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
        VirtualTextureSystem ground = surface.GetComponent<OpenWorldRVT>()!.RVTSystem;
        foreach (
            var (name, eye, target) in (ReadOnlySpan<(string, Vector3, Vector3)>)
                [
                    ("on the ground", new(1010f, 34f, 520f), new(1030f, 30f, 640f)),
                    ("from a hill", new(930f, 130f, 470f), new(1000f, 40f, 900f)),
                    ("from 600 m above", new(1200f, 600f, 100f), new(1000f, 0f, 1000f)),
                ]
        )
        {
            camera.transform.position = eye;
            camera.transform.LookAt(target);
            AwaitTiles(ground);
            // In turn, as the machine is faster at one time than at another.
            var costs = new double[Rounds];
            long triangles = 0;
            foreach (ref double cost in costs.AsSpan())
            {
                double with = Cost();
                triangles = FrameStatistics.triangles;
                // The trees still need their shadows, and the rest of the picture its passes.
                surface.enabled = false;
                cost = with - Cost();
                triangles -= FrameStatistics.triangles;
                surface.enabled = true;
            }
            Report($"main thread, {name}", Median(costs), "ms", 4);
            Report("triangles, with those in shadow maps", triangles, "", 50000);
        }
        DrawFrame();
        var (choosing, bytes) = Measure(() => Move(surface), callsPerRound: 20);
        Report("choosing the pieces for a camera on its way", choosing / 1e6, "ms", 0.1);
        Report("allocated by it", bytes, "bytes", 0);
    }

    /// <summary>Painting them is not what is measured here.</summary>
    static void AwaitTiles(VirtualTextureSystem ground)
    {
        for (int quiet = 0, i = 0; quiet < 10 && i < 1000; i++)
        {
            DrawFrame();
            quiet = ground is { m_Updated: true } && !ground.PendingData() ? quiet + 1 : 0;
        }
    }

    void Move(LandSurface surface)
    {
        Vector3 place = camera.transform.position;
        camera.transform.position = place with { x = 400f + (place.x - 398f) % 800f };
        surface.LateUpdate();
    }

    /// <summary>The processor time of the main thread for a usual frame.</summary>
    double Cost()
    {
        for (int i = 0; i < 10; i++)
            DrawFrame();
        var costs = new double[Frames];
        foreach (ref double cost in costs.AsSpan())
        {
            double start = ThreadTime();
            DrawFrame();
            cost = ThreadTime() - start;
        }
        return Median(costs);
    }

    /// <summary>How many milliseconds this thread has had the processor, to the microsecond: .NET knows it to 10 ms only.</summary>
    static double ThreadTime() =>
        long.Parse(File.ReadAllText("/proc/thread-self/schedstat").Split(' ')[0], CultureInfo.InvariantCulture) / 1e6;
}
