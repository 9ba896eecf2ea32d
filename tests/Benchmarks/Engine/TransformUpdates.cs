/*
 * Builds trees of 1,000 and 10,000 transforms in MeasureTransform, moves only the root and reads
 * the matrix of every member, so that the reports show whether the time per transform stays level
 * as the tree grows. Run then does the same with 5,000 unparented objects, where each one is moved
 * itself.
 */
using Engine;

namespace Benchmarks.Engine;

/// <summary>
/// Measures moving the root of a hierarchy and reading the world matrices of all its descendants, and moving separate objects.
/// </summary>
sealed class TransformUpdates : Benchmark
{
    public override void Run()
    {
        MainThread.Claim();
        double smallTime = MeasureTransform(1_000),
            largeTime = MeasureTransform(10_000);
        Report("time per transform below a moved root, 1,000 transforms", smallTime, "ns");
        Report("time per transform below a moved root, 10,000 transforms", largeTime, "ns");
        Report("    relative to 1,000 transforms", largeTime / smallTime, "x", goal: 2);

        Transform[] transforms = Enumerable.Range(0, 5_000).Select(_ => new SceneObject().transform).ToArray();
        float x = 0f;
        var (time, _) = Measure(() =>
        {
            // Advances once per call, so all objects share one x that differs from that of the
            // call before.
            x += 0.1f;
            float sum = 0f;
            foreach (Transform transform in transforms)
            {
                transform.position = new(x, 0f, 0f);
                sum += transform.localToWorldMatrix.m03;
            }
        });
        Report("time to move 5,000 objects and read their matrices", time / 1e6, "ms");
        Frame.End();
    }

    static double MeasureTransform(int count)
    {
        var transforms = new List<Transform> { new SceneObject().transform };
        for (int i = 1; i < count; i++)
        {
            Transform transform = new SceneObject().transform;
            // Integer division fills the tree level by level with eight children per parent:
            // transform 17 goes below (17 - 1) / 8 = 2. A deep chain would need another formula.
            transform.SetParent(transforms[(i - 1) / 8]);
            transforms.Add(transform);
        }
        float x = 0f;
        var (time, _) = Measure(
            () =>
            {
                // Only the root changes, yet each matrix read below must reflect it, as every
                // other transform descends from it.
                transforms[0].localPosition = new(x += 0.1f, 0f, 0f);
                float sum = 0f;
                foreach (Transform transform in transforms)
                    sum += transform.localToWorldMatrix.m03;
            },
            callsPerRound: 100_000 / count
        );
        // Measure returns the time of one call, which covers all transforms, so this gives
        // nanoseconds per transform.
        return time / count;
    }
}
