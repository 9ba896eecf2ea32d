namespace Engine.Rendering;

/// <summary>Which casters one shadow tile of a visible light shows.</summary>
public struct ShadowDrawingSettings(CullingResults cullingResults, int lightIndex)
{
    /// <summary>What has not moved for so many frames counts as standing still.</summary>
    public const int Rest = 10;

    public CullingResults cullingResults = cullingResults;
    public int lightIndex = lightIndex;
    public ShadowSplitData splitData;
    public LayerMask layerMask = LayerMask.All;

    /// <summary>
    /// Other than 0, it parts what has stood still for so many frames from the rest: <see cref="onlyMoving"/> says which of them is drawn.
    /// </summary>
    public int restingFrames;
    public bool onlyMoving;

    /// <summary>Leaves out renderers that share none of these rendering layers.</summary>
    public bool useRenderingLayerMaskTest;

    /// <summary>None takes those of the light.</summary>
    public uint? renderingLayerMask;
}
