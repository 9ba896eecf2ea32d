using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>A part of a mesh that is drawn with one material.</summary>
sealed class SubMesh(int[] indices, MeshTopology topology)
{
    public SubMesh()
        : this([], MeshTopology.Triangles) { }

    public int[] Indices { get; private set; } = indices;
    public int Count { get; } = indices.Length;
    public MeshTopology Topology => topology;

    public void DropIndices() => Indices = [];
}

/// <summary>Where a sub-mesh lies in its mesh's index buffer.</summary>
readonly record struct IndexRange(PrimitiveType Primitive, DrawElementsType Type, int Offset, int Count)
{
    public static PrimitiveType PrimitiveOf(MeshTopology topology) =>
        topology switch
        {
            MeshTopology.Triangles => PrimitiveType.Triangles,
            MeshTopology.Lines => PrimitiveType.Lines,
            MeshTopology.LineStrip => PrimitiveType.LineStrip,
            MeshTopology.Points => PrimitiveType.Points,
            _ => throw new ArgumentOutOfRangeException(nameof(topology), topology, null),
        };
}
