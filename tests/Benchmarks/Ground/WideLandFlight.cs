using System.Diagnostics;
using Engine;
using Engine.Platform;
using Engine.Rendering;
using NimbraRenderer;

namespace Benchmarks.Ground;

/// <summary>
/// Measures a flight of 4 km over the sample's open-world terrain with a simulated slow disk: the longest delay that loaded
/// files cause, and the growth of memory.
/// </summary>
sealed class WideLandFlight : Benchmark
{
    const float Way = 4000f;
    const float Speed = 40f;
    const float FrameLength = 0.1f;

    /// <summary>The time that the simulated disk needs for a file. It reads one file at a time.</summary>
    static readonly TimeSpan disk = TimeSpan.FromMilliseconds(60);

    /// <summary>The number of frames before and after a frame that it is compared to.</summary>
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
        Report("files read during the flight", filesRead, "");
        Report("CPU time of a frame, median", Median(frames), "ms");
        Report("    longest delay compared to neighboring frames", LongestBeyondNeighbours(frames), "ms", 50);
        Report("memory after a quarter of the flight", memory[0], "MB");
        Report("memory at the end of the flight", MemoryInUse(), "MB", memory[0] * 1.1);
    }

    /// <summary>Moves the camera along a spiral towards the center of the terrain.</summary>
    void Place(float way)
    {
        float radius = Mathf.Lerp(850f, 420f, way / Way);
        float angle = way / 636f;
        Vector3 eye = new(1024f + MathF.Cos(angle) * radius, 0f, 1024f + MathF.Sin(angle) * radius);
        eye.y = Above(eye);
        camera.transform.SetPositionAndRotation(eye, Quaternion.Euler(12f, -angle * Mathf.Rad2Deg + 20f, 0f));
    }

    /// <summary>
    /// Returns a height slightly above the chunks around a position. It is interpolated between the chunks, so it changes
    /// smoothly.
    /// </summary>
    float Above(Vector3 place)
    {
        float chunk = land.m_MapChunkSize.x;
        float x = place.x / chunk - 0.5f;
        float z = place.z / chunk - 0.5f;
        float Row(int row) => Mathf.Lerp(Highest((int)x, row), Highest((int)x + 1, row), x % 1f);
        return Mathf.Lerp(Row((int)z), Row((int)z + 1), z % 1f) + 15f;
    }

    float Highest(int x, int z) => land.m_TileHeightInfo![x + z * land.m_MapSizeInChunks.x].y;

    /// <summary>
    /// Draws a frame and returns the CPU time of all threads in milliseconds. Unlike elapsed time, it does not depend on other
    /// processes.
    /// </summary>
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
