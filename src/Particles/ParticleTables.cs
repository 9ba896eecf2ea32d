using System.Runtime.Intrinsics;

namespace Engine.Particles;

/// <summary>How particles change over their lives, read off the settings once: they would take too long for each particle.</summary>
sealed class ParticleTables
{
    const int Steps = 32;

    // What holds at the beginning of each step, and what comes with it. One more step is for those at their very end.
    readonly (float Size, float Growth)[] sizes = new (float, float)[Steps + 1];
    readonly (Vector128<float> Color, Vector128<float> Change)[] colors = new (Vector128<float>, Vector128<float>)[Steps + 1];
    Vector64<float>[] tiles = new Vector64<float>[4];
    float cycles;

    public void Read(ParticleLooks looks)
    {
        for (int i = 0; i <= Steps; i++)
        {
            float now = i / (float)Steps,
                next = (i + 1) / (float)Steps;
            float size = looks.size.Evaluate(now);
            sizes[i] = (size, looks.size.Evaluate(next) - size);
            Vector128<float> color = Wide(looks.color.Evaluate(now));
            colors[i] = (color, Wide(looks.color.Evaluate(next)) - color);
        }
        cycles = looks.tileCycles;
        ReadTiles(Math.Max(looks.tiles.x, 1), Math.Max(looks.tiles.y, 1));
    }

    /// <param name="lived">From 0 to 1.</param>
    public float SizeAt(float lived, out Vector128<float> color)
    {
        float place = lived * Steps;
        int i = (int)place;
        float rest = place - i;
        var (from, change) = colors[i];
        color = from + change * rest;
        return sizes[i].Size + sizes[i].Growth * rest;
    }

    /// <summary>The corners of the picture that a particle shows.</summary>
    /// <param name="lot">The particle's own number from 0 to 1.</param>
    public ReadOnlySpan<Vector64<float>> PictureAt(float lived, float lot)
    {
        int count = tiles.Length / 4;
        int tile = count == 1 ? 0 : (int)((cycles > 0f ? lived * cycles : lot) * count) % count;
        return tiles.AsSpan(tile * 4, 4);
    }

    void ReadTiles(int columns, int rows)
    {
        Limits.SheetPictures.Check((long)columns * rows);
        if (tiles.Length != columns * rows * 4)
            tiles = new Vector64<float>[columns * rows * 4];
        for (int i = 0; i < tiles.Length; i++)
        {
            var (tile, corner) = (i / 4, i % 4);
            float u = (tile % columns + corner % 2) / (float)columns;
            float v = 1f - (tile / columns + 1 - corner / 2) / (float)rows;
            tiles[i] = Vector64.Create(u, v);
        }
    }

    static Vector128<float> Wide(Color color) => Vector128.Create(color.r, color.g, color.b, color.a);
}
