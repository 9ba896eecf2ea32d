namespace Engine.Rendering;

/// <summary>
/// Specifies the criteria for sorting draws. Earlier flags take precedence, except that
/// <see cref="SortingCriteria.CanvasOrder"/> precedes <see cref="SortingCriteria.RenderQueue"/>.
/// </summary>
[Flags]
public enum SortingCriteria
{
    None = 0,
    SortingLayer = 1,
    RenderQueue = 2,
    BackToFront = 4,

    /// <summary>
    /// Sorts by distance in a few coarse steps, nearest first, so that draws with the same material stay together.
    /// </summary>
    QuantizedFrontToBack = 8,

    /// <summary>Has no effect: draws with equal passes and meshes are always grouped if the other criteria allow it.</summary>
    OptimizeStateChanges = 16,
    CanvasOrder = 32,

    CommonOpaque = SortingLayer | RenderQueue | QuantizedFrontToBack | OptimizeStateChanges | CanvasOrder,
    CommonTransparent = SortingLayer | RenderQueue | BackToFront | OptimizeStateChanges,
}

/// <summary>The sorting criteria and the camera from which distances are measured.</summary>
public record struct SortingSettings(Camera camera, SortingCriteria criteria = SortingCriteria.None)
{
    public Camera camera = camera;
    public SortingCriteria criteria = criteria;
}
