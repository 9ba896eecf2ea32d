/*
 * Builds a template of a root with 19 children and times its copying in batches through
 * MeasureCopies. It then gathers 1,000 more copies below one object, writes that to bytes with
 * StoredFile and measures how long AssetFormats takes to load them.
 */
using System.Diagnostics;
using Engine;

namespace Benchmarks.Engine;

/// <summary>Measures copying a template of 20 objects with their components, and loading a large scene.</summary>
sealed class TemplateCopies : Benchmark
{
    const int Copies = 1_000;

    public sealed class TestComponent : Component
    {
        public float speed = 1f;
        public Vector3 offset = Vector3.up;
        public string title = "part";
        public List<int> levels = [1, 2, 3];
        public Transform? target;

        public override void Update() { }
    }

    public override void Run()
    {
        MainThread.Claim();
        var template = new SceneObject("template");
        for (int i = 0; i < 20; i++)
        {
            SceneObject o = i == 0 ? template : new SceneObject($"part {i}");
            // Each component refers to the root, so the template contains references within its
            // own hierarchy beside plain values and a list.
            o.AddComponent<TestComponent>().target = template.transform;
            if (i > 0)
                o.transform.SetParent(template.transform);
        }

        // These results are dropped; the calls only make the code run often enough to be optimized
        // during the wait below.
        for (int i = 0; i < 5; i++)
            MeasureCopies(template);
        Thread.Sleep(150); // Wait until the runtime has optimized the code.
        // The 15 times are sorted, so index 15 / 2 = 7 is the median.
        double[] times = [.. Enumerable.Range(0, 15).Select(_ => MeasureCopies(template)).Order()];
        Report($"time for {Copies:N0} copies of a template with 20 objects", times[times.Length / 2], "ms", goal: 100);

        var crowd = new SceneObject("crowd");
        // 1,000 copies of 20 objects make the 20,000 objects of the report; the crowd object
        // itself comes on top.
        for (int i = 0; i < Copies; i++)
            global::Engine.Object.Instantiate(template, crowd.transform);
        byte[] file = StoredFile.Write(crowd);
        Report("size of a file with 20,000 objects", file.Length / 1e6, "MB");
        var (time, _) = Measure(() => AssetFormats.Load("crowd.json", file, typeof(SceneObject)), rounds: 5);
        Report("    load time", time / 1e6, "ms");
        Frame.End();
    }

    /// <summary>
    /// Returns the milliseconds for creating all copies. The clock is read before they are
    /// destroyed, so neither that nor the frame after it counts.
    /// </summary>
    static double MeasureCopies(SceneObject template)
    {
        var copies = new SceneObject[Copies];
        long start = Stopwatch.GetTimestamp();
        for (int i = 0; i < Copies; i++)
            copies[i] = global::Engine.Object.Instantiate(template);
        double time = Stopwatch.GetElapsedTime(start).TotalMilliseconds;
        foreach (SceneObject copy in copies)
            global::Engine.Object.Destroy(copy);
        Frame.Run(0.016);
        return time;
    }
}
