using System.Diagnostics;
using Engine;
using Engine.Platform;
using Engine.Rendering;
using NimbraRenderer.RVT;

namespace Benchmarks.Ground;

/// <summary>
/// What the wide land of the sample costs beside its drawing: the worker's pass, and what the main thread does for the file of a chunk.
/// </summary>
sealed class StreamedGround : Benchmark
{
    const int Chunks = 16;
    const float ChunkSize = 128f;
    const string Scene = "WideLand";

    /// <summary>What the main thread may do in a frame for all that arrives.</summary>
    const double Budget = 4;

    readonly string folder = ContentFolder.PathOf("Assets/Package/scenes/RVTRelease") + "/";
    readonly Matrix4x4 projection = Matrix4x4.Perspective(60f, 16f / 9f, 0.3f, 3500f);
    readonly VirtualTextureSystem system = new();
    readonly CommandBuffer commands = new();
    RenderTexture? target;
    int frame;

    public override void Run()
    {
        MainThread.Claim();
        using var window = new Window("land", 64, 64, offscreen: true);
        Device.Start(window);
        MeasurePasses();
        MeasureArrivals();
    }

    void MeasurePasses()
    {
        RVTVolume volume = new() { m_SceneName = Scene, m_ScenePath = folder };
        volume.InitVolume(default, ChunkSize, 129, 200f, new(Chunks, Chunks), 2, 128, null, null);
        volume.InitVirtualTextures(system, RuntimeVirtualTextureType.AlbedoNormalRoughnessSpecular_WoldHeight);
        Vector3 eye = new(900f, 150f, 900f);
        for (int i = 0; i < 500; i++)
        {
            Pass(volume, eye);
            Frame.Run(0.0);
        }
        var (standing, bytes) = Measure(() => Pass(volume, eye));
        Report("a pass, standing still", standing / 1e6, "ms", 0.3);
        Report("allocated by it", bytes, "bytes", 0);
        var (moving, _) = Measure(
            () =>
            {
                eye.x = eye.x < 1500f ? eye.x + 0.7f : 500f;
                Pass(volume, eye);
                Frame.Run(0.0);
            },
            callsPerRound: 50
        );
        Report("a pass and a frame on the way", moving / 1e6, "ms", 1);
        volume.Dispose();
    }

    /// <summary>The worker's part, and that of the painter but for the painting.</summary>
    void Pass(RVTVolume volume, Vector3 eye)
    {
        var camera = Matrix4x4.TRS(eye, Quaternion.Euler(10f, 30f, 0f), new(1f, 1f, -1f));
        volume.Update(eye, camera, projection);
        system.SetRequestData(volume.m_HeightSpaceID, volume.m_HeightRequests);
        system.SetRequestData(volume.m_ColorSpaceID, volume.m_ColorRequests);
        system.Update(++frame);
        for (int i = 0; i < system.SpaceCount(); i++)
            system.GetSpace(i).Publish();
    }

    void MeasureArrivals()
    {
        PackShared();
        target = new(8, 8, 0, GraphicsFormat.R8G8B8A8_UNorm);
        List<double> heights = [];
        List<double> materials = [];
        List<double> uploads = [];
        for (int i = 0; i < Chunks * Chunks; i++)
        {
            string name = $"{Scene}_mip0_{i % Chunks}_{i / Chunks}";
            HeightData height = new(136);
            byte[] file = File.ReadAllBytes($"{folder}{VirtualTextureConfig.ExportHeightmapPath}/{name}_H.ab");
            height.UpdateData(0, 0, 0, BundleFile.Read(file, name + "_H"));
            heights.Add(Time(() => Draw(height.Texture())));
            height.Dispose();

            MatFileData material = new(name, File.ReadAllBytes($"{folder}{VirtualTextureConfig.ExportMatPath}/{name}.ab"));
            materials.Add(Time(() => material.Make()));
            // Other threads unpack its pictures until the next frame.
            Thread.Sleep(10);
            uploads.Add(Time(() => material.Upload()));
            material.Unload();
            Frame.Run(0.0);
        }
        Report("heights of a chunk", Median(heights), "ms", Budget / 8);
        Report("material of a chunk", Median(materials), "ms", Budget / 4);
        Report("its pictures", Median(uploads), "ms", Budget / 4);
    }

    /// <summary>What all materials have in common lies in a bundle, as in the client, which never searches folders.</summary>
    static void PackShared()
    {
        string[] files = [.. ContentFolder.List("shaders"), .. ContentFolder.List("Assets/Package/sample/textures")];
        AssetBundle.LoadFromMemory(BundleFile.Write([.. files.Select(file => (file, ContentFolder.ReadBytes(file)))]));
        Resources.LeaveContentFolder();
    }

    /// <summary>With its first use a picture goes to the graphics device.</summary>
    void Draw(Texture picture)
    {
        commands.Blit(picture, target);
        Graphics.ExecuteCommandBuffer(commands);
        commands.Clear();
    }

    static double Time(Action body)
    {
        long start = Stopwatch.GetTimestamp();
        body();
        return Stopwatch.GetElapsedTime(start).TotalMilliseconds;
    }
}
