using System.Runtime.InteropServices;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>A part of a mesh that is drawn with one material.</summary>
/// <param name="indices">Whole numbers of four bytes, which nobody changes any more.</param>
sealed class SubMesh(ReadOnlyMemory<byte> indices, MeshTopology topology)
{
    ReadOnlyMemory<byte> indices = indices;

    public SubMesh()
        : this(default, MeshTopology.Triangles) { }

    public ReadOnlySpan<int> Indices => MemoryMarshal.Cast<byte, int>(indices.Span);
    public int Count { get; } = indices.Length / sizeof(int);
    public MeshTopology Topology => topology;

    public void DropIndices() => indices = default;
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
