/*
 * Builds distance field assets from a distance function instead of from triangles. Create samples
 * the function at the points from VoxelCenters and stores the bricks near the surface, and
 * DistanceToBox is one such function.
 */
using Engine;
using NimbraRenderer.GlobalSDF;

namespace EngineTests.Rendering;

/// <summary>Creates distance field bricks of shapes whose distances can be calculated exactly.</summary>
public static class ExactBricks
{
    /// <summary>Returns the signed distance of a point from a box around the origin.</summary>
    public static float DistanceToBox(Vector3 position, Vector3 size)
    {
        // Each component is negative between the two faces of its axis. For a cube of size 2, x =
        // 3 gives a distance of 2, and x = 0.5 gives -0.5.
        Vector3 offset = new(
            MathF.Abs(position.x) - size.x / 2f,
            MathF.Abs(position.y) - size.y / 2f,
            MathF.Abs(position.z) - size.z / 2f
        );
        float insideDistance = MathF.Min(MathF.Max(offset.x, MathF.Max(offset.y, offset.z)), 0f);
        return Vector3.Max(offset, Vector3.zero).magnitude + insideDistance;
    }

    public static GlobalSDFBrickAsset Create(Mesh mesh, Func<Vector3, float> distance)
    {
        var voxels = new List<byte>();
        var asset = new GlobalSDFBrickAsset { SDFMesh = mesh, ResolutionScaleTmp = 1f };
        foreach (GlobalSDFMeshSDFGenerateTask brick in GlobalSDFMeshSDFGenerate.CreateTasks(mesh, 1f, out asset.Dimensions))
        {
            // The minimum and maximum must be set before IsNearSurface is read.
            float[] distances = [.. VoxelCenters(brick).Select(distance)];
            (brick.MinDistance, brick.MaxDistance) = (distances.Min(), distances.Max());
            if (!brick.IsNearSurface)
                continue;
            // Indices and voxels are added together, so the n-th index belongs to the n-th block
            // of 512 bytes.
            asset.BrickIndex.Add(brick.BrckIndex);
            foreach (float d in distances)
                voxels.Add(GlobalSDFMeshSDFGenerateTask.Encode(d / brick.EncodeDistance));
        }
        Vector3Int size = asset.Dimensions;
        // Two voxels share a short, the first in the low byte.
        asset.SerializeBrickData = new()
        {
            Dimensions = new(size.x, size.y, size.z),
            Resolution = new(8, 8, 8),
            BricksCount = asset.BricksCount,
            Datas = [.. voxels.Chunk(2).Select(static pair => (short)(pair[0] | pair[1] << 8))],
        };
        return asset;
    }

    public static IEnumerable<Vector3> VoxelCenters(GlobalSDFMeshSDFGenerateTask brick)
    {
        // X runs fastest, which fixes the voxel order in the asset. Offsets reach from -0.4375 to
        // 0.4375 of the brick size.
        for (int z = 0; z < 8; z++)
        for (int y = 0; y < 8; y++)
        for (int x = 0; x < 8; x++)
            yield return brick.BrickPosition + Vector3.Scale(brick.BrickSize, new Vector3(x - 3.5f, y - 3.5f, z - 3.5f) / 8f);
    }
}
