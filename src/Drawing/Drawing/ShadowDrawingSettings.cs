namespace Engine.Rendering;

/// <summary>Which casters one shadow tile of a visible light shows.</summary>
public struct ShadowDrawingSettings(CullingResults cullingResults, int lightIndex)
{
    public CullingResults cullingResults = cullingResults;
    public int lightIndex = lightIndex;
    public ShadowSplitData splitData;
    public LayerMask layerMask = LayerMask.All;

    /// <summary>Leaves out renderers whose rendering layers the light does not share.</summary>
    public bool useRenderingLayerMaskTest;
}
