namespace Engine.Rendering;

// Draws the culled renderers.
public sealed partial class CullingResults
{
    /// <summary>
    /// The minimum bounding radius of a shadow caster, as a fraction of the cascade's radius. It applies when a level of detail
    /// distance is set. Smaller casters would only cover a few texels.
    /// </summary>
    const float MinCasterFraction = 1f / 128f;

    internal void Draw(RendererDraws draws, in DrawingSettings drawing, in FilteringSettings filtering, in RenderStates states)
    {
        RefreshIfOutdated();
        draws.Begin(drawing, filtering.renderQueueRange, states, parameters.coarseDistance);
        bool onlyMoving = (drawing.perObjectData & PerObjectData.MotionVectors) != 0;
        bool isFiltered =
            onlyMoving
            || filtering is not { layerMask: -1, renderingLayerMask: uint.MaxValue, excludeMotionVectorObjects: false };
        ReadOnlySpan<int> rows = VisibleRows;
        for (int i = 0; i < rows.Length; i++)
        {
            if (!isFiltered || Matches(rows[i], filtering, onlyMoving))
                draws.Add(rows[i], i);
        }
        if (draws.IsEmpty)
            return;
        bool needsLights =
            (parameters.cullingOptions & CullingOptions.NeedsLighting) != 0
            || (drawing.perObjectData & PerObjectData.LightIndices) != 0;
        int firstObject = viewObjects.UploadVisible(viewLights, VisibleRows, parameters.camera, needsLights);
        draws.Submit(states, parameters.IsMirrored, firstObject, viewObjects);
    }

    internal void DrawShadowCasters(RendererDraws draws, in ShadowDrawingSettings settings, ShaderTagId pass)
    {
        RefreshIfOutdated();
        var drawing = new DrawingSettings(pass, new(parameters.camera, SortingCriteria.OptimizeStateChanges));
        draws.Begin(drawing, RenderQueueRange.all, default, parameters.coarseDistance, areShadows: true);
        uint layers = settings.useRenderingLayerMaskTest
            ? settings.renderingLayerMask ?? visibleLights[settings.lightIndex].light!.renderingLayerMask
            : uint.MaxValue;
        float minSize = parameters.coarseDistance > 0f ? settings.splitData.cullingSphere.w * MinCasterFraction : 0f;
        PrepareObjectIndices();
        foreach (int row in FindCasters(settings.splitData, settings.layerMask))
        {
            if (
                (RendererTable.Objects[row].RenderingLayerMask & layers) != 0
                && (
                    settings.staticAfterFrames == 0
                    || RendererTable.IsStatic(row, settings.staticAfterFrames) != settings.onlyMoving
                )
                && (minSize == 0f || RendererTable.Bounds.GetBounds(row).extents.magnitude >= minSize)
            )
                draws.Add(row, viewObjects.GetIndex(row, parameters.camera));
        }
        draws.Submit(default, isMirrored: false);
    }

    /// <summary>
    /// Draws all objects that cast shadows into a volume, with passes that the caller selects. The camera does not have to see
    /// the objects.
    /// </summary>
    internal void DrawCasters(
        RendererDraws draws,
        in DrawingSettings drawing,
        in FilteringSettings filtering,
        in ShadowSplitData volume
    )
    {
        RefreshIfOutdated();
        draws.Begin(drawing, filtering.renderQueueRange, default);
        PrepareObjectIndices();
        foreach (int row in FindCasters(volume, filtering.layerMask))
            draws.Add(row, viewObjects.GetIndex(row, parameters.camera));
        draws.Submit(default, isMirrored: false);
    }

    /// <summary>Returns the rows of the renderer table that cast shadows into a volume.</summary>
    ReadOnlySpan<int> FindCasters(in ShadowSplitData volume, int layers)
    {
        if (casterRows.Length < RendererTable.Count)
            casterRows = new int[RendererTable.Count * 2];
        return casterRows.AsSpan(
            0,
            RendererTable.Bounds.Collect(volume.cullingPlanes, (uint)layers, casterRows, onlyCasters: true)
        );
    }

    void PrepareObjectIndices() =>
        viewObjects.PrepareIndices(
            viewLights,
            VisibleRows,
            parameters.camera,
            needsLights: (parameters.cullingOptions & CullingOptions.NeedsLighting) != 0
        );

    /// <summary>
    /// Repeats the culling if the rows of the renderer table have moved or a new frame has started since the last culling.
    /// </summary>
    void RefreshIfOutdated()
    {
        if (tableVersion != RendererTable.Version || frame != Time.frameCount)
            CullRenderers();
    }

    static bool Matches(int row, in FilteringSettings filtering, bool onlyMoving)
    {
        if ((RendererTable.Bounds.GetLayers(row) & (uint)filtering.layerMask) == 0)
            return false;
        if ((RendererTable.Objects[row].RenderingLayerMask & filtering.renderingLayerMask) == 0)
            return false;
        if (!onlyMoving && !filtering.excludeMotionVectorObjects)
            return true;
        return RendererTable.HasMotion(row) == onlyMoving;
    }
}
