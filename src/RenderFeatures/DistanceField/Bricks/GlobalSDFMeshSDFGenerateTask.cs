using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>
/// One brick of a mesh that is baked. The first of its 8 voxels along an axis tells the distance at the place
/// BrickPosition - 3.5 / 8 BrickSize, the last one that at BrickPosition + 3.5 / 8 BrickSize. A voxel b stands for the distance
/// (2 b / 255 - 1) EncodeDistance, in the units of the mesh. None stands for 0, so that each place is on one side of the surface: below 128
/// it lies inside, where distances are negative.
/// </summary>
public sealed class GlobalSDFMeshSDFGenerateTask
{
    /// <summary>So near to a brick a surface is still its own.</summary>
    public const float NearSurface = 0.1f;

    /// <summary>The brick's voxels.</summary>
    public Texture3D? SDF;

    /// <summary>Its place in the grid.</summary>
    public Vector3Int BrckIndex;

    /// <summary>Its middle, in the mesh's own space.</summary>
    public Vector3 BrickPosition;

    /// <summary>How large its voxels are together; those of neighbours overlap.</summary>
    public Vector3 BrickSize;

    /// <summary>The largest distance in the brick, and the smallest.</summary>
    public float MaxDistance = -255f;
    public float MinDistance = 255f;
    public Mesh? Mesh;

    /// <summary>The longest edge of the box that the bricks fill.</summary>
    public float EncodeDistance;

    /// <summary>The surface goes through the brick or right by it.</summary>
    public bool IsNearSurface => MaxDistance >= 0f && MinDistance <= NearSurface;

    /// <summary>The voxel for a distance, given as a share of <see cref="EncodeDistance"/>.</summary>
    public static byte Encode(float share) => (byte)Math.Clamp((share + 1f) * 127.5f + 0.5f, 0f, 255f);

    /// <summary>Finds the distances. The client cannot; its content is baked while it is built.</summary>
    public void DoWork() => Debug.LogError("MeshSDF baker can only used in editor");

    public void Release() { }
}
