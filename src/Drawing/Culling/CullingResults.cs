namespace Engine.Rendering;

/// <summary>
/// What a camera sees in this frame: renderers, lights, and what casts shadows into the picture. It is good for the frame
/// in which it was made; then the engine uses the object again.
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

    /// <summary>The layers of all visible renderers.</summary>
    public uint visibleLayerMask { get; private set; }

    /// <summary>The entries of all objects' light lists together, before they are cut: 0 when there is nothing to be lit.</summary>
    public int lightIndexCount => visibleLights.Count * visibleCount;

    ReadOnlySpan<int> Visible => visible.AsSpan(0, visibleCount);

    /// <summary>A number that stays the same while nothing on the layers comes, goes, moves or changes its looks.</summary>
    public long ChangesOn(LayerMask layers) => RendererTable.ChangesOn((uint)layers.value);

    /// <summary>
    /// The number under which objects' light lists name each visible light; -1 takes a light out of them. The span is the
    /// table itself; hand it to <see cref="SetLightIndexMap"/> when it is changed.
    /// </summary>
    public Span<int> GetLightIndexMap() => lights.IndexMap;

    public void SetLightIndexMap(ReadOnlySpan<int> map) => lights.SetIndexMap(map);

    /// <summary>Culls with an object of an earlier frame, or a new one when all are in use.</summary>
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
