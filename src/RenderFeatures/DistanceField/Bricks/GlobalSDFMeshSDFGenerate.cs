using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>
/// Divides the bounds of a mesh, enlarged by a tenth, into bricks. With D bricks on an axis, the bounds are 7 D - 2 voxels long.
/// Bricks have 8 voxels, so adjacent bricks overlap, and values between them can be interpolated in either brick.
/// </summary>
public sealed class GlobalSDFMeshSDFGenerate
{
    /// <summary>The number of voxels of a brick on each axis.</summary>
    public static readonly int BrickSize = 8;

    /// <summary>The number of voxels of a brick on each axis, without the overlap with the next brick.</summary>
    public static readonly int UniqueBrickSize = 7;

    /// <summary>The number of voxels per unit of length.</summary>
    public static readonly float VoxelDensity = 20f;
    public static readonly int MaxPerDimensionResolution = 256;

    /// <summary>The maximum number of bricks on each axis.</summary>
    internal const int MaxBricks = 32;

    /// <summary>
    /// Runs the tasks for all bricks of a mesh. In the client, a task only logs an error, see
    /// <see cref="GlobalSDFMeshSDFGenerateTask.DoWork"/>.
    /// </summary>
    public void GenerateMeshSDF(Mesh mesh, float resolutionScale, GlobalSDFBrickAsset brickAsset)
    {
        foreach (GlobalSDFMeshSDFGenerateTask task in CreateTasks(mesh, resolutionScale, out _))
        {
            task.DoWork();
            task.Release();
        }
    }

    /// <summary>Returns the tasks for all bricks of a mesh, sorted by x, then y, then z.</summary>
    public static List<GlobalSDFMeshSDFGenerateTask> CreateTasks(Mesh mesh, float resolutionScale, out Vector3Int dimensions)
    {
        Bounds box = mesh.bounds;
        Vector3 size = box.size + box.extents * 0.2f;
        float maxVoxels = resolutionScale > 1f ? MaxPerDimensionResolution : MaxPerDimensionResolution / 2;
        float maxBricks = MathF.Min(MathF.Round(maxVoxels / UniqueBrickSize), MaxBricks);
        int CountBricks(float length) =>
            (int)MathF.Round(Math.Clamp(length * VoxelDensity * resolutionScale / UniqueBrickSize, 1f, maxBricks));
        dimensions = new(CountBricks(size.x), CountBricks(size.y), CountBricks(size.z));

        Vector3 brickCounts = new(dimensions.x, dimensions.y, dimensions.z);
        Vector3 brickSize = new(size.x / brickCounts.x, size.y / brickCounts.y, size.z / brickCounts.z);

        Vector3 voxelCounts = brickCounts * UniqueBrickSize - Vector3.one * 2f;
        var tasks = new List<GlobalSDFMeshSDFGenerateTask>(dimensions.x * dimensions.y * dimensions.z);
        for (int i = 0; i < dimensions.x; i++)
        for (int j = 0; j < dimensions.y; j++)
        for (int k = 0; k < dimensions.z; k++)
            tasks.Add(
                new()
                {
                    Mesh = mesh,
                    BrckIndex = new(i, j, k),
                    BrickPosition = box.center - size / 2f + Vector3.Scale(new(i + 0.5f, j + 0.5f, k + 0.5f), brickSize),
                    BrickSize = new Vector3(size.x / voxelCounts.x, size.y / voxelCounts.y, size.z / voxelCounts.z) * BrickSize,
                    EncodeDistance = MathF.Max(size.x, MathF.Max(size.y, size.z)),
                }
            );
        return tasks;
    }
}
