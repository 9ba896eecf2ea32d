using System.Diagnostics;
using Engine;
using Engine.Platform;
using Engine.Rendering;
using NimbraRenderer.RVT;

namespace Benchmarks.Ground;

/// <summary>
/// Measures the cost of the sample's open-world terrain without drawing: the update of the worker thread, and the main thread's
/// work for the files of a chunk.
/// </summary>
sealed class TerrainStreaming : Benchmark
{
    const int Chunks = 16;
    const float ChunkSize = 128f;
    const string Scene = "WideLand";

    /// <summary>The time in milliseconds that the main thread may spend on loaded files in a frame.</summary>
    const double Budget = 4;

    readonly string directory = ContentFolder.GetPath("Assets/Package/scenes/RVTRelease") + "/";
    readonly Matrix4x4 projection = Matrix4x4.Perspective(60f, 16f / 9f, 0.3f, 3500f);
    readonly VirtualTextureSystem system = new();
    readonly CommandBuffer commands = new();
    RenderTexture? target;
    int updateCount;

    public override void Run()
    {
        MainThread.Claim();
        using var window = new Window("land", 64, 64, offscreen: true);
        Device.Start(window);
        MeasureUpdates();
        MeasureLoadedFiles();
    }

    void MeasureUpdates()
    {
        RVTVolume volume = new() { m_SceneName = Scene, m_ScenePath = directory };
        volume.InitVolume(default, ChunkSize, 129, 200f, new(Chunks, Chunks), 2, 128, null, null);
        volume.InitVirtualTextures(system, RuntimeVirtualTextureType.AlbedoNormalRoughnessSpecular_WoldHeight);
        Vector3 cameraPosition = new(900f, 150f, 900f);
        for (int i = 0; i < 500; i++)
        {
            RunUpdate(volume, cameraPosition);
            Frame.Run(0.0);
        }
        var (staticTime, bytes) = Measure(() => RunUpdate(volume, cameraPosition));
        Report("update time with a static camera", staticTime / 1e6, "ms", 0.3);
        Report("    managed memory", bytes, "bytes per update", 0);
        var (movingTime, _) = Measure(
            () =>
            {
                cameraPosition.x = cameraPosition.x < 1500f ? cameraPosition.x + 0.7f : 500f;
                RunUpdate(volume, cameraPosition);
                Frame.Run(0.0);
            },
            callsPerRound: 50
        );
        Report("update and frame time with a moving camera", movingTime / 1e6, "ms", 1);
        volume.Dispose();
    }

    /// <summary>Runs the worker's update and publishes its results, without painting tiles.</summary>
    void RunUpdate(RVTVolume volume, Vector3 cameraPosition)
    {
        var camera = Matrix4x4.TRS(cameraPosition, Quaternion.Euler(10f, 30f, 0f), new(1f, 1f, -1f));
        volume.Update(cameraPosition, camera, projection);
        system.SetRequestData(volume.m_HeightSpaceID, volume.m_HeightRequests);
        system.SetRequestData(volume.m_ColorSpaceID, volume.m_ColorRequests);
        system.Update(++updateCount);
        for (int i = 0; i < system.SpaceCount(); i++)
            system.GetSpace(i).UploadPageTable();
    }

    void MeasureLoadedFiles()
    {
        LoadSharedAssets();
        target = new(8, 8, 0, GraphicsFormat.R8G8B8A8_UNorm);
        List<double> heightTimes = [];
        List<double> materialTimes = [];
        List<double> textureTimes = [];
        for (int i = 0; i < Chunks * Chunks; i++)
        {
            string name = $"{Scene}_mip0_{i % Chunks}_{i / Chunks}";
            HeightData height = new(136);
            byte[] file = File.ReadAllBytes($"{directory}{VirtualTextureConfig.ExportHeightmapPath}/{name}_H.ab");
            height.UpdateData(0, 0, 0, BundleFile.Read(file, name + "_H"));
            heightTimes.Add(MeasureTime(() => Draw(height.Texture())));
            height.Dispose();

            MatFileData material = new(name, File.ReadAllBytes($"{directory}{VirtualTextureConfig.ExportMatPath}/{name}.ab"));
            materialTimes.Add(MeasureTime(() => material.Load()));
            // Other threads decompress the textures until the next frame.
            Thread.Sleep(10);
            textureTimes.Add(MeasureTime(() => material.Upload()));
            material.Unload();
            Frame.Run(0.0);
        }
        Report("main thread time for the heights of a chunk", GetMedian(heightTimes), "ms", Budget / 8);
        Report("main thread time for the material of a chunk", GetMedian(materialTimes), "ms", Budget / 4);
        Report("main thread time for the textures of a chunk", GetMedian(textureTimes), "ms", Budget / 4);
    }

    /// <summary>
    /// Loads the files that all materials share from an asset bundle, as the client does. The client never searches directories
    /// for assets.
    /// </summary>
    static void LoadSharedAssets()
    {
        string[] files = [.. ContentFolder.List("shaders"), .. ContentFolder.List("Assets/Package/sample/textures")];
        AssetBundle.LoadFromMemory(BundleFile.Write([.. files.Select(file => (file, ContentFolder.ReadBytes(file)))]));
        Resources.DisableContentFolder();
    }

    /// <summary>Draws a texture, because the first use uploads it to the GPU.</summary>
    void Draw(Texture texture)
    {
        commands.Blit(texture, target);
        Graphics.ExecuteCommandBuffer(commands);
        commands.Clear();
    }

    static double MeasureTime(Action body)
    {
        long start = Stopwatch.GetTimestamp();
        body();
        return Stopwatch.GetElapsedTime(start).TotalMilliseconds;
    }
}
