using Engine;

namespace VoskEngine;

/// <summary>Shows meshes with fewer vertices, to find out what those cost.</summary>
sealed class MeshCut
{
    const int BoneChannel = 2;
    const int ColorChannel = 3;

    /// <summary>What the cut meshes were made of.</summary>
    Dictionary<Mesh, Mesh> sharedMeshCache = [];
    Dictionary<Mesh, Mesh> made = [];

    /// <summary>A mesh that may have been cut before with another limit.</summary>
    /// <param name="limit">The most vertices; below 0 the whole mesh comes back.</param>
    internal Mesh Cut(Mesh shown, int limit)
    {
        Mesh whole = sharedMeshCache.GetValueOrDefault(shown, shown);
        if (limit < 0)
            return whole;
        if (!made.TryGetValue(whole, out Mesh? cut))
            made[whole] = cut = Make(whole, limit);
        return cut;
    }

    /// <summary>All meshes have been cut with one limit.</summary>
    internal void End()
    {
        sharedMeshCache = made.ToDictionary(pair => pair.Value, pair => pair.Key);
        made = [];
    }

    static Mesh Make(Mesh whole, int limit)
    {
        int count = Math.Min(limit, whole.vertexCount);
        var cut = new Mesh
        {
            name = whole.name,
            vertices = whole.vertices[..count],
            uv = First(whole.uv),
            tangents = First(whole.tangents),
            normals = First(whole.normals),
            colors = First(whole.colors),
            boneWeights = First(whole.boneWeights),
            bindposes = whole.bindposes,
        };
        // Where crowds have their bones and colours.
        foreach (int channel in (int[])[BoneChannel, ColorChannel])
            if (whole.GetUVs(channel) is { Length: > 0 } values)
                cut.SetUVs(channel, First(values));
        int[] corners = whole.GetTriangles(0);
        cut.triangles =
        [
            .. corners
                .Chunk(3)
                .Where(triangle => triangle.Length == 3 && triangle.Max() < count)
                .SelectMany(triangle => triangle),
        ];
        cut.UploadMeshData();
        return cut;

        T[] First<T>(T[] values) => values[..Math.Min(count, values.Length)];
    }
}
