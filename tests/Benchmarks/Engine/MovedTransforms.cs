using Engine;

namespace Benchmarks.Engine;

/// <summary>Moving the root of a tree and reading the world matrix of everything below it, and moving objects one by one.</summary>
sealed class MovedTransforms : Benchmark
{
    public override void Run()
    {
        MainThread.Claim();
        double small = TimeOfOne(1_000),
            large = TimeOfOne(10_000);
        Report("one of 1,000 transforms below a moved root", small, "ns");
        Report("one of 10,000", large, "ns");
        Report("growth of that", large / small, "times", goal: 2);

        Transform[] all = Enumerable.Range(0, 5_000).Select(_ => new SceneObject().transform).ToArray();
        float x = 0f;
        var (time, _) = Measure(() =>
        {
            x += 0.1f;
            float sum = 0f;
            foreach (Transform transform in all)
            {
                transform.position = new(x, 0f, 0f);
                sum += transform.localToWorldMatrix.m03;
            }
        });
        Report("moving 5,000 objects and reading their matrices", time / 1e6, "ms");
        Frame.End();
    }

    static double TimeOfOne(int count)
    {
        var all = new List<Transform> { new SceneObject().transform };
        for (int i = 1; i < count; i++)
        {
            Transform transform = new SceneObject().transform;
            transform.SetParent(all[(i - 1) / 8]);
            all.Add(transform);
        }
        float x = 0f;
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
