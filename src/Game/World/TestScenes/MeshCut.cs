using Engine;

namespace VoskEngine;

/// <summary>Reduces the number of vertices of meshes, to measure how much time the vertices need.</summary>
sealed class MeshCut
{
    const int BoneChannel = 2;
    const int ColorChannel = 3;

    /// <summary>The original meshes, by the reduced meshes that were created from them.</summary>
    Dictionary<Mesh, Mesh> sharedMeshCache = [];
    Dictionary<Mesh, Mesh> made = [];

    /// <summary>Returns a mesh with fewer vertices. The given mesh may already be reduced.</summary>
    /// <param name="limit">The maximum number of vertices. If it is negative, the original mesh is returned.</param>
    internal Mesh Cut(Mesh shown, int limit)
    {
        Mesh whole = sharedMeshCache.GetValueOrDefault(shown, shown);
        if (limit < 0)
            return whole;
        if (!made.TryGetValue(whole, out Mesh? cut))
            made[whole] = cut = Make(whole, limit);
        return cut;
    }

    /// <summary>Ends a pass in which all meshes were reduced with the same limit.</summary>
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
        // These channels contain the bones and colors of crowds.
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
