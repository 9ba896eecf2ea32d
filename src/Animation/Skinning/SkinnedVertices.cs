using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Animation;

/// <summary>The vertices of a mesh in the form that skinning needs. All renderers of the mesh share them.</summary>
sealed unsafe class SkinnedVertices
{
    static readonly ConditionalWeakTable<Mesh, SkinnedVertices> cache = [];

    readonly int version;

    // Pinned memory, because other threads access it by address.
    readonly Vertex[] vertices;
    readonly Vector4[] tangents;

    /// <summary>
    /// The bounds of the vertices that follow each bone, in the space of the mesh. The last entry is for vertices without a bone.
    /// </summary>
    readonly Bounds?[] boneBounds;

    SkinnedVertices(Mesh mesh)
    {
        version = mesh.version;
        BoneCount = mesh.bindposes.Length;
        vertices = GC.AllocateUninitializedArray<Vertex>(mesh.vertexCount, pinned: true);
        Vector3[] positions = mesh.vertices;
        Vector3[] normals = mesh.normals;
        BoneWeight[] weights = mesh.boneWeights;
        for (int i = 0; i < vertices.Length; i++)
        {
            vertices[i].Position = positions[i];
            vertices[i].Normal = normals.Length > 0 ? normals[i] : default;
            vertices[i].SetBones(weights.Length > 0 ? weights[i] : default, BoneCount);
        }
        tangents = GC.AllocateUninitializedArray<Vector4>(mesh.tangents.Length, pinned: true);
        mesh.tangents.CopyTo(tangents, 0);
        boneBounds = CalculateBoneBounds();
    }

    public int Count => vertices.Length;
    public bool HasTangents => tangents.Length > 0;

    /// <summary>Gets the number of bones. The matrix after the last bone is for vertices without a bone.</summary>
    public int BoneCount { get; }

    public Vertex* Vertices => (Vertex*)Unsafe.AsPointer(ref MemoryMarshal.GetArrayDataReference(vertices));
    public Vector4* Tangents =>
        HasTangents ? (Vector4*)Unsafe.AsPointer(ref MemoryMarshal.GetArrayDataReference(tangents)) : null;

    public static SkinnedVertices Get(Mesh mesh)
    {
        if (cache.TryGetValue(mesh, out var vertices) && vertices.Matches(mesh))
            return vertices;
        vertices = new(mesh);
        cache.AddOrUpdate(mesh, vertices);
        return vertices;
    }

    /// <summary>Returns whether the mesh is unchanged since these vertices were read.</summary>
    public bool Matches(Mesh mesh) => version == mesh.version;

    /// <summary>Returns approximate bounds of the transformed vertices, which can be slightly too large.</summary>
    public Bounds GetBounds(Matrix4x4* bones)
    {
        Bounds? result = null;
        for (int i = 0; i < boneBounds.Length; i++)
        {
            if (boneBounds[i] is not { } bounds)
                continue;
            Bounds transformedBounds = bounds.Transform(bones[i]);
            if (result is { } previous)
                transformedBounds.Encapsulate(previous);
            result = transformedBounds;
        }
        return result ?? default;
    }

    Bounds?[] CalculateBoneBounds()
    {
        var result = new Bounds?[BoneCount + 1];
        foreach (ref readonly Vertex vertex in vertices.AsSpan())
            for (int i = 0; i < 4; i++)
            {
                if (vertex.Weights[i] <= 0f)
                    continue;
                ref var bounds = ref result[vertex.Bones[i]];
                Bounds extendedBounds = bounds ?? new Bounds(vertex.Position, Vector3.zero);
                extendedBounds.Encapsulate(vertex.Position);
                bounds = extendedBounds;
            }
        return result;
    }

    public struct Vertex
    {
        public Vector3 Position;
        public Vector3 Normal;
        public FourFloats Weights;
        public FourIndices Bones;

        /// <summary>
        /// Sets the bones and scales their weights to a sum of 1. A vertex without valid weights follows the matrix after the
        /// last bone.
        /// </summary>
        public void SetBones(in BoneWeight boneWeight, int boneCount)
        {
            ReadOnlySpan<float> weights = [boneWeight.weight0, boneWeight.weight1, boneWeight.weight2, boneWeight.weight3];
            ReadOnlySpan<int> bones =
            [
                boneWeight.boneIndex0,
                boneWeight.boneIndex1,
                boneWeight.boneIndex2,
                boneWeight.boneIndex3,
            ];
            float sum = 0f;
            for (int i = 0; i < 4; i++)
            {
                bool isValid = weights[i] > 0f && (uint)bones[i] < (uint)boneCount;
                Weights[i] = isValid ? weights[i] : 0f;
                Bones[i] = (ushort)(isValid ? bones[i] : boneCount);
                sum += Weights[i];
            }
            if (!(sum > 0f && float.IsFinite(sum)))
            {
                (Weights, sum) = (default, 1f);
                Weights[0] = 1f;
                Bones[0] = (ushort)boneCount;
            }
            for (int i = 0; i < 4; i++)
                Weights[i] /= sum;
        }
    }

    [InlineArray(4)]
    public struct FourFloats
    {
        float first;
    }

    [InlineArray(4)]
    public struct FourIndices
    {
        ushort first;
    }
}
