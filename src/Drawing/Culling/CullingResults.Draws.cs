namespace Engine.Rendering;

// Handing the culled renderers to a draw.
public sealed partial class CullingResults
{
    /// <summary>
    /// Where the picture is to cost little, things that are smaller than this share of a cascade throw no shadow into it: it would be as
    /// large as a few texels.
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

    /// <summary>Draws what casts shadows into a space with passes of its own choice, whether the camera sees it or not.</summary>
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

    /// <summary>The rows of the renderer table that cast shadows into a space.</summary>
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

    /// <summary>Another culling in between may have moved the table's rows: then this one is repeated.</summary>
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
