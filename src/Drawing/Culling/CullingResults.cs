namespace Engine.Rendering;

/// <summary>
/// The result of culling a camera's view: visible renderers, visible lights and shadow casters. It is valid for the current
/// frame; afterwards the engine reuses the object.
/// </summary>
public sealed partial class CullingResults
{
    static readonly List<CullingResults> all = [];

    readonly VisibleLights lights = new();
    readonly PictureObjects objects = new();
    CullingParameters parameters;
    int[] visible = [];
    int[] casters = [];
    int visibleCount;
    int version;
    int frame;

    CullingResults() { }

    public List<VisibleLight> visibleLights => lights.List;

    /// <summary>Gets a bit mask with the layers of all visible renderers.</summary>
    public uint visibleLayerMask { get; private set; }

    /// <summary>
    /// Gets the upper limit for the number of entries in the light lists of all objects. It is 0 if there is nothing to light.
    /// </summary>
    public int lightIndexCount => visibleLights.Count * visibleCount;

    ReadOnlySpan<int> Visible => visible.AsSpan(0, visibleCount);

    /// <summary>
    /// Returns a number that changes when an object on the layers is added, removed, moved or changes its appearance.
    /// </summary>
    public long ChangesOn(LayerMask layers) => RendererTable.ChangesOn((uint)layers.value);

    /// <summary>
    /// Returns the light index map: for each visible light, the index that the light lists of objects use, or -1 to exclude the
    /// light. After changing the span, pass it to <see cref="SetLightIndexMap"/>.
    /// </summary>
    public Span<int> GetLightIndexMap() => lights.IndexMap;

    public void SetLightIndexMap(ReadOnlySpan<int> map) => lights.SetIndexMap(map);

    /// <summary>Culls a view. Reuses an object from an earlier frame if possible.</summary>
    internal static CullingResults Cull(in CullingParameters parameters)
    {
        CullingResults? free = null;
        foreach (CullingResults results in all)
        {
            if (results.frame != Time.frameCount)
                free = results;
        }
        if (free is null)
            all.Add(free = new());
        free.parameters = parameters;
        ViewDetail.Current = new(parameters.Eye, parameters.coarseDistance);
        free.CullRenderers();
        free.lights.Collect(parameters);
        return free;
    }

    void CullRenderers()
    {
        frame = Time.frameCount;
        RendererTable.Refresh();
        version = RendererTable.Version;
        objects.Reset();
        if (visible.Length < RendererTable.Count)
            visible = new int[RendererTable.Count * 2];
        var planes = FrustumPlanes.From(parameters.projectionMatrix * parameters.viewMatrix);
        int found = RendererTable.Bounds.Collect(planes, (uint)parameters.cullingMask.value, visible);

        ReadOnlySpan<DrawableTraits> traits = RendererTable.Traits;
        uint layers = 0;
        int kept = 0;
        foreach (int row in visible.AsSpan(0, found))
        {
            visible[kept] = row;
            if ((traits[row] & DrawableTraits.ShadowsOnly) != 0)
                continue;
            layers |= RendererTable.Bounds.Layers(row);
            kept++;
        }
        visibleCount = kept;
        visibleLayerMask = layers;
    }
}
