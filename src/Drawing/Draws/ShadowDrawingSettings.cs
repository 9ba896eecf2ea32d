namespace Engine.Rendering;

/// <summary>The filter for shadow casters in one tile of a light's shadow map.</summary>
public struct ShadowDrawingSettings(CullingResults cullingResults, int lightIndex)
{
    /// <summary>The number of frames without any change after which an object counts as static.</summary>
    public const int DefaultStaticAfterFrames = 10;

    public CullingResults cullingResults = cullingResults;
    public int lightIndex = lightIndex;
    public ShadowSplitData splitData;
    public LayerMask layerMask = LayerMask.All;

    /// <summary>
    /// The number of frames without any change that separates static from moving casters, or 0 to draw both.
    /// <see cref="onlyMoving"/> selects which of them are drawn.
    /// </summary>
    public int staticAfterFrames;
    public bool onlyMoving;

    /// <summary>Whether to exclude renderers that have none of the rendering layers.</summary>
    public bool useRenderingLayerMaskTest;

    /// <summary>The rendering layers to test, or null for those of the light.</summary>
    public uint? renderingLayerMask;
}
