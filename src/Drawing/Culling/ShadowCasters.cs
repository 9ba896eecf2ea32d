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
        int found = RendererTable.Bounds.Collect(planes, layers, rows);
        ReadOnlySpan<DrawableTraits> traits = RendererTable.Traits;
        int kept = 0;
        for (int i = 0; i < found; i++)
        {
            int row = rows[i];
            rows[kept] = row;
            kept += (traits[row] & DrawableTraits.CastsShadows) != 0 ? 1 : 0;
        }
        return rows.AsSpan(0, kept);
    }

    /// <summary>The box around all casters in the space; false when there is none.</summary>
    public bool TryGetBounds(ReadOnlySpan<Plane> planes, out Bounds bounds)
    {
        ReadOnlySpan<int> found = Find(planes);
        bounds = found.Length > 0 ? RendererTable.Bounds.Around(found) : default;
        return found.Length > 0;
    }

    /// <summary>How far from a point the casters in the space reach in a direction, at least <paramref name="least"/>.</summary>
    public float Reach(ReadOnlySpan<Plane> planes, Vector3 from, Vector3 direction, float least)
    {
        float farthest = least;
        foreach (int row in Find(planes))
        {
            Bounds box = RendererTable.Bounds.GetBounds(row);
            float half =
                MathF.Abs(direction.x) * box.extents.x
                + MathF.Abs(direction.y) * box.extents.y
                + MathF.Abs(direction.z) * box.extents.z;
            farthest = MathF.Max(farthest, Vector3.Dot(box.center - from, direction) + half);
        }
        return farthest;
    }
}
