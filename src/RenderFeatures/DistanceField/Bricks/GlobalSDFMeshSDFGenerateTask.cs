using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>
/// The task of generating one brick of a mesh. On each axis, the first of the 8 voxels contains the distance at BrickPosition -
/// 3.5 / 8 BrickSize, the last one the distance at BrickPosition + 3.5 / 8 BrickSize. A voxel value b represents the distance (2
/// b / 255 - 1) EncodeDistance in mesh units. No value represents 0, so each position is either inside (below 128, negative
/// distance) or outside.
/// </summary>
public sealed class GlobalSDFMeshSDFGenerateTask
{
    /// <summary>The maximum distance at which a surface belongs to a brick.</summary>
    public const float MaxSurfaceDistance = 0.1f;

    /// <summary>Not used: the content build stores the voxels separately.</summary>
    public Texture3D? SDF;

    /// <summary>The position of the brick in the grid.</summary>
    public Vector3Int BrckIndex;

    /// <summary>The center of the brick in mesh space.</summary>
    public Vector3 BrickPosition;

    /// <summary>The size of the brick's voxels in mesh space. Adjacent bricks overlap.</summary>
    public Vector3 BrickSize;

    /// <summary>
    /// The maximum signed distance of a voxel of the brick from the surface. It is negative if the whole brick is inside the
    /// mesh.
    /// </summary>
    public float MaxDistance = -255f;

    /// <summary>
    /// The minimum signed distance of a voxel of the brick from the surface. Distances inside the mesh are negative.
    /// </summary>
    public float MinDistance = 255f;
    public Mesh? Mesh;

    /// <summary>The longest edge of the volume that all bricks cover.</summary>
    public float EncodeDistance;

    /// <summary>Gets whether the surface intersects the brick or is close to it.</summary>
    public bool IsNearSurface => MaxDistance >= 0f && MinDistance <= MaxSurfaceDistance;

    /// <summary>Returns the voxel value for a distance, given as a fraction of <see cref="EncodeDistance"/>.</summary>
    public static byte Encode(float fraction) => (byte)Math.Clamp((fraction + 1f) * 127.5f + 0.5f, 0f, 255f);

    /// <summary>
    /// Calculates the distances. The client does not support this and logs an error; distance fields are generated during the
    /// content build.
    /// </summary>
    public void DoWork() => Debug.LogError("MeshSDF baker can only used in editor");

    public void Release() { }
}
