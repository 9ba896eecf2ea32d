using Engine;
using NimbraRenderer.GlobalSDF;

namespace EngineTests.Rendering;

/// <summary>Creates distance field bricks of shapes whose distances can be calculated exactly.</summary>
public static class ExactBricks
{
    /// <summary>Returns the signed distance of a point from a box around the origin.</summary>
    public static float Box(Vector3 place, Vector3 size)
    {
        Vector3 beyond = new(
            MathF.Abs(place.x) - size.x / 2f,
            MathF.Abs(place.y) - size.y / 2f,
            MathF.Abs(place.z) - size.z / 2f
        );
        float inside = MathF.Min(MathF.Max(beyond.x, MathF.Max(beyond.y, beyond.z)), 0f);
        return Vector3.Max(beyond, Vector3.zero).magnitude + inside;
    }

    public static GlobalSDFBrickAsset Of(Mesh mesh, Func<Vector3, float> distance)
    {
        var voxels = new List<byte>();
        var asset = new GlobalSDFBrickAsset { SDFMesh = mesh, ResolutionScaleTmp = 1f };
        foreach (GlobalSDFMeshSDFGenerateTask brick in GlobalSDFMeshSDFGenerate.Divide(mesh, 1f, out asset.Dimensions))
        {
            float[] distances = [.. PlacesIn(brick).Select(distance)];
            (brick.MinDistance, brick.MaxDistance) = (distances.Min(), distances.Max());
            if (!brick.IsNearSurface)
                continue;
            asset.BrickIndex.Add(brick.BrckIndex);
            foreach (float d in distances)
                voxels.Add(GlobalSDFMeshSDFGenerateTask.Encode(d / brick.EncodeDistance));
        }
        Vector3Int size = asset.Dimensions;
        asset.SerializeBrickData = new()
        {
            Dimensions = new(size.x, size.y, size.z),
            Resolution = new(8, 8, 8),
            BricksCount = asset.BricksCount,
            Datas = [.. voxels.Chunk(2).Select(static pair => (short)(pair[0] | pair[1] << 8))],
        };
        return asset;
    }

    /// <summary>Returns the centers of a brick's voxels.</summary>
    public static IEnumerable<Vector3> PlacesIn(GlobalSDFMeshSDFGenerateTask brick)
    {
        for (int z = 0; z < 8; z++)
        for (int y = 0; y < 8; y++)
        for (int x = 0; x < 8; x++)
            yield return brick.BrickPosition + Vector3.Scale(brick.BrickSize, new Vector3(x - 3.5f, y - 3.5f, z - 3.5f) / 8f);
    }
}
