/*
 * Looks up the integer ID of each shader property name once, when the class is initialized, so
 * that code can pass an int instead of a string whenever it sets a value. The fields hold IDs
 * only; the values are set elsewhere. Each string must match the name that the shaders declare, so
 * a rename has to happen on both sides.
 */
namespace Engine.Rendering;

/// <summary>
/// The IDs of global shader properties that the engine sets. They are declared in content/shaders/include and used by all
/// pipelines.
/// </summary>
public static class BuiltinProperties
{
    public static readonly int ViewMatrix = Shader.PropertyToID("_ViewMatrix");
    public static readonly int ProjectionMatrix = Shader.PropertyToID("_ProjectionMatrix");
    public static readonly int ViewProjectionMatrix = Shader.PropertyToID("_ViewProjectionMatrix");
    /// <summary>
    /// The shader name differs from the field name here, so search the shaders for _Eye.
    /// </summary>
    public static readonly int ViewPosition = Shader.PropertyToID("_Eye");
    /// <summary>
    /// This ID is separate from that of _Eye, so setting one of the two positions leaves the other
    /// unchanged.
    /// </summary>
    public static readonly int CameraPosition = Shader.PropertyToID("_WorldSpaceCameraPos");
    public static readonly int InverseViewMatrix = Shader.PropertyToID("_InverseViewMatrix");
    public static readonly int InverseProjectionMatrix = Shader.PropertyToID("_InverseProjectionMatrix");
    public static readonly int InverseViewProjectionMatrix = Shader.PropertyToID("_InverseViewProjectionMatrix");
    /// <summary>
    /// The previous matrices have their own IDs, so setting a current matrix does not carry its old
    /// value over to them.
    /// </summary>
    public static readonly int PreviousViewMatrix = Shader.PropertyToID("_PreviousViewMatrix");
    public static readonly int PreviousProjectionMatrix = Shader.PropertyToID("_PreviousProjectionMatrix");
    public static readonly int PreviousViewProjectionMatrix = Shader.PropertyToID("_PreviousViewProjectionMatrix");
    /// <summary>
    /// Setting _ProjectionMatrix does not change this property, because the names have different
    /// IDs.
    /// </summary>
    public static readonly int CameraProjectionMatrix = Shader.PropertyToID("_CameraProjectionMatrix");
    public static readonly int InverseCameraProjectionMatrix = Shader.PropertyToID("_InverseCameraProjectionMatrix");
    public static readonly int WorldToCameraMatrix = Shader.PropertyToID("_WorldToCameraMatrix");
    public static readonly int CameraToWorldMatrix = Shader.PropertyToID("_CameraToWorldMatrix");
    public static readonly int CameraWorldClipPlanes = Shader.PropertyToID("_CameraWorldClipPlanes");
    public static readonly int OrthoParams = Shader.PropertyToID("_OrthoParams");
    public static readonly int DeltaTime = Shader.PropertyToID("_DeltaTime");
    public static readonly int AmbientSkyColor = Shader.PropertyToID("_AmbientSkyColor");
    public static readonly int AmbientEquatorColor = Shader.PropertyToID("_AmbientEquatorColor");
    public static readonly int AmbientGroundColor = Shader.PropertyToID("_AmbientGroundColor");
    public static readonly int BillboardNormal = Shader.PropertyToID("_BillboardNormal");
    public static readonly int BillboardTangent = Shader.PropertyToID("_BillboardTangent");
}
