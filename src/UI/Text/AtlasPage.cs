namespace Engine.UI;

/// <summary>A square area of the <see cref="GlyphAtlas"/>. Each row contains glyphs of similar height.</summary>
sealed class AtlasPage
{
    public const int Size = 512;

    readonly List<(int Bottom, int Height, int Used)> rows = [];
    int top;

    /// <summary>Reserves an area and returns its lower left corner, or null if there is not enough space.</summary>
    public (int X, int Y)? TryReserve(int width, int height)
    {
        int best = -1;
        for (int i = 0; i < rows.Count; i++)
        {
            var row = rows[i];
            if (row.Height >= height && row.Used + width <= Size && (best < 0 || row.Height < rows[best].Height))
                best = i;
        }
        // Keep a much higher row for higher glyphs as long as there is space for a new row.
        if ((best < 0 || rows[best].Height > height + 2 + height / 4) && top + height <= Size)
        {
            best = rows.Count;
            rows.Add((top, height, 0));
            top += height;
        }
        if (best < 0)
            return null;
        var (bottom, rowHeight, used) = rows[best];
        rows[best] = (bottom, rowHeight, used + width);
        return (used, bottom);
    }

    public void Clear()
    {
        rows.Clear();
        top = 0;
    }
}
