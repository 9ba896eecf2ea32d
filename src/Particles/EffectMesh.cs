using System.Numerics;

namespace Engine.Particles;

/// <summary>
/// A mesh of quads whose vertices are rewritten for each frame. The indices are only rewritten when the capacity grows.
/// </summary>
sealed class EffectMesh
{
    readonly int[] quadIndices;
    readonly int verticesPerQuad;
    int capacity;

    /// <param name="quadIndices">The six vertex indices of the first quad's triangles.</param>
    /// <param name="verticesPerQuad">The number of vertices from one quad to the next.</param>
    EffectMesh(int[] quadIndices, int verticesPerQuad) =>
        (this.quadIndices, this.verticesPerQuad) = (quadIndices, verticesPerQuad);

    public StreamMesh Mesh { get; } = new(EffectVertex.Layout);

    /// <summary>
    /// Creates a mesh of separate quads with four vertices each: lower left, lower right, upper left, upper right.
    /// </summary>
    public static EffectMesh CreateQuads() => new([0, 2, 1, 1, 2, 3], 4);

    /// <summary>Creates a mesh of connected quads, each of which shares two vertices with the next.</summary>
    public static EffectMesh CreateRibbon() => new([0, 1, 2, 2, 1, 3], 2);

    /// <summary>Sets the number of quads to draw. The caller must write their vertices after this call.</summary>
    public void SetCount(int quads)
    {
        if (quads > capacity || capacity == 0)
        {
            capacity = Math.Max(capacity * 2, Math.Max(quads, 16));
            if ((capacity + 1) * verticesPerQuad <= ushort.MaxValue)
                WriteIndices(Mesh.WriteIndices<ushort>(capacity * 6));
            else
                WriteIndices(Mesh.WriteIndices<uint>(capacity * 6));
        }
        Mesh.SetSubMesh(0, 0, quads * 6);
    }

    void WriteIndices<T>(Span<T> indices)
        where T : unmanaged, INumber<T>
    {
        for (int i = 0; i < indices.Length; i++)
            indices[i] = T.CreateTruncating(i / 6 * verticesPerQuad + quadIndices[i % 6]);
    }
}
