namespace Engine.Rendering;

// Draws the culled renderers.
public sealed partial class CullingResults
{
    /// <summary>
    /// The minimum size of a shadow caster as a fraction of the cascade's radius. It applies when a level of detail distance is
    /// set. Smaller casters would only cover a few texels.
    /// </summary>
    const float SmallestCaster = 1f / 128f;

    internal void Draw(RendererDraws draws, in DrawingSettings drawing, in FilteringSettings filtering, in RenderStates states)
    {
        StayCurrent();
        draws.Begin(drawing, filtering.renderQueueRange, states, parameters.coarseDistance);
        bool onlyMoving = (drawing.perObjectData & PerObjectData.MotionVectors) != 0;
        bool isFiltered =
            onlyMoving
            || filtering is not { layerMask: -1, renderingLayerMask: uint.MaxValue, excludeMotionVectorObjects: false };
        ReadOnlySpan<int> rows = Visible;
        for (int i = 0; i < rows.Length; i++)
        {
            if (!isFiltered || IsWanted(rows[i], filtering, onlyMoving))
                draws.Add(rows[i], i);
        }
        if (draws.IsEmpty)
            return;
        bool areLit =
            (parameters.cullingOptions & CullingOptions.NeedsLighting) != 0
            || (drawing.perObjectData & PerObjectData.LightIndices) != 0;
        int first = objects.NumberVisible(lights, Visible, parameters.camera, areLit);
        draws.Submit(states, parameters.IsMirrored, first, objects);
    }

    internal void DrawShadowCasters(RendererDraws draws, in ShadowDrawingSettings settings, ShaderTagId pass)
    {
        StayCurrent();
        var drawing = new DrawingSettings(pass, new(parameters.camera, SortingCriteria.OptimizeStateChanges));
        draws.Begin(drawing, RenderQueueRange.all, default, parameters.coarseDistance, areShadows: true);
        uint layers = settings.useRenderingLayerMaskTest
            ? settings.renderingLayerMask ?? visibleLights[settings.lightIndex].light!.renderingLayerMask
            : uint.MaxValue;
        float smallest = parameters.coarseDistance > 0f ? settings.splitData.cullingSphere.w * SmallestCaster : 0f;
        NumberRows();
        foreach (int row in CastersIn(settings.splitData, settings.layerMask))
        {
            if (
                (RendererTable.Objects[row].RenderingLayerMask & layers) != 0
                && (settings.restingFrames == 0 || RendererTable.HasRested(row, settings.restingFrames) != settings.onlyMoving)
                && (smallest == 0f || RendererTable.Bounds.GetBounds(row).extents.magnitude >= smallest)
            )
                draws.Add(row, objects.Number(row, parameters.camera));
        }
        draws.Submit(default, mirrored: false);
    }

    /// <summary>
    /// Draws all objects that cast shadows into a volume, with passes that the caller selects. The camera does not have to see
    /// the objects.
    /// </summary>
    internal void DrawCasters(
        RendererDraws draws,
        in DrawingSettings drawing,
        in FilteringSettings filtering,
        in ShadowSplitData space
    )
    {
        StayCurrent();
        draws.Begin(drawing, filtering.renderQueueRange, default);
        NumberRows();
        foreach (int row in CastersIn(space, filtering.layerMask))
            draws.Add(row, objects.Number(row, parameters.camera));
        draws.Submit(default, mirrored: false);
    }

    /// <summary>Returns the rows of the renderer table that cast shadows into a volume.</summary>
    ReadOnlySpan<int> CastersIn(in ShadowSplitData space, int layers)
    {
        if (casters.Length < RendererTable.Count)
            casters = new int[RendererTable.Count * 2];
        return casters.AsSpan(0, RendererTable.Bounds.Collect(space.cullingPlanes, (uint)layers, casters, casters: true));
    }

    void NumberRows() =>
        objects.NumberRows(
            lights,
            Visible,
            parameters.camera,
            areLit: (parameters.cullingOptions & CullingOptions.NeedsLighting) != 0
        );

    /// <summary>Repeats the culling if another culling has moved the rows of the table since then.</summary>
    void StayCurrent()
    {
        if (version != RendererTable.Version || frame != Time.frameCount)
            CullRenderers();
    }

    static bool IsWanted(int row, in FilteringSettings filtering, bool onlyMoving)
    {
        if ((RendererTable.Bounds.Layers(row) & (uint)filtering.layerMask) == 0)
            return false;
        if ((RendererTable.Objects[row].RenderingLayerMask & filtering.renderingLayerMask) == 0)
            return false;
        if (!onlyMoving && !filtering.excludeMotionVectorObjects)
            return true;
        return RendererTable.HasMotion(row) == onlyMoving;
    }
}
