namespace Engine.Rendering;

[Flags]
public enum CullingOptions
{
    None = 0,

    /// <summary>
    /// Assigns the visible lights to all objects. Without this flag, only objects that are drawn with
    /// <see cref="PerObjectData.LightIndices"/> get them.
    /// </summary>
    NeedsLighting = 0x4,

    /// <summary>
    /// Enables shadows. Without this flag, the methods of <see cref="CullingResults"/> that calculate shadow views return
    /// false.
    /// </summary>
    ShadowCasters = 0x40,
}

/// <summary>The parameters for culling a camera's view. The pipeline can change them before it culls.</summary>
public struct CullingParameters
{
    public const int DefaultVisibleLights = 32;

    /// <summary>The camera whose view is culled. Its position determines the importance of the lights.</summary>
    public Camera camera;
    public Matrix4x4 viewMatrix;
    public Matrix4x4 projectionMatrix;
    public LayerMask cullingMask;
    public CullingOptions cullingOptions;

    /// <summary>The maximum distance from the camera at which directional lights cast shadows.</summary>
    public float shadowDistance;

    /// <summary>The distance from which on coarser meshes are used, where they exist. 0 disables them.</summary>
    public float coarseDistance;

    /// <summary>The maximum number of visible lights. The least important lights are dropped.</summary>
    public int maximumVisibleLights;

    /// <summary>
    /// Gets whether the projection mirrors the image and therefore reverses the winding order of triangles, as for cubemap faces.
    /// </summary>
    internal readonly bool IsMirrored => projectionMatrix.m00 * projectionMatrix.m11 < 0f;

    internal readonly Vector3 CameraPosition => viewMatrix.inverse.GetColumn(3);

    /// <summary>
    /// Gets the distance of the near plane. It is calculated from the projection, which the pipeline may have replaced.
    /// </summary>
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
