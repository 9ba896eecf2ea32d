namespace Engine.Rendering;

[Flags]
public enum CullingOptions
{
    None = 0,

    /// <summary>All objects know the lamps that reach them. Without it only those do that are drawn with their light indices.</summary>
    NeedsLighting = 0x4,

    /// <summary>Without it no light reports shadow casters.</summary>
    ShadowCasters = 0x40,
}

/// <summary>What a camera asks of a culling; the pipeline may change it before it culls.</summary>
public struct CullingParameters
{
    public const int DefaultVisibleLights = 32;

    /// <summary>Whose picture it is for; it decides the order of the visible lights.</summary>
    public Camera camera;
    public Matrix4x4 viewMatrix;
    public Matrix4x4 projectionMatrix;
    public LayerMask cullingMask;
    public CullingOptions cullingOptions;

    /// <summary>Farther from the camera than this nothing gets a shadow from a directional light.</summary>
    public float shadowDistance;

    /// <summary>Things that are farther away are drawn with their coarser meshes, where they have some. 0: none is.</summary>
    public float coarseDistance;

    /// <summary>At most 65535; the ones that matter least to the picture are left out.</summary>
    public int maximumVisibleLights;

    /// <summary>The picture shows everything mirrored, which turns triangles round: so do the sides of cube maps.</summary>
    internal readonly bool IsMirrored => projectionMatrix.m00 * projectionMatrix.m11 < 0f;

    internal readonly Vector3 Eye => viewMatrix.inverse.GetColumn(3);

    /// <summary>The distance of the near plane, read from the projection, which the pipeline may have replaced.</summary>
    internal readonly float NearDistance
    {
        get
        {
            ref readonly Matrix4x4 p = ref projectionMatrix;
            // Clip depth -w: m22 z + m23 = -(m32 z + m33), with z = -distance.
            float distance = (p.m23 + p.m33) / (p.m22 + p.m32);
            return MathF.Max(distance, 0f);
        }
    }
}
