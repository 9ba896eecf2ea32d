using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Animation;

/// <summary>The vertices of a mesh in the form that skinning needs. All renderers of the mesh share them.</summary>
sealed unsafe class SkinnedVertices
{
    static readonly ConditionalWeakTable<Mesh, SkinnedVertices> known = [];

    readonly int version;

    // Pinned memory, because other threads access it by address.
    readonly Vertex[] vertices;
    readonly Vector4[] tangents;

    /// <summary>
    /// The bounds of the vertices that follow each bone, in the space of the mesh. The last entry is for vertices without a bone.
    /// </summary>
    readonly Bounds?[] boxes;

    SkinnedVertices(Mesh mesh)
    {
        version = mesh.version;
        BoneCount = mesh.bindposes.Length;
        vertices = GC.AllocateUninitializedArray<Vertex>(mesh.vertexCount, pinned: true);
        Vector3[] places = mesh.vertices;
        Vector3[] normals = mesh.normals;
        BoneWeight[] weights = mesh.boneWeights;
        for (int i = 0; i < vertices.Length; i++)
        {
            vertices[i].Place = places[i];
            vertices[i].Normal = normals.Length > 0 ? normals[i] : default;
            vertices[i].Follow(weights.Length > 0 ? weights[i] : default, BoneCount);
        }
        tangents = GC.AllocateUninitializedArray<Vector4>(mesh.tangents.Length, pinned: true);
        mesh.tangents.CopyTo(tangents, 0);
        boxes = FindBoxes();
    }

    public int Count => vertices.Length;
    public bool HasTangents => tangents.Length > 0;

    /// <summary>Gets the number of bones. The matrix after the last bone is for vertices without a bone.</summary>
    public int BoneCount { get; }

    public Vertex* Vertices => (Vertex*)Unsafe.AsPointer(ref MemoryMarshal.GetArrayDataReference(vertices));
    public Vector4* Tangents =>
        HasTangents ? (Vector4*)Unsafe.AsPointer(ref MemoryMarshal.GetArrayDataReference(tangents)) : null;

    public static SkinnedVertices Of(Mesh mesh)
    {
        if (known.TryGetValue(mesh, out var found) && found.IsOf(mesh))
            return found;
        found = new(mesh);
        known.AddOrUpdate(mesh, found);
        return found;
    }

    /// <summary>Returns whether the mesh is unchanged since these vertices were read.</summary>
    public bool IsOf(Mesh mesh) => version == mesh.version;

    /// <summary>Returns approximate bounds of the transformed vertices, which can be slightly too large.</summary>
    public Bounds Reach(Matrix4x4* bones)
    {
        Bounds? reach = null;
        for (int i = 0; i < boxes.Length; i++)
        {
            if (boxes[i] is not { } box)
                continue;
            Bounds moved = box.Transform(bones[i]);
            if (reach is { } known)
                moved.Encapsulate(known);
            reach = moved;
        }
        return reach ?? default;
    }

    Bounds?[] FindBoxes()
    {
        var boxes = new Bounds?[BoneCount + 1];
        foreach (ref readonly Vertex vertex in vertices.AsSpan())
            for (int i = 0; i < 4; i++)
            {
                if (vertex.Weights[i] <= 0f)
                    continue;
                ref var box = ref boxes[vertex.Bones[i]];
                Bounds grown = box ?? new Bounds(vertex.Place, Vector3.zero);
                grown.Encapsulate(vertex.Place);
                box = grown;
            }
        return boxes;
    }

    public struct Vertex
    {
        public Vector3 Place;
        public Vector3 Normal;
        public FourFloats Weights;
        public FourPlaces Bones;

        /// <summary>
        /// Sets the bones and their weights, whose sum is 1. A vertex without valid weights follows the last matrix.
        /// </summary>
        public void Follow(in BoneWeight given, int boneCount)
        {
            ReadOnlySpan<float> weights = [given.weight0, given.weight1, given.weight2, given.weight3];
            ReadOnlySpan<int> bones = [given.boneIndex0, given.boneIndex1, given.boneIndex2, given.boneIndex3];
            float sum = 0f;
            for (int i = 0; i < 4; i++)
            {
                bool counts = weights[i] > 0f && (uint)bones[i] < (uint)boneCount;
                Weights[i] = counts ? weights[i] : 0f;
                Bones[i] = (ushort)(counts ? bones[i] : boneCount);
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
    public struct FourPlaces
    {
        ushort first;
    }
}
