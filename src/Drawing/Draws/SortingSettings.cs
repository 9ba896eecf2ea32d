namespace Engine.Rendering;

/// <summary>What decides the order of draws; earlier flags weigh more.</summary>
[Flags]
public enum SortingCriteria
{
    None = 0,
    SortingLayer = 1,
    RenderQueue = 2,
    BackToFront = 4,

    /// <summary>Near ones first, in a few coarse steps, so that draws of one material stay together.</summary>
    QuantizedFrontToBack = 8,
    OptimizeStateChanges = 16,
    CanvasOrder = 32,

    CommonOpaque = SortingLayer | RenderQueue | QuantizedFrontToBack | OptimizeStateChanges | CanvasOrder,
    CommonTransparent = SortingLayer | RenderQueue | BackToFront | OptimizeStateChanges,
}

/// <summary>For whose eye draws are put in order, and how.</summary>
public record struct SortingSettings(Camera camera, SortingCriteria criteria = SortingCriteria.None)
{
    public Camera camera = camera;
    public SortingCriteria criteria = criteria;
}
