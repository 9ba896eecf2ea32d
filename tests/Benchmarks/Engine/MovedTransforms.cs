/*
 * Compares the cost per transform in a small and a large hierarchy, built and measured by
 * TimeOfOne, and then moves 5,000 objects without parents. A ratio near 1 means that the cost per
 * transform does not depend on the size of the hierarchy.
 */
using Engine;

namespace Benchmarks.Engine;

/// <summary>
/// Measures moving the root of a hierarchy and reading the world matrices of all its descendants, and moving separate objects.
/// </summary>
sealed class MovedTransforms : Benchmark
{
    public override void Run()
    {
        MainThread.Claim();
        double small = TimeOfOne(1_000),
            large = TimeOfOne(10_000);
        Report("time per transform below a moved root, 1,000 transforms", small, "ns");
        Report("time per transform below a moved root, 10,000 transforms", large, "ns");
        Report("    relative to 1,000 transforms", large / small, "x", goal: 2);

        Transform[] all = Enumerable.Range(0, 5_000).Select(_ => new SceneObject().transform).ToArray();
        float x = 0f;
        var (time, _) = Measure(() =>
        {
            // A new position in each call means that no call sets the value that is already there.
            x += 0.1f;
            float sum = 0f;
            foreach (Transform transform in all)
            {
                transform.position = new(x, 0f, 0f);
                sum += transform.localToWorldMatrix.m03;
            }
        });
        Report("time to move 5,000 objects and read their matrices", time / 1e6, "ms");
        Frame.End();
    }

    static double TimeOfOne(int count)
    {
        var all = new List<Transform> { new SceneObject().transform };
        for (int i = 1; i < count; i++)
        {
            Transform transform = new SceneObject().transform;
            // Gives each parent up to eight children: objects 1 to 8 go below object 0, and 9 to
            // 16 below object 1. The parent is always in the list already, as its index is
            // smaller.
            transform.SetParent(all[(i - 1) / 8]);
            all.Add(transform);
        }
        float x = 0f;
        // A round reads 100,000 matrices at either size: 100 calls for 1,000 transforms, 10 calls
        // for 10,000.
        var (time, _) = Measure(
            () =>
            {
                all[0].localPosition = new(x += 0.1f, 0f, 0f);
                float sum = 0f;
                foreach (Transform transform in all)
                    sum += transform.localToWorldMatrix.m03;
            },
            callsPerRound: 100_000 / count
        );
        return time / count;
    }
}
