/*
 * Times effects from their creation to their cleanup, made in two ways: by EffectManager, and as
 * EffectObject instances from a loaded template. Run writes a bundle with a single asset into a
 * temporary folder, sets the manifest and that folder, and only then starts the asset system and
 * loads the template. It hands both ways of creating to Play, which works in batches and calls
 * LookAfter for the update time of the two managers.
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
sealed class PlayedEffects : Benchmark
{
    const string Template = "Assets/Package/spark.json";
    const string Spark =
        """{"components":[{"Engine.ParticleSystem":{"main":{"loop":false,"duration":0.1,"lifetime":[0.1,0.1]}}}]}""";
    const int Effects = 10_000;
    const int AtOnce = 1000;

    /// <summary>The time in milliseconds within which both managers check all their effects.</summary>
    const int Look = 510;

    public override void Run()
    {
        MainThread.Claim();
        string folder = Directory.CreateTempSubdirectory("effect-benchmark-").FullName;
        try
        {
            // The file is called "bundle" because that is the Hash of the only entry in the
            // manifest below.
            File.WriteAllBytes(
                Path.Combine(folder, "bundle"),
                BundleFile.Write([(Template, System.Text.Encoding.UTF8.GetBytes(Spark))])
            );
            PatchManager patches = PatchManager.Instance;
            patches._localPatchManifest = PatchManifest.Deserialize(
                $$"""{"BundleList":[{"BundleName":"effects","Hash":"bundle"}],"AssetList":[{"AssetPath":"{{Template}}"}]}"""
            );
            patches.SetExtraResourceDir(folder);
            AssetSystem.SetResourceSimulation(false);
            AssetSystem.Initialize("Assets/Package", 3);
            AssetOperationHandle held = AssetSystem.LoadAssetSync(Template, typeof(SceneObject));
            var template = (SceneObject)held.AssetObject!;

            Play(
                "created by the game",
                () => EffectManager.GetInstance().CreateEffect("spark.json", default, default, null, null, false)
            );
            // Keeps the effects of a batch until its end. Without the Clear, the next batch would
            // destroy the same effects again.
            var made = new List<EffectObject>();
            Play(
                "created by a script",
                () => made.Add(new(Object.Instantiate(template), false, null)),
                () =>
                {
                    made.ForEach(static effect => effect.Destroy());
                    made.Clear();
                }
            );
            held.Release();
        }
        finally
        {
            // Runs after a failure too, and before the folder with the bundle is deleted.
            AssetSystem.Dispose();
            Directory.Delete(folder, recursive: true);
        }
    }

    static void Play(string whose, Action begin, Action? end = null)
    {
        // The result of this first batch is dropped, so that one-time costs count neither in the
        // times nor in the memory growth.
        PlayAtOnce(AtOnce);
        long before = GC.GetTotalMemory(forceFullCollection: true);
        var times = new double[Effects / AtOnce];
        for (int i = 0; i < times.Length; i++)
            times[i] = PlayAtOnce(AtOnce).All;
        long grown = GC.GetTotalMemory(forceFullCollection: true) - before;
        // Milliseconds per batch become microseconds per effect: a batch of 5 ms gives 5 / 1000 *
        // 1000 = 5 µs.
        Report($"total time of an effect {whose}", Median(times) / AtOnce * 1000, "µs");
        Report($"    memory growth after {Effects:N0} effects", Math.Max(0, grown) / 1024.0, "KB", 16);
        // Ten times as many effects give a ratio near 10 if the update time grows in proportion to
        // their number.
        double few = PlayAtOnce(AtOnce).Looking,
            many = PlayAtOnce(10 * AtOnce).Looking;
        Report($"    update time of {10 * AtOnce:N0} effects", many, "ms");
        Report($"    update time relative to {AtOnce:N0} effects", many / few, "x", 12);

        // The results are in milliseconds.
        (double All, double Looking) PlayAtOnce(int count)
        {
            long start = Stopwatch.GetTimestamp();
            for (int i = 0; i < count; i++)
                begin();
            double all = Stopwatch.GetElapsedTime(start).TotalMilliseconds;
            var looks = new double[5];
            for (int i = 0; i < looks.Length; i++)
            {
                // The waits and these five looks stay out of the total time; only their median is
                // returned, as Looking.
                Thread.Sleep(Look);
                looks[i] = LookAfter();
            }
            start = Stopwatch.GetTimestamp();
            // One second is longer than the 0.1 s duration and 0.1 s lifetime of the spark
            // together, so its particles are over when the managers look again.
            Frame.Run(1.0);
            all += Stopwatch.GetElapsedTime(start).TotalMilliseconds;
            Thread.Sleep(Look);
            all += LookAfter();
            start = Stopwatch.GetTimestamp();
            end?.Invoke();
            Frame.Run(0.0);
            return (all + Stopwatch.GetElapsedTime(start).TotalMilliseconds, Median(looks));
        }
    }

    static double LookAfter()
    {
        long start = Stopwatch.GetTimestamp();
        EffectManager.GetInstance().Update();
        EffectObjectManager.Update();
        return Stopwatch.GetElapsedTime(start).TotalMilliseconds;
    }
}
