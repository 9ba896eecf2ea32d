/*
 * Plays short particle effects in batches, once through the game's effect manager and once as a
 * script would, and reports time, memory growth and update cost. Run writes a bundle with a small
 * template to a temporary directory and points the patch manager to it, so that the effect loads
 * like downloaded content. MeasureEffects receives the actions that start and stop effects, and
 * its local PlayBatch takes each batch from creation to removal.
 */
using System.Diagnostics;
using Ambrix.AssetBundles;
using Engine;
using VoskEngine;
using Object = Engine.Object;

namespace Benchmarks.Effects;

/// <summary>
/// Measures effects that the game or scripts play to their end: the time for each effect, the memory growth after 10,000
/// effects, and the update time of the effect managers.
/// </summary>
sealed class EffectPlayback : Benchmark
{
    const string TemplatePath = "Assets/Package/spark.json";
    /// <summary>
    /// The effect does not loop. Its duration and lifetime add up to 0.2, so the single step of 1.0
    /// in PlayBatch goes past its end.
    /// </summary>
    const string TemplateJson =
        """{"components":[{"Engine.ParticleSystem":{"main":{"loop":false,"duration":0.1,"lifetime":[0.1,0.1]}}}]}""";
    const int Effects = 10_000;
    const int BatchSize = 1000;

    /// <summary>The time in milliseconds within which both managers check all their effects.</summary>
    const int CheckInterval = 510;

    public override void Run()
    {
        MainThread.Claim();
        string directory = Directory.CreateTempSubdirectory("effect-benchmark-").FullName;
        try
        {
            // The file name equals the hash of the bundle in the manifest below, and the asset
            // path is the same in both.
            File.WriteAllBytes(
                Path.Combine(directory, "bundle"),
                BundleFile.Write([(TemplatePath, System.Text.Encoding.UTF8.GetBytes(TemplateJson))])
            );
            PatchManager patchManager = PatchManager.Instance;
            patchManager._localPatchManifest = PatchManifest.Deserialize(
                $$"""{"BundleList":[{"BundleName":"effects","Hash":"bundle"}],"AssetList":[{"AssetPath":"{{TemplatePath}}"}]}"""
            );
            patchManager.SetExtraResourceDir(directory);
            AssetSystem.SetResourceSimulation(false);
            AssetSystem.Initialize("Assets/Package", 3);
            AssetOperationHandle handle = AssetSystem.LoadAssetSync(TemplatePath, typeof(SceneObject));
            var template = (SceneObject)handle.AssetObject!;

            MeasureEffects(
                "created by the game",
                () => EffectManager.GetInstance().CreateEffect("spark.json", default, default, null, null, false)
            );
            var effects = new List<EffectObject>();
            // Effects of a script are destroyed by the stop action, so the list has to keep them.
            // Clearing it drops the references, which would otherwise count as memory growth.
            MeasureEffects(
                "created by a script",
                () => effects.Add(new(Object.Instantiate(template), false, null)),
                () =>
                {
                    effects.ForEach(static effect => effect.Destroy());
                    effects.Clear();
                }
            );
            handle.Release();
        }
        finally
        {
            // Shuts the asset system down before the directory with its bundle is deleted.
            AssetSystem.Dispose();
            Directory.Delete(directory, recursive: true);
        }
    }

    static void MeasureEffects(string source, Action start, Action? stop = null)
    {
        // Warms up before the memory is read, so that caches filled by the first batch do not
        // count as growth.
        PlayBatch(BatchSize);
        long initialBytes = GC.GetTotalMemory(forceFullCollection: true);
        var times = new double[Effects / BatchSize];
        for (int i = 0; i < times.Length; i++)
            times[i] = PlayBatch(BatchSize).Total;
        long growth = GC.GetTotalMemory(forceFullCollection: true) - initialBytes;
        // Converts milliseconds per batch to microseconds per effect: a batch of 5 ms gives 5 µs.
        Report($"total time of an effect {source}", GetMedian(times) / BatchSize * 1000, "µs");
        // The heap can also shrink between the two readings, which is reported as 0.
        Report($"    memory growth after {Effects:N0} effects", Math.Max(0, growth) / 1024.0, "KB", 16);
        // Ten times as many effects should take about ten times as long. The goal of 12 leaves
        // some room for variation but fails if the time grows quadratically, which would give
        // about 100.
        double fewTime = PlayBatch(BatchSize).Update,
            manyTime = PlayBatch(10 * BatchSize).Update;
        Report($"    update time of {10 * BatchSize:N0} effects", manyTime, "ms");
        Report($"    update time relative to {BatchSize:N0} effects", manyTime / fewTime, "x", 12);

        // The results are in milliseconds.
        (double Total, double Update) PlayBatch(int count)
        {
            long startTime = Stopwatch.GetTimestamp();
            for (int i = 0; i < count; i++)
                start();
            double totalTime = Stopwatch.GetElapsedTime(startTime).TotalMilliseconds;
            // Samples the managers while the effects still exist, because no frame runs in
            // between. The waits make a check due each time. These samples only enter the Update
            // result, not the total.
            var updateTimes = new double[5];
            for (int i = 0; i < updateTimes.Length; i++)
            {
                Thread.Sleep(CheckInterval);
                updateTimes[i] = UpdateManagers();
            }
            // Ends the effects with one long frame, then waits until the managers are due to check
            // them again. The wait itself is not timed.
            startTime = Stopwatch.GetTimestamp();
            Frame.Run(1.0);
            totalTime += Stopwatch.GetElapsedTime(startTime).TotalMilliseconds;
            Thread.Sleep(CheckInterval);
            totalTime += UpdateManagers();
            // The empty frame after the stop action is timed too, so that destruction deferred to
            // the end of a frame is part of the cost.
            startTime = Stopwatch.GetTimestamp();
            stop?.Invoke();
            Frame.Run(0.0);
            return (totalTime + Stopwatch.GetElapsedTime(startTime).TotalMilliseconds, GetMedian(updateTimes));
        }
    }

    static double UpdateManagers()
    {
        long start = Stopwatch.GetTimestamp();
        EffectManager.GetInstance().Update();
        EffectObjectManager.Update();
        return Stopwatch.GetElapsedTime(start).TotalMilliseconds;
    }
}
