using Baking.Bricks;
using Engine;

namespace Benchmarks.Assets;

/// <summary>
/// A house of the sample, baked for the field of distances as finely as can be. All processors are at work on it, so it takes their time
/// together, shared out among them.
/// </summary>
sealed class BakedBricks : Benchmark
{
    public override void Run()
    {
        MainThread.Claim();
        Mesh[] parts =
        [
            .. new[] { "Walls", "Stonework", "Roof", "Woodwork" }.Select(part =>
                Resources.Load<Mesh>($"Assets/Package/sample/meshes/Cottage{part}.mesh")!
            ),
        ];
        Report("triangles", parts.Sum(part => part.triangles.Length / 3), "");
        double[] times = new double[5];
        for (int i = 0; i < times.Length; i++)
        {
            TimeSpan start = Environment.CpuUsage.TotalTime;
            foreach (Mesh part in parts)
                BrickBaker.Bake(part, "");
            times[i] = (Environment.CpuUsage.TotalTime - start).TotalMilliseconds / Environment.ProcessorCount;
        }
        Report("baking a house", times.Min(), "ms", 1000);
    }
}
