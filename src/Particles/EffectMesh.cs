using System.Numerics;

namespace Engine.Particles;

/// <summary>A mesh of quads that are written anew for each picture; their triangles are written once for as many as there have been.</summary>
sealed class EffectMesh
{
    readonly int[] corners;
    readonly int step;
    int room;

    /// <param name="corners">The six corners of the first quad's triangles.</param>
    /// <param name="step">How many vertices farther on the next quad begins.</param>
    EffectMesh(int[] corners, int step) => (this.corners, this.step) = (corners, step);

    public StreamMesh Mesh { get; } = new(EffectVertex.Layout);

    /// <summary>Quads with four corners each: lower left, lower right, upper left, upper right.</summary>
    public static EffectMesh OfQuads() => new([0, 2, 1, 1, 2, 3], 4);

    /// <summary>Quads that have two corners in common with the next one.</summary>
    public static EffectMesh OfBand() => new([0, 1, 2, 2, 1, 3], 2);

    /// <summary>Says how many are drawn. Their corners are to be written then, if there are any.</summary>
    public void SetCount(int quads)
    {
        if (quads > room || room == 0)
        {
            room = Math.Max(room * 2, Math.Max(quads, 16));
            if ((room + 1) * step <= ushort.MaxValue)
                WriteIndices(Mesh.WriteIndices<ushort>(room * 6));
            else
                WriteIndices(Mesh.WriteIndices<uint>(room * 6));
        }
        Mesh.SetSubMesh(0, 0, quads * 6);
    }

    void WriteIndices<T>(Span<T> indices)
        where T : unmanaged, INumber<T>
    {
        for (int i = 0; i < indices.Length; i++)
            indices[i] = T.CreateTruncating(i / 6 * step + corners[i % 6]);
    }
}
