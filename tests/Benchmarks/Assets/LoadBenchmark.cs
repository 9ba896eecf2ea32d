/*
 * Writes a small bundle to a temporary directory, points the asset system at it and times two ways
 * of loading its only asset. The full load through LoadAndUnload is measured first, because the
 * handle taken afterwards keeps the asset loaded. The local Measure reports the time per load and
 * also checks whether memory grows over many loads. Cleanup runs even if a load throws.
 */
using Ambrix.AssetBundles;
using Engine;

namespace Benchmarks.Assets;

/// <summary>
/// Measures loading and releasing an asset repeatedly: once while another handle keeps the asset loaded, and once with a full
/// load each time.
/// </summary>
public sealed class LoadBenchmark : Benchmark
{
    const int Loads = 10_000;
    const string AssetPath = "Assets/Package/note.txt";

    public override void Run()
    {
        MainThread.Claim();
        string directory = Directory.CreateTempSubdirectory("load-benchmark-").FullName;
        try
        {
            string bundle = Path.Combine(directory, "bundle");
            File.WriteAllBytes(bundle, BundleFile.Write([(AssetPath, new byte[1000])]));
            PatchManager patchManager = PatchManager.Instance;
            // The manifest links the asset path to the bundle. Its Hash equals the name of the
            // file written above, while BundleName differs from it.
            patchManager._localPatchManifest = PatchManifest.Deserialize(
                $$"""{"BundleList":[{"BundleName":"notes","Hash":"bundle"}],"AssetList":[{"AssetPath":"{{AssetPath}}"}]}"""
            );
            patchManager.SetExtraResourceDir(directory);
            AssetSystem.SetResourceSimulation(false);
            // The manifest and directory are set before this call. The root given here is the part
            // of AssetPath that the loads below leave out.
            AssetSystem.Initialize("Assets/Package", 3);

            Measure("with unloading", LoadAndUnload);
            AssetOperationHandle handle = AssetSystem.LoadAssetSync("note.txt", typeof(TextAsset));
            Measure("of a loaded asset", () => AssetSystem.LoadAssetAsync("note.txt", typeof(TextAsset)).Release());
            handle.Release();
        }
        finally
        {
            // The asset system is disposed before the directory is deleted, since a bundle that is
            // still open could prevent the deletion on some platforms.
            AssetSystem.Dispose();
            Directory.Delete(directory, recursive: true);
        }
    }

    static void Measure(string description, Action load)
    {
        var (time, _) = Measure(load, callsPerRound: Loads / 10);
        // Full collections before and after the loop leave only memory that is still referenced.
        // The limit of 16 KB is below two bytes per load, so even one small object kept by each
        // load would exceed it.
        long initialBytes = GC.GetTotalMemory(forceFullCollection: true);
        for (int i = 0; i < Loads; i++)
            load();
        long growth = GC.GetTotalMemory(forceFullCollection: true) - initialBytes;
        Report($"load time {description}", time / 1e3, "µs");
        Report($"    memory growth after {Loads:N0} loads", Math.Max(0, growth) / 1024.0, "KB", 16);
    }

    static void LoadAndUnload()
    {
        AssetOperationHandle handle = AssetSystem.LoadAssetSync("note.txt", typeof(TextAsset));
        handle.Release();
        // Releasing the handle is only the first step; the calls below complete the unloading, so
        // that the next call has to load the asset again.
        AssetSystem.UpdatePoll();
        AssetSystem.UnloadUnusedAssets();
        // Destroyed objects are released at the end of the frame.
        Frame.Run(0.01);
    }
}
