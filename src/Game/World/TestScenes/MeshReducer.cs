using Engine;

namespace VoskEngine;

/// <summary>Reduces the number of vertices of meshes, to measure how much time the vertices need.</summary>
sealed class MeshReducer
{
    const int BoneChannel = 2;
    const int ColorChannel = 3;

    /// <summary>The original meshes, by the reduced meshes that were created from them.</summary>
    Dictionary<Mesh, Mesh> sharedMeshCache = [];
    Dictionary<Mesh, Mesh> reducedMeshes = [];

    /// <summary>Returns a mesh with fewer vertices. The given mesh may already be reduced.</summary>
    /// <param name="limit">The maximum number of vertices. If it is negative, the original mesh is returned.</param>
    internal Mesh Reduce(Mesh mesh, int limit)
    {
        Mesh original = sharedMeshCache.GetValueOrDefault(mesh, mesh);
        if (limit < 0)
            return original;
        if (!reducedMeshes.TryGetValue(original, out Mesh? reducedMesh))
            reducedMeshes[original] = reducedMesh = CreateReduced(original, limit);
        return reducedMesh;
    }

    /// <summary>Ends a pass in which all meshes were reduced with the same limit.</summary>
    internal void EndPass()
    {
        sharedMeshCache = reducedMeshes.ToDictionary(pair => pair.Value, pair => pair.Key);
        reducedMeshes = [];
    }

    static Mesh CreateReduced(Mesh original, int limit)
    {
        int count = Math.Min(limit, original.vertexCount);
        var reducedMesh = new Mesh
        {
            name = original.name,
            vertices = original.vertices[..count],
            uv = TakeFirst(original.uv),
            tangents = TakeFirst(original.tangents),
            normals = TakeFirst(original.normals),
            colors = TakeFirst(original.colors),
            boneWeights = TakeFirst(original.boneWeights),
            bindposes = original.bindposes,
        };
        // These channels contain the bones and colors of crowds.
        foreach (int channel in (int[])[BoneChannel, ColorChannel])
            if (original.GetUVs(channel) is { Length: > 0 } values)
                reducedMesh.SetUVs(channel, TakeFirst(values));
        int[] indices = original.GetTriangles(0);
        reducedMesh.triangles =
        [
            .. indices
                .Chunk(3)
                .Where(triangle => triangle.Length == 3 && triangle.Max() < count)
                .SelectMany(triangle => triangle),
        ];
        reducedMesh.UploadMeshData();
        return reducedMesh;

        T[] TakeFirst<T>(T[] values) => values[..Math.Min(count, values.Length)];
    }
}
