namespace Engine.Rendering;

/// <summary>
/// The result of culling a camera's view: visible renderers, visible lights and shadow casters. It is valid for the current
/// frame; afterwards the engine reuses the object.
/// </summary>
public sealed partial class CullingResults
{
    static readonly List<CullingResults> pool = [];

    readonly VisibleLights viewLights = new();
    readonly ViewObjects viewObjects = new();
    CullingParameters parameters;
    int[] visibleRows = [];
    int[] casterRows = [];
    int visibleCount;
    int tableVersion;
    int frame;

    CullingResults() { }

    public List<VisibleLight> visibleLights => viewLights.Lights;

    /// <summary>Gets a bit mask with the layers of all visible renderers.</summary>
    public uint visibleLayerMask { get; private set; }

    /// <summary>
    /// Gets the upper limit for the number of entries in the light lists of all objects. It is 0 if there is nothing to light.
    /// </summary>
    public int lightIndexCount => visibleLights.Count * visibleCount;

    ReadOnlySpan<int> VisibleRows => visibleRows.AsSpan(0, visibleCount);

    /// <summary>
    /// Returns a number that changes when an object on the layers is added, removed, moved or changes its appearance.
    /// </summary>
    public long GetLayerVersion(LayerMask layers) => RendererTable.GetLayerVersion((uint)layers.value);

    /// <summary>
    /// Returns the light index map: for each visible light, the index that the light lists of objects use, or -1 to exclude the
    /// light. After changing the span, pass it to <see cref="SetLightIndexMap"/>.
    /// </summary>
    public Span<int> GetLightIndexMap() => viewLights.IndexMap;

    public void SetLightIndexMap(ReadOnlySpan<int> map) => viewLights.SetIndexMap(map);

    /// <summary>Culls a view. Reuses an object from an earlier frame if possible.</summary>
    internal static CullingResults Cull(in CullingParameters parameters)
    {
        CullingResults? reusable = null;
        foreach (CullingResults results in pool)
        {
            if (results.frame != Time.frameCount)
                reusable = results;
        }
        if (reusable is null)
            pool.Add(reusable = new());
        reusable.parameters = parameters;
        ViewDetail.Current = new(parameters.CameraPosition, parameters.coarseDistance);
        reusable.CullRenderers();
        reusable.viewLights.Collect(parameters);
        return reusable;
    }

    void CullRenderers()
    {
        frame = Time.frameCount;
        RendererTable.Refresh();
        tableVersion = RendererTable.Version;
        viewObjects.Reset();
        if (visibleRows.Length < RendererTable.Count)
            visibleRows = new int[RendererTable.Count * 2];
        var planes = FrustumPlanes.From(parameters.projectionMatrix * parameters.viewMatrix);
        int foundCount = RendererTable.Bounds.Collect(planes, (uint)parameters.cullingMask.value, visibleRows);

        ReadOnlySpan<DrawableTraits> traits = RendererTable.Traits;
        uint layers = 0;
        int keptCount = 0;
        foreach (int row in visibleRows.AsSpan(0, foundCount))
        {
            visibleRows[keptCount] = row;
            if ((traits[row] & DrawableTraits.ShadowsOnly) != 0)
                continue;
            layers |= RendererTable.Bounds.GetLayers(row);
            keptCount++;
        }
        visibleCount = keptCount;
        visibleLayerMask = layers;
    }
}
