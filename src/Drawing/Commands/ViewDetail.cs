namespace Engine.Rendering;

/// <summary>How fine things are drawn in a picture.</summary>
/// <param name="Eye">Where it is looked at from; what falls into a shadow map is still seen from there.</param>
/// <param name="CoarseDistance">Things that are farther away are drawn with their coarser meshes, where they have some. 0: none is.</param>
public readonly record struct ViewDetail(Vector3 Eye, float CoarseDistance)
{
    /// <summary>Shadows are not looked at as closely: they become coarse at so much of the distance.</summary>
    internal const float ShadowShare = 0.4f;

    /// <summary>That of the camera whose picture is being made.</summary>
    public static ViewDetail Current { get; internal set; }

    public ViewDetail OfShadows => this with { CoarseDistance = CoarseDistance * ShadowShare };
}
