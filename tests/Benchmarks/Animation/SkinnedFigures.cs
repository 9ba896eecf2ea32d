/*
 * Compares skinning on one core with skinning on all cores, using the same data and the same Write
 * function for both. The meshes are converted to SkinnedVertices before timing starts, so only the
 * skinning itself is measured. All figures share one set of bone matrices but write to separate
 * ranges of one native buffer. That buffer and the array behind the bone pointer have to outlive
 * both measurements.
 */
using System.Runtime.InteropServices;
using Engine;
using Engine.Animation;

namespace Benchmarks.Animation;

/// <summary>
/// Measures the CPU skinning of 100 characters with 500,000 vertices in total. Each vertex has a position, a normal and four
/// bone weights.
/// </summary>
sealed unsafe class SkinnedFigures : Benchmark
{
    const int Figures = 100;
    const int Bones = 60;
    const int Vertices = 5000;

    /// <summary>
    /// The time in milliseconds that optimized C++ code needs for the same work on one core of the reference machine.
    /// </summary>
    const double HandWritten = 1.4;

    public override void Run()
    {
        MainThread.Claim();
        // One seeded generator serves all figures, so they differ from each other but are the same
        // in each run.
        var random = new System.Random(1);
        SkinnedVertices[] figures =
        [
            .. Enumerable
                .Range(0, Figures)
                .Select(_ =>
                {
                    var mesh = new Mesh
                    {
                        vertices =
                        [
                            .. Enumerable
                                .Range(0, Vertices)
                                .Select(_ => new Vector3(random.NextSingle(), random.NextSingle(), 0f)),
                        ],
                        normals = [.. Enumerable.Repeat(Vector3.up, Vertices)],
                        bindposes = [.. Enumerable.Repeat(Matrix4x4.identity, Bones)],
                    };
                    // The four weights add up to one. The bones are drawn from 0 to 59, which
                    // matches the 60 bind poses, and a vertex may draw the same bone twice.
                    mesh.boneWeights =
                    [
                        .. Enumerable
                            .Range(0, Vertices)
                            .Select(_ => new BoneWeight
                            {
                                weight0 = 0.25f,
                                weight1 = 0.25f,
                                weight2 = 0.25f,
                                weight3 = 0.25f,
                                boneIndex0 = random.Next(Bones),
                                boneIndex1 = random.Next(Bones),
                                boneIndex2 = random.Next(Bones),
                                boneIndex3 = random.Next(Bones),
                            }),
                    ];
                    return SkinnedVertices.Of(mesh);
                }),
        ];
        float[] room = Skin.MakeRoom(Bones + 1, out Matrix4x4* bones);
        // All 61 matrices are set to identity before the first Write reads them.
        new Span<Matrix4x4>(bones, Bones + 1).Fill(Matrix4x4.identity);
        // The garbage collector does not manage this memory, so it neither moves nor frees it;
        // AlignedFree below has to release it. The buffer starts at a multiple of 64 bytes.
        byte* skinned = (byte*)NativeMemory.AlignedAlloc(Figures * Vertices * Skin.PlainSize, 64);
        // Figure i starts at vertex i × 5,000, so figure 2 fills vertices 10,000 to 14,999. The
        // ranges do not overlap, which lets several cores write at once without a lock.
        void Write(int i) => Skin.Write(figures[i], bones, skinned + i * Vertices * Skin.PlainSize);
        var (alone, _) = Measure(
            () =>
            {
                for (int i = 0; i < Figures; i++)
                    Write(i);
            },
            10,
            40
        );
        // The goal allows one and a half times the reference time, 1.5 × 1.4 = 2.1 ms.
        Report($"skinning time of {Figures * Vertices:N0} vertices on one core", alone / 1e6, "ms", 1.5 * HandWritten);
        var work = new SharedWork(Write);
        var (together, garbage) = Measure(() => work.Do(Figures), 10, 40);
        Report("skinning time on all cores", together / 1e6, "ms");
        Report("    managed memory", garbage, "bytes per frame");
        NativeMemory.AlignedFree(skinned);
        // A raw pointer does not keep an array alive, so this reference holds it until the last
        // use of the bone matrices.
        GC.KeepAlive(room);
    }
}
