using System.Runtime.InteropServices;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>A section of a mesh that is drawn with one material.</summary>
/// <param name="indices">The indices as 32-bit integers. The memory must not be changed afterwards.</param>
sealed class SubMesh(ReadOnlyMemory<byte> indices, MeshTopology topology)
{
    ReadOnlyMemory<byte> indices = indices;

    public SubMesh()
        : this(default, MeshTopology.Triangles) { }

    public ReadOnlySpan<int> Indices => MemoryMarshal.Cast<byte, int>(indices.Span);
    public int Count { get; } = indices.Length / sizeof(int);
    public MeshTopology Topology => topology;

    public void ReleaseIndices() => indices = default;
}

/// <summary>The range of a sub-mesh in the index buffer of its mesh. The offset is in bytes.</summary>
readonly record struct IndexRange(PrimitiveType Primitive, DrawElementsType Type, int Offset, int Count)
{
    public static PrimitiveType GetPrimitiveType(MeshTopology topology) =>
        topology switch
        {
            MeshTopology.Triangles => PrimitiveType.Triangles,
            MeshTopology.Lines => PrimitiveType.Lines,
            MeshTopology.LineStrip => PrimitiveType.LineStrip,
            MeshTopology.Points => PrimitiveType.Points,
            _ => throw new ArgumentOutOfRangeException(nameof(topology), topology, null),
        };
}
