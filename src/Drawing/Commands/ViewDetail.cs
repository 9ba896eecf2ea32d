namespace Engine.Rendering;

/// <summary>The settings that determine the level of detail in a view.</summary>
/// <param name="CameraPosition">
/// The position from which distances are measured. For shadow maps, this is also the position of the camera that shows the
/// shadows, not that of the light.
/// </param>
/// <param name="CoarseDistance">The distance from which on coarser meshes are used, where they exist. 0 disables them.</param>
public readonly record struct ViewDetail(Vector3 CameraPosition, float CoarseDistance)
{
    /// <summary>The factor for <see cref="CoarseDistance"/> in shadow maps, where less detail is visible.</summary>
    internal const float ShadowDistanceFactor = 0.4f;

    /// <summary>Gets the settings of the camera that is being rendered.</summary>
    public static ViewDetail Current { get; internal set; }

    public ViewDetail ForShadows => this with { CoarseDistance = CoarseDistance * ShadowDistanceFactor };
}
