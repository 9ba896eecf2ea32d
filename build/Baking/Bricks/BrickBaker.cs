using System.Runtime.InteropServices;
using Engine;
using NimbraRenderer.GlobalSDF;

namespace Baking.Bricks;

/// <summary>Calculates the signed distance field of a mesh and stores the part near the surface as bricks of voxels.</summary>
public static class BrickBaker
{
    static readonly int size = GlobalSDFMeshSDFGenerate.BrickSize;

    /// <param name="path">The path under which the caller stores the brick file. The asset refers to it.</param>
    public static (GlobalSDFBrickAsset Asset, byte[] File) Bake(Mesh mesh, string path, float resolutionScale = 1f)
    {
        var tree = new TriangleTree(mesh);
        var tasks = GlobalSDFMeshSDFGenerate.CreateTasks(mesh, resolutionScale, out Vector3Int dimensions);
        byte[]?[] voxels = new byte[tasks.Count][];
        Parallel.For(0, tasks.Count, i => voxels[i] = Bake(tasks[i], tree));

        int[] storedIndices = [.. Enumerable.Range(0, tasks.Count).Where(i => tasks[i].IsNearSurface)];
        var bricks = new GlobalSDFSerializeBrick
        {
            Dimensions = new(dimensions.x, dimensions.y, dimensions.z),
            Resolution = new(size, size, size),
            BricksCount = storedIndices.Length,
            Datas = [.. storedIndices.SelectMany(i => MemoryMarshal.Cast<byte, short>(voxels[i]).ToArray())],
        };
        var asset = new GlobalSDFBrickAsset
        {
            name = mesh.name,
            SDFMesh = mesh,
            ResolutionScale = resolutionScale,
            Dimensions = dimensions,
            BrickIndex = [.. storedIndices.Select(i => tasks[i].BrckIndex)],
            MeshSDFBinaryDataPath = path,
        };
        return (asset, BrickFileWriter.Write(bricks));
    }

    /// <summary>Returns the voxels of a brick, or null if the surface is too far away from the brick.</summary>
    static byte[]? Bake(GlobalSDFMeshSDFGenerateTask brick, TriangleTree tree)
    {
        Vector3 voxel = brick.BrickSize / size;
        Vector3 cornerOffset = voxel * ((size - 1) / 2f);
        float maxDistance = cornerOffset.magnitude + GlobalSDFMeshSDFGenerateTask.MaxSurfaceDistance;
        if (tree.Distance(brick.BrickPosition, maxDistance) >= maxDistance)
            return null;
        bool isClosed = tree.MaxGapLength < MathF.Max(voxel.x, MathF.Max(voxel.y, voxel.z));
        byte[] voxels = new byte[size * size * size];
        Span<float> distances = stackalloc float[voxels.Length];
        for (int i = 0; i < voxels.Length; i++)
        {
            var (x, y, z) = (i % size, i / size % size, i / (size * size));
            Vector3 position = brick.BrickPosition - cornerOffset + Vector3.Scale(voxel, new(x, y, z));
            // The distance at the previous voxel limits the distance at this one. It also determines the sign if the surface
            // cannot lie between the two.
            var (previousDistance, voxelDistance) =
                x > 0 ? (distances[i - 1], voxel.x)
                : y > 0 ? (distances[i - size], voxel.y)
                : z > 0 ? (distances[i - size * size], voxel.z)
                : (float.PositiveInfinity, 0f);
            float distance = tree.Distance(position, MathF.Abs(previousDistance) + voxelDistance);
            bool isSameSide = isClosed && i > 0 && MathF.Max(distance, MathF.Abs(previousDistance)) > voxelDistance;
            if (isSameSide ? previousDistance < 0f : tree.IsInside(position))
                distance = -distance;
            distances[i] = distance;
            brick.MinDistance = MathF.Min(brick.MinDistance, distance);
            brick.MaxDistance = MathF.Max(brick.MaxDistance, distance);
            voxels[i] = GlobalSDFMeshSDFGenerateTask.Encode(distance / brick.EncodeDistance);
        }
        return voxels;
    }
}
