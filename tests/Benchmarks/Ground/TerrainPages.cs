/*
 * Builds a grid of ground objects, registers each as a chunk of one volume, and times repeated
 * updates of that volume and its virtual texture system. The volume must be initialized, filled
 * and applied before the first update. Each update then passes from the volume's page search
 * through its color requests to the system, and ends with the page table.
 */
using Engine;
using NimbraRenderer.RVT;

namespace Benchmarks.Ground;

/// <summary>
/// Measures the worker thread's update per frame for a loaded terrain of 512 x 512 units, with a static and with a moving
/// camera.
/// </summary>
sealed class TerrainPages : Benchmark
{
    const int ChunkSize = 64;
    const int Chunks = 8;

    readonly VirtualTextureSystem system = new();
    readonly SandboxRVTVolume volume = new() { LODSettings = [20, 40, 80, 160, 320, 640] };
    readonly Matrix4x4 projection = Matrix4x4.Perspective(60f, 16f / 9f, 0.3f, 1000f);
    int updateCount;

    public override void Run()
    {
        MainThread.Claim();
        volume.InitVolume(default, ChunkSize, 30f, new(Chunks, Chunks), 2, 128, null, null);
        volume.InitVirtualTextures(system, RuntimeVirtualTextureType.AlbedoNormalRoughnessSpecular);
        Material material = new(Shader.Find("Copy")!);
        for (int i = 0; i < Chunks * Chunks; i++)
        {
            SceneObject terrain = new("ground");
            // Adding 0.5 puts the object at the center of its chunk, because the mesh bounds are
            // centered on the origin. For i = 9 the position is (96, 0, 96), so the bounds cover
            // 64 to 128 on both axes, which is chunk (1, 1).
            terrain.transform.position = new((i % Chunks + 0.5f) * ChunkSize, 0f, (i / Chunks + 0.5f) * ChunkSize);
            terrain.AddComponent<MeshFilter>().sharedMesh = new() { bounds = new(default, new(ChunkSize, 10f, ChunkSize)) };
            terrain.AddComponent<MeshRenderer>().sharedMaterial = material;
            volume.OnTerrainChunkLoaded(i % Chunks, i / Chunks, terrain);
        }
        volume.ApplyChanges();

        float angle = 30f;
        Vector3 cameraPosition = new(250f, 7f, 250f);
        // These updates run unmeasured, so that the work for newly visible pages does not count
        // towards the static camera.
        for (int i = 0; i < 300; i++)
            RunUpdate(cameraPosition, angle);
        var (staticTime, bytes) = Measure(() => RunUpdate(cameraPosition, angle));
        Report("update time with a static camera", staticTime / 1e6, "ms", goal: 0.2);
        // Times only the first step of RunUpdate, to show its share of the time above.
        var (searchTime, _) = Measure(() => UpdateVolume(cameraPosition, angle));
        Report("    time to find the visible pages", searchTime / 1e6, "ms");
        Report("    managed memory", bytes, "bytes per update", goal: 0);
        Report("    requested pages", volume.m_ColorRequests.TakeWhile(r => r is not null).Count(), "");
        // The assignments change the captured variables, so each call continues from the last. x
        // grows by 0.5 from 250 to 299.5, then returns to 200, because 100 % 100 is 0.
        var (movingTime, _) = Measure(() =>
            RunUpdate(cameraPosition = new(200f + (cameraPosition.x - 199.5f) % 100f, 7f, 250f), angle += 0.5f)
        );
        Report("update time with a moving camera", movingTime / 1e6, "ms");
    }

    /// <summary>Runs the worker's update and publishes its results, without painting tiles.</summary>
    void RunUpdate(Vector3 cameraPosition, float angle)
    {
        UpdateVolume(cameraPosition, angle);
        system.SetRequestData(volume.m_ColorSpaceID, volume.m_ColorRequests);
        // The number increases across warm-up and measurements, so no two updates share one.
        system.Update(++updateCount);
        if (system.PendingData())
            system.GetSpace(volume.m_ColorSpaceID).UploadPageTable();
    }

    /// <summary>
    /// The scale of -1 flips the z axis, so that the camera looks along negative z in its own
    /// space.
    /// </summary>
    void UpdateVolume(Vector3 cameraPosition, float angle) =>
        volume.Update(
            cameraPosition,
            Matrix4x4.TRS(cameraPosition, Quaternion.Euler(0f, angle, 0f), new(1f, 1f, -1f)),
            projection
        );
}
