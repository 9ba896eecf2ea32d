namespace Engine.Rendering;

/// <summary>Finds what casts shadows into a space.</summary>
sealed class ShadowCasters
{
    int[] rows = [];

    /// <summary>The rows of the renderer table that cast shadows, stand on one of the layers and touch the space.</summary>
    public ReadOnlySpan<int> Find(ReadOnlySpan<Plane> planes, uint layers = uint.MaxValue)
    {
        if (rows.Length < RendererTable.Count)
            rows = new int[RendererTable.Count * 2];
        return rows.AsSpan(0, RendererTable.Bounds.Collect(planes, layers, rows, casters: true));
    }

    /// <summary>The box around all casters in the space; false when there is none.</summary>
    public bool TryGetBounds(ReadOnlySpan<Plane> planes, out Bounds bounds)
    {
        ReadOnlySpan<int> found = Find(planes);
        bounds = found.Length > 0 ? RendererTable.Bounds.Around(found) : default;
        return found.Length > 0;
    }
}
