using System.Diagnostics;
using Engine;
using Engine.Platform;
using Engine.Rendering;
using NimbraRenderer;

namespace Benchmarks.Ground;

/// <summary>
/// Four kilometres over the wide land of the sample, whose files come from a slow disk: whether the picture stands still when they arrive,
/// and whether memory grows on the way.
/// </summary>
sealed class WideLandFlight : Benchmark
{
    const float Way = 4000f;
    const float Speed = 40f;
    const float FrameLength = 0.1f;

    /// <summary>What the disk needs for each file. It reads one at a time.</summary>
    static readonly TimeSpan disk = TimeSpan.FromMilliseconds(60);

    /// <summary>How many frames before and after one are its neighbours.</summary>
    const int Neighbours = 5;

    readonly Lock head = new();
    Camera camera = null!;
    OpenWorldRVT land = null!;
    int filesRead;

    public override void Run()
    {
        MainThread.Claim();
        using var window = new Window("land", 320, 180, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        SceneManager.LoadScene("WideLand");
        GraphicsSettings.renderPipelineAsset = Resources.Load<NimbraRenderPipelineAsset>("pipeline/Pipeline.json");
        land = SceneObject.FindComponents<OpenWorldRVT>()[0];
        land.OpenFile = ReadSlowly;
        camera = Camera.main!;
        for (int i = 0; i < 100; i++)
            DrawFrame(0f);

        List<double> frames = [];
        List<double> memory = [];
        for (float way = 0f; way < Way; way += Speed * FrameLength)
        {
            frames.Add(DrawFrame(way));
            if (way >= (memory.Count + 1) * Way / 4f)
                memory.Add(MemoryInUse());
        }
        Report("files read on the way", filesRead, "");
        Report("a frame", Median(frames), "ms");
        Report("the longest beyond its neighbours", LongestBeyondNeighbours(frames), "ms", 50);
        Report("memory after a quarter of the way", memory[0], "MB");
        Report("memory at the end", MemoryInUse(), "MB", memory[0] * 1.1);
    }

    /// <summary>Around the middle of the land, closer to it and closer.</summary>
    void Place(float way)
    {
        float radius = Mathf.Lerp(850f, 420f, way / Way);
        float angle = way / 636f;
        Vector3 eye = new(1024f + MathF.Cos(angle) * radius, 0f, 1024f + MathF.Sin(angle) * radius);
        eye.y = Above(eye);
        camera.transform.SetPositionAndRotation(eye, Quaternion.Euler(12f, -angle * Mathf.Rad2Deg + 20f, 0f));
    }

    /// <summary>A little higher than the chunks around a place, without steps.</summary>
    float Above(Vector3 place)
    {
        float chunk = land.m_MapChunkSize.x;
        float x = place.x / chunk - 0.5f;
        float z = place.z / chunk - 0.5f;
        float Row(int row) => Mathf.Lerp(Highest((int)x, row), Highest((int)x + 1, row), x % 1f);
        return Mathf.Lerp(Row((int)z), Row((int)z + 1), z % 1f) + 15f;
    }

    float Highest(int x, int z) => land.m_TileHeightInfo![x + z * land.m_MapSizeInChunks.x].y;

    /// <summary>How long all processors were at work for the frame, as they draw. The clock would tell of other programs too.</summary>
    double DrawFrame(float way)
    {
        Place(way);
        TimeSpan start = Environment.CpuUsage.TotalTime;
        Frame.Run(FrameLength);
        CameraRendering.RenderFrame();
        Device.Present();
        return (Environment.CpuUsage.TotalTime - start).TotalMilliseconds;
    }

    static double LongestBeyondNeighbours(List<double> frames)
    {
        double longest = 0;
        for (int i = Neighbours; i < frames.Count - Neighbours; i++)
        {
            double around = frames.Slice(i - Neighbours, 2 * Neighbours + 1).Order().ElementAt(Neighbours);
            longest = Math.Max(longest, frames[i] - around);
        }
        return longest;
    }

    static double MemoryInUse()
    {
        GC.Collect();
        GC.WaitForPendingFinalizers();
        using var self = Process.GetCurrentProcess();
        return self.WorkingSet64 / 1e6;
    }

    byte[] ReadSlowly(string path)
    {
        lock (head)
            Thread.Sleep(disk);
        Interlocked.Increment(ref filesRead);
        return File.ReadAllBytes(path);
    }
}
