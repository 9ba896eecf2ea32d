/*
 * Skins 100 random meshes into one unmanaged buffer, first in a loop on one thread and then
 * through ParallelRunner, and reports both times. Both measurements call the same SkinCharacter,
 * so they differ only in how the work is distributed. The buffer and the bone matrices are used
 * through raw pointers, so both must outlive the last measurement.
 */
using System.Runtime.InteropServices;
using Engine;
using Engine.Animation;

namespace Benchmarks.Animation;

/// <summary>
/// Measures the CPU skinning of 100 characters with 500,000 vertices in total. Each vertex has a position, a normal and four
/// bone weights.
/// </summary>
sealed unsafe class CharacterSkinning : Benchmark
{
    const int Characters = 100;
    const int Bones = 60;
    const int Vertices = 5000;

    /// <summary>
    /// The time in milliseconds that optimized C++ code needs for the same work on one core of the reference machine.
    /// </summary>
    const double ReferenceTime = 1.4;

    public override void Run()
    {
        MainThread.Claim();
        var random = new System.Random(1);
        SkinnedVertices[] characters =
        [
            .. Enumerable
                .Range(0, Characters)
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
                    // The four weights add up to 1, and the indices stay below the number of bind
                    // poses. Random indices spread the accesses over all 60 matrices.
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
                    return SkinnedVertices.Get(mesh);
                }),
        ];
        // The pointer refers to memory that the returned array owns, so the array has to stay
        // reachable as long as the pointer is used.
        float[] boneMemory = VertexSkinner.AllocateMatrices(Bones + 1, out Matrix4x4* bones);
        new Span<Matrix4x4>(bones, Bones + 1).Fill(Matrix4x4.identity);
        // The buffer holds all 500,000 vertices, aligned to 64 bytes. It is invisible to the
        // garbage collector and must be released with AlignedFree.
        byte* skinned = (byte*)NativeMemory.AlignedAlloc(Characters * Vertices * VertexSkinner.SizeWithoutTangent, 64);
        // Each character writes only to its own range: i = 2 starts at vertex 10,000 and ends
        // before 15,000. The ranges do not overlap, so characters can be skinned in parallel
        // without locks.
        void SkinCharacter(int i) =>
            VertexSkinner.Write(characters[i], bones, skinned + i * Vertices * VertexSkinner.SizeWithoutTangent);
        var (singleCoreTime, _) = Measure(
            () =>
            {
                for (int i = 0; i < Characters; i++)
                    SkinCharacter(i);
            },
            10,
            40
        );
        Report(
            $"skinning time of {Characters * Vertices:N0} vertices on one core",
            singleCoreTime / 1e6,
            "ms",
            1.5 * ReferenceTime
        );
        // The runner is created once, outside the measured action, so its own allocation does not
        // count toward the bytes per frame.
        var work = new ParallelRunner(SkinCharacter);
        var (allCoresTime, allocatedBytes) = Measure(() => work.Run(Characters), 10, 40);
        Report("skinning time on all cores", allCoresTime / 1e6, "ms");
        Report("    managed memory", allocatedBytes, "bytes per frame");
        NativeMemory.AlignedFree(skinned);
        // A raw pointer does not keep the array alive. Without this call, the array could be
        // collected while the skinning still reads the matrices.
        GC.KeepAlive(boneMemory);
    }
}
