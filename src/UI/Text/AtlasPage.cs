namespace Engine.UI;

/// <summary>A square part of the atlas. Letters stand in rows, each in one that is hardly higher than itself.</summary>
sealed class AtlasPage
{
    public const int Size = 512;

    readonly List<(int Bottom, int Height, int Used)> rows = [];
    int top;

    /// <summary>The lower left corner of a free place; null when there is none.</summary>
    public (int X, int Y)? Take(int width, int height)
    {
        int best = -1;
        for (int i = 0; i < rows.Count; i++)
        {
            var row = rows[i];
            if (row.Height >= height && row.Used + width <= Size && (best < 0 || row.Height < rows[best].Height))
                best = i;
        }
        // A much higher row is left to higher letters for as long as another one can be begun.
        if ((best < 0 || rows[best].Height > height + 2 + height / 4) && top + height <= Size)
        {
            best = rows.Count;
            rows.Add((top, height, 0));
            top += height;
        }
        if (best < 0)
            return null;
        var (bottom, high, used) = rows[best];
        rows[best] = (bottom, high, used + width);
        return (used, bottom);
    }

    public void Clear()
    {
        rows.Clear();
        top = 0;
    }
}
