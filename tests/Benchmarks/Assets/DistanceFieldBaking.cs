using Baking.Bricks;
using Engine;

namespace Benchmarks.Assets;

/// <summary>
/// Measures how long it takes to bake the distance field of a house at the highest resolution. All cores take part, so the
/// result is the total CPU time divided by the number of cores.
/// </summary>
sealed class DistanceFieldBaking : Benchmark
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
        Report("triangles of the house", parts.Sum(part => part.triangles.Length / 3), "");
        double[] times = new double[5];
        for (int i = 0; i < times.Length; i++)
        {
            TimeSpan start = Environment.CpuUsage.TotalTime;
            foreach (Mesh part in parts)
                BrickBaker.Bake(part, "");
            times[i] = (Environment.CpuUsage.TotalTime - start).TotalMilliseconds / Environment.ProcessorCount;
        }
        Report("baking time", times.Min(), "ms", 1000);
    }
}
