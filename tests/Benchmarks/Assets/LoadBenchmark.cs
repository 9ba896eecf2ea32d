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
        string folder = Directory.CreateTempSubdirectory("load-benchmark-").FullName;
        try
        {
            string bundle = Path.Combine(folder, "bundle");
            File.WriteAllBytes(bundle, BundleFile.Write([(AssetPath, new byte[1000])]));
            PatchManager patches = PatchManager.Instance;
            patches._localPatchManifest = PatchManifest.Deserialize(
                $$"""{"BundleList":[{"BundleName":"notes","Hash":"bundle"}],"AssetList":[{"AssetPath":"{{AssetPath}}"}]}"""
            );
            patches.SetExtraResourceDir(folder);
            AssetSystem.SetResourceSimulation(false);
            AssetSystem.Initialize("Assets/Package", 3);

            Measure("with unloading", LoadAndForget);
            AssetOperationHandle held = AssetSystem.LoadAssetSync("note.txt", typeof(TextAsset));
            Measure("of a loaded asset", () => AssetSystem.LoadAssetAsync("note.txt", typeof(TextAsset)).Release());
            held.Release();
        }
        finally
        {
            AssetSystem.Dispose();
            Directory.Delete(folder, recursive: true);
        }
    }

    static void Measure(string what, Action load)
    {
        var (time, _) = Measure(load, callsPerRound: Loads / 10);
        long before = GC.GetTotalMemory(forceFullCollection: true);
        for (int i = 0; i < Loads; i++)
            load();
        long grown = GC.GetTotalMemory(forceFullCollection: true) - before;
        Report($"load time {what}", time / 1e3, "µs");
        Report($"    memory growth after {Loads:N0} loads", Math.Max(0, grown) / 1024.0, "KB", 16);
    }

    static void LoadAndForget()
    {
        AssetOperationHandle handle = AssetSystem.LoadAssetSync("note.txt", typeof(TextAsset));
        handle.Release();
        AssetSystem.UpdatePoll();
        AssetSystem.UnloadUnusedAssets();
        // Destroyed objects are released at the end of the frame.
        Frame.Run(0.01);
    }
}
