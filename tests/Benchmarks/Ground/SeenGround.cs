/*
 * Loads an 8 x 8 grid of chunks into a volume and measures what one update costs for a camera that
 * stands and one that moves. Look lets the volume find the requested pages; Pass adds the step
 * that hands these requests to the virtual texture system, updates it and publishes pending data.
 * Run measures both, so the share of the search can be seen. All of it happens on the calling
 * thread.
 */
using Engine;
using NimbraRenderer.RVT;

namespace Benchmarks.Ground;

/// <summary>
/// Measures the worker thread's update per frame for a loaded terrain of 512 x 512 units, with a static and with a moving
/// camera.
/// </summary>
sealed class SeenGround : Benchmark
{
    const int ChunkSize = 64;
    const int Chunks = 8;

    readonly VirtualTextureSystem system = new();
    readonly SandboxRVTVolume volume = new() { LODSettings = [20, 40, 80, 160, 320, 640] };
    readonly Matrix4x4 projection = Matrix4x4.Perspective(60f, 16f / 9f, 0.3f, 1000f);
    /// <summary>
    /// Counts the passes over all measurements, so the system gets a higher number with each
    /// update.
    /// </summary>
    int frame;

    public override void Run()
    {
        MainThread.Claim();
        volume.InitVolume(default, ChunkSize, 30f, new(Chunks, Chunks), 2, 128, null, null);
        volume.InitVirtualTextures(system, RuntimeVirtualTextureType.AlbedoNormalRoughnessSpecular);
        Material material = new(Shader.Find("Copy")!);
        for (int i = 0; i < Chunks * Chunks; i++)
        {
            SceneObject ground = new("ground");
            // Places the object at the center of its chunk: i = 9 is column 1, row 1, so x and z
            // are 1.5 * 64 = 96.
            ground.transform.position = new((i % Chunks + 0.5f) * ChunkSize, 0f, (i / Chunks + 0.5f) * ChunkSize);
            ground.AddComponent<MeshFilter>().sharedMesh = new() { bounds = new(default, new(ChunkSize, 10f, ChunkSize)) };
            ground.AddComponent<MeshRenderer>().sharedMaterial = material;
            volume.OnTerrainChunkLoaded(i % Chunks, i / Chunks, ground);
        }
        volume.TakeChanges();

        float turn = 30f;
        Vector3 eye = new(250f, 7f, 250f);
        // Repeats the same view so that the pages it needs are requested and published before the
        // static camera is measured.
        for (int i = 0; i < 300; i++)
            Pass(eye, turn);
        var (standing, bytes) = Measure(() => Pass(eye, turn));
        Report("update time with a static camera", standing / 1e6, "ms", goal: 0.2);
        var (looking, _) = Measure(() => Look(eye, turn));
        Report("    time to find the visible pages", looking / 1e6, "ms");
        Report("    managed memory", bytes, "bytes per update", goal: 0);
        // The requests end at the first null, so counting stops there.
        Report("    requested pages", volume.m_ColorRequests.TakeWhile(r => r is not null).Count(), "");
        // Moves x by 0.5 per call and wraps it within 200 to 300: 250 becomes 250.5, and 299.5
        // becomes 200. The camera thus stays above the loaded chunks while it turns by half a
        // degree.
        var (moving, _) = Measure(() => Pass(eye = new(200f + (eye.x - 199.5f) % 100f, 7f, 250f), turn += 0.5f));
        Report("update time with a moving camera", moving / 1e6, "ms");
    }

    /// <summary>Runs the worker's update and publishes its results, without painting tiles.</summary>
    void Pass(Vector3 eye, float turn)
    {
        Look(eye, turn);
        system.SetRequestData(volume.m_ColorSpaceID, volume.m_ColorRequests);
        system.Update(++frame);
        // Publishing here takes the place of painting; it happens only when the update has left
        // data pending.
        if (system.PendingData())
            system.GetSpace(volume.m_ColorSpaceID).Publish();
    }

    /// <summary>
    /// The scale of -1 flips the z axis of the camera's matrix.
    /// </summary>
    void Look(Vector3 eye, float turn) =>
        volume.Update(eye, Matrix4x4.TRS(eye, Quaternion.Euler(0f, turn, 0f), new(1f, 1f, -1f)), projection);
}
