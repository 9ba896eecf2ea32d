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
sealed class TerrainFlight : Benchmark
{
    const float FlightDistance = 4000f;
    const float Speed = 40f;
    const float FrameLength = 0.1f;

    /// <summary>The time that the simulated disk needs for a file. It reads one file at a time.</summary>
    static readonly TimeSpan readDelay = TimeSpan.FromMilliseconds(60);

    /// <summary>The number of frames before a frame, and after it, with which the frame is compared.</summary>
    const int NeighborFrames = 5;

    readonly Lock diskLock = new();
    Camera camera = null!;
    OpenWorldRVT terrain = null!;
    int filesRead;

    public override void Run()
    {
        MainThread.Claim();
        using var window = new Window("land", 320, 180, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        SceneManager.LoadScene("WideLand");
        GraphicsSettings.renderPipelineAsset = Resources.Load<NimbraRenderPipelineAsset>("pipeline/Pipeline.json");
        terrain = SceneObject.FindComponents<OpenWorldRVT>()[0];
        terrain.ReadFile = ReadSlowly;
        camera = Camera.main!;
        for (int i = 0; i < 100; i++)
            DrawFrame(0f);

        List<double> frames = [];
        List<double> memory = [];
        for (float distance = 0f; distance < FlightDistance; distance += Speed * FrameLength)
        {
            frames.Add(DrawFrame(distance));
            if (distance >= (memory.Count + 1) * FlightDistance / 4f)
                memory.Add(GetMemoryUsage());
        }
        Report("files read during the flight", filesRead, "");
        Report("CPU time of a frame, median", GetMedian(frames), "ms");
        Report("    longest delay compared to neighboring frames", GetMaxDelay(frames), "ms", 50);
        Report("memory after a quarter of the flight", memory[0], "MB");
        Report("memory at the end of the flight", GetMemoryUsage(), "MB", memory[0] * 1.1);
    }

    /// <summary>Moves the camera along a spiral towards the center of the terrain.</summary>
    void PlaceCamera(float distance)
    {
        float radius = Mathf.Lerp(850f, 420f, distance / FlightDistance);
        float angle = distance / 636f;
        Vector3 cameraPosition = new(1024f + MathF.Cos(angle) * radius, 0f, 1024f + MathF.Sin(angle) * radius);
        cameraPosition.y = GetSmoothHeight(cameraPosition);
        camera.transform.SetPositionAndRotation(cameraPosition, Quaternion.Euler(12f, -angle * Mathf.Rad2Deg + 20f, 0f));
    }

    /// <summary>
    /// Returns a height slightly above the chunks around a position. It is interpolated between the chunks, so it changes
    /// smoothly.
    /// </summary>
    float GetSmoothHeight(Vector3 position)
    {
        float chunkSize = terrain.m_MapChunkSize.x;
        float x = position.x / chunkSize - 0.5f;
        float z = position.z / chunkSize - 0.5f;
        float InterpolateRow(int row) => Mathf.Lerp(GetChunkHeight((int)x, row), GetChunkHeight((int)x + 1, row), x % 1f);
        return Mathf.Lerp(InterpolateRow((int)z), InterpolateRow((int)z + 1), z % 1f) + 15f;
    }

    float GetChunkHeight(int x, int z) => terrain.m_TileHeightInfo![x + z * terrain.m_MapSizeInChunks.x].y;

    /// <summary>
    /// Draws a frame and returns the CPU time of all threads in milliseconds. Unlike elapsed time, it does not depend on other
    /// processes.
    /// </summary>
    double DrawFrame(float distance)
    {
        PlaceCamera(distance);
        TimeSpan start = Environment.CpuUsage.TotalTime;
        Frame.Run(FrameLength);
        CameraRendering.RenderFrame();
        Device.Present();
        return (Environment.CpuUsage.TotalTime - start).TotalMilliseconds;
    }

    static double GetMaxDelay(List<double> frames)
    {
        double maxDelay = 0;
        for (int i = NeighborFrames; i < frames.Count - NeighborFrames; i++)
        {
            double typicalTime = frames.Slice(i - NeighborFrames, 2 * NeighborFrames + 1).Order().ElementAt(NeighborFrames);
            maxDelay = Math.Max(maxDelay, frames[i] - typicalTime);
        }
        return maxDelay;
    }

    static double GetMemoryUsage()
    {
        GC.Collect();
        GC.WaitForPendingFinalizers();
        using var process = Process.GetCurrentProcess();
        return process.WorkingSet64 / 1e6;
    }

    byte[] ReadSlowly(string path)
    {
        lock (diskLock)
            Thread.Sleep(readDelay);
        Interlocked.Increment(ref filesRead);
        return File.ReadAllBytes(path);
    }
}
